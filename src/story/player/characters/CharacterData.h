#pragma once

// What a story has made of one character: its look now, the outfits that the reader chose, the name that they gave it.

#include <memory>
#include <string>

#include "core/OrderedMap.h"
#include "story/data/state/ZelCharacter.h"

class CharacterData : public core::Object {
    CLASS_TYPE(CharacterData)

public:
    std::string name, displayName;
    ZelCharacterRef currentCharacter;  // null until somebody asks for it
    core::OrderedMap<std::string, ZelCharacterRef> characterSuitDict;

    ZelCharacterRef GetCharacterSuit(const std::string& suit) const;
    // A new outfit is this very look; a known one takes what is set in it.
    void SetCharacterSuit(const std::string& suit, const ZelCharacterRef& look);

    // The outfits as they are saved: an array of looks, each with its name as "key".
    core::Json ToJson() const;
    bool ParseJson(const core::Json& outfits);
};
using CharacterDataRef = std::shared_ptr<CharacterData>;
