/*
 * Looks up a character by name in the current book; with no book, it behaves as for an unknown
 * name.
 */
#include "story/stage/characters/Cast.h"

#include "story/data/book/ZelResourceManager.h"

CharacterDefRef FindInCast(const std::string& name) {
    const auto& book = ZelResourceManager::bookInfoObject;
    return book ? book->GetCharacterDef(name) : nullptr;
}

std::string NameInCast(const std::string& name) {
    const CharacterDefRef character = FindInCast(name);
    return character ? character->displayName : name;
}
