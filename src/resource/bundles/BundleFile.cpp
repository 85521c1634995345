#include "resource/bundles/BundleFile.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <fstream>
#include <stdexcept>
#include <tuple>

#include "core/Digest.h"
#include "core/Ed25519.h"
#include "core/Gzip.h"
#include "core/Utf.h"
#include "resource/bundles/PublisherKey.h"

namespace Resource {

namespace {

constexpr std::string_view kMagic = "VRLB";
constexpr std::uint32_t kFormat = 1;
constexpr std::uint64_t kLargestAsset = 64 << 20;
constexpr std::size_t kDigest = 32, kSignature = 64, kHash = 16;
constexpr std::size_t kLengthAt = 8, kFixedHead = 16;  // where the length of the file stands, and what is behind it
constexpr std::size_t kDigestAt = kFixedHead + 4;

std::string DigestOf(std::string_view bytes) {
    core::Digest digest(core::Digest::Kind::Sha256);
    digest.Add(bytes);
    return digest.Finish();
}

class Reader {
public:
    explicit Reader(std::string_view bytes) : bytes(bytes) {}

    std::string_view Bytes(std::size_t count) {
        if (count > bytes.size() - at) throw BundleError("the bundle is cut short");
        at += count;
        return bytes.substr(at - count, count);
    }
    template <class T>
    T Number() {
        const std::string_view from = Bytes(sizeof(T));
        T value = 0;
        for (std::size_t i = sizeof(T); i-- > 0;)
            value = static_cast<T>(value << 8 | static_cast<unsigned char>(from[i]));
        return value;
    }
    std::string Text() { return std::string(Bytes(Number<std::uint16_t>())); }
    std::size_t Place() const { return at; }

private:
    std::string_view bytes;
    std::size_t at = 0;
};

template <class T>
void AddNumber(std::string& to, T value) {
    for (std::size_t i = 0; i < sizeof(T); ++i) to += static_cast<char>(value >> (8 * i));
}
void AddText(std::string& to, std::string_view text) {
    if (text.size() > 0xFFFF) throw BundleError("a name in a bundle is too long");
    AddNumber(to, static_cast<std::uint16_t>(text.size()));
    to += text;
}

auto Order(const BundleFile::Entry& entry) { return std::tie(entry.name, entry.type); }

}  // namespace

BundleRef BundleFile::Open(const std::string& path) {
    const std::shared_ptr<BundleFile> bundle(new BundleFile);
    const int file = ::open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0) throw std::runtime_error(path + " cannot be opened: " + std::strerror(errno));
    struct stat facts {};
    const bool known = ::fstat(file, &facts) == 0 && S_ISREG(facts.st_mode) && facts.st_size > 0;
    const auto size = static_cast<std::size_t>(facts.st_size);
    void* const start = known ? ::mmap(nullptr, size, PROT_READ, MAP_PRIVATE, file, 0) : MAP_FAILED;
    ::close(file);
    if (start == MAP_FAILED) throw BundleError(path + " is no bundle");
    bundle->mapped = start;
    bundle->bytes = {static_cast<const char*>(start), size};
    try {
        bundle->Parse();
    } catch (const std::exception& error) {
        throw BundleError(path + " is not opened: " + error.what());
    }
    return bundle;
}

BundleRef BundleFile::FromBytes(std::string given) {
    const std::shared_ptr<BundleFile> bundle(new BundleFile);
    bundle->held = std::move(given);
    bundle->bytes = bundle->held;
    bundle->Parse();
    return bundle;
}

BundleFile::~BundleFile() {
    if (mapped) ::munmap(mapped, bytes.size());
}

void BundleFile::Parse() {
    Reader head(bytes);
    if (head.Bytes(kMagic.size()) != kMagic) throw BundleError("it begins like another kind of file");
    if (head.Number<std::uint32_t>() != kFormat) throw BundleError("its format is not known to this app");
    if (head.Number<std::uint64_t>() != bytes.size()) throw BundleError("its length is not the one it was made with");
    const auto directoryLength = head.Number<std::uint32_t>();
    directoryDigest = head.Bytes(kDigest);
    name = head.Text();
    for (int left = head.Number<std::uint16_t>(); left > 0; --left) dependencies.push_back(head.Text());
    const std::string_view signedPart = bytes.substr(0, head.Place());
    if (!PublisherKey::Fits(head.Bytes(kSignature), signedPart))
        throw BundleError("it was not signed by the publisher");

    const std::string_view text = head.Bytes(directoryLength);
    if (DigestOf(text) != directoryDigest) throw BundleError("its directory is damaged");
    Reader directory(text);
    for (auto left = directory.Number<std::uint32_t>(); left > 0; --left) {
        Entry entry;
        entry.name = directory.Text();
        entry.type = static_cast<AssetType>(directory.Number<std::uint8_t>());
        entry.codec = static_cast<Entry::Codec>(directory.Number<std::uint8_t>());
        entry.place = directory.Number<std::uint64_t>();
        entry.packed = directory.Number<std::uint64_t>();
        entry.size = directory.Number<std::uint64_t>();
        entry.digest = directory.Bytes(kDigest);
        if (entry.place > bytes.size() || entry.packed > bytes.size() - entry.place)
            throw BundleError("its directory leads out of the file");
        entries.push_back(std::move(entry));
    }
}

std::string BundleFile::Hash() const { return core::ToHex(directoryDigest.substr(0, kHash)); }
std::string BundleWriter::HashOf(std::string_view written) { return core::ToHex(written.substr(kDigestAt, kHash)); }

const BundleFile::Entry* BundleFile::Find(std::string_view asset) const {
    const auto found = std::ranges::lower_bound(entries, asset, {}, &Entry::name);
    return found != entries.end() && found->name == asset ? &*found : nullptr;
}
const BundleFile::Entry* BundleFile::Find(std::string_view asset, AssetType type) const {
    for (const Entry* each = Find(asset); each && each != entries.data() + entries.size() && each->name == asset;
         ++each)
        if (each->type == type) return each;
    return nullptr;
}

std::string BundleFile::Read(const Entry& entry) const {
    const std::string_view packed = bytes.substr(entry.place, entry.packed);
    if (DigestOf(packed) != entry.digest) throw BundleError(name + ": \"" + entry.name + "\" is damaged");
    switch (entry.codec) {
        case Entry::Codec::Plain:
            return std::string(packed);
        case Entry::Codec::Gzip:
            // A size that nothing earned is no reason to make room for it.
            if (entry.size > kLargestAsset) throw BundleError(name + ": \"" + entry.name + "\" is too large");
            return core::Gunzip(packed, entry.size);
    }
    throw BundleError(name + ": \"" + entry.name + "\" is packed in a way that this app does not know");
}

void BundleFile::CheckAll() const {
    for (const Entry& each : entries) {
        if (DigestOf(bytes.substr(each.place, each.packed)) != each.digest)
            throw BundleError(name + ": \"" + each.name + "\" is damaged");
    }
}

bool BundleFile::BelongsAt(std::string_view path) const {
    constexpr std::string_view kOnItsWay = "_temp";
    if (path.ends_with(kOnItsWay) && !name.ends_with(kOnItsWay)) path.remove_suffix(kOnItsWay.size());
    return core::ToLower(path).ends_with('/' + core::ToLower(name));
}

bool BundleFile::HasWholeLength(const std::string& path) {
    const int file = ::open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0) return false;
    char head[kFixedHead];
    struct stat facts {};
    const bool read = ::read(file, head, sizeof head) == sizeof head && ::fstat(file, &facts) == 0;
    ::close(file);
    return read && std::string_view(head, sizeof head).starts_with(kMagic) &&
           Reader({head + kLengthAt, 8}).Number<std::uint64_t>() == static_cast<std::uint64_t>(facts.st_size);
}

bool BundleFile::BeginsAsOne(const std::string& path) {
    std::string head(kMagic.size(), '\0');
    return std::ifstream(path, std::ios::binary).read(head.data(), std::ssize(head)) && head == kMagic;
}

std::string BundleWriter::Write(std::string_view privateKey) const {
    struct Packed {
        BundleFile::Entry entry;
        std::string bytes;
    };
    std::vector<Packed> packed;
    for (const Asset& each : assets) {
        const bool packedAlready = each.type == AssetType::Texture || each.type == AssetType::Audio;
        std::string bytes = !packedAlready && each.bytes.size() <= kLargestAsset ? core::Gzip(each.bytes) : each.bytes;
        const bool smaller = bytes.size() < each.bytes.size();
        if (!smaller) bytes = each.bytes;
        using enum BundleFile::Entry::Codec;
        packed.push_back(
            {{each.name, each.type, smaller ? Gzip : Plain, 0, bytes.size(), each.bytes.size(), DigestOf(bytes)},
             std::move(bytes)});
    }
    std::ranges::sort(packed, [](const Packed& a, const Packed& b) { return Order(a.entry) < Order(b.entry); });
    const auto same = [](const Packed& a, const Packed& b) { return Order(a.entry) == Order(b.entry); };
    if (const auto twice = std::ranges::adjacent_find(packed, same); twice != packed.end())
        throw std::runtime_error("the bundle " + name + " would have \"" + twice->entry.name + "\" twice");

    std::string names;
    AddText(names, name);
    AddNumber(names, static_cast<std::uint16_t>(dependencies.size()));
    for (const std::string& each : dependencies) AddText(names, each);

    std::size_t directoryLength = 4;
    for (const Packed& each : packed) directoryLength += 2 + each.entry.name.size() + 2 + 3 * 8 + kDigest;
    std::uint64_t end = kFixedHead + 4 + kDigest + names.size() + kSignature + directoryLength;
    std::string directory;
    AddNumber(directory, static_cast<std::uint32_t>(packed.size()));
    for (const Packed& each : packed) {
        AddText(directory, each.entry.name);
        AddNumber(directory, static_cast<std::uint8_t>(each.entry.type));
        AddNumber(directory, static_cast<std::uint8_t>(each.entry.codec));
        AddNumber(directory, end);
        AddNumber(directory, each.entry.packed);
        AddNumber(directory, each.entry.size);
        directory += each.entry.digest;
        end += each.entry.packed;
    }

    std::string file(kMagic);
    AddNumber(file, kFormat);
    AddNumber(file, end);
    AddNumber(file, static_cast<std::uint32_t>(directory.size()));
    file += DigestOf(directory) + names;
    file += core::Ed25519::Sign(file, privateKey);
    file += directory;
    for (const Packed& each : packed) file += each.bytes;
    return file;
}

}  // namespace Resource
