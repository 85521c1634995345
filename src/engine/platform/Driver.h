#pragma once

// Drives the real app from a file, by real touches through the real frame loop. docs/driving.md lists the steps.

#include <functional>
#include <string>
#include <vector>

#include "engine/platform/Window.h"

namespace engine {

class Driver {
public:
    Driver(Engine& engine, Window& window, std::string shotFolder);
    // Runs the file; returns the exit status: 0 when every step held.
    int Run(const std::string& path);

    // `show NAME`: prepared situations that rooms register, so that a screen can be pictured before the road to it exists.
    static void AddSituation(std::string name, std::function<void()> open);
    // `server WORDS`: who takes the words to the local server; returns false with a reason in `answer`.
    static std::function<bool(const std::string& words, std::string& answer)> server;
    // What a step means by a panel's name: the app's panel manager answers, else objects of the scene.
    static std::function<SceneObject*(std::string_view panel)> findPanel;

private:
    struct Step;
    Engine& engine;
    Window& window;
    std::string shotFolder;
};

}  // namespace engine
