#include "Book.h"

#include <fmt/core.h>

#include <algorithm>
#include <stdexcept>

#include "BookPictures.h"
#include "Edition.h"
#include "core/Digest.h"
#include "core/Files.h"
#include "core/Utf.h"

namespace pack {

using core::Files;
using core::Json;

namespace {

// Of a book; books/README.md tells what each holds.
constexpr std::string_view kFolders[] = {"atlases",    "audio", "backgrounds", "chapters",
                                         "characters", "notes", "pictures",    "scripts"};

constexpr std::size_t kLongestId = 100;

}  // namespace

// --- What it is

Book::Book(fs::path path, const Setup& all)
    : folder(std::move(path)), folderStamp(StampOf(folder.path, Links::Left)), setup(all) {
    isRefused = !folder.Try(folder / "book.json", [this] { ReadBookJson(); });
    if (!id.empty()) return;
    // It cannot tell its id, and is the book that came from here. Where two did, since its id is new, it may be either.
    const auto cameFromHere = [&](const auto& each) { return each.second["packed"].GetText("folder") == Name(); };
    if (std::ranges::count_if(setup.editions, cameFromHere) == 1)
        std::tie(id, last) = *std::ranges::find_if(setup.editions, cameFromHere);
}

std::pair<std::size_t, bool> Book::Claim() const {
    const auto names = [](const fs::path& path) { return std::vector<fs::path>(path.begin(), path.end()); };
    const std::vector<fs::path> now = names(Name()), before = names(last["packed"].GetText("folder"));
    const auto other = std::mismatch(now.rbegin(), now.rend(), before.rbegin(), before.rend()).first;
    return {other - now.rbegin(), core::ToLower(now.back().native()) == id};
}

void Book::ReadBookJson() {
    const fs::path file = folder / "book.json";
    if (!IsThere(file)) LookForBookJson();
    const std::string text = ReadText(file);
    bookJson = ParseObject(text);
    std::error_code unknown;
    for (const fs::path& each : Inside(folder.path))
        if (fs::is_directory(each, unknown) && !std::ranges::count(kFolders, each.filename().native()))
            folder.Note(each, {"a book has no folder of that name, so it is not packed"});
    const bool isNamed = bookJson.Find("bookId");
    const std::string name = isNamed ? bookJson.GetText("bookId") : folder.path.filename().string();
    CheckName(name, isNamed ? "\"bookId\"" : "name of the folder");
    if (core::ToLower(name) == "bookinfo.txt")
        throw std::runtime_error("no book can have the id " + name);  // a list has it
    if (name.size() > kLongestId) throw std::runtime_error(fmt::format("\"{}\" is too long for an id", name));
    id = core::ToLower(name);  // the player spells every id so
    if (const auto found = setup.editions.find(id); found != setup.editions.end()) last = found->second;
    for (const std::string& each : Proofreader::InText(text)) throw std::runtime_error(each);
    std::set<std::int64_t> numbers;
    for (const fs::path& each : Inside(folder / "chapters"))
        if (IsChapter(each)) numbers.insert(NumberOf(ChapterName(each)));
    for (const Json& each : last["chapters"].Items())  // one that readers have may be missing today
        if (each["texts"].Count() > 0) numbers.insert(NumberOf(each.GetText("file")));
    BookFolder::Mistakes found;
    edition = ReadEdition(bookJson, folder.path.filename(), std::move(numbers), found).Set("bookId", id);
    folder.Note(file, found);
}

// Systems that hide the ending of a name make it a book.json.txt.
void Book::LookForBookJson() {
    for (const fs::path& each : Inside(folder.path))
        if (core::ToLower(each.filename().native()).starts_with("book.json"))
            throw std::runtime_error("it is missing; give this name to " + Shown(each.filename()));
    if (!fs::exists(folder.path)) throw std::runtime_error("the book is a link that leads nowhere");
    isBook = IsThere(folder / "chapters");
}

void Book::Refuse(const std::string& reason) {
    folder.Fail(folder / "book.json", reason);
    isRefused = true;
    last = {};
    id.clear();
}

std::set<std::string> Book::Rivals() const {
    std::set<std::string> rivals;
    for (const std::string& each : setup.ids)
        if (each.starts_with(id + "-")) rivals.insert(each);
    return rivals;
}

std::string Book::Stamp() const {
    std::string facts = folderStamp + setup.key + setup.gameCommon;
    for (const std::string& rival : Rivals()) facts += "\n" + rival;
    return core::Sha256Text(facts);
}

bool Book::HasChanged() const {
    const Json& packed = last["packed"];
    const auto isGone = [this](const Json::Member& file) { return !Files::Exists(setup.content / file.key); };
    return packed.GetText("stamp") != Stamp() || std::ranges::any_of(packed["files"].Members(), isGone);
}

// --- What there is to do

std::vector<Book::Job> Book::Jobs() {
    if (isRefused) return {};
    files.emplace(setup.content, setup.key, id, last);
    isRefused = !folder.Try(folder / "book.json", [this] { texts.emplace(folder, *files, bookJson, edition, last); }) ||
                !folder.Try(folder.path, [this] { Prepare(); });
    return isRefused ? std::vector<Job>() : folder.TakeJobs();
}

// Each part builds on those before it: what is wanted depends on the texts that stay, and what a text brings on the art
// that there is.
void Book::Prepare() {
    const bool hasStory = texts->HasFiles() || IsThere(folder / "info.json") || files->LastBundle("book");
    if (hasStory) {
        scripts.emplace(folder, *files, edition, setup.gameCommon);
        texts->Choose(*scripts);
    }
    wanted.emplace(*files, *texts, bookJson, scripts ? scripts->info : Json());
    if (hasStory) {
        art.emplace(folder, *files, setup.drawings, *scripts, *wanted);
        art->Plan(edition.GetText("bgm"));
        texts->Plan(*scripts, *art);
    }
    PlanPictures(folder, *files, setup.drawings, Rivals());
}

// --- What comes of it

Json Book::Publish(const Places& others, std::size_t room) {
    isRefused = isRefused || !files->AreWhole() || !folder.Try(folder.path, [&] {
        if (TextSize(edition) > room)
            throw std::runtime_error("there is no room for so much text; shorten what its book.json says");
        if (art) art->PutPlaces(others);
        texts->Put();
        if (scripts) folder.Try(folder / "scripts", [this] { scripts->Put(*texts, *wanted, art->Backgrounds()); });
        // What is not in the edition by now and is not wanted goes: no record names it, so the next run deletes it.
        for (const auto& [path, digest] : files->LastFiles().Members())
            if (!files->IsPut(path) && wanted->Includes(path)) files->PutAgain(path);
        files->PutList();
        if (!files->AreWhole()) throw std::runtime_error("not all of it could be written");
        const Json record = Record();
        files->ComeOut(record);
        last = record;
    });
    if (isRefused) folder.Blame(folder / "book.json");  // what is wrong in it may be the reason
    return last;
}

void Book::AddPlaces(Places& all) const {
    if (art) art->AddPlaces(all);
}

Json Book::Record() const {
    Json record = edition, packed = Json::Object(), listed = Json::Array();
    for (const Chapter& each : texts->All())
        (each.IsWithdrawn() ? packed.At("gone") : listed).Add(Json(each.record).Set("texts", each.texts.Record()));
    record.Set("chapters", listed);
    record.Set("bgm", files->IsPut(files->music) ? id : "");
    packed.Set("folder", Name()).Set("stamp", Faults().empty() ? Stamp() : "").Set("files", files->Record());
    if (const Json mistakes = folder.AllMistakes(); !mistakes.IsNull()) packed.Set("mistakes", mistakes);
    return record.Set("packed", packed);
}

}  // namespace pack
