/*
 * Merges, saves and reads the state of a scene. Numbers that were not given are marked kNotSet, so
 * CopyNotNull can lay a partial scene over a full one. ToJson writes the numbers as text, and
 * ParseJson takes them back through Read.
 */
#include "story/data/state/ZelSceneData.h"

#include <fmt/core.h>

#include "core/Numbers.h"

using core::Json;

namespace {

// The shortest text that gives the same float again: "0.4", not "0.400000006".
std::string Saved(float number) { return fmt::format("{}", number); }

// False when the member is there and no number.
bool Read(const Json& object, std::string_view key, float& number) {
    // A missing member is no error and leaves the number as it was. Going through text accepts
    // both 0.4 and "0.4".
    const Json* const member = object.Find(key);
    if (!member) return true;
    const std::optional<double> read = core::TryParseDouble(member->ToText());
    if (read) number = static_cast<float>(*read);
    return read.has_value();
}

}  // namespace

void ZelSceneData::CopyNotNull(const ZelSceneData* other) {
    if (!other) return;
    if (!other->backgroundName.empty()) backgroundName = other->backgroundName;
    // A weather that is set but empty is copied too and so clears the present one; the same holds
    // for the effect.
    if (other->weather) weather = other->weather;
    if (other->effect) effect = other->effect;
    if (!other->effectActData.IsNull()) effectActData = other->effectActData;
    for (const auto number : {&Self::m_Position, &Self::m_Scale, &Self::m_Blur, &Self::m_Alpha})
        if (other->*number != kNotSet) this->*number = other->*number;
    // Comes after the loop, so the getters work on the numbers just taken over.
    m_Position = position();
    m_Scale = scale();
    m_Blur = blur();
    m_Alpha = alpha();
}

Json ZelSceneData::ToJson() const {
    Json object = Json::Object(
        {{"n", name}, {"bgn", backgroundName}, {"p", Saved(position())}, {"s", Saved(scale())}, {"b", Saved(blur())}});
    if (weather && !weather->empty()) object.Set("w", *weather);
    // Alpha is saved only along with an effect.
    if (effect && !effect->empty()) object.Set("e", *effect).Set("a", Saved(alpha()));
    if (!effectActData.IsNull()) object.Set("effectActData", effectActData);
    return object;
}

bool ZelSceneData::ParseJson(const Json& object) {
    name = object.GetText("n");
    backgroundName = object.GetText("bgn");
    // On a bad number the fields read before it keep their new values.
    if (!Read(object, "p", m_Position) || !Read(object, "s", m_Scale) || !Read(object, "b", m_Blur)) return false;
    if (object.Find("w")) weather = object.GetText("w");
    if (object.Find("e")) effect = object.GetText("e");
    if (!Read(object, "a", m_Alpha)) return false;
    if (const Json* const action = object.Find("effectActData")) effectActData = *action;
    return true;
}

// Leaves effectJson as it is.
void ZelEffect::Copy(const ZelEffect& other) {
    eEffect = other.eEffect;
    alpha = other.alpha;
}

CLASS_MEMBERS(ZelSceneData, core::Object, CONSTRUCTOR(), name, backgroundName, fadeInTime, fadeOutTime, weather, effect,
              effectActData, m_Position, m_Scale, m_Blur, m_Alpha, ACCESSOR(position, position, SetPosition),
              ACCESSOR(scale, scale, SetScale), ACCESSOR(blur, blur, SetBlur), ACCESSOR(alpha, alpha, SetAlpha),
              CopyNotNull, ToJson, ParseJson, ToString)
CLASS_MEMBERS(ZelEffect, core::Object, CONSTRUCTOR(), eEffect, alpha, effectJson, Copy)
