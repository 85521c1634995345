#pragma once

// Two screens on which a typed script runs in a runtime of its own. Only a driven run's `show` leads here.

#include <string>

#include "core/Any.h"
#include "engine/layout/Layout.h"
#include "engine/layout/ScriptConsole.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Label.h"
#include "engine/ui/ScrollView.h"

// With a button for each sample of assets/scripts/examples.
class Example1 : public engine::ScriptConsole {
    CLASS_TYPE(Example1)
    CLASS_FIELDS((engine::Ref<engine::ScrollView>, Scroll), (engine::Ref<engine::SceneObject>, Grid),
                 (engine::Template, Button), (engine::Ref<engine::InputField>, Input),
                 (engine::Ref<engine::Label>, Output))

public:
    static inline std::string output;  // what `Output` shows

    static void Print(const core::Params<core::Any>& values);  // adds each to `output` as a line
    void Run();
    void Clear() { Show({}); }

protected:
    void OnCreate() override;

private:
    void Show(std::string text);
};

// Keeps its text from one start to the next.
class Example2 : public engine::ScriptConsole {
    CLASS_TYPE(Example2)
    CLASS_FIELDS((engine::Ref<engine::InputField>, Input), (engine::Ref<engine::Label>, Output))

public:
    static inline std::string output;
    std::string text;
    int width = 0, height = 0, windowHeight = 0;  // pixels: of the screen, and of each of the two texts

    static void Print(const core::Params<core::Any>& values);
    void Run();

protected:
    void OnCreate() override;

private:
    void Show(std::string more);
};
