#pragma once

// What a background view shows, as the player keeps it and saves it on the server.

#include <memory>
#include <optional>
#include <string>

#include "core/Json.h"
#include "core/Type.h"

ENUM_TYPE(EEfect, Null = 0, Normal = 1, Happy = 2, Sad = 3, Ago = 4, Video = 5, Black = 6, Flashlight = 7,
          ColorShake = 8)

class ZelSceneData : public core::Object {
    CLASS_TYPE(ZelSceneData)

public:
    static constexpr float kNotSet = -1;

    std::string name;  // of the view
    std::string backgroundName;
    float fadeInTime = kNotSet, fadeOutTime = kNotSet;  // seconds; not saved
    std::optional<std::string> weather, effect;         // an empty one counts as set; `effect` names an EEfect
    core::Json effectActData;                           // null: not set

    // The fields hold what they were given. The getters answer for a value that is not set or out of range with 0, or
    // for the scale and the alpha with 1.
    float m_Position = kNotSet, m_Scale = kNotSet, m_Blur = kNotSet, m_Alpha = kNotSet;
    float position() const { return m_Position >= 0 && m_Position <= 1 ? m_Position : 0; }
    float scale() const { return m_Scale >= 0 ? m_Scale : 1; }
    float blur() const { return m_Blur >= 0 && m_Blur <= 50 ? m_Blur : 0; }
    float alpha() const { return m_Alpha >= 0 && m_Alpha <= 1 ? m_Alpha : 1; }
    void SetPosition(float value) { m_Position = value; }
    void SetScale(float value) { m_Scale = value; }
    void SetBlur(float value) { m_Blur = value; }
    void SetAlpha(float value) { m_Alpha = value; }

    // Takes what is set in the other state, but for its name and fade times. All four numbers are in range afterwards.
    void CopyNotNull(const ZelSceneData* other);

    // --- As it is saved: {"n", "bgn", "p", "s", "b", "w", "e", "a", "effectActData"}, numbers as texts
    core::Json ToJson() const;
    bool ParseJson(const core::Json& object);  // false at a number that is none; what comes before it has been read

    std::string ToString() const { return backgroundName; }
};
using ZelSceneDataRef = std::shared_ptr<ZelSceneData>;

// An effect on a background.
class ZelEffect : public core::Object {
    CLASS_TYPE(ZelEffect)

public:
    EEfect eEffect = EEfect::Normal;
    float alpha = 1;
    core::Json effectJson;  // parameters of its action

    void Copy(const ZelEffect& other);  // the kind and the alpha
};
using ZelEffectRef = std::shared_ptr<ZelEffect>;
