#include "Library.h"

#include <fmt/core.h>

#include <algorithm>
#include <cstdio>
#include <list>
#include <utility>

#include "App.h"
#include "Book.h"
#include "core/Digest.h"
#include "core/Files.h"
#include "core/FolderLock.h"
#include "core/Utf.h"
#include "pictures/OnAllCores.h"
#include "resource/bundles/PublisherKey.h"

namespace pack {

using core::Files;
using core::Json;

namespace {

// What the last run has published: the record of each book (Book::Finish) with its stamp, by its folder.
constexpr const char* kRecords = ".books.json";
const std::string kStories = std::string(kBookFolder) + "/bookdata/";
const std::string kPlaces = "maze/";  // of the map, as the books publish them

Json ReadRecords(const fs::path& content) {
    try {
        return Json::Parse(Files::Read(content / kRecords).value_or("{}"));
    } catch (const core::JsonError&) {
        return Json::Object();  // all is packed anew
    }
}

// A link that leads nowhere was a book, and may be one again tomorrow.
std::vector<fs::path> FindBooks(const std::vector<fs::path>& shelves) {
    std::vector<fs::path> books;
    std::error_code unknown;
    for (const fs::path& given : shelves) {
        if (!fs::is_directory(given)) throw std::runtime_error(given.string() + " is no folder");
        const fs::path shelf = fs::canonical(given);
        fs::directory_iterator(shelf, unknown);
        if (unknown) throw std::runtime_error(given.string() + " cannot be read: " + unknown.message());
        for (const fs::path& each : fs::exists(shelf / "book.json", unknown) ? std::vector{shelf} : Inside(shelf))
            if ((fs::is_directory(each, unknown) || !fs::exists(each, unknown)) && !std::ranges::count(books, each))
                books.push_back(each);
    }
    return books;
}

bool IsWhole(const Json& record, const fs::path& content) {
    return std::ranges::all_of(record["files"].Members(),
                               [&](const Json::Member& file) { return Files::Exists(content / file.key); });
}

// Of two books with one id that one has it whose folder has its name, or else the first, as in the server's library.
void ShareOutIds(std::list<Book>& books, std::set<std::string>& ids) {
    std::map<std::string, Book*> owners;
    for (Book& each : books) {
        if (each.Id().empty()) continue;
        const auto [owner, isNew] = owners.emplace(each.Id(), &each);
        if (isNew) continue;
        Book* other = &each;
        if (each.IsNamedById()) std::swap(owner->second, other);
        other->Refuse("\"bookId\": " + owner->second->Name() + " has the same one");
    }
    for (const auto& [id, owner] : owners) ids.insert(id);
}

// Returns how many books were packed.
std::size_t PackChanged(const std::vector<fs::path>& folders, Book::Setup& setup, const Json& before, const Json& base,
                        Json& records) {
    std::map<std::string, Json> editions;  // the last ones, by id
    for (const auto& [folder, record] : before.Members()) editions[record.GetText("id")] = record;
    for (const auto& [folder, record] : base.Members()) setup.ids.insert(record.GetText("id"));
    std::list<Book> books;
    for (const fs::path& folder : folders) {
        Book& book = books.emplace_back(folder, setup);
        book.Follow(book.Id().empty() ? before[book.Name()] : editions[book.Id()]);
    }
    ShareOutIds(books, setup.ids);

    std::vector<std::pair<Book*, std::string>> changed;
    std::vector<Book::Job> jobs;
    for (Book& book : books) {
        std::string facts = book.Stamp() + setup.key + setup.gameCommon;
        for (const std::string& rival : book.Rivals()) facts += "\n" + rival;
        const std::string stamp = core::Sha256Text(facts);
        const Json& last = editions[book.Id()];
        records.Set(book.Name(), last);
        if (!book.Id().empty() && last.GetText("stamp") == stamp && IsWhole(last, setup.content)) continue;
        std::ranges::move(book.Jobs(), std::back_inserter(jobs));
        changed.emplace_back(&book, stamp);
    }
    pictures::OnAllCores(jobs.size(), [&](std::size_t i) { jobs[i](); });

    Book::Shared shared;
    const auto share = [&](const Json& record) {
        for (const auto& [path, digest] : record["shared"].Members())
            shared[path][record.GetText("id")] = digest.ToText();
    };
    for (const auto& [folder, record] : base.Members()) share(record);
    for (const auto& [folder, record] : records.Members()) share(record);
    std::size_t packed = 0;
    for (const auto& [book, stamp] : changed) {
        Json record = book->Finish(shared);
        // A fault may lie elsewhere, in a full disk or in a name that another book has: the next run tries again.
        record.Set("stamp", record["faults"].Count() == 0 ? stamp : "");
        packed += record != before[book->Name()];
        share(record);
        records.Set(book->Name(), std::move(record));
    }
    return packed;
}

// A book's files go with its folder, and art that it no longer has when no text names it any more.
void RemoveWhatIsGone(const Json& before, const Json& now, const fs::path& content) {
    std::set<std::string> ids, files;
    for (const auto& [folder, record] : now.Members()) {
        ids.insert(record.GetText("id"));
        for (const auto& [path, digest] : record["files"].Members()) files.insert(path);
    }
    for (const auto& [folder, record] : before.Members())
        for (const auto& [path, digest] : record["files"].Members())
            if (!path.starts_with("chapters/") && !files.contains(path))
                Files::Remove(Files::JoinPath(content.native(), path));
    for (const std::string& folder : {kStories, std::string("preview/"), std::string(".texts/")})
        for (const Files::Entry& each : Files::List(content / folder))
            if (each.isFolder && !ids.contains(each.name)) Files::Remove(content / folder / each.name);
    for (const Files::Entry& each : Files::List(content / "chapters"))
        if (!ids.contains(ChapterTexts::OwnerOf(each.name).first)) Files::Remove(content / "chapters" / each.name);
}

void PackMaze(const Json& records, const Book::Setup& setup, const fs::path& base) {
    std::map<std::string, fs::path> places;
    for (const auto& [folder, record] : records.Members())
        for (const auto& [path, digest] : record["files"].Members())
            if (path.starts_with(kPlaces))
                places[path] = Files::Exists(setup.content / path) ? setup.content / path : base / path;
    std::vector<pictures::Sprite> sprites;
    for (const auto& [path, file] : places) {
        try {
            sprites.push_back(setup.drawings.Sprite(file));
        } catch (const std::runtime_error&) {  // damaged, as after a power cut: its book brings it again
            Files::Remove(file);
        }
    }
    WriteIfChanged(setup.content / kAppFolder / kMazeBundle, AtlasBundle("maze", sprites).Write(setup.key));
}

// The art preview's list begins with the books that were `added`.
void WriteLists(const Json& records, const Json& added, const fs::path& content) {
    std::string renewed;
    std::map<std::string_view, std::string_view> digests;  // an added book may have replaced the file
    for (const auto& [folder, record] : records.Members())
        for (const auto& [path, digest] : record["files"].Members()) digests[path] = digest.TextView();
    for (const auto& [folder, record] : records.Members())
        for (const auto& [path, ignored] : record["files"].Members())
            if (const std::string_view digest = std::exchange(digests[path], {}); !digest.empty())
                renewed += fmt::format("{}|{}\r\n", path, digest);
    Json previews = Json::Object();
    for (const Json* const list : {&added, &records})
        for (const auto& [folder, record] : list->Members())
            if (record.GetBool("preview")) previews.Set(record.GetText("id"), Json::Object());
    WriteIfChanged(content / "information/md5andfile.txt", renewed);
    WriteIfChanged(content / "preview/bookinfo.txt", Json::Object({{"booklist", previews}}).ToJson());
}

void WriteEditions(const Json& records, const fs::path& content) {
    std::set<std::string> names;
    for (const auto& [folder, record] : records.Members()) {
        if (record["edition"].IsNull()) continue;
        const std::string name = record.GetText("id") + ".json";
        names.insert(name);
        WriteIfChanged(content / ".editions" / name, record["edition"].ToJson());
    }
    for (const Files::Entry& each : Files::List(content / ".editions"))
        if (!names.contains(each.name)) Files::Remove(content / ".editions" / each.name);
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
    for (const auto& [folder, record] : records.Members())
        for (const Json& fault : record["faults"].Items()) faults.push_back(fault.ToText());
    for (const std::string& fault : faults) fmt::print(stderr, "Not packed: {}\n", fault);
    for (const auto& [folder, record] : records.Members())
        for (const Json& mistake : record["mistakes"].Items()) fmt::print(stderr, "Mistake: {}\n", mistake.TextView());
    return faults.empty();
}

}  // namespace

bool Library::Publish(const std::vector<fs::path>& shelves) const {
    pictures::PrepareToDraw();
    const core::FolderLock lock(content);
    Book::Setup setup{content, PrivateKey(keys), Drawings(drawings), gameCommon, {}};
    // Of what cannot be packed the last edition is opened.
    Resource::PublisherKey::Trust(
        core::FromBase64(core::Trim(Files::Read(keys / "publisher.key").value_or(""))).value_or(""));
    const Json before = ReadRecords(content);
    Json records = Json::Object(), all = base.empty() ? Json::Object() : ReadRecords(base);
    const std::size_t packed = PackChanged(FindBooks(shelves), setup, before, all, records);

    TellReplaced(all, records);
    for (const auto& [folder, record] : records.Members()) all.Set(folder, record);
    const fs::path maze = content / kAppFolder / kMazeBundle;
    if (base.empty()) {
        if (records != before || !fs::exists(maze)) PackMaze(all, setup, base);
    } else {
        const auto hasPlaces = [](const Json::Member& book) {
            return std::ranges::any_of(book.value["files"].Members(),
                                       [](const Json::Member& file) { return file.key.starts_with(kPlaces); });
        };
        std::ranges::any_of(records.Members(), hasPlaces) ? PackMaze(all, setup, base) : void(Files::Remove(maze));
        ListWithOwnMaze(base / kAppFolder, content / kAppFolder, setup.key);
    }
    WriteLists(all, records, content);
    LinkPlatforms(content);
    if (records != before) RemoveWhatIsGone(before, records, content);
    WriteEditions(records, content);
    WriteIfChanged(content / kRecords, records.ToJson());
    if (packed > 0) fmt::print("{} of {} books have changed\n", packed, records.Count());
    return TellFaults(records);
}

}  // namespace pack
