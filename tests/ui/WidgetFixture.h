/*
 * Builds a single widget on the top layer from attributes and content, and plays a finger touching
 * it. Every touch event fed here is followed by one frame, so a tap spans two and the widget can
 * react between press and release.
 */
#pragma once

// One widget from a line of layout, and a finger.

#include "PanelFixture.h"
#include "engine/input/Pointers.h"
#include "engine/layout/Layout.h"

namespace UI {

class WidgetFixture : public PanelTest {
protected:
    template <class T>
    T& Make(const std::string& attributes = "", const std::string& content = "") {
        const std::string name(T::StaticType().name);
        const auto layout =
            engine::LayoutFile::Parse("<" + name + " " + attributes + ">" + content + "</" + name + ">", "Test");
        return *layout->Make(ui.GetParent(PanelType::Top)).template Get<T>();
    }
    void Feed(engine::RawInput::Kind kind, engine::Vec2 pixels) {
        engine.pointers->Feed({.kind = kind, .pixels = pixels});
        engine.Tick(1 / 60.f);
    }
    void Tap(engine::Vec2 pixels) {
        Feed(engine::RawInput::Down, pixels);
        Feed(engine::RawInput::Up, pixels);
    }
    // The centre of a screen of 996 by 2160.
    const engine::Vec2 middle{498, 1080};
};

}  // namespace UI
