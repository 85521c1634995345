#pragma once

// Drives the real app from a file, by real touches through the real frame loop. docs/driving.md lists the steps.

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/audio/Audio.h"
#include "engine/input/Pointers.h"
#include "engine/platform/Window.h"

namespace engine {

class Driver {
public:
    Driver(Engine& engine, Window& window, std::string shotFolder);
    // Runs the file; returns the exit status: 0 when every step held, else 1, with the line and what was there instead
    // on standard error and a picture of it in failed.png.
    int Run(const std::string& path);

    // `show NAME`: prepared situations that rooms register, so that a screen can be pictured before the road to it
    // exists.
    static void AddSituation(std::string name, std::function<void()> open);
    // `server WORDS`: who takes the words to the local server and brings its answer; throws when it refuses.
    static inline std::function<std::string(const std::string& words)> server;
    // `music FILE`: who plays it as the app's music.
    static inline std::function<void(const SoundRef& piece)> music;
    // What a step means by a panel's name; null when it is not open. Without it: the object of that name.
    static inline std::function<SceneObject*(std::string_view panel)> findPanel;

private:
    using Words = std::vector<std::string>;

    void Step(const Words& words);
    void Frame();
    void Frames(double seconds);
    SceneObject* Find(std::string_view target) const;
    SceneObject& Shown(std::string_view target) const;  // throws when it is not
    Vec2 TouchPoint(const Words& words, std::size_t& next) const;
    void Touch(RawInput::Kind kind, Vec2 pixels);
    void Wait(const Words& words);
    void Expect(const Words& words);
    void Shot(const std::string& name);
    std::string Output(const std::string& name) const;  // a path in the folder for pictures

    Engine& engine;
    Window& window;
    std::string shotFolder, fileFolder;  // where pictures go, and where the file lies
    double lastFrame = 0;                // real seconds
};

}  // namespace engine
