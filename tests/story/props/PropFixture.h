/*
 * Sets up just enough global state for story commands to run, and offers the steps the tests are
 * written in. Do turns a command into a node, executes it and lets time pass; Tap and MiddleOf
 * turn the path of an object into touches at its place on the screen. Part resolves such paths for
 * the other helpers. The state is static, so the destructor has to put it back.
 */
#pragma once

// The story screen without a runner: tests hand it commands and touch it as a reader would, and `advances` counts how
// often the story was told to go on.

#include "app/audio/AudioManager.h"
#include "engine/input/Pointers.h"
#include "engine/ui/Label.h"
#include "story/data/StoryCommand.h"
#include "story/data/book/ZelResourceManager.h"
#include "story/data/chapter/ZelDataManager.h"
#include "story/data/state/ZelGameUIData.h"
#include "story/player/ZelGameJLogic.h"
#include "story/player/ui/ZelGameUILogic.h"
#include "ui/PanelFixture.h"

class PropTest : public UI::PanelTest {
protected:
    PropTest() {
        engine::SceneObject::Create("GameObjectInstance", &engine.scene.Root());
        AudioManager::instance->Init();
        GameLogic::state = GameState::Run;
        GameLogic::useLocalChapter = true;  // nothing is sent
        ZelResourceManager::bookInfoObject = std::make_shared<BookInfoObject>(core::Json::Parse(
            R"({"characters": [{"name": "mira", "displayName": "Mira"}, {"name": "teo", "displayName": "Teo"}]})"));
        // The handler captures this, so it must not outlive the fixture.
        EventManager::AddStaticHandler({&guard, [this](int, const EventArgs&) { ++advances; }},
                                       {EEvent::Stage_NextAction});
    }
    ~PropTest() override {
        ZelResourceManager::bookInfoObject = nullptr;
        ZelGameUILogic::m_data().Clear();
        ZelGameJLogic::animationPlaying = GameLogic::useLocalChapter = false;
        // A test may end while a pop-up still holds the story; without this the next one would
        // start held.
        ZelGameJLogic::completed = true;
        GameLogic::state = GameState::Idel;
    }

    // The name is split at its dot, so "open.letter" becomes m "open" and a "letter". The
    // parameters are inserted unquoted and must be valid JSON, an object or an array.
    static ZelJDNodeRef Command(const std::string& name, const std::string& parameters) {
        const std::size_t dot = name.find('.');
        const auto node = std::make_shared<ZelJDNode>(
            core::Json::Parse(fmt::format(R"({{"k": "1", "t": "cmd", "cmd": {{"m": "{}", "a": "{}", "p": {}}}}})",
                                          name.substr(0, dot), name.substr(dot + 1), parameters)));
        node->ParseJson();
        return node;
    }
    // Runs it, and waits until what it opens has arrived. Answers whether it marks the reader's place.
    bool Do(const std::string& name, const std::string& parameters = "{}") {
        // Starts from what the command's name says, but ExeCommand can change it: open.anim
        // answers false when its picture is empty.
        bool marksPlace = StoryCommand::Of(name).Is(StoryCommand::Place);
        ZelGameUILogic::ExeCommand(*Command(name, parameters), marksPlace);
        // Tests that time a pop-up have to add these 0.4 s to their own waits.
        Pass(0.4);
        return marksPlace;
    }

    // "Letter/btn_read"
    engine::SceneObject& Part(std::string_view path) {
        engine::SceneObject* object = &engine.scene.Root();
        // Takes one name per round and searches below the object found last. For "Letter/btn_read"
        // the first round cuts off "Letter/"; in the second no slash is found, end becomes npos
        // and the loop stops.
        for (std::size_t end = 0; object && end != path.npos; path.remove_prefix(end == path.npos ? 0 : end + 1))
            object = object->FindDeep(path.substr(0, end = path.find('/')));
        if (!object) throw std::runtime_error("there is no " + std::string(path));
        return *object;
    }
    template <class T>
    T& The(std::string_view path) {
        return *engine::Ref<T>(Part(path).Get<T>());
    }
    bool Shown(std::string_view path) { return Part(path).Active(); }
    std::string Text(std::string_view path) { return The<engine::Label>(path).PlainText(); }

    engine::Vec2 MiddleOf(std::string_view path) {
        const engine::Rect screen = engine.scene.Root().Transform().WorldRect(),
                           part = Part(path).Transform().WorldRect();
        const float scale = engine.ScreenPixels().x / engine.scene.Root().Transform().Width();
        // World y grows upwards and screen y downwards, hence the subtraction from the top. With a
        // root 1000 wide and 800 high on 500 pixels the scale is 0.5, so a middle at (200, 650)
        // becomes (100, 75).
        return engine::Vec2{(part.x + part.Right()) / 2 - screen.x, screen.Top() - (part.y + part.Top()) / 2} * scale;
    }
    // Press and release are fed with no time between them and take effect while the wait runs.
    void Tap(std::string_view path, double thenWait = 0.25) {
        for (const auto kind : {engine::RawInput::Down, engine::RawInput::Up})
            engine.pointers->Feed({kind, MiddleOf(path)});
        Pass(thenWait);
    }

    static bool Held() { return !ZelGameJLogic::completed && ZelGameJLogic::animationPlaying; }
    // Returns a reference, so a test can also plant a saved value before a command reads it.
    static std::string& Saved(const std::string& key) { return ZelGameUILogic::m_data().m_information[key]; }

    int advances = 0;
};
