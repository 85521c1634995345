/*
 * Holds the open book in static state: its definition, its own bundle, the opened atlas and
 * template bundles, and the list of hashes. LoadInit closes the previous book and sets up bookAb,
 * LoadBookABFile loads it, and LoadBookInfo reads the definition and announces it by an event.
 * Pictures and templates go through OpenedBundle, which makes a bundle at its first use and hands
 * out the same one afterwards. Parse replaces the hash list but keeps the one the book began with,
 * so that IsOfOldEdition can compare the two.
 */
#include "story/data/book/ZelResourceManager.h"

#include <pugixml.hpp>

#include "app/Config.h"
#include "app/EventManager.h"
#include "app/helpers/Extensions.h"
#include "app/helpers/Singleton.h"
#include "core/Log.h"
#include "core/Numbers.h"
#include "core/Utf.h"
#include "hotfix/ForScripts.h"
#include "net/NetManager.h"
#include "story/data/StoryWords.h"
#include "story/data/book/ZelBookManager.h"
#include "story/data/download/InstalledHash.h"
#include "story/data/download/ZelGameDownLogic.h"
#include "story/player/ForWriters.h"
#include "story/player/GameLogic.h"

using engine::SpriteRef;

namespace {

// The map entry is made on the first call for a name and serves all later ones, so kind matters
// only then and OpenNow is called once per entry. The reference is good only while something holds
// the bundle: CloseAll and FileReplaced drop entries, so don't keep it across them.
template <class Bundle>
Bundle& OpenedBundle(std::map<std::string, std::shared_ptr<Bundle>>& bundles, DownLoadType kind,
                     const std::string& name) {
    std::shared_ptr<Bundle>& bundle = bundles[name];
    if (bundle) return *bundle;
    bundle = std::make_shared<Bundle>(name, ZelGameDownLogic::GetSavePath(kind, name));
    // No book has to bring any of these, and one that is for later lines may come later.
    if (!GameLogic::useLocalData) bundle->OpenNow();
    return *bundle;
}

// The entries stay in the map, because CloseAll still needs them to close the bundles themselves.
template <class Bundles>
void ReleaseAssetsOf(const Bundles& bundles) {
    for (const auto& [name, bundle] : bundles)
        if (bundle) bundle->ReleaseRes();
}

template <class Bundles>
void CloseAll(Bundles& bundles) {
    // The map is emptied before the first bundle is closed, so code that runs during the closing
    // finds no half-closed entry in it. The old map lives until the loop ends.
    for (const auto& [name, bundle] : std::exchange(bundles, {}))
        if (bundle) bundle->ReleaseAb();
}

}  // namespace

ZelResourceManager* ZelResourceManager::instance() {
    static ZelResourceManager one;
    return &one;
}

// --- The life of a book

void ZelResourceManager::Init() { Singletons::OnEnd(&Exit); }

// GameLogic::currentBookId must already name the new book, since the key of its bundle is built
// from it here. Exit comes first because it works on the bookAb of the previous book, which the
// next statement overwrites.
void ZelResourceManager::LoadInit() {
    Exit();
    bookAb = std::make_shared<Resource::AssetBundleExt>(
        GameLogic::currentBookId + "_book",
        Config::IS_PREVIEW_STATE ? ZelGameDownLogic::preViewCachePath + "/book" : ZelGameDownLogic::bookPath);
    hash128Dict.clear();
    // With this empty, the next list that Parse accepts becomes the one that the book counts as
    // opened with. Exit leaves the lists alone; they change only here and in Parse.
    openedWith.clear();
    hasReplaced = false;
    InstalledHash::OnNewList();
}

void ZelResourceManager::LoadChapterResAndParse() { GameLogic::state = GameState::DownLoadTxt; }

void ZelResourceManager::LoadBookABFile() {
    // The same step is sent with true here and with false in LoadBookInfo, once the definition has
    // been read from the bundle.
    NetManager::SendStaticLoadBook(ELoadBookProcess::LoadBookInfoCompleted, true);
    if (bookAb) bookAb->LoadABFile();
}

// With local data or a local chapter, nothing is read here: bookInfoObject must have been set by
// someone else, and after LoadInit, whose Exit clears it. Otherwise it is made from the asset
// "info" of bookAb. In both cases its Init runs before the event, so listeners get a prepared
// definition. On the error paths no event is sent.
void ZelResourceManager::LoadBookInfo() {
    if (GameLogic::useLocalData || GameLogic::useLocalChapter) {
        if (!bookInfoObject)
            return core::Log::Error("本地书籍数据没有找到该书的信息 路径: Assets/AssetRes/{}/{}/info.asset",
                                    ZelBookManager::bookDataPath, core::ToLower(GameLogic::currentBookId));
        bookInfoObject->Init();
        return EventManager::SendEvent(EEvent::Res_BookLoaded, {bookInfoObject});
    }
    if (!bookAb) return core::Log::Error("bookAb 为空");
    const auto loaded = [](const Resource::DataRef& info) {
        bookInfoObject = std::make_shared<BookInfoObject>(info->values);
        bookInfoObject->Init();
        NetManager::SendStaticLoadBook(ELoadBookProcess::LoadBookInfoCompleted, false);
        EventManager::SendEvent(EEvent::Res_BookLoaded, {bookInfoObject});
    };
    bookAb->SyncLoadABResT<Resource::DataRef>("info", loaded, {});
}

void ZelResourceManager::PreLoadABFile() {
    LoadAtlasABFile();
    LoadPrefabABFile();
}

// The list of wanted atlases is taken and emptied in one step, so a later chapter opens only what
// was asked for since. When only text is read, the head icons are enough, and the list stays
// untouched for a later call.
void ZelResourceManager::LoadAtlasABFile() {
    for (const std::string& name : GameLogic::onlyTextRead ? std::vector<std::string>{headIconName}
                                                           : std::exchange(ZelGameDownLogic::atlasDownloadCache, {}))
        OpenedBundle(atlasABDict, DownLoadType::atlas, name);
}

void ZelResourceManager::LoadPrefabABFile() {
    for (const std::string& name : GameLogic::onlyTextRead ? std::vector<std::string>{UIProfileName}
                                                           : std::exchange(ZelGameDownLogic::prefabDownloadCache, {}))
        Templates(name);
}

// Assets are released while the bundles are still reachable: UnLoadBookABFile sets bookAb to null
// and empties both maps, after which nothing here could find them. A second call finds nothing
// left and does no harm, which LoadInit relies on when no book was open.
void ZelResourceManager::Exit() {
    bookInfoObject = nullptr;
    if (bookAb) bookAb->ReleaseRes();
    ReleaseAssetsOf(atlasABDict);
    ReleaseAssetsOf(prefabABDict);
    UnLoadBookABFile();
}

void ZelResourceManager::UnLoadBookABFile() {
    if (bookAb) std::exchange(bookAb, nullptr)->ReleaseAb();
    CloseAll(atlasABDict);
    CloseAll(prefabABDict);
}

// The question whether something is open comes before the releases below, which would change the
// answer. A yes sticks until LoadInit. The bundle of the book is released but keeps its object,
// while an atlas also loses its entry, so that OpenedBundle makes a new one with an empty
// spriteDict. Entries of prefabABDict are left as they are.
void ZelResourceManager::FileReplaced(const std::string& path) {
    hasReplaced |= Resource::AssetBundleExt::IsOtherOpen(path, InstalledHash::HashOf(path));
    if (bookAb && bookAb->path == path) bookAb->Release();
    std::erase_if(atlasABDict, [&](const auto& entry) {
        if (!entry.second || entry.second->path != path) return false;
        entry.second->Release();
        return true;
    });
}

// --- The definition

const std::vector<CharacterDefRef>& ZelResourceManager::characters() {
    // The function returns a reference, so the empty list must outlive the call. A reference to
    // the real list is good only while that definition lives; Exit lets go of it.
    static const std::vector<CharacterDefRef> none;
    return bookInfoObject ? bookInfoObject->characters : none;
}

const std::vector<std::shared_ptr<SceneDef>>& ZelResourceManager::scenes() {
    static const std::vector<std::shared_ptr<SceneDef>> none;
    return bookInfoObject ? bookInfoObject->scenes : none;
}

CharacterDefRef ZelResourceManager::GetCharacterDef(const std::string& name) {
    if (bookInfoObject) return bookInfoObject->GetCharacterDef(name);
    core::Log::Error("BookInfoObject is Null");
    return nullptr;
}

std::string ZelResourceManager::GetArtPath(const std::string& characterName) {
    const CharacterDefRef character = bookInfoObject ? bookInfoObject->GetCharacterDef(characterName) : nullptr;
    return character ? character->path : std::string();
}

std::string ZelResourceManager::GetCharacterExtNameByPartValue(const std::string& characterName,
                                                               const std::string& path) {
    // "Part_Hair_", of a look without hair, is a part of every name.
    if (!bookInfoObject || path.empty() || path.ends_with('_')) return {};
    // The layer itself goes before one that has its name with more behind it: hair 1 is not hair 10.
    const std::string withParameter = path + '_';
    const std::function<bool(std::string_view)> tests[] = {
        [&](std::string_view layer) { return layer.ends_with(path) || layer.ends_with(path + ".png"); },
        [&](std::string_view layer) { return layer.find(withParameter) != layer.npos; },
        [&](std::string_view layer) { return layer.find(path) != layer.npos; }};
    // The tests are the outer loop, so a better match in a late model beats a weaker one in an
    // early model. For "Part_Hair_1", a layer "Part_Hair_1.png" passes the first test,
    // "Part_Hair_1_red" the second and "Part_Hair_10" only the third. With the loops exchanged, a
    // model with hair 10 could win by standing first.
    for (const auto& fits : tests)
        for (const auto& model : bookInfoObject->characterModelList)
            if (model && model->characterName == characterName && std::ranges::any_of(model->partValue, fits))
                return model->name;
    return {};
}

// Callers get null both for a script that does not exist and for one that could not be read; only
// the log tells them apart. An exception from the reading ends here, so the story goes on without
// the script.
Resource::TextRef ZelResourceManager::GetScriptFile(const std::string& key) {
    if (key.empty()) core::Log::Warning("GetScriptFile By Key is Null");
    if (key.empty() || GameLogic::useLocalData || !bookAb) return nullptr;
    try {
        // The book's id is part of this name, in lower case: for a book "B7" it is
        // "bookdata/b7/book". That ties the signature to one book.
        const std::string signedAs =
            fmt::format("{}/{}/book", ZelBookManager::bookDataPath, core::ToLower(GameLogic::currentBookId));
        const auto read = [&](const std::string& name) {
            return Resource::ResourceManager::ReadSignedText(*bookAb, signedAs, name);
        };
        // A chapter that was rewritten after it was begun goes on with the scripts of then, and the next one with
        // today's.
        std::optional<std::string> text = read(key + kOfText + GameLogic::m_CurrentChapter.version);
        // Finding a script kept for the chapter's own version means that the reader is on an
        // earlier edition. IsOfOldEdition answers true from then on, even if the hash lists agree.
        hasReplaced |= text.has_value();
        if (!text) text = read(key);
        return text ? std::make_shared<Resource::TextAsset>(key, std::move(*text)) : nullptr;
    } catch (const std::exception& error) {
        core::Log::Error("The book's script \"{}\" is not run: {}", key, error.what());
        return nullptr;
    }
}

// --- Pictures and templates

std::string AtlasABExt::GetKey(const std::string&) { return GameLogic::currentBookId + "_atlas_" + name; }
// The asset's name plays no part, so everything in one bundle shares a key: book "b7" with bundle
// "uistyle" gives "b7_prefab_uistyle". The book's id keeps bundles of the same name in two books
// apart. It is read at each call, not when the bundle is made.
std::string PrefabABExt::GetKey(const std::string&) { return GameLogic::currentBookId + "_prefab_" + name; }

// Tries the pictures already found, then the book's atlas, then the app's atlas of the same name.
// Whichever atlas is found stays in m_Current, so the choice is made once per bundle. With local
// data only spriteDict can answer, and somebody must have filled it. A missing picture is not
// remembered: each further request searches and logs again.
SpriteRef AtlasABExt::LoadSprite(const std::string& resName) {
    if (SpriteRef known = Extensions::GetValue(spriteDict, resName)) return known;
    if (GameLogic::useLocalData) return nullptr;
    if (!m_Current) m_Current = LoadAsset<Resource::AtlasRef>(core::ToLower(name));
    if (!m_Current) m_Current = Resource::ResourceManager::LoadSpriteAtlasRes(name, name);
    if (!m_Current) return nullptr;
    if (SpriteRef sprite = m_Current->GetSprite(resName)) return spriteDict[resName] = sprite;
    core::Log::Error("请检查: {}的图集中是否含有 {}的资源!!{}", name, resName,
                     ForWriters("atlases/" + name + " has no such picture"));
    return nullptr;
}

SpriteRef ZelResourceManager::GetAtlasSpriteByResName(const std::string& abName, const std::string& resName) {
    return OpenedBundle(atlasABDict, DownLoadType::atlas, abName).LoadSprite(resName);
}

SpriteRef ZelResourceManager::LoadCommonAtlasSprite(const std::string& key, const std::string& name) {
    const Resource::AtlasRef atlas = Resource::ResourceManager::LoadSpriteAtlasRes(key, key);
    return atlas ? atlas->GetSprite(name) : nullptr;
}

// LoadSprite turns to the app only when the book has no atlas of that name at all. This also
// covers a book whose atlas exists but lacks this one picture, and local data. In the former case
// LoadSprite has logged an error even if the app's atlas then supplies the picture.
SpriteRef ZelResourceManager::BookOrCommonSprite(const std::string& atlas, const std::string& resName) {
    const SpriteRef own = GetAtlasSpriteByResName(atlas, resName);
    return own ? own : LoadCommonAtlasSprite(atlas, resName);
}

SpriteRef ZelResourceManager::GetHeadIconSprite(const std::string& resName) {
    return GetAtlasSpriteByResName(headIconName, resName);
}
SpriteRef ZelResourceManager::GetSelectImageSprite(const std::string& resName) {
    return GetAtlasSpriteByResName(imageSelectName, resName);
}
SpriteRef ZelResourceManager::GetDynamicHeadSprite(const std::string& resName) {
    return GetAtlasSpriteByResName(dynamicHeadName, resName);
}
SpriteRef ZelResourceManager::GetPhoneNewsSprite(const std::string& resName) {
    return GetAtlasSpriteByResName(phoneNewsName, resName);
}
SpriteRef ZelResourceManager::GetSignSprite(const std::string& resName, int atlas) {
    return BookOrCommonSprite(atlas == 1 ? ATLASUISIGNPICTURE : ATLASUISIGNICON, resName);
}
SpriteRef ZelResourceManager::GetUISpriteByColor(const std::string& resName) {
    return BookOrCommonSprite(UIColorName, resName);
}
SpriteRef ZelResourceManager::GetMazeSprite(const std::string& resName) {
    return LoadCommonAtlasSprite(ATLASMAZE, resName);
}

// Scripts call this under the name GetScriptableObjectByResName. They cannot choose the type
// argument of the template in the header, so they get the asset as a core::Any.
core::Any ZelResourceManager::AnyOfTemplates(const std::string& abName, const std::string& resName) {
    return Templates(abName).LoadAsset(resName);
}

PrefabABExt& ZelResourceManager::Templates(const std::string& abName) {
    return OpenedBundle(prefabABDict, DownLoadType::profab, abName);
}

// --- info.xml

bool ZelResourceManager::SetBookCompareFile(std::string_view bytes) {
    NetManager::SendStaticLoadBook(ELoadBookProcess::DownloadBookCompareFileCompleted, true);
    // On failure the function returns before GameLogic is told, which is what holds the session
    // back. The previous list stays in force.
    if (!Parse(bytes)) {
        core::Log::Error("解析Xml失败!!!");
        return false;
    }
    GameLogic::DownloadBookCompareFileCompleted();
    return true;
}

std::optional<ZelResourceManager::Hashes> ZelResourceManager::ReadList(std::string_view text) {
    pugi::xml_document document;
    // By default pugixml drops comments without a word. Here they are kept as nodes, so that the
    // loop below meets them and refuses the document.
    if (!document.load_buffer(text.data(), text.size(), pugi::parse_default | pugi::parse_comments)) return {};
    const pugi::xml_node root = document.document_element();
    if (!core::TryParseInteger<int>(root.attribute("version").value())) return {};
    Hashes listed;
    for (const pugi::xml_node& each : root.children()) {
        // Only elements may stand under the root; a comment or loose text makes the whole list
        // invalid. So does a name that occurs twice, since it would be unclear which hash counts.
        if (each.type() != pugi::node_element) return {};
        if (!listed.emplace(each.name(), each.attribute("hc").value()).second) return {};
    }
    return listed;
}

// The text is read completely before anything is replaced, so a bad document leaves the current
// hashes untouched. InstalledHash is told only after the new list is in place.
bool ZelResourceManager::Parse(std::string_view text) {
    std::optional<Hashes> listed = ReadList(text);
    if (!listed) return false;
    hash128Dict = std::move(*listed);
    InstalledHash::OnNewList();
    // Only the first list with entries since LoadInit is kept here. Later ones replace hash128Dict
    // alone, and the difference between the two is what IsOfOldEdition looks for.
    if (openedWith.empty()) openedWith = hash128Dict;
    return true;
}

// Both maps are sorted, as std::ranges::includes requires, and it compares name and hash together.
// If the book was opened with park=1, a new list with park=1 and lake=2 is still the same edition,
// because additions don't count. A list with park=2, or without park, makes it an old one.
bool ZelResourceManager::IsOfOldEdition() { return hasReplaced || !std::ranges::includes(hash128Dict, openedWith); }

// No value means that the bundle is not listed. An element that is listed without "hc" gives an
// empty text instead.
std::optional<std::string> ZelResourceManager::GetHash128String(const std::string& name) {
    const auto found = hash128Dict.find(name);
    return found == hash128Dict.end() ? std::nullopt : std::optional(found->second);
}

std::string ZelResourceManager::GetHash128(const std::string& name) {
    return InstalledHash::Parse(Extensions::GetValue(hash128Dict, name));
}

// Scripts get none without a book.
template <auto list>
static core::Any OfBook() {
    // In C++ the accessors return an empty list when no book is open. Here the result is an empty
    // Any, so a script can tell that from a book that has no characters or scenes.
    return ZelResourceManager::bookInfoObject ? core::Any(list()) : core::Any();
}

CLASS_MEMBERS(AtlasABExt, Resource::AssetBundleExt, CONSTRUCTOR(std::string, std::string), LoadSprite, m_Current,
              spriteDict)
CLASS_MEMBERS(PrefabABExt, Resource::AssetBundleExt, CONSTRUCTOR(std::string, std::string))
CLASS_MEMBERS(ZelResourceManager, core::Object, PROPERTY(instance), Init, LoadInit, LoadChapterResAndParse,
              LoadBookABFile, LoadBookInfo, PreLoadABFile, Reset, Exit, bookInfoObject,
              STATIC_PROPERTY(characters, &OfBook<&Self::characters>), STATIC_PROPERTY(scenes, &OfBook<&Self::scenes>),
              GetCharacterDef, GetCharacterExtNameByPartValue, GetScriptFile, GetHeadIconSprite, GetSelectImageSprite,
              GetDynamicHeadSprite, GetPhoneNewsSprite, GetSignSprite, GetUISpriteByColor, GetMazeSprite,
              GetAtlasSpriteByResName, LoadCommonAtlasSprite, headIconName, imageSelectName, dynamicHeadName,
              phoneNewsName, ATLASUISIGNICON, ATLASUISIGNPICTURE, ATLASMAZE, UIColorName, UIProfileName,
              NAMED(GetScriptableObjectByResName, &Self::AnyOfTemplates), hash128Dict, SetBookCompareFile, Parse,
              GetHash128String, GetHash128, bookAb, atlasABDict, prefabABDict, LoadAtlasABFile, LoadPrefabABFile,
              UnLoadBookABFile)
