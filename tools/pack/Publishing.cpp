/*
 * Reads the files of a book, tells why one cannot be used, and loads or makes the keys that
 * bundles are signed with. Reasons travel as text, and an empty one means that nothing was found
 * wrong: ReadFile turns the others into exceptions, while InsideBook silently drops the entries
 * that have one. StampOf lists folders through Inside as well, so names that begin with a dot do
 * not count there either.
 */
#include "Publishing.h"

#include <fmt/core.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstring>
#include <stdexcept>

#include "core/Digest.h"
#include "core/Ed25519.h"
#include "core/Files.h"
#include "core/FolderLock.h"
#include "core/Utf.h"
#include "resource/bundles/BundleFile.h"
#include "resource/bundles/PublisherKey.h"

namespace pack {

using core::Files;

namespace {

// In MB; a device takes less.
constexpr std::uintmax_t kLargestFile = 1024, kLargestText = 16;

// Empty also for a folder, and when there is nothing.
std::string WhyUnreadable(const fs::path& path) {
    std::error_code error;
    const fs::file_status status = fs::status(path, error);
    if (status.type() == fs::file_type::not_found || fs::is_directory(status)) return "";
    if (error) return error.message();
    if (!fs::is_regular_file(status)) return "it is neither a file nor a folder";  // at a pipe one may wait for ever
    const bool isText = EndsIn(path, {".json", ".txt", ".script"});
    // In whole MB, rounded down: a text of 16777216 bytes gives 16 and is refused, one byte less
    // gives 15 and passes. A failed file_size returns the greatest number, hence the look at the
    // error below.
    const std::uintmax_t size = fs::file_size(path, error) >> 20, most = isText ? kLargestText : kLargestFile;
    return !error && size >= most ? fmt::format("it has {} MB, and may have {}", size, most) : "";
}

// The decoders take such a JPEG or .wav, and show and play a part of it.
bool IsCut(std::string_view bytes) {
    if (bytes.starts_with("\xff\xd8")) {  // a phone puts a thumbnail in front of the picture, and a film behind it
        const auto number = [&](std::size_t at) { return static_cast<unsigned char>(bytes[at]); };
        std::size_t at = 2;
        // Steps over whole segments up to the start of the scan, so the end mark of a thumbnail is
        // not taken for that of the picture. A length counts its own two bytes but not the marker:
        // FF E0 00 10 at 2 leads to 2 + 2 + 16 = 20.
        while (at + 3 < bytes.size() && number(at + 1) != 0xda)
            at += number(at + 1) == 0xff ? 1 : 2 + (number(at + 2) << 8 | number(at + 3));
        return bytes.find("\xff\xd9", at) == bytes.npos;
    }
    // A whole file of 1000 bytes states 992; when 600 are left, 992 > 600 shows the cut. From 1
    // GiB on, the number is taken for a placeholder and not for a size.
    std::uint32_t stated = 0;  // of its bytes, all but the first 8; who wrote into a pipe did not know, and wrote more
    if (bytes.starts_with("RIFF") && bytes.size() > 8) std::memcpy(&stated, &bytes[4], sizeof stated);
    return stated > bytes.size() && stated < kLargestFile << 20;
}

// Adds a line per file and none for a folder, so an empty folder leaves no trace. The time is that
// of the last status change, which new rights move too. A link that is not followed gives its own
// facts and is not entered.
void AddFacts(const fs::path& path, Links links, std::string& facts) {
    struct stat about {};
    if ((links == Links::Followed ? ::stat : ::lstat)(path.c_str(), &about) != 0) return;
    if (S_ISDIR(about.st_mode)) {
        for (const fs::path& each : Inside(path)) AddFacts(each, links, facts);
        return;
    }
    facts += fmt::format("{} {} {}.{}\n", path.native(), about.st_size, about.st_ctim.tv_sec, about.st_ctim.tv_nsec);
}

}  // namespace

bool EndsIn(const fs::path& file, std::initializer_list<std::string_view> endings) {
    return std::ranges::count(endings, core::ToLower(file.extension().native())) > 0;
}

std::string Shown(const fs::path& path) { return core::ToUtf8(core::ToUtf16(path.native())); }

// The reasons are asked for first, so a pipe or an oversized file is refused before it is opened.
// As fail always throws, bytes has a value after it.
std::string ReadFile(const fs::path& file) {
    const auto fail = [&](const std::string& why) { throw std::runtime_error(Shown(file) + ": " + why); };
    if (const std::string why = WhyUnreadable(file); !why.empty()) fail(why);
    std::optional<std::string> bytes = Files::Read(file);
    if (!bytes) fail("it is missing");
    if (IsCut(*bytes)) fail("it is cut short");
    return std::move(*bytes);
}

std::string ReadText(const fs::path& file) {
    std::string text(core::WithoutMark(ReadFile(file)));
    if (text.empty() && !EndsIn(file, {".json"}))  // a draft may be empty
        throw std::runtime_error(Shown(file) + ": it is empty; if it shall be, write a comment into it");
    const std::string sound = core::ToUtf8(core::ToUtf16(text));
    const auto wrong = std::ranges::mismatch(text, sound).in1;
    if (wrong != text.end())
        throw std::runtime_error(
            fmt::format("{}: line {}: a letter is not saved as UTF-8; save the file in that encoding", Shown(file),
                        1 + std::count(text.begin(), wrong, '\n')));
    return text;
}

// Returns whether it wrote. A missing file has no value, which differs even from empty bytes, so
// an empty file is made too.
bool WriteIfChanged(const fs::path& file, const std::string& bytes) {
    if (Files::Read(file) == bytes) return false;
    Files::Write(file, bytes, Files::Access::Normal, Files::Flush::Later);
    return true;
}

std::vector<fs::path> Inside(const fs::path& folder) {
    std::vector<fs::path> found;
    std::error_code error;
    // An error, as from a missing folder, ends the loop without a throw, and what was found until
    // then is returned.
    for (fs::directory_iterator each(folder, error), end; !error && each != end; each.increment(error))
        if (!each->path().filename().native().starts_with('.')) found.push_back(each->path());
    std::ranges::sort(found);
    return found;
}

std::string WhyClosed(const fs::path& book, const fs::path& path) {
    if (core::ToUtf8(core::ToUtf16(path.native())) != path.native())
        return "a letter in its name is no UTF-8; give it another name";
    std::error_code error;
    const fs::path top = fs::canonical(book, error), real = fs::weakly_canonical(path, error);
    if (error == std::errc::too_many_symbolic_link_levels) return "it is a link to itself";
    if (error && error != std::errc::permission_denied) return error.message();
    // Compared by whole parts, not letters: /books/a is no beginning of /books/ab/x. The path lies
    // in the book when all parts of top are matched.
    if (!error && std::ranges::mismatch(top, real).in1 != top.end())
        return "it is a link that leads out of the book; put a copy in its place";
    // Of the errors, only a denied permission gets this far. A folder needs X_OK too, or its
    // entries cannot be reached.
    if (error || (::access(path.c_str(), fs::is_directory(path, error) ? R_OK | X_OK : R_OK) != 0 && errno == EACCES))
        return "you have no right to read it";
    return WhyUnreadable(path);
}

std::vector<fs::path> InsideBook(const fs::path& book, const fs::path& folder) {
    const bool hasFolders = folder == book / "characters" || folder == book / "atlases";
    std::vector<fs::path> found = Inside(folder);
    std::erase_if(found, [&](const fs::path& each) {
        // WhyClosed goes first, since this is_directory throws when the path cannot be examined.
        return !WhyClosed(book, each).empty() || fs::is_directory(each) != hasFolders;
    });
    return found;
}

// In seconds since 1970. A time in the future, as from a wrong clock, counts as now; a missing
// path throws.
std::int64_t ChangedAt(const fs::path& path) {
    const auto time =
        std::chrono::file_clock::to_sys(std::min(fs::last_write_time(path), fs::file_time_type::clock::now()));
    return std::chrono::duration_cast<std::chrono::seconds>(time.time_since_epoch()).count();
}

// The program's own file goes in first, so another build gives another stamp for an unchanged
// folder. Contents are not read.
std::string StampOf(const fs::path& folder, Links links) {
    std::string facts;
    AddFacts("/proc/self/exe", Links::Followed, facts);
    AddFacts(folder / "", links, facts);  // with a slash behind it, the folder itself is followed in any case
    return core::Md5Text(facts);
}

fs::path PrivateKeyFile(const fs::path& keys) { return keys / "publisher.private"; }

// A damaged one is nobody's.
static bool IsSignedByOthers(const fs::path& bundle) {
    try {
        Resource::BundleFile::FromBytes(Files::Read(bundle).value_or(""));
    } catch (const Resource::ForeignBundle&) {
        return true;
    } catch (const Resource::BundleError&) {
    }
    return false;
}

std::string PrivateKey(const fs::path& keys, const fs::path& app) {
    // Held until the return, so two runs at once cannot both find no key and make two pairs.
    const core::FolderLock lock(keys);
    const std::string secret = PrivateKeyFile(keys);
    core::Ed25519::KeyPair pair;
    const std::optional<std::string> known = Files::Read(secret);
    if (known) {
        pair.privateKey = core::FromBase64(core::Trim(*known)).value_or("");
        pair.publicKey = core::Ed25519::PublicKeyOf(pair.privateKey);
        if (pair.publicKey.empty()) throw std::runtime_error(secret + " is no key");
    } else {
        // A store's keys may lie beside them, as android/upload.jks.
        if (fs::is_regular_file(keys / "android") || fs::exists(keys / kAppFolder))
            throw std::runtime_error(keys.native() + " has what everybody can fetch: let the keys lie elsewhere");
        pair = core::Ed25519::MakeKeys();
    }
    // Has to come before the bundles are checked, as they are held against this key. A new pair is
    // still only in memory, so if the check throws, no key is left behind.
    Resource::PublisherKey::Trust(pair.publicKey);
    // The first comes with the app's bundles, the other with the books.
    for (const char* each : {"android", kMazeBundle})
        if (IsSignedByOthers(app / each))
            throw std::runtime_error(fmt::format(
                "{0} {1}. Readers' apps open only what the key that they know has signed: bring that file "
                "from the computer that published last. If you have, or it is lost, or you only try the "
                "program out, delete {2} and try again. When it is lost, readers need an app whose "
                "publisherKey is the new publisher.key, and open no book before",
                secret, known ? "is another key than that of " + app.native() : "is missing", app.native()));
    // The private one last: once it is there, the pair counts as made. A build machine may have that alone, and only to
    // read.
    if (::access(keys.c_str(), W_OK) == 0)
        WriteIfChanged(keys / "publisher.key", core::ToBase64(pair.publicKey) + "\n");
    if (!known) {
        Files::Write(secret, core::ToBase64(pair.privateKey) + "\n", Files::Access::Private);
        fmt::print(
            "Made keys for a first edition, in {}. If you already have readers, bring the keys and content of their "
            "edition here instead\n",
            keys.native());
    }
    return pair.privateKey;
}

}  // namespace pack
