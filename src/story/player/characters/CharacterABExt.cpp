/*
 * Finds the bundle that holds a layer, opens bundles at once or in the background, and keeps the
 * decoded sprites by name. Init builds the bundle list from the book's definition, and
 * BindingArtDef needs the main bundle to be open before it can read the art definition. A request
 * for a sprite tries what is kept, then what a picture still shows, and only then the bundle.
 * Releasing turns kept sprites into weak references, so nothing that is still on screen gets
 * decoded twice.
 */
#include "story/player/characters/CharacterABExt.h"

#include <algorithm>

#include "app/Config.h"
#include "app/helpers/Extensions.h"
#include "core/Files.h"
#include "core/Log.h"
#include "core/Utf.h"
#include "resource/downloads/CacheSpriteManager.h"
#include "story/data/book/ZelResourceManager.h"
#include "story/data/download/ZelGameDownLogic.h"
#include "story/player/ForWriters.h"
#include "story/player/GameLogic.h"
#include "story/player/characters/ZelGameCharacterLogic.h"

namespace {

void AddNameOnce(std::vector<std::string>& names, const std::string& name) {
    // Keeps the order of first arrival and drops empty names, so callers may pass a part that a
    // look leaves unset.
    if (!name.empty() && std::ranges::find(names, name) == names.end()) names.push_back(name);
}

CharacterABRef MakeCharacterBundle(const std::string& name) {
    return std::make_shared<CharacterAB>(name, ZelGameDownLogic::GetSavePath(DownLoadType::character, name));
}

}  // namespace

void CharacterAB::SetCharacterModel(const CharacterModel& model) {
    // Layers are asked for without an extension, so "Body_a.png" from the book is cut by 4
    // characters to "Body_a"; otherwise ContainResByKey would not match it.
    resList = model.partValue;
    for (std::string& each : resList)
        if (each.ends_with(".png")) each.resize(each.size() - 4);
}

bool CharacterAB::ContainResByKey(const std::string& sprite) const {
    return std::ranges::find(resList, sprite) != resList.end();
}

std::string CharacterAB::GetKey(const std::string& sprite) {
    return GameLogic::currentBookId + "_character_" + name + "_" + sprite;
}

// --- Bundles

void CharacterABExt::Init() {
    // The main bundle is made before the book is consulted, so it exists even when there is no
    // book information.
    mainCharAB = MakeCharacterBundle(name);
    mainCharAB->isMainAB = true;
    if (Config::IS_PREVIEW_STATE)
        mainCharAB->path = core::Files::Join(ZelGameDownLogic::previewCharacterPath, core::ToLower(name) + ".ab");
    m_CharacterABExtDict.clear();
    if (!ZelResourceManager::bookInfoObject) return;
    for (const auto& model : ZelResourceManager::bookInfoObject->characterModelList) {
        // `characterName` says whose bundle it is and `name` which one. A model with both the same
        // describes the main bundle, whose object already exists.
        if (!model || model->characterName != name) continue;
        // The entry must be there before the next line fills it. A second model of the same name
        // replaces the bundle of the first.
        if (model->name != name) m_CharacterABExtDict[model->name] = MakeCharacterBundle(model->name);
        (model->name == name ? mainCharAB : m_CharacterABExtDict[model->name])->SetCharacterModel(*model);
    }
}

std::vector<CharacterABRef> CharacterABExt::Bundles() const {
    // The main bundle comes first, so it wins when a layer is listed in several. It is null after
    // ReleaseAb and is then dropped, so callers need not check the elements.
    std::vector bundles{mainCharAB};
    for (const auto& [model, bundle] : m_CharacterABExtDict) bundles.push_back(bundle);
    std::erase(bundles, nullptr);
    return bundles;
}

// An empty name, as LoadCharacterByResExt passes it for a whole character, normally ends at the
// main bundle, since no list names it.
CharacterABRef CharacterABExt::GetResUseCharacterAB(const std::string& sprite) const {
    for (const CharacterABRef& each : Bundles())
        if (each->ContainResByKey(sprite)) return each;
    return mainCharAB;
}

// Asks only for the bundle's file. A layer that no list names still gives true when the main file
// exists.
bool CharacterABExt::IsExistFile(const std::string& sprite) const {
    const CharacterABRef bundle = GetResUseCharacterAB(sprite);
    return bundle && core::Files::Exists(bundle->path);
}

void CharacterABExt::LoadABFile() {
    // The story may have to do without it.
    if (mainCharAB && core::Files::Exists(mainCharAB->path)) mainCharAB->LoadABFile();
    // Set without regard to the outcome, so a missing file is not tried by every caller; IsMissing
    // tells the two cases apart by `ab`.
    mainLoaded = true;
}

void CharacterABExt::SyncMainLoadABFile(Action done, Action failed) {
    // Calls `done`, not `failed`, also when the file was missing, since the story goes on without
    // it.
    if (mainLoaded) return done();
    SyncLoadABFileByName(
        name, [done](CharacterAB*) { done(); }, failed);
}

void CharacterABExt::SyncLoadABFileByName(const std::string& bundle, BundleAction done, Action failed) {
    // With local data no bundle is opened and `done` gets null, so callbacks have to check the
    // pointer before they use it.
    if (GameLogic::useLocalData) {
        mainLoaded = true;
        return done(nullptr);
    }
    const CharacterABRef found = bundle == name ? mainCharAB : Extensions::GetValue(m_CharacterABExtDict, bundle);
    if (!found) return failed();
    const auto opened = [this, done, bundle = found.get()](Resource::AssetBundleExt&) {
        // Or-ed in, because opening a further bundle must not reset the flag: true with false
        // stays true.
        mainLoaded |= bundle->isMainAB;
        done(bundle);
    };
    found->SyncLoadABFile({this, opened}, [failed](Resource::AssetBundleExt&) { failed(); });
}

void CharacterABExt::BindingArtDef() {
    const std::string path = charDef ? charDef->path : "";
    // Once bound, the definition stays, so repeated calls cost nothing. A missing bundle is
    // skipped here because the log has it already.
    if (!artDef && !GameLogic::useLocalData && !path.empty() && mainCharAB && !IsMissing()) {
        const core::Any asset = mainCharAB->LoadAsset(path);
        if (const Resource::DataRef* const data = asset.As<Resource::DataRef>())
            artDef = OviCharacterArtDef::Read((*data)->values);
        else if (asset)
            core::Log::Error("加载: {}发生了错误，未读取正确的OviCharacterArtDef", path);
        else
            core::Log::Error("加载: {}发生了错误，没有 OviCharacterArtDef! {}", path,
                             ForWriters("this figure has no art.json"));
    }
    if (!artDef && GameLogic::forceErrorPause) core::Log::Error("绑定角色ArtDef失败: {}", path);
}

// --- Layers

engine::SpriteRef CharacterABExt::Known(const std::string& sprite) {
    // Takes the weak entry out whether or not it is still alive: a live sprite moves back among
    // the kept ones, a dead entry is simply forgotten.
    if (engine::SpriteRef kept = Extensions::GetValue(spriteDict, sprite)) return kept;
    const auto given = released.extract(sprite);
    const engine::SpriteRef stillShown = given ? given.mapped().lock() : nullptr;
    return stillShown ? spriteDict[sprite] = stillShown : nullptr;
}

engine::SpriteRef CharacterABExt::Keep(const std::string& sprite, const engine::SpriteRef& loaded) {
    AddNameOnce(m_ObjectList, sprite);
    // `emplace` leaves an earlier sprite in place. When two loads of the same layer overlap, both
    // callers get the one that arrived first.
    return spriteDict.emplace(sprite, loaded).first->second;
}

engine::SpriteRef CharacterABExt::ReadSprite(const std::string& sprite) const {
    // A preview reads single pictures from its own folder instead of a bundle, and gives null for
    // one that is not there yet.
    if (Config::IS_PREVIEW_STATE) {
        const engine::TextureRef texture =
            Resource::CacheSpriteManager::LoadTextureFromLocal("preview/" + GameLogic::currentBookId + "/character/" +
                                                               core::ToLower(name) + "_texture/" + sprite + ".png");
        return texture ? Resource::ResourceManager::CreateSprite(texture) : nullptr;
    }
    const CharacterABRef bundle = GetResUseCharacterAB(sprite);
    return bundle && bundle->OpenNow() ? bundle->LoadAsset<engine::SpriteRef>(sprite) : nullptr;
}

engine::SpriteRef CharacterABExt::LoadSprite(const std::string& sprite) {
    // Comes before the local data check, so what is kept is found in either mode.
    if (engine::SpriteRef known = Known(sprite)) return known;
    if (GameLogic::useLocalData) return nullptr;
    if (const engine::SpriteRef loaded = ReadSprite(sprite)) return Keep(sprite, loaded);

    const std::string message = "没有找到该角色的相关图片!!" + sprite;
    if (Config::IS_PREVIEW_STATE)
        core::Log::Info(message);  // it is still being fetched
    else if (GameLogic::forceErrorPause)
        core::Log::Error(message);
    else
        ZelGameCharacterLogic::WarnOnce(message);
    // The miss is not remembered, so the next call tries again and finds a picture that has
    // arrived meanwhile.
    return nullptr;
}

bool CharacterABExt::SyncLoadABRes(const std::string& sprite, SpriteAction done, Action failed) {
    if (const engine::SpriteRef known = Known(sprite)) {
        // `done` runs before this method returns when the sprite is known, and so does `failed`
        // below. Callers must have their state ready before they call.
        done(known);
        return true;
    }
    const CharacterABRef bundle = GetResUseCharacterAB(sprite);
    if (!bundle || GameLogic::useLocalData) {
        failed();
        return false;
    }
    return bundle->SyncLoadABResT<engine::SpriteRef>(
        sprite,
        [self = core::Ref(this), sprite, done](const engine::SpriteRef& loaded) {
            // When the record is gone by the time the worker answers, the sprite is dropped and
            // `done` is not called.
            if (self) done(self->Keep(sprite, loaded));
        },
        failed);
}

std::string CharacterABExt::GetKey(const std::string& sprite) const {
    return GameLogic::currentBookId + "_character_" + name + "_" + sprite;
}

// --- What is to be loaded ahead

void CharacterABExt::AddCharacterResLoad(const ZelCharacter& look) {
    // Faces are not noted, since GetPreLoadList adds all faces of a body.
    AddPartValue("body", look.body());
    AddPartValue("hair", look.hair);
    AddPartValue("clothes", look.clothes);
}

void CharacterABExt::AddPartValue(const std::string& part, const std::string& value) {
    if (part == "body") AddNameOnce(bodyPreLoad, value);
    if (part == "hair") AddNameOnce(hairPreLoad, value);
    if (part == "clothes") AddNameOnce(clothesPreLoad, value);
}

// Needs the art definition and is empty without it. The noted looks are not cleared here, so the
// result also covers those from earlier calls; a layer shared by two of them appears once.
std::vector<std::string> CharacterABExt::GetPreLoadList() {
    preLoadList.clear();
    if (!artDef) return preLoadList;
    const auto add = [&](const std::vector<PartArtDefRef>& layers) {
        for (const PartArtDefRef& each : layers)
            if (each) AddNameOnce(preLoadList, ZelGameCharacterLogic::GetPathByCharacterBodyArt(*each));
    };
    for (const std::string& each : bodyPreLoad) {
        const BodyArtDefRef body = artDef->GetBodyByString(each);
        // A body that the definition does not know is passed over, and the others still count.
        if (!body) continue;
        add({body->body});
        add(body->faces);
    }
    for (const std::string& each : hairPreLoad) add(artDef->LayersOf("hair", each));
    for (const std::string& each : clothesPreLoad) add(artDef->LayersOf("clothes", each));
    return preLoadList;
}

// --- Giving back

void CharacterABExt::RemoveRes(const std::string& sprite) {
    // The weak reference is stored while the map's node still holds the sprite, so it can be found
    // again if a picture shows it.
    if (const auto kept = spriteDict.extract(sprite)) released[sprite] = kept.mapped();
    if (const CharacterABRef bundle = GetResUseCharacterAB(sprite)) bundle->RemoveRes(sprite);
}

// The name is copied for RemoveRes, which destroys the map's node and then still uses the name; a
// reference to the key would dangle by then.
void CharacterABExt::ReleaseSprite() {
    while (!spriteDict.empty()) RemoveRes(std::string(spriteDict.begin()->first));
    m_ObjectList.clear();
}

void CharacterABExt::ReleaseRes() {
    ReleaseSprite();
    for (const CharacterABRef& each : Bundles()) each->ReleaseRes();
}

// Leaves sprites, art definition and `mainLoaded` as they are. From here on GetResUseCharacterAB
// gives null until Init runs again.
void CharacterABExt::ReleaseAb() {
    for (const CharacterABRef& each : Bundles()) each->ReleaseAb();
    mainCharAB = nullptr;
    m_CharacterABExtDict.clear();
}

CLASS_MEMBERS(CharacterAB, Resource::AssetBundleExt, CONSTRUCTOR(std::string), resList, isMainAB, SetCharacterModel,
              ContainResByKey)
CLASS_MEMBERS(CharacterABExt, core::Object, CONSTRUCTOR(std::string), name, mainLoaded, charDef, artDef, mainCharAB,
              m_CharacterABExtDict, spriteDict, m_ObjectList, bodyPreLoad, hairPreLoad, clothesPreLoad, preLoadList,
              Init, GetResUseCharacterAB, IsExistFile, LoadABFile, SyncMainLoadABFile, SyncLoadABFileByName,
              BindingArtDef, LoadSprite, SyncLoadABRes, GetKey, AddCharacterResLoad, AddPartValue, GetPreLoadList,
              RemoveRes, ReleaseSprite, ReleaseRes, ReleaseAb)
