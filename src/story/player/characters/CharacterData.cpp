/*
 * Keeps a character's outfits by name, merges changes into them and turns them into a JSON array
 * and back.
 */
#include "story/player/characters/CharacterData.h"

#include "app/helpers/Extensions.h"

ZelCharacterRef CharacterData::GetCharacterSuit(const std::string& suit) const {
    return Extensions::GetValue(characterSuitDict, suit);
}

void CharacterData::SetCharacterSuit(const std::string& suit, const ZelCharacterRef& look) {
    if (!look) return;
    // Changes the stored object itself, so whoever holds that outfit sees the change too.
    if (const ZelCharacterRef known = GetCharacterSuit(suit)) return known->CopyNotNull(*look);
    characterSuitDict[suit] = look;
}

core::Json CharacterData::ToJson() const {
    core::Json outfits = core::Json::Array();
    for (const auto& [suit, look] : characterSuitDict)
        if (look) outfits.Add(look->ToJson().Set("key", suit));
    return outfits;
}

bool CharacterData::ParseJson(const core::Json& outfits) {
    // Outfits from before do not survive, even if the array is empty.
    characterSuitDict.clear();
    for (const core::Json& each : outfits.Items()) {
        const auto look = std::make_shared<ZelCharacter>();
        // A look that cannot be read is skipped, and the result is still true.
        if (look->ParseJson(each)) characterSuitDict.emplace(each.GetText("key"), look);
    }
    return true;
}

CLASS_MEMBERS(CharacterData, core::Object, name, displayName, currentCharacter, characterSuitDict, GetCharacterSuit,
              SetCharacterSuit, ToJson, ParseJson)
