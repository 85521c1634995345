#pragma once

// Lets chips of any width flow into a fixed number of rows. Those for which there is no room are hidden.

#include "engine/scene/SceneObject.h"

class UILayoutUtils : public core::Object {
    CLASS_TYPE(UILayoutUtils)

public:
    using Rects = std::vector<engine::Ref<engine::RectTransform>>;
    static inline const engine::Vec2 Zero{};  // anchors and pivot of a chip

    static void Horizontal(const Rects& rows, const Rects& chips, float spacing);
    // No further than `lastRow`, counted from 0. The tail is shown, at the end, when not all fit.
    static void HorizontalToBreak(const Rects& rows, const Rects& chips, engine::RectTransform& tail, int lastRow,
                                  float spacing);
    // The tail always follows the last chip.
    static void HorizontalToEnd(const Rects& rows, const Rects& chips, engine::RectTransform& tail, float spacing);

    static void SetPosition(engine::RectTransform& row, engine::RectTransform& chip, engine::Vec2 position);
    static void SetActive(engine::RectTransform& chip, bool active) { chip.Owner().SetActive(active); }
};
