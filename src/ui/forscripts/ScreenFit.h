#pragma once

// Fitting what was drawn for the design's screen to this one.

#include "engine/scene/SceneObject.h"

class UIConfig : public core::Object {
    CLASS_TYPE(UIConfig)

public:
    static constexpr float Resolution_Width = 996, Resolution_Height = 2160;
    static constexpr float Resolution_Ratio = Resolution_Width / Resolution_Height;

    // --- Of the screen, in pixels
    static float Screen_Ratio();
    static float Screen_Width_Half();
    static float Screen_Height_Half();
    static float Screen_Width_Ratio();  // design units in a pixel
    static float Screen_Height_Ratio();
};

class UIUtils : public core::Object {
    CLASS_TYPE(UIUtils)

public:
    // The local positions of it and its parents, added up; `depth` of them at most.
    static engine::Vec3 Position_Offset(engine::RectTransform& transform, int depth);
    // From pixels to design units, counted from `offset` off the middle. `flag`: all of the design is on the
    // screen; without it, the design covers the screen.
    static engine::Vec3 Position_Format(engine::Vec3 position, engine::Vec3 offset, bool flag);
};

// Makes parts of a screen smaller where the screen is wide and the design is fitted to its width.
class UISuit : public engine::Component {
    CLASS_TYPE(UISuit)

public:
    std::vector<engine::Ref<engine::RectTransform>> content;
    void Suit();

protected:
    void OnEnable() override { Suit(); }
    void OnStart() override { Suit(); }  // a script has given it its content by now
};

// The same on the stage, unless the reader has it fitted to the height.
class UISuitInGame : public engine::Component {
    CLASS_TYPE(UISuitInGame)

public:
    std::vector<engine::Ref<engine::RectTransform>> content;
    void Suit();

protected:
    void OnStart() override { Suit(); }
};

// Gives the grid beside it one row of upright cells, as high as it is.
class AppalchGridLayoutGroup : public engine::Component {
    CLASS_TYPE(AppalchGridLayoutGroup)

protected:
    void OnStart() override;
};

// Marks a field for editors of layouts; does nothing.
class SortingLayerAttribute : public core::Object {
    CLASS_TYPE(SortingLayerAttribute)
};
