/*
 * Brings the books on the given shelves into the content folder, and takes out those that have
 * gone. Publish works under a lock: it reads the records of the last run, deletes files that none
 * of them names, settles which book has which id, and packs those that have changed. Then it
 * brings what the books share in line with the new records: the maze's atlas, the lists and the
 * platform links. The records by id tie these steps together; `base` may add those of another
 * content folder, which are read but not taken out. The folder kWaiting marks a run that has not
 * come to its end.
 */
#include "Library.h"

#include <fmt/core.h>

#include <algorithm>
#include <cstdio>
#include <list>
#include <utility>

#include "App.h"
#include "Book.h"
#include "Edition.h"
#include "core/Digest.h"
#include "core/Files.h"
#include "core/FolderLock.h"
#include "core/Utf.h"
#include "pictures/OnAllCores.h"

namespace pack {

using core::Files;
using core::Json;

namespace {

const std::string kPreviews = "preview/bookinfo.txt";

// The records of the last run, by the id of their book.
using Editions = std::map<std::string, Json>;

Editions ReadEditions(const fs::path& content) {
    Editions editions;
    for (const fs::path& each : Inside(content / kEditions)) {
        if (each.extension() != ".json") continue;  // a run was ended as it wrote
        try {
            // The text is parsed before the entry is made, so a damaged record leaves none, and
            // DeleteUnnamed then removes its file.
            editions[each.stem()] = Json::Parse(Files::Read(each).value_or(""));
        } catch (const core::JsonError&) {  // it is damaged, and packed anew
        }
    }
    return editions;
}

// A link that leads nowhere was a book, and may be one again tomorrow.
std::vector<fs::path> FindBooks(const std::vector<fs::path>& shelves) {
    std::vector<fs::path> books;
    std::error_code unknown;
    for (const fs::path& given : shelves) {
        if (!fs::is_directory(given)) throw std::runtime_error(given.string() + " is no folder");
        // A shelf that is given by two different paths comes to the same one here, so the count
        // below leaves its books out the second time.
        const fs::path shelf = fs::canonical(given);
        // Opened only for its error: a shelf that cannot be read ends the run here, before Publish
        // has deleted or taken out anything.
        fs::directory_iterator(shelf, unknown);
        if (unknown) throw std::runtime_error(given.string() + " cannot be read: " + unknown.message());
        const std::vector<fs::path> inside = Inside(shelf);
        const auto hasBookJson = [](const fs::path& folder) { return IsThere(folder / "book.json"); };
        // A book may lack its book.json; a shelf may have a folder "chapters".
        const bool isBook =
            hasBookJson(shelf) || (IsThere(shelf / "chapters") && std::ranges::none_of(inside, hasBookJson));
        for (const fs::path& each : isBook ? std::vector{shelf} : inside)
            if ((fs::is_directory(each, unknown) || !fs::exists(each, unknown)) && !std::ranges::count(books, each))
                books.push_back(each);
    }
    return books;
}

void DeleteUnnamed(const Editions& editions, const fs::path& content) {
    // This list belongs to no book, so no record names it, and it would be deleted without this.
    std::set<std::string> named{kPreviews};
    // The folders above each file are named too: covers/a/b.png also names covers/a and covers.
    // The walk below can therefore judge a folder by its own path, and never takes one that holds
    // a named file.
    for (const auto& [id, record] : editions)
        for (const auto& [path, digest] : record["packed"]["files"].Members())
            for (fs::path each = path; !each.empty(); each = each.parent_path()) named.insert(each);
    std::vector<fs::path> unnamed{content / kWaiting};
    for (const fs::path& each : Inside(content / kEditions))
        if (!editions.contains(each.stem()) || each.extension() != ".json") unnamed.push_back(each);
    for (const std::string& top :
         {std::string("audio/cover"), std::string("chapters"), std::string("covers"), std::string("maze"),
          std::string("preview"), std::string("android/picture"), kBookFolder + std::string("/bookdata")}) {
        std::error_code error;
        fs::recursive_directory_iterator each(content / top, error), end;
        for (; !error && each != end; each.increment(error))
            if (!named.contains(each->path().lexically_relative(content))) {
                unnamed.push_back(each->path());
                // The folder goes as a whole, so there is no need to look at what is in it.
                each.disable_recursion_pending();
            }
    }
    // They are removed after the walk, so that no folder vanishes while an iterator is still in
    // it.
    for (const fs::path& each : unnamed) Files::Remove(each);
}

// Of two books with one id that one has it which readers know; the shelves may lie elsewhere today.
void ShareOutIds(std::list<Book>& books, std::set<std::string>& ids) {
    std::map<std::string, Book*> owners;
    for (Book& each : books) {
        if (each.Id().empty()) continue;
        const auto [owner, isNew] = owners.emplace(each.Id(), &each);
        if (isNew) continue;
        Book* other = &each;
        // The higher claim keeps the id, and on a tie the book that was found first. With claims
        // of 1, 3 and 2, the second book displaces the first, and the third is refused against the
        // second. The message comes after the swap, so it names the book that has the id now.
        if (each.Claim() > owner->second->Claim()) std::swap(owner->second, other);
        other->Refuse(
            fmt::format("\"{}\" is the id of {} too: take a copy off the shelf, or give a new book a "
                        "\"bookId\" of its own",
                        each.Id(), owner->second->Name()));
    }
    for (const auto& [id, owner] : owners) ids.insert(id);
}

// The digest of each place of the map by book, as it is once all that have changed are out. Only the `editions` lie in
// `content`, all others in `base`.
Book::Places FindPlaces(const std::vector<Book*>& changed, const Editions& all, const Editions& editions,
                        const fs::path& content, const fs::path& base) {
    Book::Places now, places;
    for (const Book* const book : changed) book->AddPlaces(now);
    // A place counts here for the books whose records name it already. If A has changed and B has
    // not, and both name one path, the path gets A's new digest and, for B, that of the file as it
    // lies there. A file that is missing counts as an empty one.
    for (const auto& [path, books] : now)
        for (const auto& [id, record] : all)
            if (record["packed"]["files"].Find(path)) {
                const fs::path file = (editions.contains(id) ? content : base) / path;
                places[path][id] = books.contains(id) ? books.at(id) : core::Md5Text(Files::Read(file).value_or(""));
            }
    return places;
}

// Returns how many books were packed.
std::size_t PackChanged(std::list<Book>& books, const Book::Setup& setup, const Editions& others, const fs::path& base,
                        Editions& editions) {
    std::vector<Book*> changed;
    std::vector<Book::Job> jobs;
    // The jobs of all changed books go into one row, so the cores share them whichever book they
    // belong to.
    for (Book& book : books)
        if (book.HasChanged()) {
            std::ranges::move(book.Jobs(), std::back_inserter(jobs));
            changed.push_back(&book);
        }
    pictures::OnAllCores(jobs.size(), [&](std::size_t i) { jobs[i](); });

    Editions all = others;
    // Where `base` has a book with the same id, the record from here replaces it, so its texts are
    // counted once.
    for (const auto& [id, record] : editions) all[id] = record;
    Book::Places places = FindPlaces(changed, all, editions, setup.content, base);
    std::size_t taken = 0, packed = 0;
    for (const auto& [id, record] : all) taken += TextSize(record);
    for (Book* const book : changed) {
        const Json before = book->Last();
        taken -= TextSize(before);
        // The book's old texts have been taken off, so the room is what all others leave: if they
        // hold 4'000'000 bytes of the 4'194'304, it is 194'304. The sizes are unsigned, and
        // without std::min a library above the limit would seem to have endless room.
        const Json now = book->Publish(places, kLargestLibrary - std::min(taken, kLargestLibrary));
        taken += TextSize(now);
        if (now == before) continue;
        ++packed;
        editions[book->Id()] = now;
        // The books that follow in this loop get the places as this one has left them.
        book->AddPlaces(places);
    }
    return packed;
}

void PackMaze(const Editions& all, const Book::Setup& setup, const fs::path& base) {
    // By path, so a place that several books name becomes one sprite, and the order of the sprites
    // does not depend on which book is read first.
    std::map<std::string, fs::path> places;
    for (const auto& [id, record] : all)
        for (const auto& [path, digest] : record["packed"]["files"].Members())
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

// What stands first was added, and may have replaced a file of the others.
void WriteLists(const Editions& added, const Editions& others, const fs::path& content) {
    std::string renewed;
    std::set<std::string_view> listed;
    Json previews = Json::Object();
    // The first record with a digest for a path decides its line, so `added` has to come before
    // `others`.
    for (const Editions* const editions : {&added, &others})
        for (const auto& [id, record] : *editions) {
            // Files without a digest are left out, and do not keep a later record from listing the
            // same path with one.
            for (const auto& [path, digest] : record["packed"]["files"].Members())
                if (!digest.TextView().empty() && listed.insert(path).second)
                    renewed += fmt::format("{}|{}\r\n", path, digest.TextView());
            if (record["packed"]["files"].Find("preview/" + id + "/book")) previews.Set(id, Json::Object());
        }
    WriteIfChanged(content / "information/md5andfile.txt", renewed);
    WriteIfChanged(content / kPreviews, Json::Object({{"booklist", previews}}).ToJson());
}

// The app asks for the same files under the name of its platform.
void LinkPlatforms(const fs::path& content) {
    for (const char* platform : {"ios", "win32"})
        if (!fs::is_symlink(content / platform)) {
            // A real folder is deleted only if it holds the app's folder, as a copy of android
            // does. With another one in the way, making the link throws, and what is in it stays.
            if (fs::exists(content / platform / fs::path(kAppFolder).filename()))
                fs::remove_all(content / platform);  // a copy of all, where links were not kept
            // The target is relative to the link, so it still leads to android after the content
            // folder has been moved.
            fs::create_directory_symlink("android", content / platform);
        }
}

// Empty while the folder is there.
std::string IfRenamed(const std::string& id, const std::string& folder) {
    if (Files::Exists(folder)) return "";
    return fmt::format(
        ". If its folder only has another name now, write \"bookId\": \"{}\" into its book.json, and readers keep "
        "their places",
        id);
}

// All but those whose folder is gone. A book whose id nobody knows may be any of these, so none leaves meanwhile.
Editions FindRemaining(const std::list<Book>& books, Editions editions) {
    const bool isOneUnknown = std::ranges::count(books, "", &Book::Id) > 0;
    std::erase_if(editions, [&](const auto& each) {
        if (std::ranges::count(books, each.first, &Book::Id) > 0) return false;
        if (isOneUnknown)
            fmt::print("\"{}\" stays in the library, since a book that is not packed may be it{}\n", each.first,
                       IfRenamed(each.first, each.second["packed"].GetText("folder")));
        return !isOneUnknown;
    });
    return editions;
}

// Only the record goes now. The book's own files stay until the next run, when DeleteUnnamed finds
// no record that names them.
void TakeOut(const std::string& id, const Json& record, const fs::path& content) {
    Files::Remove(content / kEditions / (id + ".json"));
    const std::string folder = record["packed"].GetText("folder"), advice = IfRenamed(id, folder);
    fmt::print(
        "\"{}\" has left the library{}\n", id,
        advice.empty() ? fmt::format(": {} has another \"bookId\" now, or its shelf was not named", folder) : advice);
}

// A pasted name may bring signs along that nobody sees, and then looks right.
std::string WithUnseen(std::string_view text) {
    // The first and last sign of each range, both included. A zero width space in "har bour" shows
    // as har<U+200B, unseen>bour.
    constexpr std::pair<char32_t, char32_t> kUnseen[] = {{0xA0, 0xA0},     {0xAD, 0xAD},     {0x200B, 0x200F},
                                                         {0x2028, 0x202F}, {0x2060, 0x2069}, {0xFEFF, 0xFEFF}};
    std::string shown;
    for (std::size_t at = 0; at < text.size();) {
        const char32_t sign = core::NextCharacter(text, at);
        if (std::ranges::any_of(kUnseen,
                                [sign](const auto& each) { return each.first <= sign && sign <= each.second; }))
            shown += fmt::format("<U+{:04X}, unseen>", static_cast<unsigned>(sign));
        else
            core::AppendUtf8(shown, sign);
    }
    return shown;
}

bool Tell(const std::list<Book>& books, const Editions& others) {
    // Only faults make this false; mistakes are printed, but the book is out all the same.
    bool isWhole = true;
    for (const Book& book : books) {
        const char* const outcome = !book.IsRefused()            ? ""
                                    : book.Last().Find("bookId") ? "; the whole book stays as it was"
                                                                 : "; nothing of it comes out";
        for (const std::string& fault : book.Faults())
            fmt::print(stderr, "Not packed: {}{}\n", WithUnseen(fault), outcome), isWhole = false;
        // A refused book still has the record of its last edition, whose mistakes are not those of
        // today.
        if (book.IsRefused()) continue;
        const auto other = others.find(book.Id());
        std::error_code unknown;
        // The same folder in both libraries is one book that is packed again, and needs no word.
        // If the other folder is gone, the comparison fails and gives false, so the mistake is
        // told.
        if (other != others.end() && !fs::equivalent(other->second["packed"].GetText("folder"), book.Name(), unknown))
            fmt::print(stderr,
                       "Mistake: {}/book.json: \"{}\" is the id of {} too, whose place this book takes: give it a "
                       "\"bookId\" of its own\n",
                       book.Name(), book.Id(), other->second["packed"].GetText("folder"));
        for (const Json& mistake : book.Last()["packed"]["mistakes"].Items())
            fmt::print(stderr, "Mistake: {}\n", WithUnseen(mistake.TextView()));
    }
    return isWhole;
}

}  // namespace

bool Library::Publish(const std::vector<fs::path>& shelves) const {
    pictures::PrepareToDraw();
    // Held until the end, and taken before the records are read, so no other run that takes it can
    // change them in between.
    const core::FolderLock lock(content);
    const std::vector<fs::path> folders = FindBooks(shelves);
    const std::string key = PrivateKey(keys, (base.empty() ? content : base) / kAppFolder);
    Book::Setup setup{content, key, Drawings(drawings), gameCommon, ReadEditions(content), {}};
    const Editions before = setup.editions, others = base.empty() ? Editions() : ReadEditions(base);
    // Asked before DeleteUnnamed, which removes the mark. A run that was cut short may have kept
    // its records but not the maze, and then equal records do not prove that the maze is right.
    const bool wasCutShort = Files::Exists(content / kWaiting);
    DeleteUnnamed(before, content);

    // A list, because ShareOutIds and PackChanged hold pointers to its books, and these stay valid
    // when others are added or removed.
    std::list<Book> books;
    for (const fs::path& folder : folders)
        if (!books.emplace_back(folder, setup).IsBook()) books.pop_back();
    books.remove_if([&](const Book& each) {  // its book has moved, and the empty folder stayed
        return !each.Id().empty() && Inside(each.Name()).empty() && std::ranges::count(books, each.Id(), &Book::Id) > 1;
    });
    Editions editions = FindRemaining(books, before);
    // The ids of `base` and of the books that remain are joined by those that ShareOutIds adds, so
    // the set is complete before PackChanged starts.
    for (const auto& [id, record] : others) setup.ids.insert(id);
    for (const auto& [id, record] : editions) setup.ids.insert(id);
    ShareOutIds(books, setup.ids);
    const std::size_t packed = PackChanged(books, setup, others, base, editions);
    Files::Remove(content / kWaiting);
    fs::create_directory(content / kWaiting);  // as long as it is there, the map may lack places of what is out
    // The mark must be there before a record goes. If the run ended after this, the next one would
    // find no difference in the records, and only the mark makes it pack the maze without the
    // book's places.
    for (const auto& [id, record] : before)
        if (!editions.contains(id)) TakeOut(id, record, content);

    Editions all = editions;
    // insert leaves entries that exist as they are, so a book from here comes before one of the
    // same id in `base`.
    all.insert(others.begin(), others.end());
    const fs::path maze = content / kAppFolder / kMazeBundle;
    if (base.empty()) {
        if (wasCutShort || editions != before || !fs::exists(maze)) PackMaze(all, setup, base);
    } else {
        // The records of `base` are not compared with those of an earlier run, so the maze is
        // packed each time. Without places of its own, this folder keeps no bundle.
        Files::Exists(content / kPlaces) ? PackMaze(all, setup, base) : void(Files::Remove(maze));
    }
    ListMaze((base.empty() ? content : base) / kAppFolder, content / kAppFolder, setup.key);
    WriteLists(editions, others, content);
    LinkPlatforms(content);
    Files::Remove(content / kWaiting);
    if (packed > 0) fmt::print("{} of {} books have changed\n", packed, editions.size());
    // Told last, so a fault in one book does not keep the others from coming out.
    return Tell(books, others);
}

}  // namespace pack
