#pragma once

// What all kinds of packing share.

#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

namespace pack {

namespace fs = std::filesystem;

// Below the content server's folder. The app's Config names the same versions.
constexpr const char* kAppFolder = "android/UI_10013";
constexpr const char* kBookFolder = "android/BOOK_10017";

// Below the folder of the app: the one bundle that is made from the books. The app's list takes it as it lies.
constexpr const char* kMazeBundle = "atlas/maze";

// Below the content folder, and hidden from readers: the record of each book's edition, and what is not yet out.
const std::string kEditions = ".editions", kWaiting = ".waiting";
const std::string kPlaces = "maze/";  // of the map: each book publishes its own, and the library joins them

bool EndsIn(const fs::path& file, std::initializer_list<std::string_view> endings);  // in any case

std::string Shown(const fs::path& path);  // as messages and the record of a book can have it
// With its name, throws when it is missing, no file, cut short, or larger than any device takes.
std::string ReadFile(const fs::path& file);
std::string ReadText(const fs::path& file);  // also when it is empty or no UTF-8; without an editor's mark
bool WriteIfChanged(const fs::path& file, const std::string& bytes);
std::vector<fs::path> Inside(const fs::path& folder);  // sorted, without what is hidden; nothing when it is no folder

// Why nothing of a book may open this; empty when it is a file or a folder of the book, or missing. A link may name
// another file of the book. What one names outside of it would be published: a key, or a whole disk.
std::string WhyClosed(const fs::path& book, const fs::path& path);
// What may be opened in one of the book's folders: of those for characters and atlases the folders, else the files.
std::vector<fs::path> InsideBook(const fs::path& book, const fs::path& folder);
std::int64_t ChangedAt(const fs::path& path);  // in seconds since 1970, and never in the future

// Another text whenever a file of the folder, or this program, has changed. Reads none of them.
enum class Links { Followed, Left };  // those in the folder
std::string StampOf(const fs::path& folder, Links links = Links::Followed);

// Throws when other keys have signed what lies in `app`, the folder of the app's bundles: readers' apps know only
// those. Where nothing is out, and the folder has no keys, a pair is made. Bundles that it has signed can be opened
// now.
std::string PrivateKey(const fs::path& keys, const fs::path& app);
fs::path PrivateKeyFile(const fs::path& keys);

}  // namespace pack
