#pragma once

// Drives the real app from a file, by real touches through the real frame loop. docs/driving.md lists the steps.

#include <functional>
#include <string>
#include <string_view>

#include "engine/audio/Audio.h"
#include "engine/input/Pointers.h"
#include "engine/platform/Window.h"

namespace engine {

class StepWords;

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
    // Whether a component of the app's own is on the way to the end of a movement, as an Animator in a clip is.
    static inline std::function<bool(const Component& component)> moves;

    // A step of a room's own. It takes the words that follow its name, and throws when it does not hold.
    using OwnStep = void (*)(Driver& driver, StepWords& words);
    static void AddStep(std::string name, OwnStep step);

    // --- What such steps are made of
    void Frame();
    void Frames(double seconds);
    SceneObject* Find(std::string_view target) const;
    bool IsShown(std::string_view target) const;
    // The pixel in the middle of the object. Throws, with `name` for it, when a touch there would reach something else.
    Vec2 Reach(SceneObject& target, const std::string& name) const;
    std::string Output(const std::string& name) const;  // a path in the folder for pictures

private:
    SceneObject& Shown(std::string_view target) const;  // throws when it is not
    Vec2 Point(StepWords& words) const;
    Vec2 TouchPoint(StepWords& words);
    void Touch(RawInput::Kind kind, Vec2 pixels);
    void Press(Vec2 pixels, float seconds);

    // Each step takes the words that follow its name, and throws when it does not hold.
    void Step(StepWords& words);
    void Wait(StepWords& words);
    void Tap(StepWords& words);
    void Hold(StepWords& words);
    void Drag(StepWords& words);
    void Type(StepWords& words);
    void Key(StepWords& words);
    void Expect(StepWords& words);
    void Shot(StepWords& words);
    void Show(StepWords& words);
    void Sleep(StepWords& words);
    void Size(StepWords& words);
    void Server(StepWords& words);
    void Music(StepWords& words);
    void Record(StepWords& words);
    void Received(StepWords& words);
    void Stay(StepWords& words);

    Engine& engine;
    Window& window;
    std::string shotFolder, fileFolder;  // where pictures go, and where the file lies
    double lastFrame = 0;                // real seconds
    double serverActsUntil = 0;          // app seconds
};

}  // namespace engine
