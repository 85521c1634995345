#include "Book.h"

#include <fmt/core.h>

#include <algorithm>
#include <stdexcept>

#include "Edition.h"
#include "core/Files.h"
#include "core/Utf.h"
#include "engine/audio/SoundReader.h"
#include "resource/bundles/ArrivingBundle.h"
#include "resource/renewable/RenewalDigest.h"
#include "story/data/StoryWords.h"
#include "story/data/chapter/ChapterFile.h"

namespace pack {

using core::Files;
using core::Json;
using core::ToLower;
using Resource::AssetType;
using Resource::BundleWriter;

namespace {

// Of a book; books/README.md tells what each holds.
constexpr std::string_view kFolders[] = {"atlases",    "audio", "backgrounds", "chapters",
                                         "characters", "notes", "pictures",    "scripts"};

const std::string kHeads = "headicon", kMusic = "audio/cover/";
constexpr std::string_view kMaze = "maze";         // an atlas of the app, to which books add
constexpr std::int64_t kLargestMaze = 16'000'000;  // pixels of one book's share of it, for every device has it
constexpr const char* kList = "info.xml";          // of the book's bundles
constexpr std::size_t kLongestId = 100;
constexpr const char* kPicture = "picture (.svg, .png, .jpg)";
constexpr std::uint64_t kLargestBundle = Resource::ArrivingBundle::kLargest - (1 << 20);  // and a little for names

struct PictureKind {
    std::string_view name, fallback;
};
constexpr PictureKind kPictureKinds[] = {
    {"cover", ""},       {"icon", "cover"},        {"recommend", "cover"},   {"title", ""},
    {"banner", "cover"}, {"recommend2", "banner"}, {"advert", "recommend2"}, {"square", "cover"},
    {"today", "square"}, {"poster", "cover"},      {"character", ""},        {"characterBG", "banner"},
};

const PictureKind* FindKind(std::string_view name) {
    const auto found = std::ranges::find(kPictureKinds, name, &PictureKind::name);
    return found == std::end(kPictureKinds) ? nullptr : found;
}

std::string ChapterName(const fs::path& file) { return ToLower(file.stem().native()); }
bool IsSound(const fs::path& file) { return EndsIn(file, {".ogg", ".wav", ".mp3"}); }
bool IsScript(const fs::path& file) { return EndsIn(file, {".txt", ".script"}); }
bool IsChapter(const fs::path& file) { return EndsIn(file, {".json"}) && IsChapterName(ChapterName(file)); }
bool IsLayerOrArt(const fs::path& file) { return Drawings::IsPicture(file) || file.filename() == "art.json"; }
bool IsFolder(const fs::path& path) { return fs::is_directory(path); }
bool IsThere(const fs::path& path) {  // whatever it is, also a link to itself
    std::error_code unknown;
    return fs::exists(fs::symlink_status(path, unknown));
}
bool HasFile(const fs::path& folder, const std::string& name) {  // with any ending but an editor's, whole or not
    const auto isIts = [&name](const fs::path& each) { return each.stem() == name && !each.native().ends_with('~'); };
    return std::ranges::any_of(Inside(folder), isIts);
}

// It becomes part of an address, of a file's name and of an element's.
void CheckName(std::string_view name, std::string_view what = "name") {
    const auto fits = [](unsigned char c) { return std::isalnum(c) || c >= 128 || c == '_' || c == '-' || c == '.'; };
    if (name.empty() || name[0] == '.' || !std::ranges::all_of(name, fits))
        throw std::runtime_error(fmt::format("the {} \"{}\" may only have letters, digits and _ - .", what, name));
}

Json ParseObject(const std::string& text) {
    Json read = Json::Parse(text);
    if (!read.IsObject()) throw std::runtime_error("it must be a JSON object, between { and }");
    return read;
}

// The text that readers have; null when there is none.
Json LastText(const Chapter& chapter) {
    return chapter.texts.All().empty() ? Json() : Json::Parse(chapter.texts.Newest());
}

bool Loads(const Json& text, const std::string& script) {
    return std::ranges::count(text["info"]["script"].Items(), script, &Json::ToText) > 0;
}

// All that a text names, as people, faces and functions. What readers see has spaces.
std::set<std::string> NamesIn(const Json& text) {
    std::set<std::string> names;
    AddTexts(text, names);
    std::erase_if(names, [](const std::string& each) { return each.find(' ') != each.npos; });
    return names;
}

Json ReadChapter(const std::string& text, const Chapter& chapter) {
    Json written = ParseObject(text);
    ChapterFile::CheckSize(written);
    if (written["content"].Count() == 0 && LastText(chapter)["content"].Count() > 0)
        throw std::runtime_error("\"content\" has no nodes, so readers keep the text that was published last");
    return written;
}

void CheckSound(const std::string& bytes) {
    engine::SoundReader sound(bytes);  // throws when it cannot be played
    const std::int64_t most = std::int64_t{20 * 60} * sound.rate;
    if (sound.statedFrames > most && sound.CountFrames(most) > most)
        throw std::runtime_error("no device plays more than 20 minutes; make two sounds of it");
}

// Who has begun a chapter may finish its text after it has been rewritten, and with the scripts that it was written
// for. So a book's bundle has these beside today's, for as long as they differ: the two that each of `olderTexts`
// loads, by version, with the one beside common. `last` is the bundle of the last edition.
std::vector<BundleWriter::Asset> EarlierScripts(const Resource::BundleFile& last,
                                                const std::map<std::string, std::string>& olderTexts,
                                                const std::vector<BundleWriter::Asset>& today) {
    std::vector<BundleWriter::Asset> earlier;
    for (const auto& [version, ownScript] : olderTexts) {
        for (const std::string& name : {std::string(kCommonScript), ownScript}) {
            const std::string kept = name + kOfText + version;
            const auto* script = last.Find(kept, AssetType::Text);
            if (!script) script = last.Find(name, AssetType::Text);  // until now it was today's
            if (!script) continue;
            const std::string text = last.Read(*script);
            const auto isSame = [&](const auto& each) { return each.name == name && each.bytes == text; };
            if (std::ranges::none_of(today, isSame)) earlier.push_back({kept, AssetType::Text, text});
        }
    }
    return earlier;
}

}  // namespace

BundleWriter AtlasBundle(const std::string& name, const std::vector<pictures::Sprite>& sprites) {
    const pictures::Atlas atlas(name, sprites);
    BundleWriter bundle{.name = "atlas/" + name, .assets = {{name, AssetType::Atlas, atlas.index}}};
    for (const auto& page : atlas.pages)
        bundle.assets.push_back({page.name, AssetType::Texture, page.image.PremultipliedPng()});
    return bundle;
}

// --- What there is to do

Book::Book(fs::path path, const Setup& all) : folder(std::move(path)), stamp(StampOf(folder, Links::Left)), setup(all) {
    isSound = Try(folder / "book.json", [this] {
        if (!IsThere(folder / "book.json")) LookForRecord();
        const std::string text = ReadText(folder / "book.json");
        bookJson = ParseObject(text);
        std::error_code unknown;
        for (const fs::path& each : Inside(folder))
            if (fs::is_directory(each, unknown) && !std::ranges::count(kFolders, each.filename().native()))
                Note(each, {"a book has no folder of that name, so it is not packed"});
        const bool isNamed = bookJson.Find("bookId");
        const std::string name = isNamed ? bookJson.GetText("bookId") : folder.filename().string();
        CheckName(name, isNamed ? "\"bookId\"" : "name of the folder");
        if (ToLower(name) == "bookinfo.txt")
            throw std::runtime_error("no book can have the id " + name);  // a list has it
        if (name.size() > kLongestId) throw std::runtime_error(fmt::format("\"{}\" is too long for an id", name));
        id = ToLower(name);  // the player spells every id so
        if (const auto found = setup.editions.find(id); found != setup.editions.end()) last = found->second;
        for (const std::string& each : Proofreader::InText(text)) throw std::runtime_error(each);
        std::set<std::int64_t> numbers;
        for (const fs::path& each : Inside(folder / "chapters"))
            if (IsChapter(each)) numbers.insert(NumberOf(ChapterName(each)));
        for (const Json& each : last["chapters"].Items())  // one that readers have may be missing today
            if (each["texts"].Count() > 0) numbers.insert(NumberOf(each.GetText("file")));
        Proofreader::Mistakes found;
        edition = ReadEdition(bookJson, folder.filename(), std::move(numbers), found).Set("bookId", id);
        Note(folder / "book.json", std::move(found));
    });
    for (const auto& [name, record] : setup.editions)
        if (id.empty() && record["packed"].GetText("folder") == Name()) std::tie(id, last) = std::tie(name, record);
}

// Systems that hide the ending of a name make it a book.json.txt.
void Book::LookForRecord() {
    for (const fs::path& each : Inside(folder))
        if (ToLower(each.filename().native()).starts_with("book.json"))
            throw std::runtime_error("it is missing; give this name to " + Shown(each.filename()));
    isBook = IsThere(folder / "chapters");
}

std::string Book::Name() const { return Shown(folder); }

void Book::Refuse(const std::string& reason) {
    Try(folder / "book.json", [&] { throw std::runtime_error(reason); });
    isSound = false;
    last = {};
    id.clear();
}

std::set<std::string> Book::Rivals() const {
    std::set<std::string> rivals;
    for (const std::string& each : setup.ids)
        if (each.starts_with(id + "-")) rivals.insert(each);
    return rivals;
}

bool Book::HasChanged() {
    stamp += setup.key + setup.gameCommon;
    for (const std::string& rival : Rivals()) stamp += "\n" + rival;
    stamp = core::Sha256Text(stamp);
    return last["packed"].GetText("stamp") != stamp ||
           std::ranges::any_of(LastFiles().Members(),
                               [this](const Json::Member& file) { return !Files::Exists(setup.content / file.key); });
}

std::vector<Book::Job> Book::Jobs() {
    if (isSound) Try(folder, [this] { PlanStory(); });
    if (isSound) Try(folder, [this] { PlanPictures(); });
    return std::move(jobs);
}

void Book::PlanStory() {
    if (!Try(folder / "book.json", [this] { FindChapters(); })) isSound = false;
    lastBook = LastBundle("book");
    if (!isSound || (drafts.empty() && !IsThere(folder / "info.json") && !lastBook)) return;
    const bool isWritten = ReadDefinition();
    proofreader.emplace(folder, isWritten || !IsThere(folder / "info.json") ? definition : Json(), setup.gameCommon);
    if (isWritten) Note(folder / "info.json", proofreader->InDefinition(definition));
    ReadScripts();
    ChooseTexts();
    FindArt();
    if (!definition.Find("scenes"))  // the art preview shows what is there
        for (const std::string& each : art["background"]) definition.At("scenes").Add(Json::Object({{"name", each}}));

    for (const fs::path& each : FilesIn(folder / "characters", IsFolder, "folder of a character"))
        Plan(each, [=, this] { PackCharacter(each); });
    for (const fs::path& each : FilesIn(folder / "backgrounds", Drawings::IsPicture, kPicture))
        Plan(each, [=, this] { PackBackground(each); });
    bool hasHeads = false;
    for (const fs::path& each : FilesIn(folder / "atlases", IsFolder, "folder of an atlas")) {
        hasHeads |= ToLower(each.filename().native()) == kHeads;
        Plan(each, [=, this] { PackAtlas(each); });
    }
    if (!hasHeads)  // the player always opens it
        Plan(folder, [this] {
            if (!Keep("atlas/" + kHeads)) PutBundle("atlas/" + kHeads, AtlasBundle(kHeads, {}).assets);
        });
    for (Chapter& each : chapters)
        if (!each.written.IsNull())
            Plan(drafts[each.file].path, [&each, this] { PackChapter(each, drafts.at(each.file)); });
    Plan(folder / "audio", [this] { PackAudio(); });
}

void Book::FindChapters() {
    for (const fs::path& each :
         FilesIn(folder / "chapters", IsChapter, "chapter (.json, named by letters, digits, - and _)")) {
        Draft& draft = drafts[ChapterName(each)];
        draft.path = each;
        // What came without a date is of 1970, and was read all the same.
        Try(each, [&] { draft.text = ReadText(each), draft.changedAt = std::max(ChangedAt(each), std::int64_t{1}); });
    }
    for (const fs::path& each : Inside(folder / "chapters"))  // of two with one name, neither is taken
        if (IsChapter(each) && drafts[ChapterName(each)].path != each) drafts[ChapterName(each)] = {};
    const bool areNamed = NamesFiles(bookJson);
    chapters = ReadChapters(edition, setup.content);
    GoOn(chapters, ReadChapters(last, setup.content), drafts, areNamed);
    for (const Chapter& each : chapters) {
        const bool isOut = !each.texts.All().empty();
        if (each.IsWithdrawn() || drafts.contains(each.file) || (!isOut && drafts.empty())) continue;
        const char* const outcome = isOut ? "readers keep its last text. To take it out, let \"chapters\" list all "
                                            "files, and this one with \"withdrawn\": true"
                                          : "the chapter is only announced";
        Note(folder / "chapters", {fmt::format("{}.json is missing, so {}", each.file, outcome)});
    }
    for (const auto& [file, draft] : drafts)  // a list of names may leave one out
        if (!areNamed && !std::ranges::count(chapters, file, &Chapter::file))
            Note(folder / "book.json", {fmt::format("\"chapters\" has no entry for {}.json, so it is a draft: to "
                                                    "publish it, list all files, each by its \"file\"",
                                                    file)});
}

bool Book::ReadDefinition() {
    const fs::path file = folder / "info.json";
    definition = Json::Object();
    const auto read = [&] {
        const std::string text = ReadText(file);
        definition = ParseObject(text);
        Note(file, Proofreader::InText(text));
    };
    if (IsThere(file) && Try(file, read)) return true;
    hasPeople = !IsThere(file);
    const auto* const info = lastBook ? lastBook->Find("info", AssetType::Data) : nullptr;
    if (const Json before = info ? Json::Parse(lastBook->Read(*info)) : Json(); before["characters"].Count() > 0) {
        definition = before;
        hasPeople = false;
        if (!IsThere(file))
            Note(file,
                 {"it is missing, so the people of the last edition stay; if there shall be none, write {} into it"});
    }
    return false;
}

void Book::ReadScripts() {
    for (const fs::path& each : FilesIn(folder / "scripts", IsScript, "script (.txt)"))
        Try(each, [&] {
            const std::string name = each.stem(), text = ReadText(each);
            Note(each, proofreader->InScript(name, text));
            scripts.push_back({name, AssetType::Text, text});
        });
}

// A text comes out with all that it needs. Until then readers have the last one, with the scripts of then, and nobody
// is led past a new chapter: those behind it wait, too, up to one that readers have.
void Book::ChooseTexts() {
    for (const Json* const list : {&last["chapters"], &last["packed"]["gone"]})  // whose files may be damaged
        for (const Json& each : list->Items())
            if (each["texts"].Count() > 0) known[each.GetLong("chapterId")] = each;
    std::string missed;
    for (Chapter& each : chapters) {
        if (each.IsWithdrawn()) continue;
        const bool isKnown = known.contains(each.id);
        if (isKnown) missed.clear();
        const auto draft = drafts.find(each.file);
        if (draft != drafts.end() && draft->second.changedAt > 0)
            Try(draft->second.path, [&] {
                const Json text = ReadChapter(draft->second.text, each);
                if (const std::string other = CopiedFrom(each, text); !other.empty())
                    throw std::runtime_error(
                        fmt::format("it has the text of chapters/{}.json now, so readers keep its last one; if both "
                                    "shall have it, change a letter in one",
                                    other));
                each.written = text;
            });
        each.waits = WaitsFor(each, missed);
        if (missed.empty() && !isKnown && !each.waits.empty())
            missed = fmt::format("chapters/{}.json, past which readers would be led{}", each.file,
                                 draft == drafts.end() && NamesFiles(bookJson)
                                     ? ": write it, or let its entry stand behind this one"
                                     : "");
    }
}

// `missed` is a new chapter in front that is not out.
std::string Book::WaitsFor(const Chapter& chapter, const std::string& missed) const {
    if (chapter.written.IsNull()) return "its file";
    const bool isKnown = known.contains(chapter.id);
    if (isKnown && chapter.texts.All().empty()) return "";  // nothing could stay
    const std::string lack = missed.empty() ? LackOf(chapter) : missed;
    // A mend that names nothing new has all that it needs in what readers have.
    const bool isMend =
        !lack.empty() && isKnown && std::ranges::includes(NamesIn(LastText(chapter)), NamesIn(chapter.written));
    return isMend ? "" : lack;
}

// The chapter whose text was saved over that of this one, which readers know; empty: none.
std::string Book::CopiedFrom(const Chapter& chapter, const Json& text) const {
    if (chapter.texts.All().empty() || text["content"].Count() < 2) return "";  // two may begin with the same line
    const auto has = [&](const Chapter& each) { return LastText(each)["content"] == text["content"]; };
    for (const auto& [file, draft] : drafts) {
        if (file == chapter.file || draft.text != drafts.at(chapter.file).text) continue;
        const auto other = std::ranges::find(chapters, file, &Chapter::file);
        if (other != chapters.end() && !other->IsWithdrawn() && has(*other) && !has(chapter)) return file;
    }
    return "";
}

// What the chapter's new text needs and the folder does not give; empty: nothing. What it has always done without is no
// reason to wait, nor are scripts that nobody has begun.
std::string Book::LackOf(const Chapter& chapter) const {
    if (!hasPeople) return "info.json";
    if (edition.GetInt("readType") == 1) return "";  // it runs no scripts
    const fs::path own = folder / "scripts";
    std::error_code unknown;  // a broken link has hidden some
    const bool hasScripts = !Inside(own).empty() || (IsThere(own) && !fs::is_directory(own, unknown));
    for (const std::string& name : {std::string(kCommonScript), OwnScript(chapter.written)}) {
        if (name.empty() || std::ranges::count(scripts, name, &BundleWriter::Asset::name)) continue;
        if (HasFile(folder / "scripts", name)) return fmt::format("the script \"{}\", which cannot be read", name);
        const bool wasOut = lastBook && lastBook->Find(name, AssetType::Text);
        if (Loads(chapter.written, name) && (wasOut || (hasScripts && !Loads(LastText(chapter), name))))
            return fmt::format("the script \"{}\", which is missing: write it, or take its name out of \"script\"",
                               name);
    }
    return "";
}

void Book::FindArt() {
    constexpr std::tuple<const char*, const char*, AssetType> kinds[] = {
        {"background", "backgrounds", AssetType::Texture},
        {"character", "characters", AssetType::Data},
        {"atlas", "atlases", AssetType::Atlas}};
    const std::string own = PathOf("");
    for (const auto& [kind, place, type] : kinds) {
        std::vector<std::string>& names = art[kind];
        Names there;
        for (const fs::path& each : InsideBook(folder, folder / place)) {
            names.push_back(fs::is_directory(each) ? each.filename() : each.stem());
            there.insert(ToLower(names.back()));
        }
        const std::string bundles = own + kind + "/";
        for (const auto& [path, digest] : LastFiles().Members()) {
            if (!path.starts_with(bundles)) continue;
            // The player asks for an atlas in small letters, and for all else as chapters and info.json spell it.
            if (there.contains(path.substr(bundles.size())) ? type == AssetType::Atlas : !Stays(path)) continue;
            const Resource::BundleRef bundle = LastBundle(path.substr(own.size()));
            if (!bundle || bundle->Entries().size() + (type != AssetType::Atlas) < 2) continue;  // one without pictures
            for (const Resource::BundleFile::Entry& each : bundle->Entries())
                if (each.type == type && !std::ranges::count(names, each.name)) names.push_back(each.name);
        }
        std::ranges::sort(names, {}, [](const std::string& name) { return name + "."; });  // as the files are
    }
}

void Book::PlanPictures() {
    std::map<std::string, fs::path, std::less<>> own;
    std::map<fs::path, std::vector<std::string>> uses;
    for (const fs::path& file : FilesIn(folder / "pictures", Drawings::IsPicture, kPicture)) {
        const std::string name = file.stem(), kind = name.substr(0, name.find('-'));
        own[name] = file;
        if (name != kind || !FindKind(kind)) uses[file] = {kind};
    }
    for (const PictureKind& kind : kPictureKinds) {
        const PictureKind* from = &kind;
        while (from && !own.contains(from->name)) from = FindKind(from->fallback);
        if (from) uses[own.find(from->name)->second].emplace_back(kind.name);
    }
    for (const auto& use : uses) Plan(use.first, [use, this] { PackPicture(use.first, use.second); });
}

void Book::Plan(const fs::path& file, std::function<void()> work) {
    jobs.push_back([=, this] { Try(file, work); });
}

bool Book::Try(const fs::path& file, const std::function<void()>& work) {
    try {
        if (const std::string reason = WhyClosed(folder, file); !reason.empty()) throw std::runtime_error(reason);
        work();
        return true;
    } catch (const std::exception& error) {
        const std::lock_guard guard(lock);
        const std::string reason = error.what(), name = Shown(file) + ": ";
        faults.insert(reason.starts_with(name) ? reason : name + reason);
        return false;
    }
}

void Book::Note(const fs::path& file, Proofreader::Mistakes found) {
    const std::lock_guard guard(lock);
    if (!found.empty()) mistakes[file].insert(mistakes[file].end(), found.begin(), found.end());
}

std::vector<fs::path> Book::FilesIn(const fs::path& from, bool (*fits)(const fs::path&), const char* kind) {
    std::vector<fs::path> found;
    std::map<std::string, std::string> names;
    const bool isFolder = Try(from, [&] {
        if (fs::exists(from) && !fs::is_directory(from)) throw std::runtime_error("it must be a folder");
    });
    if (!isFolder) return found;
    for (const fs::path& each : Inside(from)) {
        if (each.native().ends_with('~')) continue;  // an editor's
        Try(each, [&] {
            if (!fits(each)) throw std::runtime_error(fmt::format("it is no {}", kind));
            const auto [first, isNew] = names.emplace(ToLower(each.stem().native()), Shown(each.filename()));
            if (!isNew) throw std::runtime_error("another file of the folder has the same name: " + first->second);
            found.push_back(each);
        });
    }
    return found;
}

// --- The story

void Book::PackDefinition() {
    Assets assets{{"info", AssetType::Data, definition.ToJson()}};
    // While common cannot be read, the others stay, too: they may call what is new in it.
    if (!HasFile(folder / "scripts", kCommonScript) ||
        std::ranges::count(scripts, kCommonScript, &BundleWriter::Asset::name))
        assets.insert(assets.end(), scripts.begin(), scripts.end());
    AddMissing("book", assets, [this](const std::string& name) { return Named().contains(ToLower(name)); });
    std::string told;
    for (const auto& [script, chapter] : proofreader->Scripts()) {
        const auto isOther = [&file = chapter](const Chapter& each) { return each.IsWithdrawn() || each.file != file; };
        if (script == told || HasFile(folder / "scripts", script) || std::ranges::all_of(chapters, isOther)) continue;
        told = script;
        const bool isKept = std::ranges::count(assets, script, &BundleWriter::Asset::name) > 0;
        Note(folder / "scripts", {fmt::format("{}.txt is missing, and chapters/{}.json loads it{}", script, chapter,
                                              isKept ? "; readers keep what was published last" : "")});
    }
    std::map<std::string, std::string> older;
    // A chapter without a file has the scripts of today.
    const auto isKept = [this](const Chapter& each) { return !each.waits.empty() && drafts.contains(each.file); };
    for (const Chapter& each : chapters) older.merge(each.texts.OlderVersions(isKept(each)));
    for (const Chapter& each : chapters)  // one may have begun as a copy of another, which is still today's
        if (!each.IsWithdrawn() && !isKept(each) && !each.texts.All().empty())
            older.erase(each.texts.All().front().version);
    if (lastBook) std::ranges::move(EarlierScripts(*lastBook, older, assets), std::back_inserter(assets));
    PutPreview("book", PutBundle("book", std::move(assets)));
}

void Book::PackAudio() {
    const std::string music = edition.GetText("bgm");
    bool hasMusic = music.empty();
    Assets assets;
    std::uintmax_t room = kLargestBundle;
    for (const fs::path& each : FilesIn(folder / "audio", IsSound, "sound (.ogg, .wav, .mp3)")) {
        hasMusic |= each.stem() == music;
        Try(each, [&] {
            const std::uintmax_t size = fs::file_size(each);
            if (size > room)
                throw std::runtime_error(
                    "with it, the book's sounds have more than the 500 MB that a device takes; save them as .ogg");
            std::string bytes = ReadFile(each);
            CheckSound(bytes);
            room -= size;
            assets.push_back({each.stem(), AssetType::Audio, std::move(bytes)});
            if (each.stem() == music) Put(kMusic + id, assets.back().bytes, Renewed::Yes);
        });
    }
    if (!hasMusic) Note(folder / "book.json", {fmt::format("\"bgm\": audio/ has no sound \"{}\"", music)});
    // All readers fetch all of them, so there are only those of today.
    AddMissing("audio", assets, [this](const std::string& name) { return IsWanted(folder / "audio", name); });
    PutBundle("audio", std::move(assets));
}

// For a chapter whose writer has not listed what its lines need: all that it mentions comes before its first line.
Json Book::NeedsOf(const Json& chapter) const {
    Json needs = Json::Array({Json::Object({{"t", "audio"}, {"n", "audio"}})});
    Names mentioned;
    AddTexts(chapter, mentioned);
    const auto add = [&](const char* kind, const std::string& name) {
        if (mentioned.contains(ToLower(name))) needs.Add(Json::Object({{"t", kind}, {"n", name}}));
    };
    for (const std::string& each : art.at("background")) add("background", each);
    for (const Json& each : definition["characters"].Items())
        if (std::ranges::count(art.at("character"), each.GetText("path"))) add("character", each.GetText("name"));
    for (const std::string& each : art.at("atlas"))
        if (each != kMaze) needs.Add(Json::Object({{"t", "atlas"}, {"n", each}}));
    return Json::Array({Json::Object({{"n", "init"}, {"l", Json::Array({0, 0})}, {"down", needs}})});
}

void Book::PackChapter(Chapter& chapter, const Draft& draft) {
    const std::string& text = draft.text;
    Json written = chapter.written;
    Note(draft.path, Proofreader::InText(text));
    Note(draft.path, proofreader->InChapter(text, edition, chapter.record["prices"], chapter.texts.LongestOut()));
    if (!written.Find("download")) written.Set("download", NeedsOf(written));
    // A jump goes by the chapter's id, whatever its file is called one day, and has a mark that says so. Earlier
    // packers wrote the id alone, and the first ones the number of the file. A withdrawn chapter may share its file's
    // name with a later one.
    std::vector<Json> ways(3, written);
    for (std::size_t i = 0; i < written["content"].Count(); ++i)
        if (const Json& target = written["content"][i]["cmd"]["p"]["gameJumpChapterCi"]; !target.IsNull()) {
            const std::string file = ToLower(target.ToText());
            const auto found = std::ranges::max_element(
                chapters, {}, [&](const Chapter& each) { return std::pair(each.file == file, each.place); });
            const std::int64_t number = NumberOf(file), id = found->file == file ? found->id : number;
            const auto jump = [i](Json& way) -> Json& { return way.At("content").At(i).At("cmd").At("p"); };
            jump(ways[0]).Set("gameJumpChapterCi", id).Set("gameJumpChapterSi", 1);
            jump(ways[1]).Set("gameJumpChapterCi", id);
            jump(ways[2]).Set("gameJumpChapterCi", number);
        }
    ChapterTexts texts = chapter.texts;
    texts.Add(ways[0] == Json::Parse(text) ? text : ways[0].ToJson(), draft.changedAt, ways);
    if (chapter.waits.empty())
        chapter.texts = std::move(texts);
    else if (texts.Record() != chapter.texts.Record())
        throw std::runtime_error(fmt::format("it waits for {}{}", chapter.waits,
                                             chapter.texts.All().empty() ? "" : "; readers keep its last text"));
}

// Without its picture the bundle is empty, so that the chapter can still be read.
void Book::PackBackground(const fs::path& file) {
    const std::string name = file.stem();
    CheckName(name);
    const std::string bundle = "background/" + ToLower(name);
    Assets assets;
    const bool isDrawn = Try(file, [&] {
        assets.push_back({name, AssetType::Texture, setup.drawings.File(file, Drawings::Form::Photo)});
        PutPreview("background/" + name + ".jpg", assets.back().bytes);
        Note(file, Drawings::MistakesIn(file));
    });
    if (isDrawn) AddMissing(bundle, assets, [](const std::string&) { return true; });  // by another spelling
    if (isDrawn || !Keep(bundle)) PutBundle(bundle, std::move(assets));
}

void Book::PackCharacter(const fs::path& art) {
    const std::string path = art.filename();
    CheckName(path);
    std::map<std::string, Assets> bundles{{path, {}}};
    std::multimap<std::string, std::string> models;  // by the layers that they list
    for (const Json& model : definition["characterModelList"].Items()) {
        const std::string name = model.GetText("name");
        if (model.GetText("characterName") != path || !Try(folder / "info.json", [&] { CheckName(name); })) continue;
        bundles[name];
        for (const Json& layer : model["partValue"].Items()) models.emplace(layer.ToText(), name);
    }

    Json figure;
    Try(art / "art.json", [&] { figure = ParseObject(ReadText(art / "art.json")); });
    if (const Resource::BundleRef bundle = LastBundle("character/" + ToLower(path)); bundle && !figure.IsObject())
        if (const auto* const kept = bundle->Find(path, AssetType::Data)) figure = Json::Parse(bundle->Read(*kept));
    if (figure.IsObject()) bundles[path].push_back({path, AssetType::Data, figure.ToJson()});
    Proofreader::Sizes sizes;
    for (const fs::path& file : FilesIn(art, IsLayerOrArt, kPicture)) {
        if (!Drawings::IsPicture(file)) continue;
        Try(file, [&] {
            const std::string layer = file.stem().string() + ".png";
            const std::string bytes = setup.drawings.File(file, Drawings::Form::Layer);
            Note(file, Drawings::MistakesIn(file));
            sizes[file.stem()] = pictures::Image::WholeSize(bytes);
            // Of two models that list it, the app asks the first.
            const std::string bundle = models.contains(layer) ? models.lower_bound(layer)->second : path;
            bundles[bundle].push_back({file.stem(), AssetType::Texture, bytes});
            for (const Json& character : definition["characters"].Items())
                if (character.GetText("path") == path)
                    PutPreview(Files::Join("character/textures", character.GetText("name")) + "/" + layer, bytes);
        });
    }
    if (figure.IsObject()) Note(art / "art.json", proofreader->InArt(path, figure, sizes));
    Names looks;
    AddTexts(figure, looks);
    const auto isLook = [&](const std::string& layer) {  // Face_BODY_NAME
        return !sizes.contains(layer) && std::ranges::any_of(looks, [&](const std::string& look) {
            return ToLower(layer).ends_with("_" + look);
        });
    };
    for (auto& [name, assets] : bundles) {
        AddMissing("character/" + ToLower(name), assets, [&](const std::string& asset) {
            return isLook(asset) || ToLower(asset) == ToLower(path);  // the figure, by another spelling
        });
        const std::string bytes = PutBundle("character/" + ToLower(name), std::move(assets));
        if (name == path) PutPreview("character/" + ToLower(name) + ".ab", bytes);
    }
}

void Book::PackAtlas(const fs::path& from) {
    const std::string name = ToLower(from.filename().native());
    CheckName(name);
    std::vector<pictures::Sprite> sprites;
    std::int64_t pixels = 0;
    for (const fs::path& file : FilesIn(from, Drawings::IsPicture, kPicture))
        Try(file, [&] {
            pictures::Sprite sprite = setup.drawings.Sprite(file);
            Note(file, Drawings::MistakesIn(file));
            pixels += std::int64_t{sprite.image.width} * sprite.image.height;
            if (name == kMaze && pixels > kLargestMaze)
                throw std::runtime_error(
                    "with it, the book's places on the map are too large for every device; make them 480 x 480");
            sprites.push_back(std::move(sprite));
        });
    if (name == kMaze) {
        const std::lock_guard guard(lock);
        for (const pictures::Sprite& each : sprites) places[kPlaces + each.name + ".png"] = each.image.Png();
        return;
    }
    // Its pictures lie in common pages, so it stays whole, until nothing of today misses one.
    const Resource::BundleRef last = LastBundle("atlas/" + name);
    const auto* const index = last ? last->Find(name, AssetType::Atlas) : nullptr;
    const Json before = index ? Json::Parse(last->Read(*index)) : Json();
    for (const auto& [sprite, place] : before["sprites"].Members())
        if (!std::ranges::count(sprites, sprite, &pictures::Sprite::name) && IsWanted(from, sprite) &&
            Keep("atlas/" + name))
            throw std::runtime_error(fmt::format("without \"{}\" the whole atlas stays as it was published", sprite));
    PutBundle("atlas/" + name, AtlasBundle(name, sprites).assets);
}

// --- The library

void Book::PackPicture(const fs::path& file, const std::vector<std::string>& kinds) {
    const std::string stem = file.stem(), name = id + stem.substr(std::min(stem.find('-'), stem.size()));
    CheckName(name);
    for (const std::string& rival : Rivals())
        if (name == rival || name.starts_with(rival + "-"))
            throw std::runtime_error(fmt::format(
                "it would be called \"{}\", like a picture of the book \"{}\"; give it another name", name, rival));
    if (!FindKind(kinds.front())) throw std::runtime_error("the library has no pictures of the kind " + kinds.front());
    const std::string picture = setup.drawings.File(file, Drawings::Form::Picture);
    Note(file, Drawings::MistakesIn(file));
    const auto bundled = [&](const std::string& bytes) {
        return BundleWriter{.name = name, .assets = {{name, AssetType::Texture, bytes}}}.Write(setup.key);
    };
    const std::string whole = bundled(picture);
    for (const std::string& kind : kinds) {
        if (kind != "advert") {
            const std::string bundle =
                kind == "icon" ? bundled(setup.drawings.File(file, Drawings::Form::Icon)) : whole;
            Put(fmt::format("android/picture/{}/{}_{}", kind, ToLower(kind), name), bundle, Renewed::Yes);
            continue;
        }
        const bool isJpeg = picture.starts_with("\xff\xd8");
        Put("covers/" + name + ".jpg", isJpeg ? picture : setup.drawings.File(file, Drawings::Form::Photo),
            Renewed::Yes);
    }
}

// --- What comes of it

void Book::Put(const std::string& path, const std::string& bytes, Renewed renewed) {
    const std::int64_t most = path.starts_with("audio/") ? kLargestRenewedSound : kLargestRenewed;
    if (renewed == Renewed::Yes && std::ssize(bytes) > most)
        throw std::runtime_error(
            fmt::format("for the library it may have {} MB, and it has {}", most >> 20, bytes.size() >> 20));
    const bool isNew = Files::Read(setup.content / path) != bytes;
    try {
        if (isNew) Files::Write(setup.content / kWaiting / path, bytes, Files::Access::Normal, Files::Flush::Later);
    } catch (const std::runtime_error&) {  // as on a full disk: half an edition is none
        isSound = false;
        throw;
    }
    const std::string digest = renewed == Renewed::Yes ? RenewalDigest(bytes) : "";
    const std::lock_guard guard(lock);
    files[path] = digest;
    if (isNew) waiting.push_back(path);
}

std::string Book::PutBundle(const std::string& path, Assets assets) {
    const std::string name = "bookdata/" + id + "/" + path;
    const std::string bytes = BundleWriter{.name = name, .assets = std::move(assets)}.Write(setup.key);
    Put(PathOf(path), bytes);
    List(path, bytes);
    return bytes;
}

void Book::List(const std::string& path, const std::string& bundle) {
    std::string element = path;
    std::ranges::replace(element, '/', '_');
    const std::string hash = BundleWriter::HashOf(bundle);
    const std::lock_guard guard(lock);
    files[PathOf(path)];
    hashes[element] = hash;
}

Resource::BundleRef Book::LastBundle(const std::string& path) const {
    const std::string file = PathOf(path);
    if (!LastFiles().Find(file)) return nullptr;
    try {
        return Resource::BundleFile::Open(setup.content / file);
    } catch (const std::exception&) {  // it is damaged, or was signed with another key
        return nullptr;
    }
}

void Book::AddMissing(const std::string& path, Assets& assets,
                      const std::function<bool(const std::string&)>& isWanted) {
    const Resource::BundleRef bundle = LastBundle(path);
    if (!bundle) return;
    std::uint64_t size = 0;
    std::set<std::string> there;
    for (const BundleWriter::Asset& each : assets) size += each.bytes.size(), there.insert(each.name);
    for (const Resource::BundleFile::Entry& each : bundle->Entries()) {
        if (there.contains(each.name) || !isWanted(each.name) || size + each.size > kLargestBundle) continue;
        size += each.size;
        assets.push_back({each.name, each.type, bundle->Read(each)});
    }
}

const Book::Names& Book::NamedNow() {
    std::call_once(filesAreRead, [this] {
        namedNow = {"book", "audio", kHeads};  // the player asks for them by itself
        AddTexts(definition, namedNow);
        AddTexts(bookJson, namedNow);
        const auto add = [this](const std::string& text) {
            try {
                AddTexts(Json::Parse(text), namedNow);
            } catch (const std::runtime_error&) {  // told already
            }
        };
        for (const auto& each : drafts) add(each.second.text);
        for (const Chapter& each : chapters)
            if (!each.waits.empty()) add(each.texts.Newest());
    });
    return namedNow;
}

const Book::Names& Book::Named() {
    std::call_once(textsAreRead, [this] {
        named = NamedNow();
        for (const auto& [path, digest] : LastFiles().Members()) {
            if (!path.starts_with("chapters/")) continue;
            try {
                AddTexts(Json::Parse(ChapterFile::Unpack(ReadFile(setup.content / path))), named);
            } catch (const std::runtime_error&) {  // damaged, as after a power cut
            }
        }
    });
    return named;
}

bool Book::IsWanted(const fs::path& from, const std::string& name) {
    return HasFile(from, name) || NamedNow().contains(ToLower(name));
}

bool Book::Keep(const std::string& path) {
    const std::string file = PathOf(path);
    if (!LastFiles().Find(file) || !Files::Exists(setup.content / file)) return false;
    List(path, ReadFile(setup.content / file));
    return true;
}

// The library's own pictures are asked for from many sides.
bool Book::Stays(const fs::path& path) {
    const std::string top = *path.begin();
    if (top == "audio") return path == kMusic + id && !edition.GetText("bgm").empty();
    return top == "covers" || path.native().starts_with("android/picture/") ||
           Named().contains(ToLower(path.stem().native()));
}

void Book::AddPlaces(Places& all) const {
    for (const auto& [path, png] : places) all[path][id] = core::Md5Text(png);
}

void Book::PublishPlaces(const Places& others) {
    for (const auto& [path, png] : places)
        Try(folder / "atlases" / kMaze, [&, &path = path, &png = png] {
            const auto found = others.find(path);
            for (const auto& [book, digest] : found == others.end() ? Places::mapped_type() : found->second)
                if (book != id && digest != core::Md5Text(png))
                    throw std::runtime_error(
                        fmt::format("the book \"{}\" has another \"{}\"; give it a name of its own", book,
                                    fs::path(path).stem().string()));
            Put(path, png);
        });
}

// Under each place the texts of its chapter and no others.
void Book::PublishTexts() {
    for (Chapter& chapter : chapters) {
        if (!chapter.waits.empty() && known.contains(chapter.id))  // the prices stand in the text, too
            chapter.record.Set("prices", known.at(chapter.id)["prices"]);
        for (const ChapterTexts::Text& each : chapter.texts.All()) {
            const std::string path = StemOf(id, chapter.place) + each.Name();
            if (path == each.file)
                files[path];
            else
                Put(path, each.file.empty() ? each.packed : ReadFile(setup.content / each.file));
        }
    }
}

// What needs the other books, or all of this one.
void Book::PublishRest() {
    if (proofreader) Try(folder / "scripts", [this] { PackDefinition(); });
    const std::string own = PathOf("");
    for (const auto& [path, digest] : LastFiles().Members()) {
        if (files.contains(path) || path.starts_with("chapters/") || path == own + kList || !Stays(path)) continue;
        if (path.starts_with(own))
            Keep(path.substr(own.size()));
        else if (Files::Exists(setup.content / path))
            files[path] = digest.ToText();
    }
    if (hashes.empty()) return;
    std::string list = "<Root version=\"1\">\n";
    for (const auto& [element, hash] : hashes) list += fmt::format("  <{} hc=\"{}\"/>\n", element, hash);
    Put(own + kList, list + "</Root>\n");
}

Json Book::Record() const {
    Json record = edition, packed = Json::Object(), listed = Json::Array();
    for (const Chapter& each : chapters)
        (each.IsWithdrawn() ? packed.At("gone") : listed).Add(Json(each.record).Set("texts", each.texts.Record()));
    record.Set("chapters", listed);
    record.Set("bgm", files.contains(kMusic + id) ? id : "");
    packed.Set("folder", Name()).Set("stamp", faults.empty() ? stamp : "").Set("files", Json::Object());
    for (const auto& [path, digest] : files) packed.At("files").Set(path, digest);
    for (const auto& [file, found] : mistakes)
        for (const std::string& each : found) packed.At("mistakes").Add(Shown(file) + ": " + each);
    return record.Set("packed", packed);
}

Json Book::Publish(const Places& others, std::size_t room) {
    isSound =
        isSound && Try(folder, [&] {
            if (TextSize(edition) > room)
                throw std::runtime_error("there is no room for so much text; shorten what its book.json says");
            PublishPlaces(others);
            PublishTexts();
            PublishRest();
            if (!isSound) throw std::runtime_error("not all of it could be written");
            const Json record = Record();
            if (record != last) {
                waiting.push_back(kEditions + "/" + id + ".json");  // the last one, and nothing needs room any more
                Files::Write(setup.content / kWaiting / waiting.back(), record.ToJson());
            }
            for (const std::string& each : waiting)
                if (const fs::path file = setup.content / kWaiting / each; Files::Exists(file)) {
                    Files::MakeFolders((setup.content / each).parent_path());
                    Files::Move(file, setup.content / each);
                }
            last = record;
        });
    if (isSound) return last;
    const fs::path file = folder / "book.json";  // what is wrong in it may be the reason
    for (const std::string& each : mistakes[file]) faults.insert(Shown(file) + ": " + each);
    return last;
}

}  // namespace pack
