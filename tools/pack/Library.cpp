#include "Library.h"

#include <fmt/core.h>

#include <algorithm>
#include <cstdio>
#include <list>

#include "App.h"
#include "Book.h"
#include "core/Digest.h"
#include "core/Files.h"
#include "core/FolderLock.h"
#include "pictures/OnAllCores.h"

namespace pack {

using core::Files;
using core::Json;

namespace {

// What the last run has published: the record of each book (Book::Finish) with its stamp, by its folder.
constexpr const char* kRecords = ".books.json";
const std::string kStories = std::string(kBookFolder) + "/bookdata/";

Json ReadRecords(const fs::path& content) {
    try {
        return Json::Parse(Files::Read(content / kRecords).value_or("{}"));
    } catch (const core::JsonError&) {
        return Json::Object();  // all is packed anew
    }
}

std::vector<fs::path> FindBooks(const std::vector<fs::path>& shelves) {
    std::vector<fs::path> books;
    for (const fs::path& given : shelves) {
        if (!fs::is_directory(given)) throw std::runtime_error(given.string() + " is no folder");
        const fs::path shelf = fs::canonical(given);
        for (const fs::path& each : fs::exists(shelf / "book.json") ? std::vector{shelf} : Inside(shelf))
            if (fs::is_directory(each) && !std::ranges::count(books, each)) books.push_back(each);
    }
    return books;
}

bool IsWhole(const Json& record, const fs::path& content) {
    return std::ranges::all_of(record["files"].Members(),
                               [&](const Json::Member& file) { return Files::Exists(content / file.key); });
}

// Returns how many books were packed.
std::size_t PackChanged(const std::vector<fs::path>& folders, const Book::Setup& setup, const Json& before,
                        Json& records) {
    std::list<Book> books;
    std::vector<std::pair<fs::path, std::string>> stamps;
    std::vector<Book::Job> jobs;
    for (const fs::path& folder : folders) {
        const std::string stamp = core::Sha256Text(StampOf(folder, Links::Left) + setup.key + setup.gameCommon);
        const Json& last = before[folder.native()];
        records.Set(folder.native(), last);
        if (last.GetText("stamp") == stamp && IsWhole(last, setup.content)) continue;
        std::ranges::move(books.emplace_back(folder, setup).Jobs(), std::back_inserter(jobs));
        stamps.emplace_back(folder, stamp);
    }
    pictures::OnAllCores(jobs.size(), [&](std::size_t i) { jobs[i](); });
    auto book = books.begin();
    for (const auto& [folder, stamp] : stamps) records.Set(folder.native(), book++->Finish().Set("stamp", stamp));
    return books.size();
}

// What a published file goes with: a chapter's older versions stay as long as it has a newer one, and the art that they
// show as long as their book.
std::string OwnerOf(const std::string& path) {
    if (path.starts_with("chapters/")) return path.substr(0, path.rfind('_', path.rfind('_') - 1));
    return path.starts_with(kStories) ? path.substr(0, path.find('/', kStories.size())) : path;
}

void RemoveWhatIsGone(const Json& before, const Json& now, const fs::path& content) {
    std::set<std::string> owners;
    for (const auto& [folder, record] : now.Members())
        for (const auto& [path, digest] : record["files"].Members()) owners.insert(OwnerOf(path));
    std::vector<std::string> published;
    for (const auto& [folder, record] : before.Members())
        for (const auto& [path, digest] : record["files"].Members()) published.push_back(path);
    for (const std::string& folder : {std::string("chapters/"), kStories})
        for (const Files::Entry& each : Files::List(content / folder)) published.push_back(folder + each.name);
    for (const std::string& path : published)
        if (!owners.contains(OwnerOf(path))) Files::Remove(Files::JoinPath(content.native(), path));
}

// Of two places with one name the later one counts.
void PackMaze(const Json& records, const Book::Setup& setup) {
    std::map<fs::path, fs::path> places;
    for (const auto& [folder, record] : records.Members())
        for (const Json& file : record["places"].Items()) places[fs::path(file.TextView()).stem()] = file.TextView();
    std::vector<pictures::Sprite> sprites;
    for (const auto& [name, file] : places) sprites.push_back(setup.drawings.Sprite(file));
    WriteIfChanged(setup.content / kAppFolder / kMazeBundle, AtlasBundle("maze", sprites).Write(setup.key));
}

// The art preview's list begins with the books that were `added`.
void WriteLists(const Json& records, const Json& added, const fs::path& content) {
    std::string renewed;
    for (const auto& [folder, record] : records.Members())
        for (const auto& [path, digest] : record["files"].Members())
            if (!digest.TextView().empty()) renewed += fmt::format("{}|{}\r\n", path, digest.TextView());
    Json previews = Json::Object();
    for (const Json* const list : {&added, &records})
        for (const auto& [folder, record] : list->Members())
            if (record.GetBool("preview")) previews.Set(record.GetText("id"), Json::Object());
    WriteIfChanged(content / "information/md5andfile.txt", renewed);
    WriteIfChanged(content / "preview/bookinfo.txt", Json::Object({{"booklist", previews}}).ToJson());
}

// The app asks for the same files under the name of its platform.
void LinkPlatforms(const fs::path& content) {
    for (const char* platform : {"ios", "win32"})
        if (!fs::is_symlink(content / platform)) fs::create_directory_symlink("android", content / platform);
}

// What is added stands in front of the library.
void TellReplaced(const Json& library, const Json& added) {
    for (const auto& [folder, record] : added.Members())
        for (const auto& [other, replaced] : library.Members())
            if (other != folder && record.Find("id") && record["id"] == replaced["id"])
                fmt::print(stderr,
                           "Mistake: {}/book.json: \"{}\" is the id of {} too, whose place this book takes: give it a "
                           "\"bookId\" of its own\n",
                           folder, record.GetText("id"), other);
}

bool TellFaults(const Json& records) {
    std::vector<std::string> faults;
    std::map<std::string, std::string> folders;  // by id
    for (const auto& [folder, record] : records.Members()) {
        for (const Json& fault : record["faults"].Items()) faults.push_back(fault.ToText());
        if (const auto [first, isNew] = folders.emplace(record.GetText("id"), folder); !isNew && record.Find("id"))
            faults.push_back(fmt::format("{}/book.json: {} has the same bookId", folder, first->second));
    }
    for (const std::string& fault : faults) fmt::print(stderr, "Not packed: {}\n", fault);
    for (const auto& [folder, record] : records.Members())
        for (const Json& mistake : record["mistakes"].Items()) fmt::print(stderr, "Mistake: {}\n", mistake.TextView());
    return faults.empty();
}

}  // namespace

bool Library::Publish(const std::vector<fs::path>& shelves) const {
    pictures::PrepareToDraw();
    const core::FolderLock lock(content);
    const Book::Setup setup{content, PrivateKey(keys), Drawings(drawings), gameCommon};
    const Json before = ReadRecords(content);
    Json records = Json::Object();
    const std::size_t packed = PackChanged(FindBooks(shelves), setup, before, records);

    Json all = base.empty() ? Json::Object() : ReadRecords(base);
    TellReplaced(all, records);
    for (const auto& [folder, record] : records.Members()) all.Set(folder, record);
    const fs::path maze = content / kAppFolder / kMazeBundle;
    if (base.empty()) {
        if (records != before || !fs::exists(maze)) PackMaze(all, setup);
    } else {
        const auto hasPlaces = [](const Json::Member& book) { return book.value["places"].Count() > 0; };
        std::ranges::any_of(records.Members(), hasPlaces) ? PackMaze(all, setup) : void(Files::Remove(maze));
        ListWithOwnMaze(base / kAppFolder, content / kAppFolder, setup.key);
    }
    WriteLists(all, records, content);
    LinkPlatforms(content);
    if (records != before) RemoveWhatIsGone(before, records, content);
    WriteIfChanged(content / kRecords, records.ToJson());
    if (packed > 0) fmt::print("{} of {} books have changed\n", packed, records.Count());
    return TellFaults(records);
}

}  // namespace pack
