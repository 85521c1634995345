#pragma once

// A finger and a keyboard in a hurry, for the steps that put the app under strain.

#include <string>
#include <vector>

#include "engine/input/Pointers.h"

class Finger {
public:
    struct Control {
        std::string path;
        engine::Vec2 pixels;
    };
    // What handles touches and can be reached now.
    static std::vector<Control> Controls();
    // What a touch there would say to the question of a message box.
    static bool WouldLeaveBook(engine::Vec2 pixels);
    static bool WouldQuit(engine::Vec2 pixels);

    // While the app waits for the outside, its time runs eight times as fast as the server's.
    static void Frames(int count);
    static void Press(engine::Vec2 pixels, int frames);
    static void Drag(engine::Vec2 from, engine::Vec2 to, int frames);
    static void Type(const std::string& text);
    static void Key(int key);
};
