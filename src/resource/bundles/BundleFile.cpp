/*
 * Reads and writes bundles, be it a mapped file, bytes in memory or a file on its way that is read
 * in pieces. ReadHead takes in the head and has its signature checked; the digest in the head then
 * vouches for the directory that ReadDirectory takes apart, and the digests in the directory vouch
 * for the packed assets. Open and FromBytes stop after the directory, and Read checks an asset
 * when it is asked for. BundleWriter lays out the same format by hand, so a change on one side
 * needs its match on the other.
 */
#include "resource/bundles/BundleFile.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <fstream>
#include <map>
#include <stdexcept>
#include <tuple>

#include "core/Digest.h"
#include "core/Ed25519.h"
#include "core/Gzip.h"
#include "core/Utf.h"
#include "resource/bundles/ArrivingBundle.h"
#include "resource/bundles/PublisherKey.h"

namespace Resource {

namespace {

constexpr std::string_view kMagic = "VRLB";
constexpr std::uint32_t kFormat = 1;
// 64 MiB. Write leaves larger assets uncompressed, because Read refuses to unpack them.
constexpr std::uint64_t kLargestAsset = 64 << 20;
constexpr std::size_t kDigest = 32, kSignature = 64, kHash = 16;
constexpr std::size_t kLengthAt = 8, kFixedHead = 16;  // where the length of the file stands, and what is behind it
// Byte 20: magic (4), format (4), length of the file (8) and length of the directory (4) stand
// before it. HashOf cuts the digest out by this place.
constexpr std::size_t kDigestAt = kFixedHead + 4;

std::string DigestOf(std::string_view bytes) {
    core::Digest digest(core::Digest::Kind::Sha256);
    digest.Add(bytes);
    return digest.Finish();
}

// Walks through bytes that it does not own, so they must outlive it and the views that Bytes
// gives.
class Reader {
public:
    explicit Reader(std::string_view bytes) : bytes(bytes) {}

    std::string_view Bytes(std::size_t count) {
        // The place never passes the end, so this subtraction cannot wrap, while adding a huge
        // count to the place could.
        if (count > bytes.size() - at) throw BundleError("the bundle is cut short");
        at += count;
        return bytes.substr(at - count, count);
    }
    template <class T>
    T Number() {
        // Goes from the last byte to the first, whatever the order of the processor: 01 02 as u16
        // gives 2, then 2 << 8 | 1 = 513.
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
    // The length is stored in 16 bits; a longer text would be cut to its low bits and shift all
    // that follows.
    if (text.size() > 0xFFFF) throw BundleError("a name in a bundle is too long");
    AddNumber(to, static_cast<std::uint16_t>(text.size()));
    to += text;
}

// The order of the directory, by name and then type. It holds references, so the entry must
// outlive the result.
auto Order(const BundleFile::Entry& entry) { return std::tie(entry.name, entry.type); }

struct Head {
    std::uint64_t length = 0;  // of the file
    std::string name, directoryDigest;
    std::vector<std::string> dependencies{};
    std::size_t directory = 0, directoryLength = 0;  // where it begins
};

// The start must begin at byte 0 of the file, since the directory's place is counted from it, and
// must reach past the signature. More bytes behind that do no harm.
Head ReadHead(std::string_view start) {
    Reader reader(start);
    if (reader.Bytes(kMagic.size()) != kMagic) throw BundleError("it begins like another kind of file");
    if (reader.Number<std::uint32_t>() != kFormat) throw BundleError("its format is not known to this app");
    Head head;
    head.length = reader.Number<std::uint64_t>();
    head.directoryLength = reader.Number<std::uint32_t>();
    head.directoryDigest = reader.Bytes(kDigest);
    head.name = reader.Text();
    for (int left = reader.Number<std::uint16_t>(); left > 0; --left) head.dependencies.push_back(reader.Text());
    // Taken before the signature is read, so that it ends with the last dependency.
    const std::string_view signedPart = start.substr(0, reader.Place());
    if (!PublisherKey::Fits(reader.Bytes(kSignature), signedPart))
        throw ForeignBundle("it was not signed by the publisher");
    head.directory = reader.Place();
    return head;
}

std::vector<BundleFile::Entry> ReadDirectory(std::string_view text, std::string_view digest, std::uint64_t length) {
    // Comes before any parsing: the digest is from the signed head, so what is parsed below is
    // what was signed.
    if (DigestOf(text) != digest) throw BundleError("its directory is damaged");
    Reader directory(text);
    std::vector<BundleFile::Entry> entries;
    for (auto left = directory.Number<std::uint32_t>(); left > 0; --left) {
        BundleFile::Entry entry;
        entry.name = directory.Text();
        entry.type = static_cast<AssetType>(directory.Number<std::uint8_t>());
        // An unknown codec is let through here, and Read throws for it, so the other assets of the
        // bundle stay readable.
        entry.codec = static_cast<BundleFile::Entry::Codec>(directory.Number<std::uint8_t>());
        entry.place = directory.Number<std::uint64_t>();
        entry.packed = directory.Number<std::uint64_t>();
        entry.size = directory.Number<std::uint64_t>();
        entry.digest = directory.Bytes(kDigest);
        // Written as a subtraction so that a huge length cannot wrap around: in a file of 1000
        // bytes, place 900 allows 100 packed bytes and 101 throws.
        if (entry.place > length || entry.packed > length - entry.place)
            throw BundleError("its directory leads out of the file");
        entries.push_back(std::move(entry));
    }
    return entries;
}

// Upper and lower case count as the same. The slash in front keeps "mytext/const" from passing for
// "text/const", and "files/text/const_temp" passes for it because the ending is taken off first.
bool IsNameFor(std::string_view path, const std::string& name) {
    constexpr std::string_view kOnItsWay = "_temp";
    if (path.ends_with(kOnItsWay) && !name.ends_with(kOnItsWay)) path.remove_suffix(kOnItsWay.size());
    return core::ToLower(path).ends_with('/' + core::ToLower(name));
}

}  // namespace

BundleRef BundleFile::Open(const std::string& path) {
    // The constructor is private, which std::make_shared could not call.
    const std::shared_ptr<BundleFile> bundle(new BundleFile);
    const int file = ::open(path.c_str(), O_RDONLY | O_CLOEXEC);
    // Not a BundleError: here the device may be to blame rather than the file.
    if (file < 0) throw std::runtime_error(path + " cannot be opened: " + std::strerror(errno));
    struct stat facts {};
    // A folder or an empty file ends here; a mapping of length 0 would fail anyway.
    const bool known = ::fstat(file, &facts) == 0 && S_ISREG(facts.st_mode) && facts.st_size > 0;
    const auto size = static_cast<std::size_t>(facts.st_size);
    // The mapping stays valid after the descriptor is closed.
    void* const start = known ? ::mmap(nullptr, size, PROT_READ, MAP_PRIVATE, file, 0) : MAP_FAILED;
    ::close(file);
    if (start == MAP_FAILED) throw BundleError(path + " is no bundle");
    // Set before Parse, so that the destructor unmaps the file when Parse throws.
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
    // Only after the move, since the view must point into the bundle's own string; a short string
    // changes its address when moved.
    bundle->bytes = bundle->held;
    bundle->Parse();
    return bundle;
}

BundleFile::~BundleFile() {
    // The view still has the mapped length, so nothing may shorten it after Open.
    if (mapped) ::munmap(mapped, bytes.size());
}

void BundleFile::Parse() {
    Head head = ReadHead(bytes);
    // Makes the length in the head the real one, so the bounds that ReadDirectory checks against
    // it hold for the bytes in hand.
    if (head.length != bytes.size()) throw BundleError("its length is not the one it was made with");
    name = std::move(head.name);
    dependencies = std::move(head.dependencies);
    directoryDigest = std::move(head.directoryDigest);
    // A directory length that goes past the end gives a shorter piece, which then fails the
    // digest.
    entries = ReadDirectory(bytes.substr(head.directory, head.directoryLength), directoryDigest, head.length);
}

// The directory holds the digest of each asset, so the first 16 bytes of its own digest, 32
// hexadecimal digits, stand for them all.
std::string BundleFile::Hash() const { return core::ToHex(directoryDigest.substr(0, kHash)); }
// Cuts the same 16 bytes out of a finished file without parsing or checking it.
std::string BundleWriter::HashOf(std::string_view written) { return core::ToHex(written.substr(kDigestAt, kHash)); }

const BundleFile::Entry* BundleFile::Find(std::string_view asset) const {
    // The binary search relies on the order by name that Write gives the directory.
    const auto found = std::ranges::lower_bound(entries, asset, {}, &Entry::name);
    return found != entries.end() && found->name == asset ? &*found : nullptr;
}
const BundleFile::Entry* BundleFile::Find(std::string_view asset, AssetType type) const {
    // Entries of one name stand side by side, so the walk starts at the first and ends at another
    // name or behind the last entry.
    for (const Entry* each = Find(asset); each && each != entries.data() + entries.size() && each->name == asset;
         ++each)
        if (each->type == type) return each;
    return nullptr;
}

std::string BundleFile::Read(const Entry& entry) const {
    const std::string_view packed = bytes.substr(entry.place, entry.packed);
    // The digest is of the packed bytes, so damaged data never reaches Gunzip.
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

// Hashes the packed bytes without unpacking them, so it needs no room for the contents.
void BundleFile::CheckAll() const {
    for (const Entry& each : entries) {
        if (DigestOf(bytes.substr(each.place, each.packed)) != each.digest)
            throw BundleError(name + ": \"" + each.name + "\" is damaged");
    }
}

bool BundleFile::BelongsAt(std::string_view path) const { return IsNameFor(path, name); }

bool BundleFile::HasWholeLength(const std::string& path) {
    const int file = ::open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0) return false;
    char head[kFixedHead];
    struct stat facts {};
    // A file of fewer than 16 bytes fails here, before the unfilled head is looked at.
    const bool read = ::read(file, head, sizeof head) == sizeof head && ::fstat(file, &facts) == 0;
    ::close(file);
    // Compares the length at byte 8 with the size on disk. Neither the signature nor a digest is
    // checked here; that is left to Check and Open.
    return read && std::string_view(head, sizeof head).starts_with(kMagic) &&
           Reader({head + kLengthAt, 8}).Number<std::uint64_t>() == static_cast<std::uint64_t>(facts.st_size);
}

bool BundleFile::BeginsAsOne(const std::string& path) {
    std::string head(kMagic.size(), '\0');
    // A file shorter than the magic makes the read fail, which counts as no.
    return std::ifstream(path, std::ios::binary).read(head.data(), std::ssize(head)) && head == kMagic;
}

// --- On its way

namespace {

// Gives fewer bytes than asked for at the end of the file, and none when the place cannot be
// reached.
std::string PieceOf(std::ifstream& file, std::uint64_t place, std::uint64_t most) {
    std::string piece(most, '\0');
    // An earlier read that met the end has left the stream in a failed state, in which the next
    // one would read nothing.
    file.clear();
    file.seekg(static_cast<std::streamoff>(place)).read(piece.data(), std::ssize(piece));
    piece.resize(static_cast<std::size_t>(file.gcount()));
    return piece;
}

Head HeadOf(std::ifstream& file, const std::string& path) {
    // The head with its signature must fit into 64 KiB; a longer one counts as cut short.
    constexpr std::uint64_t kLongest = 64 << 10;
    Head head = ReadHead(PieceOf(file, 0, kLongest));
    if (!IsNameFor(path, head.name)) throw BundleError("it is another one, " + head.name);
    return head;
}

// Hashes at most 1 MiB at a time, so a large asset is not held in memory: 2.5 MiB take three
// pieces.
std::string DigestOf(std::ifstream& file, const BundleFile::Entry& entry) {
    constexpr std::uint64_t kAtATime = 1 << 20;
    core::Digest digest(core::Digest::Kind::Sha256);
    for (std::uint64_t done = 0; done < entry.packed;) {
        const std::string piece = PieceOf(file, entry.place + done, std::min(entry.packed - done, kAtATime));
        // The file ended early. Without this the loop would not end; with it the digest covers too
        // little and does not match.
        if (piece.empty()) break;
        digest.Add(piece);
        done += piece.size();
    }
    return digest.Finish();
}

}  // namespace

void ArrivingBundle::Check(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    // The signature and the name come first, then the length, and the digests of the assets, which
    // read the most, last.
    const Head head = HeadOf(file, path);
    if (!BundleFile::HasWholeLength(path)) throw BundleError("its length is not the one it was made with");
    const std::string directory = PieceOf(file, head.directory, head.directoryLength);
    for (const BundleFile::Entry& each : ReadDirectory(directory, head.directoryDigest, head.length))
        if (DigestOf(file, each) != each.digest) throw BundleError("\"" + each.name + "\" is damaged");
}

std::int64_t ArrivingBundle::MayHave(const std::string& path) {
    try {
        std::ifstream file(path, std::ios::binary);
        // The length that the signed head claims, not what has arrived so far, and at most
        // kLargest. A missing file or one without its full head yet gives 0.
        return static_cast<std::int64_t>(std::min(HeadOf(file, path).length, kLargest));
    } catch (const BundleError&) {
        return 0;
    }
}

std::string BundleWriter::Write(std::string_view privateKey) const {
    struct Packed {
        BundleFile::Entry entry;
        std::string bytes;
    };
    std::vector<Packed> packed;
    for (const Asset& each : assets) {
        const bool packedAlready = each.type == AssetType::Texture || each.type == AssetType::Audio;
        // Pictures and sounds are compressed in their own formats already.
        std::string bytes = !packedAlready && each.bytes.size() <= kLargestAsset ? core::Gzip(each.bytes) : each.bytes;
        const bool smaller = bytes.size() < each.bytes.size();
        // Gzip is kept only when it saves something; otherwise the asset stays plain and Read need
        // not unpack it.
        if (!smaller) bytes = each.bytes;
        using enum BundleFile::Entry::Codec;
        // Braces are evaluated from left to right, so the size and digest are taken before the
        // bytes are moved away. The place is still 0 here; the directory gets the real one below.
        packed.push_back(
            {{each.name, each.type, smaller ? Gzip : Plain, 0, bytes.size(), each.bytes.size(), DigestOf(bytes)},
             std::move(bytes)});
    }
    // Find searches by this order, and it makes the file independent of the order in which assets
    // were added. It also puts equal ones side by side for the search for doubles; one name with
    // two types is allowed.
    std::ranges::sort(packed, [](const Packed& a, const Packed& b) { return Order(a.entry) < Order(b.entry); });
    const auto same = [](const Packed& a, const Packed& b) { return Order(a.entry) == Order(b.entry); };
    if (const auto twice = std::ranges::adjacent_find(packed, same); twice != packed.end())
        throw std::runtime_error("the bundle " + name + " would have \"" + twice->entry.name + "\" twice");

    std::string names;
    AddText(names, name);
    AddNumber(names, static_cast<std::uint16_t>(dependencies.size()));
    for (const std::string& each : dependencies) AddText(names, each);

    // Reckoned beforehand, since the places in the directory count from the start of the file. It
    // must match what the loop below adds: 4 for the number of assets, then 68 for "language": 2 +
    // 8 + 2 + 24 + 32.
    std::size_t directoryLength = 4;
    for (const Packed& each : packed) directoryLength += 2 + each.entry.name.size() + 2 + 3 * 8 + kDigest;
    // The place of the first asset at first, and the length of the whole file after the loop. With
    // the name "text/const", no dependencies and the one asset "language" it starts at 16 + 4 + 32
    // + 14 + 64 + 72 = 202.
    std::uint64_t end = kFixedHead + 4 + kDigest + names.size() + kSignature + directoryLength;
    std::string directory;
    AddNumber(directory, static_cast<std::uint32_t>(packed.size()));
    // The keys are views of the digests in packed, which must not grow or be reordered from here
    // on.
    std::map<std::string_view, std::uint64_t> places;  // by digest
    for (Packed& each : packed) {
        const auto [place, isNew] = places.emplace(each.entry.digest, end);
        // The same packed bytes are there already: this entry points to the first place, keeps its
        // packed length and adds nothing to the file.
        if (!isNew) each.bytes.clear();
        AddText(directory, each.entry.name);
        AddNumber(directory, static_cast<std::uint8_t>(each.entry.type));
        AddNumber(directory, static_cast<std::uint8_t>(each.entry.codec));
        AddNumber(directory, place->second);
        AddNumber(directory, each.entry.packed);
        AddNumber(directory, each.entry.size);
        directory += each.entry.digest;
        end += each.bytes.size();
    }

    std::string file(kMagic);
    AddNumber(file, kFormat);
    AddNumber(file, end);
    AddNumber(file, static_cast<std::uint32_t>(directory.size()));
    file += DigestOf(directory) + names;
    // Signs all that stands so far, so the length and the directory's digest must be in place, and
    // nothing may be put before the signature later.
    file += core::Ed25519::Sign(file, privateKey);
    file += directory;
    for (const Packed& each : packed) file += each.bytes;
    return file;
}

}  // namespace Resource
