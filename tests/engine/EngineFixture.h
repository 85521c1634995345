#pragma once

// A small scene without a display. Components note what happens to them in `events`.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "engine/Engine.h"
#include "engine/input/Pointers.h"
#include "engine/ui/Graphic.h"

namespace engine {

inline std::vector<std::string> events;

// Notes its callbacks as "create A"; `on` may do something in the middle of one.
class Recorder : public Component {
    CLASS_TYPE(Recorder)

public:
    std::function<void(const std::string& call)> on;

protected:
    void OnCreate() override { Note("create"); }
    void OnEnable() override { Note("enable"); }
    void OnStart() override { Note("start"); }
    void OnFrame(float) override { Note("frame"); }
    void OnLateFrame(float) override { Note("late"); }
    void OnFixedStep(float) override { Note("fixed"); }
    void OnDisable() override { Note("disable"); }
    void OnDestroy() override { Note("destroy"); }

private:
    void Note(const std::string& call) {
        events.push_back(call + " " + Name());
        if (on) on(call);
    }
};

// Catches touches and notes when it is painted.
class Pane : public Graphic {
    CLASS_TYPE(Pane)

public:
    Pane() { touch = true; }
    void Paint(Painter& painter) override { events.push_back("paint " + Name()); }
};

class EngineTest : public testing::Test {
protected:
    EngineTest() { events.clear(); }

    // An object of that size whose centre lies there, from the parent's centre.
    static SceneObject& Make(const std::string& name, SceneObject* parent = nullptr, Vec2 at = {},
                             Vec2 size = {100, 100}) {
        SceneObject& made = SceneObject::Create(name, parent);
        made.Transform().SetAnchoredPosition(at);
        made.Transform().SetSizeDelta(size);
        return made;
    }
    std::vector<std::string> Events() { return std::exchange(events, {}); }

    void Feed(RawInput::Kind kind, Vec2 world) {
        engine.pointers->Feed({.kind = kind, .pixels = engine.pointers->ToPixels(world)});
    }
    void Tap(Vec2 world) {
        Feed(RawInput::Down, world);
        engine.Tick(1 / 60.f);
        Feed(RawInput::Up, world);
        engine.Tick(1 / 60.f);
    }

    Engine engine{{}};
};

}  // namespace engine
