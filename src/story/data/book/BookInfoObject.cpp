/*
 * Turns a book's JSON into lists of named records, and answers where a character stands and how
 * large it is there. The constructor fills the lists, types before characters, because each
 * character looks up its type by name as it is read. One table of placements serves both the
 * reading and the later lookup. A character asks its parent book for its type while it has one,
 * and otherwise uses the type it was given at loading.
 */
#include "story/data/book/BookInfoObject.h"

#include <algorithm>

#include "app/helpers/Extensions.h"

using core::Json;

namespace {

// Ties two JSON keys to the two fields they fill. The member pointers let one loop read all kinds
// of frame, and let GetPos pick a field by index.
struct Placement {
    std::string_view posName, scaleName;
    engine::Vec2 CharacterType::*pos, CharacterType::*scale;
};
// In the order of PosType.
constexpr Placement kPlacements[] = {
    {"pos", "scale", &CharacterType::pos, &CharacterType::scale},
    {"telPos", "telScale", &CharacterType::telPos, &CharacterType::telScale},
    {"videoPos", "videoScale", &CharacterType::videoPos, &CharacterType::videoScale},
    {"smsPos", "smsScale", &CharacterType::smsPos, &CharacterType::smsScale},
    {"dialogPos", "dialogScale", &CharacterType::dialogPos, &CharacterType::dialogScale},
    {"selectModelPos", "selectModelScale", &CharacterType::selectModelPos, &CharacterType::selectModelScale},
};

// The vector's present values are the fallbacks, so a missing number leaves the default: [0.3]
// read into a `pos` of 0.5, 0.5 gives 0.3, 0.5.
void ReadVector(engine::Vec2& vector, const Json& pair) {
    vector = {static_cast<float>(pair[0].ToDouble(vector.x)), static_cast<float>(pair[1].ToDouble(vector.y))};
}

// The reference outlives later growth of the list, which moves the shared pointers and not the
// records. Duplicate names are all kept.
template <class Record>
Record& AddNamed(std::vector<std::shared_ptr<Record>>& list, const Json& written) {
    Record& record = *list.emplace_back(std::make_shared<Record>());
    record.name = written.GetText("name");
    return record;
}

// Skips null entries; of records with the same name the earliest in the list wins.
template <class Record>
std::shared_ptr<Record> FirstNamed(const std::vector<std::shared_ptr<Record>>& list, const std::string& name) {
    const auto found = std::ranges::find_if(list, [&](const auto& each) { return each && each->name == name; });
    return found == list.end() ? nullptr : *found;
}

}  // namespace

BookInfoObject::BookInfoObject(const Json& info) {
    // Even a book made from empty info takes the place of the one before.
    current = this;
    for (const Json& each : info["scenes"].Items()) AddNamed(scenes, each);
    for (const Json& each : info["backGrounds"].Items()) AddNamed(backGrounds, each);
    for (const Json& each : info["characterTypes"].Items()) {
        CharacterType& type = AddNamed(characterTypes, each);
        for (const Placement& placement : kPlacements) {
            ReadVector(type.*placement.pos, each[placement.posName]);
            ReadVector(type.*placement.scale, each[placement.scaleName]);
        }
    }
    for (const Json& each : info["characterModelList"].Items()) {
        CharacterModel& model = AddNamed(characterModelList, each);
        model.characterName = each.GetText("characterName");
        Extensions::GetJsonList(each, "partValue", model.partValue);
    }
    for (const Json& each : info["characters"].Items()) {
        CharacterDef& character = AddNamed(characters, each);
        character.displayName = each.GetText("displayName");
        character.characterDesc = each.GetText("characterDesc");
        character.characterFrequency = each.GetInt("characterFrequency");
        character.characterBody = each.GetText("characterBody");
        character.characterLeft = each.GetText("characterLeft");
        character.characterFace = each.GetText("characterFace");
        character.characterHair = each.GetText("characterHair");
        character.characterClothes = each.GetText("characterClothes");
        character.path = each.GetText("path");
        character.type = each.GetText("type");
        // Needs characterTypes to be filled already. Sharing the pointer keeps the type alive
        // after the book is gone; it is null for an unknown type.
        character.ownType = GetCharacterType(character.type);
    }
}

CharacterDefRef BookInfoObject::GetCharacterDef(const std::string& name) {
    CharacterDefRef character = FirstNamed(characters, name);
    // The parent is set here and not at loading: a character taken straight from `characters` has
    // none until it is first looked up by name.
    if (character && !character->parent) character->parent = this;
    return character;
}

std::shared_ptr<CharacterType> BookInfoObject::GetCharacterType(const std::string& type) const {
    return FirstNamed(characterTypes, type);
}

engine::Vec2 CharacterDef::GetPos(PosType postype, bool isPos) const {
    // With a parent the current `type` is looked up anew, so a changed type takes effect, and an
    // unknown one does not fall back to ownType. Without a parent a later change of `type` has no
    // effect.
    const std::shared_ptr<CharacterType> found = parent ? parent->GetCharacterType(type) : ownType;
    // Unsigned, so one comparison also rejects negative values. Video is 2, so with isPos false
    // the third row gives videoScale.
    const auto index = static_cast<std::size_t>(postype);
    if (!found || index >= std::size(kPlacements)) return {};
    return *found.*(isPos ? kPlacements[index].pos : kPlacements[index].scale);
}

// Reads the current book and not the parent, which may be another one. A book without types gives
// an empty list, not null.
core::Any CharacterDef::CharacterModelEnum() const {
    if (!BookInfoObject::current) return {};
    std::vector<std::string> names;
    for (const auto& each : BookInfoObject::current->characterTypes)
        if (each) names.push_back(each->name);
    return names;
}

// The placements are fields in CharacterType but getters in CharacterDef, hence PROPERTY there.
CLASS_MEMBERS(CharacterType, core::Object, CONSTRUCTOR(), name, pos, scale, telPos, telScale, videoPos, videoScale,
              smsPos, smsScale, dialogPos, dialogScale, selectModelPos, selectModelScale)
CLASS_MEMBERS(CharacterDef, core::Object, CONSTRUCTOR(), name, displayName, characterDesc, characterFrequency,
              characterBody, characterLeft, characterFace, characterHair, characterClothes, parent, path, type,
              SetCharacterBody, CharacterModelEnum, GetPos, PROPERTY(pos), PROPERTY(scale), PROPERTY(telPos),
              PROPERTY(telScale), PROPERTY(videoPos), PROPERTY(videoScale), PROPERTY(smsPos), PROPERTY(smsScale),
              PROPERTY(dialogPos), PROPERTY(dialogScale), PROPERTY(selectModelPos), PROPERTY(selectModelScale))
CLASS_MEMBERS(CharacterModel, core::Object, CONSTRUCTOR(), name, characterName, partValue)
CLASS_MEMBERS(SceneDef, core::Object, CONSTRUCTOR(), name)
CLASS_MEMBERS(BackGroundDef, core::Object, CONSTRUCTOR(), name)
CLASS_MEMBERS(BookInfoObject, core::Object, current, Init, characters, scenes, backGrounds, characterTypes,
              characterModelList, GetCharacterDef, GetCharacterType)
