#pragma once

// The window and the loop that a reader sees. With `headless` it draws off the screen, the same way.

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "engine/Engine.h"

namespace engine {

struct WindowSetup {
    std::string title = "Vorelle";
    int width = 498, height = 1080;
    bool headless = false;
};

class Window {
public:
    // Gives the engine a renderer and its input. Throws with what to do when no window can be opened.
    Window(Engine& engine, WindowSetup setup);
    ~Window();
    // Until the app quits, or for so many seconds; waits without using the processor while nothing moves.
    void Loop(std::optional<double> seconds = {});
    // What the window system has to tell; whoever runs the frames in place of Loop calls it before each.
    void TakeEvents();
    void Resize(int width, int height);
    void SavePng(const std::string& path);  // what a reader sees now

private:
    struct State;
    std::unique_ptr<State> state;
};

// The few facts of the device, and doors to other programs.
struct Device {
    static std::string Model(), Name(), System();
    static int MemoryMegabytes();
    static bool IsPhone();
    // In the system's browser; only http and https. False when it was refused.
    static bool OpenUrl(const std::string& url);
    // A "mailto:" link, in the system's mail program.
    static bool OpenMail(const std::string& link);
    static std::string Clipboard();
    static void SetClipboard(const std::string& text);
    static std::function<void(const std::string&)> openUrlHook;  // tests record instead
};

}  // namespace engine
