#include "Book.h"

#include <fmt/core.h>

#include <algorithm>
#include <stdexcept>

#include "core/Files.h"
#include "core/Utf.h"
#include "resource/bundles/ArrivingBundle.h"
#include "resource/renewable/RenewalDigest.h"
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

constexpr std::string_view kMaze = "maze";  // an atlas of the app, to which books add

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

bool EndsIn(const fs::path& file, std::initializer_list<std::string_view> endings) {
    return std::ranges::count(endings, ToLower(file.extension().native())) > 0;
}
bool IsSound(const fs::path& file) { return EndsIn(file, {".ogg", ".wav", ".mp3"}); }
bool IsScript(const fs::path& file) { return EndsIn(file, {".txt", ".script"}); }
bool IsChapter(const fs::path& file) {
    const std::string name = file.stem();
    return EndsIn(file, {".json"}) && name[0] != '0' && name.find_first_not_of("0123456789") == name.npos;
}
bool IsLayerOrArt(const fs::path& file) { return Drawings::IsPicture(file) || file.filename() == "art.json"; }
bool IsFolder(const fs::path& path) { return fs::is_directory(path); }

// It becomes part of an address, of a file's name and of an element's.
void CheckName(std::string_view name) {
    const auto fits = [](unsigned char c) { return std::isalnum(c) || c >= 128 || c == '_' || c == '-' || c == '.'; };
    if (name.empty() || name[0] == '.' || !std::ranges::all_of(name, fits))
        throw std::runtime_error(fmt::format("the name \"{}\" may only have letters, digits and _ - .", name));
}

Json ParseObject(const std::string& text) {
    Json read = Json::Parse(text);
    if (!read.IsObject()) throw std::runtime_error("it must be a JSON object, between { and }");
    return read;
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

std::vector<Book::Job> Book::Jobs() {
    if (!ReadRecord()) return {};
    PlanStory();
    PlanPictures();
    return std::move(jobs);
}

bool Book::ReadRecord() {
    return Try(folder / "book.json", [this] {
        record = ParseObject(ReadText(folder / "book.json"));
        Note(folder / "book.json", Proofreader::InRecord(record));
        for (const fs::path& each : Inside(folder))
            if (fs::is_directory(each) && !std::ranges::count(kFolders, each.filename().native()))
                Note(each, {"a book has no folder of that name, so it is not packed"});
        const std::string name = record.Find("bookId") ? record.GetText("bookId") : folder.filename().string();
        CheckName(name);
        id = ToLower(name);  // the player spells every id so
    });
}

void Book::PlanStory() {
    const std::vector<fs::path> chapters = FilesIn(folder / "chapters", IsChapter, "chapter (1.json, 2.json …)");
    if (chapters.empty() && !fs::exists(folder / "info.json")) return;
    definition = Json::Object();
    if (const fs::path file = folder / "info.json"; fs::exists(file))
        Try(file, [&] { definition = ParseObject(ReadText(file)); });
    if (!definition.Find("scenes"))  // the art preview shows what is there
        for (const fs::path& each : InsideBook(folder, folder / "backgrounds"))
            definition.At("scenes").Add(Json::Object({{"name", each.stem().string()}}));
    proofreader.emplace(folder, definition, setup.gameCommon);
    Note(folder / "info.json", proofreader->InDefinition(definition));
    CheckNumberOf(chapters);

    for (const fs::path& each : FilesIn(folder / "characters", IsFolder, "folder of a character"))
        Plan(each, [=, this] { PackCharacter(each); });
    for (const fs::path& each : FilesIn(folder / "backgrounds", Drawings::IsPicture, "picture"))
        Plan(each, [=, this] { PackBackground(each); });
    std::vector<fs::path> atlases = FilesIn(folder / "atlases", IsFolder, "folder of an atlas");
    // The player always opens it.
    if (const fs::path heads = folder / "atlases/headicon"; !fs::is_directory(heads)) atlases.push_back(heads);
    for (const fs::path& each : atlases) Plan(each, [=, this] { PackAtlas(each); });
    for (const fs::path& each : chapters) Plan(each, [=, this] { PackChapter(each); });
    Plan(folder / "scripts", [this] { PackDefinition(); });
    Plan(folder / "audio", [this] { PackAudio(); });
}

// The library shows as many chapters as book.json lists, or else as there are.
void Book::CheckNumberOf(const std::vector<fs::path>& chapters) {
    const std::size_t listed = record["chapters"].Count(), shown = listed > 0 ? listed : chapters.size();
    std::set<std::string> numbers;
    for (const fs::path& each : chapters) numbers.insert(each.stem());
    for (std::size_t number = 1; number <= shown; ++number)
        if (numbers.erase(std::to_string(number)) == 0)
            Note(folder / "chapters",
                 {fmt::format("{}.json is missing, so chapter {} cannot be read", number, number)});
    for (const std::string& each : numbers)
        if (listed > 0)
            Note(folder / "book.json",
                 {fmt::format("\"chapters\" lists {}, so nobody comes to chapters/{}.json", listed, each)});
}

void Book::PlanPictures() {
    std::map<std::string, fs::path, std::less<>> own;
    std::map<fs::path, std::vector<std::string>> uses;
    for (const fs::path& file : FilesIn(folder / "pictures", Drawings::IsPicture, "picture")) {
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
        if (fs::exists(file) && !IsOfBook(folder, file))
            throw std::runtime_error("it is a link that leads out of the book; put a copy in its place");
        if (fs::is_other(file)) throw std::runtime_error("it is neither a file nor a folder");
        work();
        return true;
    } catch (const std::exception& error) {
        const std::lock_guard guard(lock);
        faults.insert(file.string() + ": " + error.what());
        return false;
    }
}

void Book::Note(const fs::path& file, Proofreader::Mistakes found) {
    const std::lock_guard guard(lock);
    if (!found.empty()) mistakes[file].insert(mistakes[file].end(), found.begin(), found.end());
}

std::vector<fs::path> Book::FilesIn(const fs::path& from, bool (*fits)(const fs::path&), const char* kind) {
    std::vector<fs::path> found;
    std::set<std::string> names;
    if (!Try(from, [] {})) return found;
    for (const fs::path& each : Inside(from)) {
        if (each.native().ends_with('~')) continue;  // an editor's
        Try(each, [&] {
            if (!fits(each)) throw std::runtime_error(fmt::format("it is no {}", kind));
            if (!names.insert(ToLower(each.stem().native())).second)
                throw std::runtime_error("another file of the folder has the same name");
            found.push_back(each);
        });
    }
    return found;
}

// --- The story

void Book::PackDefinition() {
    Assets assets{{"info", AssetType::Data, definition.ToJson()}};
    for (const fs::path& each : FilesIn(folder / "scripts", IsScript, "script (.txt)"))
        Try(each, [&] {
            assets.push_back({each.stem(), AssetType::Text, ReadText(each)});
            Note(each, proofreader->InScript(assets.back().name, assets.back().bytes));
        });
    PutPreview("book", PutBundle("book", std::move(assets)));
}

void Book::PackAudio() {
    const std::string music = record.GetText("bgm");
    bool hasMusic = music.empty();
    Assets assets;
    std::uintmax_t room = Resource::ArrivingBundle::kLargest - (1 << 20);  // and a little for their names
    for (const fs::path& each : FilesIn(folder / "audio", IsSound, "sound (.ogg, .wav, .mp3)")) {
        Try(each, [&] {
            const std::uintmax_t size = fs::file_size(each);
            if (size > room)
                throw std::runtime_error(
                    "with it, the book's sounds have more than the 500 MB that a device takes; save them as .ogg");
            room -= size;
            assets.push_back({each.stem(), AssetType::Audio, ReadFile(each)});
            if (each.stem() != music) return;
            hasMusic = true;
            // It is the end of an address.
            if (music.find_first_of("#%?|") != music.npos)
                throw std::runtime_error("as \"bgm\" its name may not have # % ? |, so the cover is silent");
            Put("audio/cover/" + music, assets.back().bytes, Renewed::Yes);
        });
    }
    if (!hasMusic) Note(folder / "book.json", {fmt::format("\"bgm\": audio/ has no sound \"{}\"", music)});
    PutBundle("audio", std::move(assets));
}

// For a chapter whose writer has not listed what its lines need: all that it mentions comes before its first line.
Json Book::NeedsOf(const std::string& chapter) const {
    Json needs = Json::Array({Json::Object({{"t", "audio"}, {"n", "audio"}})});
    const auto add = [&](const char* kind, const std::string& name) {
        if (chapter.find('"' + name + '"') != chapter.npos) needs.Add(Json::Object({{"t", kind}, {"n", name}}));
    };
    for (const fs::path& each : InsideBook(folder, folder / "backgrounds")) add("background", each.stem());
    const std::vector<fs::path> figures = InsideBook(folder, folder / "characters");
    for (const Json& each : definition["characters"].Items())
        if (std::ranges::count(figures, folder / "characters" / each.GetText("path")))
            add("character", each.GetText("name"));
    for (const fs::path& each : InsideBook(folder, folder / "atlases"))
        if (each.filename() != kMaze) needs.Add(Json::Object({{"t", "atlas"}, {"n", each.filename().string()}}));
    return Json::Array({Json::Object({{"n", "init"}, {"l", Json::Array({0, 0})}, {"down", needs}})});
}

// The name ends in version and time. The version comes from the text alone; the time tells the server which file is the
// newest. Older ones stay for those who have begun them.
void Book::PackChapter(const fs::path& file) {
    std::string text = ReadText(file);
    Json written = ParseObject(text);
    ChapterFile::CheckSize(written);
    const int number = std::atoi(file.stem().c_str());
    Note(file, proofreader->InChapter(text, record, number));
    if (!written.Find("download")) text = written.Set("download", NeedsOf(text)).ToJson();
    const std::string chapter = fmt::format("{}_{}_0_", id, file.stem().native());
    const std::string version = fmt::format("{}{}_", chapter, core::Crc32(text) >> 1);

    std::int64_t newestTime = 0;
    std::string newest;
    for (const Files::Entry& each : Files::List(setup.content / "chapters")) {
        if (!each.name.starts_with(chapter)) continue;
        const std::int64_t time = std::atoll(each.name.c_str() + each.name.rfind('_') + 1);
        if (time >= newestTime) newestTime = time, newest = each.name;
    }
    if (!newest.starts_with(version)) newest = version + std::to_string(std::max(ChangedAt(file), newestTime + 1));
    Put("chapters/" + newest, ChapterFile::Pack(text));
}

// Without its picture the bundle is empty, so that the chapter can still be read.
void Book::PackBackground(const fs::path& file) {
    const std::string name = file.stem();
    CheckName(name);
    Assets assets;
    Try(file, [&] {
        assets.push_back({name, AssetType::Texture, setup.drawings.File(file, Drawings::Form::Photo)});
        PutPreview("background/" + name + ".jpg", assets.back().bytes);
    });
    PutBundle("background/" + ToLower(name), std::move(assets));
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
    Try(art / "art.json", [&] {
        figure = ParseObject(ReadText(art / "art.json"));
        bundles[path].push_back({path, AssetType::Data, figure.ToJson()});
    });
    Proofreader::Sizes sizes;
    for (const fs::path& file : FilesIn(art, IsLayerOrArt, "picture")) {
        if (!Drawings::IsPicture(file)) continue;
        Try(file, [&] {
            const std::string layer = file.stem().string() + ".png";
            const std::string bytes = setup.drawings.File(file, Drawings::Form::Layer);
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
    for (auto& [name, assets] : bundles) {
        const std::string bytes = PutBundle("character/" + ToLower(name), std::move(assets));
        if (name == path) PutPreview("character/" + ToLower(name) + ".ab", bytes);
    }
}

void Book::PackAtlas(const fs::path& from) {
    const std::string name = ToLower(from.filename().native());
    CheckName(name);
    std::vector<pictures::Sprite> sprites;
    for (const fs::path& file : FilesIn(from, Drawings::IsPicture, "picture")) {
        if (!Try(file, [&] { sprites.push_back(setup.drawings.Sprite(file)); }) || name != kMaze) continue;
        const std::lock_guard guard(lock);
        places.insert(file);
    }
    if (name != kMaze) PutBundle("atlas/" + name, AtlasBundle(name, sprites).assets);
}

// --- The library

void Book::PackPicture(const fs::path& file, const std::vector<std::string>& kinds) {
    const std::string stem = file.stem(), name = id + stem.substr(std::min(stem.find('-'), stem.size()));
    CheckName(name);
    if (!FindKind(kinds.front())) throw std::runtime_error("the library has no pictures of the kind " + kinds.front());
    const std::string picture = setup.drawings.File(file, Drawings::Form::Picture);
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
    WriteIfChanged(setup.content / path, bytes);
    const std::string digest = renewed == Renewed::Yes ? RenewalDigest(bytes) : "";
    const std::lock_guard guard(lock);
    files[path] = digest;
}

std::string Book::PutBundle(const std::string& path, Assets assets) {
    const std::string name = "bookdata/" + id + "/" + path;
    const std::string bytes = BundleWriter{.name = name, .assets = std::move(assets)}.Write(setup.key);
    Put(kBookFolder + ("/" + name), bytes);
    std::string element = path;
    std::ranges::replace(element, '/', '_');
    const std::string hash = Resource::BundleWriter::HashOf(bytes);
    const std::lock_guard guard(lock);
    hashes[element] = hash;
    return bytes;
}

Json Book::Finish() {
    if (!hashes.empty()) {
        std::string list = "<Root version=\"1\">\n";
        for (const auto& [element, hash] : hashes) list += fmt::format("  <{} hc=\"{}\"/>\n", element, hash);
        Put(fmt::format("{}/bookdata/{}/info.xml", kBookFolder, id), list + "</Root>\n");
    }
    Json done = Json::Object({{"files", Json::Object()},
                              {"places", Json::Array({places.begin(), places.end()})},
                              {"faults", Json::Array({faults.begin(), faults.end()})},
                              {"mistakes", Json::Array()},
                              {"preview", hashes.contains("book")}});
    for (const auto& [file, found] : mistakes)
        for (const std::string& each : found) done.At("mistakes").Add(file.string() + ": " + each);
    if (!id.empty()) done.Set("id", id);
    for (const auto& [path, digest] : files) done.At("files").Set(path, digest);
    return done;
}

}  // namespace pack
