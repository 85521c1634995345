/*
 * Packs what a book's story shows and plays: figures with their layers, backgrounds, atlases,
 * sounds and its share of the app's map. The constructor gathers the names of art from the folder
 * and the last edition, which NeedsOf matches with a chapter's text. Plan leaves jobs with
 * BookFolder; they put bundles into the shared BookFiles and often fall back on the last edition
 * where a drawing fails. Pictures for the map only collect in `places`: once the jobs are done,
 * AddPlaces shows them to the other books, and PutPlaces publishes those without a clash.
 */
#include "BookArt.h"

#include <fmt/core.h>

#include <algorithm>
#include <set>
#include <stdexcept>

#include "Chapters.h"
#include "Proofreading.h"
#include "core/Digest.h"
#include "core/Files.h"
#include "core/Utf.h"
#include "engine/audio/SoundReader.h"
#include "story/data/StoryWords.h"
#include "story/stage/characters/OviCharacterArtDef.h"

namespace pack {

using core::Json;
using core::ToLower;
using Resource::AssetType;
using Resource::BundleWriter;

namespace {

constexpr std::string_view kMaze = "maze";         // an atlas of the app, to which books add
constexpr std::int64_t kLargestMaze = 16'000'000;  // pixels of one book's share of it, for every device has it

constexpr std::string_view kOutfit = "Part_";  // begins the names of their layers: Part_Clothes_coat

// Those that art.json names, in small letters.
std::set<std::string> OutfitLayers(const Json& figure) {
    const ArtDefRef art = OviCharacterArtDef::Read(figure);
    std::set<std::string> layers;
    for (const PartCollectionRef& list : art->partCollections)
        for (const PartArtDefRef& each : list->parts) layers.insert(ToLower(each->Picture()));
    return layers;
}

bool IsSound(const fs::path& file) { return EndsIn(file, {".ogg", ".wav", ".mp3"}); }
bool IsLayerOrArt(const fs::path& file) { return Drawings::IsPicture(file) || file.filename() == "art.json"; }
bool IsFolder(const fs::path& path) { return fs::is_directory(path); }

void CheckSound(const std::string& bytes) {
    engine::SoundReader sound(bytes);  // throws when it cannot be played
    const std::int64_t most = std::int64_t{20 * 60} * sound.rate;
    // A long stated length alone condemns nothing: only when it is over the limit are the frames
    // counted, and the count decides. At 44,100 frames a second the limit is 52,920,000 frames.
    if (sound.statedFrames > most && sound.CountFrames(most) > most)
        throw std::runtime_error("no device plays more than 20 minutes; make two sounds of it");
}

}  // namespace

// The index comes first, under the atlas's own name, followed by one texture for each page.
// NamesOf relies on this when it takes fewer than two entries for an atlas without pictures.
BundleWriter AtlasBundle(const std::string& name, const std::vector<pictures::Sprite>& sprites) {
    const pictures::Atlas atlas(name, sprites);
    BundleWriter bundle{.name = "atlas/" + name, .assets = {{name, AssetType::Atlas, atlas.index}}};
    for (const auto& page : atlas.pages)
        bundle.assets.push_back({page.name, AssetType::Texture, page.image.PremultipliedPng()});
    return bundle;
}

// --- What there is

BookArt::BookArt(BookFolder& folder, BookFiles& files, const Drawings& drawings, const BookScripts& scripts,
                 const Wanted& wanted)
    : folder(folder),
      files(files),
      drawings(drawings),
      scripts(scripts),
      wanted(wanted),
      backgrounds(NamesOf("backgrounds", "background/", AssetType::Texture)),
      figures(NamesOf("characters", "character/", AssetType::Data)),
      atlases(NamesOf("atlases", "atlas/", AssetType::Atlas)) {}

// `kind` is what the names of such bundles begin with, and `type` that of the asset which has the name of the art.
std::vector<std::string> BookArt::NamesOf(const char* from, const std::string& kind, AssetType type) const {
    std::vector<std::string> names;
    std::set<std::string> there;  // in lower case
    for (const fs::path& each : InsideBook(folder.path, folder / from)) {
        // A folder keeps its whole name, for what follows a dot in it is no ending: a folder mr.x
        // stays mr.x, while a file park.png becomes park.
        names.push_back(fs::is_directory(each) ? each.filename() : each.stem());
        there.insert(ToLower(names.back()));
    }
    const bool isAtlas = type == AssetType::Atlas;
    const std::string bundles = files.PathOf(kind);
    for (const auto& [path, digest] : files.LastFiles().Members()) {
        if (!path.starts_with(bundles)) continue;
        const std::string name = path.substr(bundles.size());
        // Chapters and info.json may still have the last spelling. The player asks for an atlas in small letters.
        const bool stays = there.contains(name) ? !isAtlas : wanted.Includes(path);
        const Resource::BundleRef bundle = stays ? files.LastBundle(kind + name) : nullptr;
        if (!bundle || bundle->Entries().size() < (isAtlas ? 2 : 1)) continue;  // one without pictures
        // Names are compared with their spelling: if the folder has park and the last edition
        // Park, both are given. A model's bundle holds layers but no Data asset, and so adds no
        // name of a figure.
        for (const Resource::BundleFile::Entry& each : bundle->Entries())
            if (each.type == type && !std::ranges::count(names, each.name)) names.push_back(each.name);
    }
    // The dot stands for the one before a file's ending. It sorts after a hyphen, so park-2 comes
    // before park, as park-2.png does before park.png; the bare names would sort the other way
    // round.
    std::ranges::sort(names, {}, [](const std::string& name) { return name + "."; });  // as the files are
    return names;
}

// Audio and each atlas but the map go in unasked; backgrounds and people only when the text
// mentions their name, whatever its capitals. All of it hangs under a single "init" node.
Json BookArt::NeedsOf(const Json& text) const {
    Json needs = Json::Array({Json::Object({{"t", "audio"}, {"n", "audio"}})});
    std::set<std::string> mentioned;
    AddTexts(text, mentioned);
    const auto add = [&](const char* kind, const std::string& name) {
        if (mentioned.contains(ToLower(name))) needs.Add(Json::Object({{"t", kind}, {"n", name}}));
    };
    for (const std::string& each : backgrounds) add("background", each);
    for (const Json& each : scripts.info["characters"].Items())
        if (std::ranges::count(figures, each.GetText("path"))) add("character", each.GetText("name"));
    for (const std::string& each : atlases)
        if (each != kMaze) needs.Add(Json::Object({{"t", "atlas"}, {"n", each}}));
    return Json::Array({Json::Object({{"n", "init"}, {"l", Json::Array({0, 0})}, {"down", needs}})});
}

// --- As readers get it

void BookArt::Plan(const std::string& music) {
    // Names are struck off by the people in info, so without those everyone with an outfit in the
    // last edition would count as gone.
    if (!scripts.lacksInfo) TellGonePeople();
    // Jobs run after Plan has returned, so they copy their path, and the last one the name of the
    // music, instead of referring to it.
    for (const fs::path& each : folder.FilesIn(folder / "characters", IsFolder, "folder of a character"))
        folder.Plan(each, [=, this] { PackCharacter(each); });
    for (const fs::path& each : folder.FilesIn(folder / "backgrounds", Drawings::IsPicture, Drawings::kKind))
        folder.Plan(each, [=, this] { PackBackground(each); });
    const std::string heads = std::string("atlas/") + kHeadIcons;
    bool hasHeads = false;
    for (const fs::path& each : folder.FilesIn(folder / "atlases", IsFolder, "folder of an atlas")) {
        hasHeads |= ToLower(each.filename().native()) == kHeadIcons;
        folder.Plan(each, [=, this] { PackAtlas(each); });
    }
    if (!hasHeads)  // the player always opens it
        folder.Plan(folder.path, [=, this] {
            // The last edition's head icons stay if there are any; else an atlas without sprites
            // goes out.
            if (!files.PutBundleAgain(heads)) files.PutBundle(heads, AtlasBundle(kHeadIcons, {}).assets);
        });
    folder.Plan(folder / "audio", [=, this] { PackAudio(music); });
}

// Without its picture the bundle is empty, so that the chapter can still be read.
void BookArt::PackBackground(const fs::path& file) {
    const std::string name = file.stem();
    CheckName(name);
    const std::string bundle = "background/" + ToLower(name);
    BookFiles::Assets assets;
    const bool isDrawn = folder.Try(file, [&] {
        assets.push_back({name, AssetType::Texture, drawings.File(file, Drawings::Form::Photo)});
        files.PutPreview("background/" + name + ".jpg", assets.back().bytes);
        folder.Note(file, Drawings::MistakesIn(file));
    });
    if (isDrawn) files.AddFromLast(bundle, assets, [](const std::string&) { return true; });  // by another spelling
    // Drawn, the new picture goes out; not drawn, the last bundle is kept; and where there is no
    // last bundle to keep, one is put all the same.
    if (isDrawn || !files.PutBundleAgain(bundle)) files.PutBundle(bundle, std::move(assets));
}

// The art preview has each, too, for all people who look so.
BookFiles::Assets BookArt::DrawLayers(const fs::path& art) {
    BookFiles::Assets layers;
    for (const fs::path& file : folder.FilesIn(art, IsLayerOrArt, Drawings::kKind)) {
        if (!Drawings::IsPicture(file)) continue;
        folder.Try(file, [&] {
            const std::string name = file.stem(), bytes = drawings.File(file, Drawings::Form::Layer);
            folder.Note(file, Drawings::MistakesIn(file));
            layers.push_back({name, AssetType::Texture, bytes});
            // Several people may share one figure, so the same bytes are put once for each person
            // whose path is this folder.
            for (const Json& each : scripts.info["characters"].Items()) {
                if (each.GetText("path") != art.filename()) continue;
                const std::string textures = core::Files::Join("character/textures", each.GetText("name"));
                files.PutPreview(textures + "/" + name + ".png", bytes);
            }
        });
    }
    return layers;
}

// That of the figure, and those of its models, with the layers of each.
std::map<std::string, BookFiles::Assets> BookArt::BundlesOf(const std::string& path, const Json& figure,
                                                            BookFiles::Assets layers) const {
    std::map<std::string, BookFiles::Assets> bundles{{path, {}}};
    if (figure.IsObject()) bundles[path].push_back({path, AssetType::Data, figure.ToJson()});
    std::map<std::string, std::string> models;  // by layer: of two that list it, the app asks the first
    for (const Json& model : scripts.info["characterModelList"].Items()) {
        const std::string name = model.GetText("name");
        if (model.GetText("characterName") != path || !folder.Try(folder / "info.json", [&] { CheckName(name); }))
            continue;
        bundles[name];
        // emplace keeps the entry that is there, which is how the first model wins a layer that
        // two of them list.
        for (const Json& layer : model["partValue"].Items()) models.emplace(layer.ToText(), name);
    }
    for (auto& each : layers) {
        // Models list layers with their ending: Part_Clothes_coat is looked up as
        // Part_Clothes_coat.png. What no model lists goes to the figure's own bundle.
        const auto model = models.find(each.name + ".png");
        bundles[model == models.end() ? path : model->second].push_back(std::move(each));
    }
    return bundles;
}

void BookArt::PackCharacter(const fs::path& art) {
    const std::string path = art.filename();
    CheckName(path);
    const Json before = BookFiles::ParseLast(files.LastBundle("character/" + ToLower(path)), path, AssetType::Data);
    // Starts as the last definition, so an art.json that cannot be read leaves that one in force,
    // and the new layers are packed with it.
    Json figure = before;
    folder.Try(art / "art.json", [&] { figure = ParseObject(ReadText(art / "art.json")); });
    BookFiles::Assets layers = DrawLayers(art);
    // Filled before the layers are moved into their bundles. It serves the proofreader, and
    // isWanted below asks it which assets were drawn today.
    Proofreader::Sizes sizes;
    for (const auto& each : layers) sizes[each.name] = pictures::Image::WholeSize(each.bytes);
    if (figure.IsObject()) folder.Note(art / "art.json", scripts.proofreader->InArt(path, figure, sizes));
    const ArtDefRef was = OviCharacterArtDef::Read(before), is = OviCharacterArtDef::Read(figure);
    // An outfit is told as gone only if it had layers in the last edition and has none now.
    for (const PartCollectionRef& list : was->partCollections)
        for (const std::string& each : list->GetOviCharacterPartArtDefSetString())
            if (is->LayersOf(list->name, each).empty() && !was->LayersOf(list->name, each).empty())
                TellGone(art / "art.json", each);

    std::set<std::string> looks, outfits = OutfitLayers(figure);
    AddTexts(figure, looks);
    // Chooses what stays of the last edition. An asset drawn today is not taken from there; a
    // Part_ layer stays while the figure lists it; any other stays if it ends in one of the
    // figure's texts, as Face_Body_Happy does while there is a text "happy".
    const auto isWanted = [&](const std::string& asset) {
        const std::string name = ToLower(asset);
        if (name == ToLower(path)) return true;                                                  // by another spelling
        const auto isIts = [&](const std::string& look) { return name.ends_with("_" + look); };  // Face_BODY_NAME
        return !sizes.contains(asset) &&
               (asset.starts_with(kOutfit) ? outfits.contains(name) : std::ranges::any_of(looks, isIts));
    };
    for (auto& [name, assets] : BundlesOf(path, figure, std::move(layers))) {
        const std::string bundle = "character/" + ToLower(name);
        files.AddFromLast(bundle, assets, isWanted);
        const std::string bytes = files.PutBundle(bundle, std::move(assets));
        if (name == path) files.PutPreview(bundle + ".ab", bytes);
    }
}

// What readers have bought is theirs by the name of the outfit, and of who wears it.
void BookArt::TellGone(const fs::path& file, const std::string& name) const {
    if (!wanted.IsNamedEver(name)) return;  // so nobody was offered it
    folder.Note(file, {fmt::format("\"{}\" is gone, and with it what readers have bought: if it only has another name "
                                   "now, let it keep the old one",
                                   name)});
}

// Whose outfits the last edition has, for the art preview, too.
void BookArt::TellGonePeople() const {
    const fs::path textures = fs::path("preview") / files.id / "character/textures";
    std::set<std::string> gone;
    // A layer lies two levels below, as in textures/Guard/Part_Clothes_coat.png, so the name of
    // its folder is the person. Layers without Part_ are no outfits and do not count.
    for (const auto& [path, digest] : files.LastFiles().Members())
        if (const fs::path layer = path; layer.parent_path().parent_path() == textures)
            if (layer.filename().native().starts_with(kOutfit)) gone.insert(layer.parent_path().filename());
    for (const Json& each : scripts.info["characters"].Items()) gone.erase(each.GetText("name"));
    for (const std::string& each : gone) TellGone(folder / "info.json", each);
}

// --- Atlases and sounds

void BookArt::PackAtlas(const fs::path& from) {
    const std::string name = ToLower(from.filename().native()), bundle = "atlas/" + name;
    CheckName(name);
    std::vector<pictures::Sprite> sprites;
    std::int64_t pixels = 0;
    for (const fs::path& file : folder.FilesIn(from, Drawings::IsPicture, Drawings::kKind)) {
        const bool isDrawn = folder.Try(file, [&] {
            pictures::Sprite sprite = drawings.Sprite(file);
            folder.Note(file, Drawings::MistakesIn(file));
            // The sum includes the picture at hand. At 480 x 480, which is 230,400 pixels, 69
            // pictures make 15,897,600 and fit; the 70th brings 16,128,000 and is refused.
            pixels += std::int64_t{sprite.image.width} * sprite.image.height;
            if (name == kMaze && pixels > kLargestMaze)
                throw std::runtime_error(
                    "with it, the book's places on the map are too large for every device; make them 480 x 480");
            sprites.push_back(std::move(sprite));
        });
        // Each picture for the map has a path of its own, so the last edition's can stay without
        // holding back the others.
        if (!isDrawn && name == kMaze) files.PutAgain(kPlaces + file.stem().string() + ".png");
    }
    if (name == kMaze) {
        // Kept aside and not yet put: another book may have a different picture of that name,
        // which PutPlaces can tell only when the jobs of all are done. No atlas bundle is made of
        // them here.
        for (const pictures::Sprite& each : sprites) places[kPlaces + each.name + ".png"] = each.image.Png();
        return;
    }
    // Its pictures lie in common pages, so it stays whole, until nothing of today misses one.
    const Json before = BookFiles::ParseLast(files.LastBundle(bundle), name, AssetType::Atlas);
    // A sprite of the last edition is missed if today's atlas lacks it although its file is still
    // there, or although something of today names it. One with neither may go.
    const auto isMissing = [&](const Json::Member& each) {
        return !std::ranges::count(sprites, each.key, &pictures::Sprite::name) &&
               (HasFile(from, each.key) || wanted.IsNamedToday(each.key));
    };
    const auto missing = std::ranges::find_if(before["sprites"].Members(), isMissing);
    // The old bundle is put first and the exception follows, so the reason is still told. Where
    // there is no old bundle to put, the new atlas goes out as it is.
    if (missing != before["sprites"].Members().end() && files.PutBundleAgain(bundle))
        throw std::runtime_error(fmt::format("without \"{}\" the whole atlas stays as it was published", missing->key));
    files.PutBundle(bundle, AtlasBundle(name, sprites).assets);
}

void BookArt::PackAudio(const std::string& music) {
    bool hasMusic = music.empty();
    BookFiles::Assets assets;
    std::uintmax_t room = BookFiles::kLargestBundle;
    for (const fs::path& each : folder.FilesIn(folder / "audio", IsSound, "sound (.ogg, .wav, .mp3)")) {
        // Set before the sound is checked, so a file that is there but cannot be played gets its
        // own message and not the one about a missing sound.
        hasMusic |= each.stem() == music;
        folder.Try(each, [&] {
            const std::uintmax_t size = fs::file_size(each);
            if (size > room)
                throw std::runtime_error(
                    "with it, the book's sounds have more than the 500 MB that a device takes; save them as .ogg");
            std::string bytes = ReadFile(each);
            CheckSound(bytes);
            // Room is taken only once the sound has passed, so a refused one does not use up the
            // space of those after it.
            room -= size;
            assets.push_back({each.stem(), AssetType::Audio, std::move(bytes)});
            if (each.stem() == music) files.Put(files.music, assets.back().bytes, BookFiles::Renewed::Yes);
        });
    }
    if (!hasMusic) folder.Note(folder / "book.json", {fmt::format("\"bgm\": audio/ has no sound \"{}\"", music)});
    // All readers fetch all of them, so there are only those of today.
    files.AddFromLast("audio", assets, [this](const std::string& name) {
        return HasFile(folder / "audio", name) || wanted.IsNamedToday(name);
    });
    files.PutBundle("audio", std::move(assets));
}

// --- The map

void BookArt::AddPlaces(Places& all) const {
    for (const auto& [path, png] : places) all[path][files.id] = core::Md5Text(png);
}

void BookArt::PutPlaces(const Places& others) {
    // A picture that clashes is dropped from `places`, and the others still go out. Two books may
    // share a path as long as the digests agree; this book's own entry in `others` is passed over.
    std::erase_if(places, [&](const auto& place) {
        const auto& [path, png] = place;
        return !folder.Try(folder / "atlases" / kMaze, [&, &path = path, &png = png] {
            const auto found = others.find(path);
            for (const auto& [book, digest] : found == others.end() ? Places::mapped_type() : found->second)
                if (book != files.id && digest != core::Md5Text(png))
                    throw std::runtime_error(
                        fmt::format("the book \"{}\" has another \"{}\"; give it a name of its own", book,
                                    fs::path(path).stem().string()));
            files.Put(path, png);
        });
    });
}

}  // namespace pack
