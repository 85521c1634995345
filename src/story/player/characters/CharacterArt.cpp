// From a character's name to its bundles, its art definition and the pictures of its layers.

#include "app/helpers/Extensions.h"
#include "core/Log.h"
#include "core/Utf.h"
#include "story/data/book/ZelResourceManager.h"
#include "story/player/ForWriters.h"
#include "story/player/GameLogic.h"
#include "story/player/characters/CharacterABExt.h"
#include "story/player/characters/ZelGameCharacterLogic.h"

CharacterDefRef ZelGameCharacterLogic::DefinitionOf(const std::string& name) {
    const auto& book = ZelResourceManager::bookInfoObject;
    return book ? book->GetCharacterDef(name) : nullptr;
}

// Made when missing; null for a character without a figure.
CharacterArtRef ZelGameCharacterLogic::RecordOf(const std::string& name) {
    // Records are kept by art path, not by name, so characters with the same path share one, with
    // the definition of whichever was asked for first.
    const CharacterDefRef definition = DefinitionOf(name);
    if (!definition || definition->path.empty()) return nullptr;
    if (CharacterArtRef known = Extensions::GetValue(characterDict, definition->path)) return known;
    const auto record = std::make_shared<CharacterABExt>(definition->path);
    // Has to be set before BindingArtDef, which takes the path of the art definition from it.
    record->charDef = definition;
    record->Init();
    if (GameLogic::useLocalData) {
        record->BindingArtDef();
        // There is no bundle to wait for, so SyncMainLoadABFile may answer at once.
        record->mainLoaded = true;
    }
    return characterDict[definition->path] = record;
}

// Downloads know a character by the path of its art only.
CharacterArtRef ZelGameCharacterLogic::LoadArt(const std::string& path, int mode) {
    // Several characters may have this path; the first whose load succeeds decides. With mode 0
    // nothing is opened, and the caller just gets the record.
    for (const CharacterDefRef& each : ZelResourceManager::characters())
        if (each && each->path == path && LoadCharacterExt(each->name, mode)) return RecordOf(each->name);
    return nullptr;
}

bool ZelGameCharacterLogic::LoadCharacterExt(const std::string& name, int mode) {
    // The empty layer name leads to the main bundle.
    return LoadCharacterByResExt(name, {}, mode);
}

// Mode 1 opens the bundle now, mode 2 starts opening it in the background, and any other mode only
// sees to it that there is a record. So true means something different in each: with mode 2 it
// says that the file is on the device, not that it is open yet.
bool ZelGameCharacterLogic::LoadCharacterByResExt(const std::string& name, const std::string& sprite, int mode) {
    const CharacterArtRef record = RecordOf(name);
    const CharacterABRef bundle = record ? record->GetResUseCharacterAB(sprite) : nullptr;
    if (!bundle) return false;
    if (GameLogic::useLocalData || (mode != 1 && mode != 2)) return true;

    if (mode == 2) {
        const auto bind = [art = record.get()](CharacterAB* opened) {
            // Only the main bundle holds the art definition, so the others have nothing to bind.
            if (opened && opened->isMainAB) art->BindingArtDef();
        };
        // An open bundle is left alone, because opening it again in the background would be
        // answered as a failure.
        if (!bundle->ab) record->SyncLoadABFileByName(bundle->name, {record.get(), bind}, {});
        return record->IsExistFile(sprite);
    }
    if (!bundle->isMainAB) {
        bundle->LoadABFile();
    } else if (!record->mainLoaded || (!bundle->ab && record->IsExistFile({}))) {  // it may have come meanwhile
        record->LoadABFile();
        record->BindingArtDef();
    }
    // This is the state of the main bundle, even if a further one was opened above, and it is true
    // for a missing file too. Whoever needs the definition must check `artDef`.
    return record->mainLoaded;
}

void ZelGameCharacterLogic::ReleaseRes() {
    // Runs over a copy, so a change to `characterDict` during a release cannot upset the loop.
    for (const auto records = characterDict; const auto& [path, record] : records)
        if (record) record->ReleaseRes();
}

void ZelGameCharacterLogic::UnLoadABFile() {
    // The records stay in the map without their bundles. ReleaseRes reaches the bundles through
    // the records, so it has to run before this if their contents are to be given back as well.
    for (const auto& [path, record] : characterDict)
        if (record) record->ReleaseAb();
}

// --- Definitions

ArtDefRef ZelGameCharacterLogic::GetCharacterArtDef(const std::string& name) {
    // This check comes first because the result of DefinitionOf is used below without a test for
    // null.
    if (!CheckIsHaveCharacter(name)) return nullptr;
    // Only looks; it neither makes a record nor opens a bundle, so the character must have been
    // loaded before. A missing file is not reported again here.
    const CharacterArtRef record = Extensions::GetValue(characterDict, DefinitionOf(name)->path);
    if (!record)
        core::Log::Warning("GetCharacterArtDef scad is Null");
    else if (!record->artDef && !record->IsMissing())
        ErrorOnce("GetCharacterArtDef OviCharacterArtDef is value Null");
    return record ? record->artDef : nullptr;
}

BodyArtDefRef ZelGameCharacterLogic::GetCharacterBody(const std::string& name, const std::string& body) {
    const ArtDefRef art = GetCharacterArtDef(name);
    const BodyArtDefRef found = art ? art->GetBodyByString(body) : nullptr;
    // Logged at each call, unlike the errors that go through ErrorOnce; the text tells a missing
    // definition from an unknown body.
    if (!found) core::Log::Error(art ? "GetCharacterFace scbad is Null" : "GetCharacterFace scad is Null");
    return found;
}

PartArtDefRef ZelGameCharacterLogic::GetCharacterFace(const std::string& name, const std::string& body,
                                                      const std::string& face) {
    const BodyArtDefRef found = GetCharacterBody(name, body);
    return found ? found->GetFaceByString(face) : nullptr;
}

PartCollectionRef ZelGameCharacterLogic::GetCharacterPartArtCollectionByCName(const std::string& name,
                                                                              const std::string& collection) {
    const ArtDefRef art = GetCharacterArtDef(name);
    if (!art) core::Log::Error("GetCharacterPartArtCollectionByCName scad is Null");
    return art ? art->GetPartCollections(collection) : nullptr;
}

// --- Pictures

std::string ZelGameCharacterLogic::GetPathByCharacterBodyArt(const OviCharacterPartArtDef& layer) {
    return layer.Picture();
}

// Only a face depends on the body: value "smile" on body "a" gives "Face_a_smile", while hair "b"
// gives "Part_Hair_b". An unknown part gives an empty text.
std::string ZelGameCharacterLogic::GetPathByCharacterPart(const std::string& part, const std::string& value,
                                                          const std::string& body) {
    if (part == "body") return "Body_" + value;
    if (part == "face") return "Face_" + body + "_" + value;
    if (part == "hair") return "Part_Hair_" + value;
    return part == "clothes" ? "Part_Clothes_" + value : "";
}

engine::SpriteRef ZelGameCharacterLogic::GetCharacterPartSprite(const std::string& name,
                                                                const OviCharacterPartArtDef& layer) {
    if (const CharacterDefRef definition = DefinitionOf(name))
        return GetCharacterSpriteByKey(definition->path, GetPathByCharacterBodyArt(layer));
    core::Log::Warning("没有找到相关的CharactgerDef信息!!{}{}", name, ForWriters("info.json has no such character"));
    return nullptr;
}

engine::SpriteRef ZelGameCharacterLogic::GetCharacterSpriteByKey(const std::string& key, const std::string& sprite) {
    // The key is looked up as an art path. Only when no record has it is it tried as a character's
    // name, and the main bundle is then opened at once, which may hold up the caller.
    CharacterArtRef record = Extensions::GetValue(characterDict, key);
    if (!record && LoadCharacterExt(key, 1)) record = RecordOf(key);
    return record ? record->LoadSprite(sprite) : nullptr;
}

std::shared_ptr<CharacterPartData> ZelGameCharacterLogic::GetCharacterPartData(const ZelCharacter& look,
                                                                               const std::string& part) {
    const ArtDefRef art = GetCharacterArtDef(look.Name());
    if (!art) return nullptr;
    const auto data = std::make_shared<CharacterPartData>();
    // Cannot be null here: GetCharacterArtDef has given a definition, and it does so only for a
    // character that has one.
    data->name = DefinitionOf(look.Name())->path;
    data->part = part;
    const std::string value = part == "body" ? look.body() : look.GetPartValue(part);
    for (const PartArtDefRef& each : art->LayersOf(part, value, look.body())) {
        // Refers to the object behind the pointer, so it stays valid when the list grows.
        auto& layer = *data->characterSpritePosition.emplace_back(std::make_shared<CharacterSpritePositionData>());
        layer.name = each->name;
        layer.pathName = GetPathByCharacterBodyArt(*each);
        // May be null when the picture is missing. The layer is listed all the same, with its
        // position and order.
        layer.sprite = GetCharacterSpriteByKey(data->name, layer.pathName);
        layer.postion = each->position;
        layer.order = each->order;
    }
    return data;
}

void ZelGameCharacterLogic::WarnOnce(const std::string& message) {
    // `insert` reports true only for a text that is new. ErrorOnce uses the same set, so a text
    // logged by one of them is not logged by the other.
    if (warned.insert(message).second) core::Log::Warning(message);
}

void ZelGameCharacterLogic::ErrorOnce(const std::string& message) {
    if (warned.insert(message).second) core::Log::Error(message);
}
