/*
 * Keeps the look of a character in five fixed parts and any number of extra ones. The table kParts
 * ties each fixed part to its name, its saved key and its field, and setting, copying, saving and
 * reading all go through it. A name that isn't in the table belongs to an extra part in
 * m_DictValue, which holds a list of values instead of one.
 */
#include "story/data/state/ZelCharacter.h"

#include <algorithm>

#include "core/Numbers.h"

using core::Json;

namespace {

struct Part {
    std::string_view name, savedAs;
    std::string ZelCharacter::*field;
};
// ToJson writes the parts in this order. ToString doesn't use the table and names its parts by
// hand.
constexpr Part kParts[] = {
    {"body", "b", &ZelCharacter::bodyBase},   {"bodyext", "be", &ZelCharacter::m_BodyExt},
    {"face", "f", &ZelCharacter::face},       {"hair", "h", &ZelCharacter::hair},
    {"clothes", "c", &ZelCharacter::clothes},
};

// The second argument picks the column to search: "h" by savedAs and "hair" by name both give the
// hair.
const Part* FindPart(std::string_view text, std::string_view Part::*by) {
    const Part* const found = std::ranges::find(kParts, text, by);
    return found == std::end(kParts) ? nullptr : found;
}

void Set(ZelCharacter& look, const Part& part, const std::string& value) {
    // The body extension has to go through its setter, which turns "0" into empty; written
    // directly, body() would end in that 0.
    if (part.field == &ZelCharacter::m_BodyExt) return look.SetBodyExt(value);
    look.*part.field = value;
}

std::optional<ESide> ReadSide(const std::string& text) {
    // Takes a side by number or by name: "1" is first turned into "Left", then both forms pass the
    // same lookup.
    const std::optional<int> number = core::TryParseInteger<int>(text);
    return core::EnumFromName<ESide>(number ? core::EnumName(static_cast<ESide>(*number)) : text);
}

}  // namespace

void ZelCharacter::SetPartValue(const std::string& part, const std::string& value) {
    if (const Part* const named = FindPart(part, &Part::name)) return Set(*this, *named, value);
    if (m_DictValue.contains(part) && (value.empty() || value == "null")) return UnSetPartValue(part, value);
    // Stands before the access below, which would create an empty list for the part.
    if (value.empty()) return;
    std::vector<std::string>& values = m_DictValue[part];
    if (std::ranges::find(values, value) == values.end()) values.push_back(value);
}

void ZelCharacter::UnSetPartValue(const std::string& part, const std::string& value) {
    const auto extra = m_DictValue.find(part);
    // Taking out the last value leaves the part in place with an empty list.
    if (extra == m_DictValue.end()) return;
    std::vector<std::string>& values = extra->second;
    if (const auto found = std::ranges::find(values, value); found != values.end()) values.erase(found);
}

std::string ZelCharacter::GetPartValue(const std::string& part) const {
    const Part* const named = FindPart(part, &Part::name);
    return named ? this->*named->field : std::string();
}

void ZelCharacter::CopyNotNull(const ZelCharacter& other) {
    // Tests whether a name is set, not whether it has text, so an empty name replaces the present
    // one. Empty parts and the side Null replace nothing.
    if (other.name) name = other.name;
    if (other.left != ESide::Null) left = other.left;
    for (const Part& each : kParts)
        if (!(other.*each.field).empty()) Set(*this, each, other.*each.field);
}

Json ZelCharacter::ToJson() const {
    Json object = Json::Object({{"n", Name()}, {"l", core::EnumName(left)}});
    for (const Part& each : kParts) object.Set(each.savedAs, this->*each.field);
    for (const auto& [part, values] : m_DictValue) object.Set(part, Json::Array({values.begin(), values.end()}));
    return object;
}

bool ZelCharacter::ParseJson(const Json& object, const std::vector<std::string>& skippedKeys) {
    // Parts that the object doesn't mention must end up empty, not keep the previous look.
    name.reset();
    for (const Part& each : kParts) (this->*each.field).clear();
    m_DictValue.clear();
    for (const auto& [key, value] : object.Members()) {
        if (key == "key" || std::ranges::count(skippedKeys, key)) continue;
        if (const Part* const named = FindPart(key, &Part::savedAs)) {
            Set(*this, *named, value.ToText());
        } else if (key == "n") {
            name = value.ToText();
        } else if (key == "l") {
            const std::optional<ESide> side = ReadSide(value.ToText());
            // Stops the reading: members after the bad side are not taken, and their parts stay
            // empty.
            if (!side) return false;
            left = *side;
        } else if (value.IsArray()) {
            std::vector<std::string> values;
            for (const Json& each : value.Items()) values.push_back(each.ToText());
            m_DictValue.emplace(key, std::move(values));
        }
    }
    return object.IsObject();
}

bool ZelCharacter::ParseByStr(std::string_view text) {
    try {
        const Json object = Json::Parse(text);
        // Asked before ParseJson, which empties the look first. Text that is no JSON object thus
        // leaves the look as it was.
        return object.IsObject() && ParseJson(object);
    } catch (const core::JsonError&) {
        return false;
    }
}

std::string ZelCharacter::ToString() const {
    std::string text = Name();
    if (left != ESide::Null) text += ": < " + std::string(core::EnumName(left)) + ">";
    if (!body().empty()) text += " [body:" + body();
    if (!face.empty()) text += "|face: " + face;
    if (!hair.empty()) text += "|hair: " + hair;
    if (!clothes.empty()) text += "|clothes: " + clothes;
    return text + "]";
}

CLASS_MEMBERS(ZelCharacter, core::Object, CONSTRUCTOR(), name, left, bodyBase, m_BodyExt, hair, face, clothes,
              m_DictValue, PROPERTY(body), ACCESSOR(bodyExt, bodyExt, SetBodyExt), SetPartValue, UnSetPartValue,
              GetPartValue, CopyNotNull, ToJson, ParseJson, ParseByStr, ToString)
