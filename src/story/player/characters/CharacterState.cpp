// Looks, outfits and names, and the records in which the server keeps them.

#include "app/Config.h"
#include "app/helpers/Extensions.h"
#include "core/Log.h"
#include "core/Utf.h"
#include "story/data/book/ZelResourceManager.h"
#include "story/player/GameLogic.h"
#include "story/player/characters/CharacterABExt.h"
#include "story/player/characters/ZelGameCharacterLogic.h"

namespace {

// A record is named by one of these and the character.
const std::string kLookRecord = "character_", kOutfitsRecord = "wardrobe_", kNameRecord = "characterBinding_";

// The callers return straight after this, so a record whose name lacks the expected prefix leaves
// the stored state untouched and ends up in the log with its whole value.
void RefuseCharacterRecord(const char* message, const std::string& varName, const core::Json& value) {
    core::Log::Warning("{}{}   Val: {}", message, varName, value.ToJson());
}

std::string FirstLookOf(const std::vector<PartArtDefRef>& layers) {
    return layers.empty() || !layers.front() ? "" : layers.front()->name;
}

// A part that is already set wins, then the book's definition, then the art. With part "" and
// defined "" and firstOfArt "long" the part becomes "long". If all three are empty it stays empty,
// and a later call can still fill it.
void FillEmptyPart(std::string& part, const std::string& defined, const std::string& firstOfArt) {
    if (part.empty()) part = defined.empty() ? firstOfArt : defined;
}

}  // namespace

// --- Looks

CharacterData& ZelGameCharacterLogic::DataOf(const std::string& name) {
    // For a new name operator[] inserts a null entry, which the check below fills at once. The
    // returned reference points into the object that the dictionary shares, so don't keep it
    // beyond Exit, which clears the dictionary.
    CharacterDataRef& data = characterDataDict[name];
    if (!data) {
        data = std::make_shared<CharacterData>();
        data->name = name;
    }
    return *data;
}

CharacterDataRef ZelGameCharacterLogic::GetCharacterDataByName(const std::string& name, bool ignoreCase) {
    if (!ignoreCase) return Extensions::GetValue(characterDataDict, name);
    // Keys are stored as they were written, so ignoring case means a walk through the whole
    // dictionary. If two keys differ in case alone, the first in the dictionary's order is
    // returned.
    const std::string wanted = core::ToLower(name);
    for (const auto& [key, data] : characterDataDict)
        if (core::ToLower(key) == wanted) return data;
    return nullptr;
}

ZelCharacterRef ZelGameCharacterLogic::GetZelCharacter(const std::string& name, bool inited) {
    if (name.empty()) return nullptr;
    // This is a reference to the field in the record, so assigning to it stores the new look.
    // Callers get the same shared object: what they change in it is changed for everybody, but
    // reaches the server only when they call UpdateServerCharacter.
    ZelCharacterRef& look = DataOf(name).currentCharacter;
    if (!look) {
        look = std::make_shared<ZelCharacter>();
        look->name = name;
    }
    if (inited) SetCharacterDefault(*look);
    return look;
}

// The look's name leads to the definition, and the definition's path to the loaded art. Parts that
// already have a value are kept, so calling this repeatedly does no harm to what the story or the
// reader has chosen.
void ZelGameCharacterLogic::SetCharacterDefault(ZelCharacter& look) {
    const CharacterDefRef definition = DefinitionOf(look.Name());
    const CharacterArtRef record = definition ? Extensions::GetValue(characterDict, definition->path) : nullptr;
    if (!record || !record->artDef) return;
    const OviCharacterArtDef& art = *record->artDef;

    if (look.left == ESide::Null)
        look.left = core::EnumFromName<ESide>(definition->characterLeft).value_or(ESide::Null);
    const BodyArtDefRef firstBody = Extensions::Begin(art.bodies);
    // The body has to be filled before the face, because the faces to choose from belong to the
    // body that is looked up next. The single layer is wrapped in a list so that FirstLookOf
    // checks it for null as well.
    FillEmptyPart(look.bodyBase, definition->characterBody, firstBody ? FirstLookOf({firstBody->body}) : "");
    const BodyArtDefRef body = art.GetBodyByString(look.body());
    FillEmptyPart(look.face, definition->characterFace, body ? FirstLookOf(body->faces) : "");
    const PartCollectionRef hair = art.GetPartCollections("Hair"), clothes = art.GetPartCollections("Clothes");
    FillEmptyPart(look.hair, definition->characterHair, hair ? FirstLookOf(hair->parts) : "");
    FillEmptyPart(look.clothes, definition->characterClothes, clothes ? FirstLookOf(clothes->parts) : "");
}

void ZelGameCharacterLogic::SetCharacter(const ZelCharacter& look) {
    // The stored look gets its defaults before the new values are laid over it, so what is sent is
    // the whole look and not just the parts that the caller set.
    const ZelCharacterRef stored = GetZelCharacter(look.Name(), true);
    if (!stored) return;
    stored->CopyNotNull(look);
    UpdateServerCharacter(*stored);
}

void ZelGameCharacterLogic::SetCharacterByPart(const std::string& name, const std::string& part,
                                               const std::string& value, bool isUnSet) {
    const ZelCharacterRef look = GetZelCharacter(name, true);
    if (!look) return;
    // Part names are lowered on both paths, so "Hair" and "hair" mean the same part. The whole
    // look is sent afterwards, even if the value was the same as before.
    if (isUnSet)
        look->UnSetPartValue(core::ToLower(part), value);
    else
        look->SetPartValue(core::ToLower(part), value);
    UpdateServerCharacter(*look);
}

bool ZelGameCharacterLogic::CheckIsHaveCharacter(const std::string& name) {
    const CharacterDefRef definition = DefinitionOf(name);
    return definition && !definition->path.empty();
}

void ZelGameCharacterLogic::UpdateCharacterRelationShip() {
    const core::Json& rule = Config::Value("story.takesAfter");
    const CharacterDataRef chosen = GetCharacterDataByName(rule.GetText("after"));
    if (GameLogic::onlyTextRead || !chosen || !chosen->currentCharacter) return;
    // "Brown" and "Black" both give "Brown"; any other body, an empty one included, gives "White".
    // This changes the definition alone, so it shows in a look whose body is still empty when
    // SetCharacterDefault fills it, and not in one that has a body already.
    const std::string& body = chosen->currentCharacter->bodyBase;
    for (const CharacterDefRef& each : ZelResourceManager::characters())
        if (each && each->name == rule.GetText("character"))
            each->characterBody = body == "Brown" || body == "Black" ? "Brown" : "White";
}

// --- Outfits

void ZelGameCharacterLogic::SetCharacterSuit(const std::string& suit, const ZelCharacterRef& look) {
    // Unlike DataOf this makes no record: an outfit for a character without one is dropped and
    // nothing is sent.
    const CharacterDataRef data = look && !look->Name().empty() ? GetCharacterDataByName(look->Name()) : nullptr;
    if (!data) return;
    data->SetCharacterSuit(suit, look);
    UpdateServerWardrobe(look->Name());
}

// An unknown character or outfit gives "", the same as an outfit in which the part is empty.
// ExeCommand uses the result as the new value of the part.
std::string ZelGameCharacterLogic::GetCharacterByPartAndSuit(const std::string& name, const std::string& part,
                                                             const std::string& suit) {
    const CharacterDataRef data = GetCharacterDataByName(name);
    const ZelCharacterRef look = data ? data->GetCharacterSuit(suit) : nullptr;
    return look ? look->GetPartValue(core::ToLower(part)) : "";
}

bool ZelGameCharacterLogic::IsGetSuit(const std::string& name, const std::string& suit) {
    const CharacterDataRef data = name.empty() || suit.empty() ? nullptr : GetCharacterDataByName(name);
    return data && data->GetCharacterSuit(suit);
}

// Replaces the whole record under that name, the current look and the shown name included, and
// sends nothing to the server. The object is shared with the caller, not copied.
void ZelGameCharacterLogic::AddCharacterWardrobe(const CharacterDataRef& data) {
    if (data) characterDataDict[data->name] = data;
}

// --- Names

void ZelGameCharacterLogic::SetCharacterRole(const std::string& name, const std::string&) {
    if (DefinitionOf(name)) GameLogic::SetProtagonist(name);
}

void ZelGameCharacterLogic::SetBindingName(const std::string& name, const std::string& shown, bool useSystemName) {
    if (useSystemName) displayName = shown;
    // The record has to hold the new name before UpdateCharacterShowName runs, since that copies
    // from the records into the definitions.
    DataOf(name).displayName = shown;
    UpdateCharacterShowName();
    UpdateServerCharacterName(name, shown, useSystemName);
}

void ZelGameCharacterLogic::UpdateCharacterShowName() {
    for (const CharacterDefRef& each : ZelResourceManager::characters()) {
        const CharacterDataRef data = each ? GetCharacterDataByName(each->name) : nullptr;
        // An empty name means that none was bound, so the definition keeps its own.
        if (data && !data->displayName.empty()) each->displayName = data->displayName;
    }
}

// --- Saving and restoring

void ZelGameCharacterLogic::UpdateServerCharacter(const ZelCharacter& look) {
    GameLogic::SendUpdateVariousJson(kLookRecord + look.Name(), GameLogic::EVariourType::Character, look.ToJson());
}

void ZelGameCharacterLogic::UpdateServerWardrobe(const std::string& name) {
    if (const CharacterDataRef data = GetCharacterDataByName(name))
        GameLogic::SendUpdateVariousJson(kOutfitsRecord + name, GameLogic::EVariourType::Wardrobe, data->ToJson());
}

void ZelGameCharacterLogic::UpdateServerCharacterName(const std::string& name, const std::string& shown, bool useName) {
    // "un" is written as 1 or 0, and ParseServerCharacterBinding compares it as the text "1".
    // Change both together.
    GameLogic::SendUpdateVariousJson(kNameRecord + name, GameLogic::EVariourType::CharacterBinding,
                                     core::Json::Object({{"dn", shown}, {"un", useName ? 1 : 0}}));
}

void ZelGameCharacterLogic::ParseServerCharacter(const std::string& varName, const core::Json& value) {
    // "characterBinding_mira" is refused here too, because "character_" ends in an underscore
    // where that name goes on with "B".
    if (!varName.starts_with(kLookRecord))
        return RefuseCharacterRecord("解析服务器下发的角色衣着失败!!!", varName, value);
    const std::string name = varName.substr(kLookRecord.size());
    const auto look = std::make_shared<ZelCharacter>();
    look->ParseJson(value);
    // The name is set after parsing, so that the record's own name decides and not what the value
    // may hold. The new look replaces the old object; its empty parts are filled when
    // GetZelCharacter is next asked for it with `inited`.
    look->name = name;
    DataOf(name).currentCharacter = look;
}

void ZelGameCharacterLogic::ParseServerCharacterWardrobe(const std::string& varName, const core::Json& value) {
    if (!varName.starts_with(kOutfitsRecord))
        return RefuseCharacterRecord("解析服务器下发的角色衣厨失败!!!", varName, value);
    // For "wardrobe_old" the name is "old": outfits with "n" equal to "old" or without an "n" are
    // kept, and those of "old_mira" are left out before the record parses the list.
    const std::string name = varName.substr(kOutfitsRecord.size());
    core::Json own = core::Json::Array();
    for (const core::Json& each : value.Items())  // apps before this one have saved those of "old_mira" with "old", too
        if (const std::string whose = each.GetText("n"); whose.empty() || whose == name) own.Add(each);
    DataOf(name).ParseJson(own);
}

void ZelGameCharacterLogic::ParseServerCharacterBinding(const std::string& varName, const core::Json& value) {
    if (!varName.starts_with(kNameRecord))
        return RefuseCharacterRecord("解析服务器下发的角色衣着失败!!!", varName, value);
    // With any other "un" the protagonist's name stays as it is. The definitions are not touched
    // here; they take the restored names when UpdateCharacterShowName runs.
    if (value.GetText("un") == "1") displayName = value.GetText("dn");
    DataOf(varName.substr(kNameRecord.size())).displayName = value.GetText("dn");
}
