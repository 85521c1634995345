/*
 * Gives scripts the map `io`, with a clock, conversion between text and bytes, reading and writing
 * of whole files, and work on folders. Texts are UTF-8 inside the program; Encode and Decode use
 * iconv when a script names another encoding. Reading a text goes from PathOf through ReadFile to
 * Decode, and writing one goes through Encode to WriteFile. Byte arrays and lists of texts are
 * made and read by HostBridge, while Load fills the map and offers it to scripts.
 */
#include "script/library/LibraryIO.h"

#include <iconv.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <filesystem>
#include <fstream>

#include "core/Files.h"
#include "core/Utf.h"
#include "script/HostBridge.h"
#include "script/library/Functions.h"
#include "script/values/Map.h"

namespace Quelba {
namespace {

namespace files = std::filesystem;

// --- Text encodings

// Names that the conversion library would understand otherwise: with a byte-order mark, or not at all.
std::string EncodingName(const ScriptValue& value) {
    // Upper case first, so that "utf8" and "Utf-8" both end as "UTF-8", the exact spelling that
    // Encode and Decode compare with to skip the conversion.
    const std::string name = core::ToUpper(value.ToUtf8());
    // It would take no name for the device's own encoding.
    if (name.empty()) throw HostException("A text encoding needs a name");
    if (name == "UTF8") return "UTF-8";
    if (name == "UTF-16" || name == "UNICODE") return "UTF-16LE";
    if (name == "UNICODEFFFE") return "UTF-16BE";
    if (name == "UTF-32") return "UTF-32LE";
    return name;
}

// Owns one iconv descriptor and closes it at the end. It cannot be copy-constructed, since two
// owners would close the same descriptor.
class Recoder {
public:
    Recoder(const std::string& to, const std::string& from) : state(iconv_open(to.c_str(), from.c_str())) {
        if (state == reinterpret_cast<iconv_t>(-1)) {
            // One side is UTF-8 in both uses below, so the other one is the name that the script
            // gave. Throwing here also keeps the destructor from running on the invalid
            // descriptor.
            throw HostException("No text encoding has this name: " + (to == "UTF-8" ? from : to));
        }
    }
    ~Recoder() { iconv_close(state); }
    Recoder(const Recoder&) = delete;

    // Converts as far as possible and gives the number of bytes that it read.
    size_t Convert(std::string_view bytes, std::string& out) {
        char* from = const_cast<char*>(bytes.data());
        size_t left = bytes.size();
        for (;;) {
            char buffer[4096];
            char* to = buffer;
            size_t room = sizeof buffer;
            const size_t result = iconv(state, &from, &left, &to, &room);
            // errno is read before append, which could change it. A full buffer only means another
            // round; success, an invalid character or an incomplete one at the end all stop the
            // loop, and what was converted until then is kept.
            const bool isFull = result == static_cast<size_t>(-1) && errno == E2BIG;
            out.append(buffer, to);
            if (!isFull) return bytes.size() - left;
        }
    }

private:
    iconv_t state;
};

std::string Encode(const std::string& text, const std::string& encoding) {
    if (encoding == "UTF-8") return text;
    Recoder recoder(encoding, "UTF-8");
    std::string bytes;
    // Convert stops at a character that the encoding lacks; it is stepped over and "?" written
    // through the same recoder, so in the target's own form. "a€b" for ISO-8859-1: one byte is
    // read, at moves from 1 to 4 past the three bytes of "€", then "b" is read, and the result is
    // "a?b".
    for (size_t at = 0; (at += recoder.Convert(std::string_view(text).substr(at), bytes)) < text.size();) {
        core::NextCharacter(text, at);
        recoder.Convert("?", bytes);
    }
    return bytes;
}

std::string Decode(const std::string& bytes, const std::string& encoding) {
    if (encoding == "UTF-8") return bytes;
    const size_t unit = encoding.starts_with("UTF-16") ? 2 : encoding.starts_with("UTF-32") ? 4 : 1;
    Recoder recoder("UTF-8", encoding);
    std::string text;
    size_t at = 0;
    while ((at += recoder.Convert(std::string_view(bytes).substr(at), text)) < bytes.size()) {
        text += "\uFFFD";
        // Skips one code unit, but not past the end, where substr would throw. Three bytes of
        // UTF-16LE: two are converted, the odd one becomes U+FFFD, and at is 3, not 4.
        at = std::min(at + unit, bytes.size());
    }
    return text;
}

// The encoding that the argument names, UTF-8 when there is none.
std::string Encoding(const LibraryCall& call, int argument) {
    // Only a missing argument means UTF-8; an explicit null counts as given.
    return call.length > argument ? EncodingName(call[argument]) : "UTF-8";
}

// --- Whole files

// The system would end a path at the character 0, and so take another file for the one that was named.
bool IsPath(const std::string& path) { return path.find('\0') == std::string::npos; }

std::string PathOf(const ScriptValue& value) {
    std::string path = value.ToUtf8();
    if (!IsPath(path)) throw HostException("A path cannot hold the character 0");
    return path;
}

std::string ReadFile(const std::string& path) {
    if (std::optional<std::string> bytes = core::Files::Read(path)) return *std::move(bytes);
    throw HostException("There is no such file: " + path);
}

// Unlike the app's own writes, it makes no folders.
void WriteFile(const std::string& path, const std::string& bytes) {
    std::ofstream file(path, std::ios::binary | std::ios::trunc);
    file.write(bytes.data(), static_cast<std::streamsize>(bytes.size()));
    // Closing writes out what is still buffered, so the test has to come after it to notice a full
    // disk. Errors from opening and writing stay set in the stream and are caught by the same
    // test.
    file.close();
    if (!file) throw HostException("The file cannot be written: " + path);
}

std::string BytesOf(const ScriptValue& value) {
    if (std::optional<std::string> bytes = HostBridge::Current().BytesOf(value.Value())) return *std::move(bytes);
    throw HostException("Bytes are needed here, not " + value.ValueTypeName());
}

// --- Functions

ScriptValue UnixNow(const LibraryCall&) {
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    // Whole milliseconds: 1.5 seconds after the start of 1970 in UTC gives 1500.
    return int64_t{std::chrono::duration_cast<std::chrono::milliseconds>(now).count()};
}

ScriptValue ToString(const LibraryCall& call) { return Decode(BytesOf(call[0]), Encoding(call, 1)); }

ScriptValue ToBytes(const LibraryCall& call) {
    return ScriptValue::CreateValue(HostBridge::Current().MakeBytes(Encode(call[0].ToUtf8(), Encoding(call, 1))));
}

ScriptValue ReadAll(const LibraryCall& call) { return HostBridge::Current().MakeBytes(ReadFile(PathOf(call[0]))); }

ScriptValue WriteAll(const LibraryCall& call) {
    WriteFile(PathOf(call[0]), BytesOf(call[1]));
    return {};
}

ScriptValue ReadAllString(const LibraryCall& call) { return Decode(ReadFile(PathOf(call[0])), Encoding(call, 1)); }

ScriptValue WriteAllString(const LibraryCall& call) {
    // Path, text and encoding are worked out before WriteFile empties the file, so an unknown
    // encoding name leaves the old content in place.
    WriteFile(PathOf(call[0]), Encode(call[1].ToUtf8(), Encoding(call, 2)));
    return {};
}

bool IsFile(const std::string& path) {
    std::error_code error;
    // Links are followed, so a link to a folder is no file. With the error code a missing path
    // does not throw but gives false.
    const files::file_status status = files::status(path, error);
    return IsPath(path) && files::exists(status) && !files::is_directory(status);
}

bool IsDirectory(const std::string& path) {
    std::error_code error;
    return IsPath(path) && files::is_directory(path, error);
}

ScriptValue FileExist(const LibraryCall& call) { return IsFile(call[0].ToUtf8()); }
ScriptValue PathExist(const LibraryCall& call) { return IsDirectory(call[0].ToUtf8()); }

ScriptValue CreatePath(const LibraryCall& call) {
    files::create_directories(PathOf(call[0]));
    return {};
}

ScriptValue DeleteFile(const LibraryCall& call) {
    const std::string path = call[0].ToUtf8();
    // files::remove would delete an empty folder too; this test keeps deleteFile to files. A
    // missing file is no error.
    if (IsFile(path)) files::remove(path);
    return {};
}

// Only an empty folder can be deleted.
ScriptValue DeletePath(const LibraryCall& call) {
    const std::string path = call[0].ToUtf8();
    if (IsDirectory(path)) files::remove(path);
    return {};
}

// "*" stands for any characters, "?" for one.
bool Matches(std::u16string_view name, std::u16string_view pattern) {
    // On a mismatch the last star takes one more character and the comparison resumes behind it.
    // "aab" with "*ab": "a" fits, "b" does not fit the second "a", so the star covers one
    // character, and then "ab" fits.
    size_t at = 0, next = 0;
    size_t star = std::u16string_view::npos, afterStar = 0;  // the last star, and how much of the name it covers
    while (at < name.size()) {
        if (next < pattern.size() && pattern[next] == '*') {
            star = next++;
            afterStar = at;
        } else if (next < pattern.size() && (pattern[next] == '?' || pattern[next] == name[at])) {
            ++next;
            ++at;
        } else if (star != std::u16string_view::npos) {
            next = star + 1;
            at = ++afterStar;
        } else {
            return false;
        }
    }
    // The name is used up, so the rest of the pattern may hold nothing but stars: "a" fits "a**"
    // but not "a?".
    return pattern.find_first_not_of(u'*', next) == std::u16string_view::npos;
}

template <class Iterator>
void Collect(const std::string& folder, const std::u16string& pattern, bool folders, std::vector<std::string>& found) {
    for (const files::directory_entry& entry : Iterator(folder)) {
        if (entry.is_directory() != folders) continue;
        // The pattern is compared with the last part of the path alone, while the result holds the
        // path beginning with the given folder.
        if (Matches(core::ToUtf16(entry.path().filename().string()), pattern)) found.push_back(entry.path().string());
    }
}

ScriptValue List(const LibraryCall& call, bool folders) {
    const std::string folder = PathOf(call[0]);
    const std::u16string pattern = call.length > 1 ? core::ToUtf16(call[1].ToUtf8()) : u"*";
    std::vector<std::string> found;
    if (call[2].IsTrue()) {
        Collect<files::recursive_directory_iterator>(folder, pattern, folders, found);
    } else {
        Collect<files::directory_iterator>(folder, pattern, folders, found);
    }
    // The system lists entries in no fixed order. Sorting compares bytes, so "B" comes before "a".
    std::sort(found.begin(), found.end());
    return HostBridge::Current().MakeTexts(std::move(found));
}

ScriptValue GetFiles(const LibraryCall& call) { return List(call, false); }
ScriptValue GetPaths(const LibraryCall& call) { return List(call, true); }

ScriptValue WorkPath(const LibraryCall&) { return files::current_path().string(); }

// Where the system does not tell them, the list is empty.
ScriptValue LineArgs(const LibraryCall&) {
    std::ifstream file("/proc/self/cmdline", std::ios::binary);
    std::vector<std::string> arguments;
    // Each argument ends with a character 0, so empty arguments in between are kept and none is
    // added at the end.
    for (std::string argument; std::getline(file, argument, '\0');) arguments.push_back(argument);
    return ScriptValue::CreateValue(HostBridge::Current().MakeTexts(std::move(arguments)));
}

const LibraryFunction functions[] = {
    {"unixNow", Reads<UnixNow>},
    {"toString", Handle<ToString>},
    {"toBytes", Handle<ToBytes>},
    {"readAll", Handle<ReadAll>},
    {"writeAll", Handle<WriteAll>},
    {"readAllString", Handle<ReadAllString>},
    {"writeAllString", Handle<WriteAllString>},
    {"fileExist", Handle<FileExist>},
    {"pathExist", Handle<PathExist>},
    {"createPath", Handle<CreatePath>},
    {"deleteFile", Handle<DeleteFile>},
    {"deletePath", Handle<DeletePath>},
    {"getFiles", Handle<GetFiles>},
    {"getPaths", Handle<GetPaths>},
    {"workPath", Handle<WorkPath>},
    {"lineArgs", Handle<LineArgs>},
};

}  // namespace

// The names become members of the map, and error texts show them with the library's name, as in
// "Quelba.LibraryIO+readAll".
void LibraryIO::Load(Script& script) {
    const HeapRef<ScriptMap> io = script.CreateMap();
    AddFunctions(script, *io, "Quelba.LibraryIO", functions);
    script.OfferGlobal("io", io);  // guests find nothing in it but the clock
}

}  // namespace Quelba
