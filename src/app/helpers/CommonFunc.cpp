/*
 * Builds platform paths, computes checksums of files and tests the characters of texts. The folder
 * parts come from one table, chosen at compile time, and go behind the engine's asset and data
 * folders. The checksums share a reader that hands a file over in pieces, so a large file need not
 * fit into memory. Scripts get SortHostList under the name InsertionSort, while C++ callers use
 * the template in the class.
 */
#include "app/helpers/CommonFunc.h"

#include <fmt/core.h>

#include <fstream>

#include "app/helpers/Extensions.h"
#include "core/Digest.h"
#include "core/Files.h"
#include "core/Utf.h"
#include "engine/Engine.h"
#include "hotfix/ForScripts.h"

namespace Common {

namespace {

// `data` goes behind the asset folder and `persistent` behind the data folder. Both end with a
// slash, so a file name can follow directly.
struct PlatformPaths {
    const char *header, *webHeader, *data, *persistent;
};
#if defined(__ANDROID__)
constexpr PlatformPaths kPaths{"jar:file://", "jar:file://", "!/assets/android/", "/android/"};
#elif defined(__APPLE__)
constexpr PlatformPaths kPaths{"file://", "file://", "/Raw/ios/", "/Raw/ios/"};
#else
// Any other system, Linux too, uses the windows folders.
constexpr PlatformPaths kPaths{"", "file://", "/StreamingAssets/windows/", "/windows/"};
#endif

// False when there is no such file, or it cannot be read to its end.
template <class Use>
bool ForEachPiece(const std::string& fileName, Use use) {
    // A file of 70000 bytes comes as 65536 and 4464. The short last read sets both eof and fail,
    // yet its bytes are still handed over before the loop ends. A file that did not open never
    // reaches eof, which is how the result tells it from an empty one.
    std::ifstream file(fileName, std::ios::binary);
    std::string piece(1 << 16, '\0');
    while (file) {
        file.read(piece.data(), static_cast<std::streamsize>(piece.size()));
        use(std::string_view(piece).substr(0, static_cast<std::size_t>(file.gcount())));
    }
    return file.eof();
}

std::string DigestOf(const std::string& fileName, core::Digest::Kind kind) {
    core::Digest digest(kind);
    const bool exists = ForEachPiece(fileName, [&](std::string_view piece) { digest.Add(piece); });
    // Pieces from before a read error are in the digest already, so it counts only after a full
    // read.
    return exists ? core::ToHex(digest.Finish()) : std::string();
}

bool HasBetween(std::string_view text, char first, char last) {
    return std::ranges::any_of(text, [=](char each) { return each >= first && each <= last; });
}

}  // namespace

std::string CommonFunc::GetAssetsPath(std::string absolutePath) {
    std::ranges::replace(absolutePath, '\\', '/');
    // Without a match `find` gives npos, for which substr would throw; the size is smaller and
    // gives an empty text.
    return absolutePath.substr(std::min(absolutePath.find("Assets"), absolutePath.size()));
}
std::string CommonFunc::GetStreamingAssets(const std::string& path) {
    return engine::Engine::Get().Setup().assetFolder + "/" + path;
}
std::string CommonFunc::GeDataPathHeader() { return kPaths.header; }
std::string CommonFunc::GetWWWDataPathHeader() { return kPaths.webHeader; }
std::string CommonFunc::GetDataPath() { return engine::Engine::Get().Setup().assetFolder + kPaths.data; }
std::string CommonFunc::GetPersistentPath() { return engine::Engine::Get().Setup().dataFolder + kPaths.persistent; }
// Without a '/', npos + 1 wraps around to 0 and the whole name is returned.
std::string CommonFunc::TrimPath(const std::string& origName) { return origName.substr(origName.rfind('/') + 1); }

std::string CommonFunc::CheckAndCreateFolder(std::string path, const std::string& outpath) {
    // Backslashes separate folders only in a path that has no '/'; in a mixed one they stay in the
    // names.
    if (path.find('/') == std::string::npos) std::ranges::replace(path, '\\', '/');
    std::string folder = outpath;
    // Empty parts drop out: "a//b/" gives a, and b in it.
    for (const std::string& part : ::Extensions::ToStringList(path, '/'))
        if (!part.empty()) folder = core::Files::Join(folder, part);
    // Comes after all parts are joined, so a part that throws leaves no folders behind.
    core::Files::MakeFolders(folder);
    return folder;
}

std::uint64_t CommonFunc::GetDirectorySize(const std::string& dirPath) {
    std::uint64_t size = 0;
    for (const core::Files::Entry& each : core::Files::List(dirPath))
        size += each.isFolder ? GetDirectorySize(dirPath + "/" + each.name) : each.size;
    return size;
}

std::string CommonFunc::ComputeMD5(const std::string& fileName) { return DigestOf(fileName, core::Digest::Kind::Md5); }
std::string CommonFunc::ComputeSha1(const std::string& fileName) {
    return DigestOf(fileName, core::Digest::Kind::Sha1);
}
std::string CommonFunc::ComputeCRC32(const std::string& fileName) {
    std::uint32_t sum = 0;
    // The sum so far goes in with each piece, which continues the checksum over the whole file.
    const bool exists = ForEachPiece(fileName, [&](std::string_view piece) { sum = core::Crc32(piece, sum); });
    return exists ? fmt::format("{:08x}", sum) : std::string();
}

bool CommonFunc::IsSpecialChar(std::string_view text) {
    for (std::size_t i = 0; i < text.size();) {
        const char32_t c = core::NextCharacter(text, i);
        // The Chinese range is U+4E00 to U+9FA5, so a space, an underscore or Chinese punctuation
        // counts as special. An empty text does not.
        const bool plain =
            (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= U'一' && c <= U'龥');
        if (!plain) return true;
    }
    return false;
}
// A text without ASCII letters, such as "12" or an empty one, passes both IsUpper and IsLower.
bool CommonFunc::IsUpper(std::string_view name) { return !HasBetween(name, 'a', 'z'); }
bool CommonFunc::IsLower(std::string_view name) { return !HasBetween(name, 'A', 'Z'); }
std::string CommonFunc::GetMD5WithString(std::string_view text) { return core::Md5Text(text); }

core::Time CommonFunc::GetDateTime(std::int64_t) { return std::chrono::sys_days(std::chrono::year(1) / 1 / 1); }

// A script's comparison may do anything, also to the list, so the items are sorted apart from it.
static void SortHostList(const Quelba::ScriptValue& list, const Quelba::ScriptValue& comparison) {
    const core::Any before = Quelba::ToAny(list);
    std::vector<core::Any> items = HotFix::ItemsOf(before);
    const core::Type* const type = before.GetType();
    // Each item moves forward while the comparison puts its neighbour behind it: 3, 1, 2 becomes
    // 1, 3, 2 and then 1, 2, 3. A result of 0 stops it, which keeps equals in order. The indices
    // alone bound the loops, so they end even if the comparison contradicts itself, which
    // std::sort would not allow.
    for (std::size_t i = 0; i < items.size(); ++i)
        for (std::size_t at = i; at > 0 && comparison.call({}, std::span(items).subspan(at - 1, 2)).ToDouble() > 0;
             --at)
            std::swap(items[at - 1], items[at]);
    // Looked up only after the last comparison, and resized, because a comparison may have changed
    // the list's length.
    void* const target = HotFix::HeldBy(list, *type);
    type->Resize(target, items.size());
    for (std::size_t i = 0; i < items.size(); ++i) type->element->Assign(type->At(target, i), items[i].Data());
}

CLASS_MEMBERS(CommonFunc, core::Object, GetAssetsPath, GetStreamingAssets, GeDataPathHeader, GetWWWDataPathHeader,
              GetDataPath, GetPersistentPath, TrimPath, CheckAndCreateFolder, GetDirectorySize, ComputeMD5, ComputeSha1,
              ComputeSHA1, ComputeCRC32, IsSpecialChar, IsUpper, IsLower, GetMD5WithString, GetDateTime,
              NAMED(InsertionSort, &SortHostList))
CLASS_MEMBERS(Extensions, core::Object, IsUpper, IsLower)

}  // namespace Common
