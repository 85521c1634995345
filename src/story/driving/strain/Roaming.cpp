// `roam`: somebody who touches, drags, types and presses back at random, beside a server that makes trouble.

#include <fmt/core.h>

#include <algorithm>
#include <fstream>
#include <map>

#include "core/Log.h"
#include "core/Random.h"
#include "engine/platform/StepWords.h"
#include "story/driving/strain/Finger.h"
#include "story/driving/strain/StrainSteps.h"
#include "story/player/GameLogic.h"

namespace {

// clang-format off
constexpr const char* kTroubles[] = {
    "drop", "drop", "drop", "delay all 0.05 3", "delay all 0.3", "delay all 1", "refuse all 400", "refuse all 400",
    "refuse all 402 2", "refuse all 500 3", "lose all", "swallow all", "swap all", "http 503 / 2", "cut 20000",
    "slow 500000", "push 9001 9001", "heal", "heal", "heal", "heal", "heal"};
// What lets a reader meet all screens: an empty purse and a full one, videos, a new day, a new version.
constexpr const char* kTurnsOfFortune[] = {
    "bank freeDiamond 0", "bank freeDiamond 200", "bank freeDiamond 200", "bank freeTicket 0", "bank freeTicket 20",
    "bank freeTicket 20", "videos on", "videos off", "clock 30", "clock 200", "titles 60", "rewrite lantern-quarter 1"};
// Texts that strain an input field: blanks, a line break, characters of several bytes, joined
// emoji, right-to-left script, markup, format placeholders, quotes and a backslash.
constexpr const char* kTypedTexts[] = {
    "a", "the", "Mira", "VORELLE", "  ", "What a fine chapter that was, and what an ending!", "one\ntwo", "灯笼街区", "🏮👩‍👩‍👧",
    "مرحبا", "<b><color=#f00>", "{0} {name} %s", "\"'\\", "../..", "-1"};
constexpr int kEditingKeys[] = {
    engine::Keys::Enter, engine::Keys::Enter, engine::Keys::Backspace, engine::Keys::Delete, engine::Keys::Left,
    engine::Keys::Home | engine::Keys::Shift, engine::Keys::SelectAll, engine::Keys::Cut, engine::Keys::Paste};
// clang-format on

class Roamer : public core::Object {
public:
    // The listener only notes the first matching line; `Step` throws it later, outside the logging
    // call.
    Roamer(std::uint64_t seed, const std::string& trailFile) : dice(seed), trail(trailFile) {
        core::Log::onLine.Add(this, [this](core::LogKind, const std::string& line) {
            // Both errors of core::Ref.
            if (line.find("is needed here") != line.npos && fault.empty()) fault = line;
        });
    }

    bool isCalm = false;  // the server and the screen are left as they are

    // Writes the number and app time first, and the chosen move ends the line through `Tell`. Each
    // move must therefore tell exactly once on every path, also when it turns into `Rest`, or the
    // trail's lines run together.
    void Step(int number) {
        constexpr int kStepsBetweenPictures = 50;
        trail << fmt::format("{}\t{:.2f}\t", number, engine.time.app);
        (this->*Choose())();
        // Often the next touch comes while the last one is still at work.
        Finger::Frames(OneIn(3) ? 0 : dice.Between(1, 16));
        if (number % kStepsBetweenPictures == 0) engine.DrawNow();
        // Checked after the frames, so an error logged while the app worked on this move is
        // reported with this step.
        if (!fault.empty()) throw std::runtime_error(fault);
    }

private:
    using Move = void (Roamer::*)();

    // Each column of weights adds up to 1000, the range of the draw, so a weight is a chance in
    // thousandths. A draw of 700 outside a book goes 140, 10, -40 and picks `DoubleTap`; in a book
    // it goes 570, -190 and picks `TapAnywhere`. Whoever changes one weight must balance it within
    // its column.
    Move Choose() {
        // Somebody who is in a book mostly reads on, or no chapter would ever end.
        static constexpr struct {
            Move move;
            int outside, inBook;
        } kWeights[] = {{&Roamer::TapControl, 560, 130}, {&Roamer::TapAnywhere, 130, 760}, {&Roamer::DoubleTap, 50, 15},
                        {&Roamer::Hold, 15, 10},         {&Roamer::Drag, 140, 30},         {&Roamer::Type, 10, 2},
                        {&Roamer::Back, 20, 4},          {&Roamer::Rest, 40, 30},          {&Roamer::Trouble, 22, 12},
                        {&Roamer::Fortune, 8, 4},        {&Roamer::LookAway, 3, 2},        {&Roamer::Resize, 2, 1}};
        // With an input field selected, two steps in three type, far more than the weights would
        // give.
        if (engine.pointers->selected && !OneIn(3)) return &Roamer::Type;
        int rest = dice.Between(0, 1000);
        for (const auto& each : kWeights)
            if ((rest -= GameLogic::inGame ? each.inBook : each.outside) < 0) return each.move;
        // Reached only if a column adds up to less than 1000.
        return &Roamer::Rest;
    }

    // --- Moves

    void TapControl() { Tap(RareControl(), dice.Between(0, 3)); }
    void TapAnywhere() { Tap({"", Anywhere()}, dice.Between(0, 3)); }
    void Hold() { Tap(RareControl(), dice.Between(20, 100)); }

    // Two downs and two ups are fed before the next tick, so the app meets both taps in one frame.
    // A spot that would quit the app is left alone, as that would end the roaming early.
    void DoubleTap() {
        const Finger::Control control = RareControl();
        if (Finger::WouldQuit(control.pixels)) return Rest();
        Tell("double tap " + control.path);
        engine.pointers->Feed({engine::RawInput::Down, control.pixels});
        engine.pointers->Feed({engine::RawInput::Up, control.pixels});
        Finger::Press(control.pixels, 0);
    }

    void Drag() {
        const engine::Vec2 from = OneIn(2) ? RareControl().pixels : Anywhere(), to = Anywhere();
        if (Finger::WouldQuit(from)) return Rest();
        Tell(fmt::format("drag {:.0f} {:.0f} {:.0f} {:.0f}", from.x, from.y, to.x, to.y));
        Finger::Drag(from, to, dice.Between(1, 12));
    }

    void Type() {
        Tell("type");
        if (OneIn(3)) return Finger::Key(OneOf(kEditingKeys));
        std::string text;
        // One time in ten, 200 pieces are strung together for a very long input.
        for (int times = OneIn(10) ? 200 : 1; times > 0; --times) text += OneOf(kTypedTexts);
        Finger::Type(text);
    }

    void Back() {
        Tell("back");
        for (int times = dice.Between(1, 4); times > 0; --times) Finger::Key(engine::Keys::Back);
    }

    void Rest() {
        Tell("rest");
        Finger::Frames(dice.Between(20, 120));
    }

    void Trouble() { Command(OneOf(kTroubles)); }
    void Fortune() { Command(OneOf(kTurnsOfFortune)); }

    // Focus goes before the pause and returns after it. The frames between them tick the engine
    // while it is paused, or there are none and the app returns at once.
    void LookAway() {
        Tell("look away");
        engine.Focus(false);
        engine.Pause(true);
        Finger::Frames(dice.Between(0, 10));
        engine.Pause(false);
        engine.Focus(true);
    }

    void Resize() {
        if (isCalm) return Rest();
        Tell("resize");
        const float height = engine.ScreenPixels().y;
        // Height stays and width becomes 42 to 75 percent of it, so the screen remains upright:
        // 2000 pixels high gives 840 to 1500 wide.
        engine.Resize({std::round(height * static_cast<float>(dice.Between(0.42, 0.75))), height});
    }

    // --- What they are made of

    void Tap(const Finger::Control& control, int frames) {
        if (Finger::WouldQuit(control.pixels)) return Rest();
        Tell(fmt::format("tap {:.0f} {:.0f} {}", control.pixels.x, control.pixels.y, control.path));
        Finger::Press(control.pixels, frames);
    }

    // Of a few, the one that was touched least often: so the far corners of the app are reached too.
    Finger::Control RareControl() {
        std::vector<Finger::Control> controls = Finger::Controls();
        // An empty path with a random spot keeps the callers going when nothing can be reached.
        if (controls.empty()) return {"", Anywhere()};
        std::shuffle(controls.begin(), controls.end(), dice);
        // One to four controls remain after the shuffle, or fewer if there are not that many. With
        // touch counts 4, 0 and 2 among them, the second is taken and its count becomes 1.
        controls.resize(std::min<std::size_t>(controls.size(), dice.Between(1, 5)));
        const auto rare = std::ranges::min_element(controls, {}, [&](const auto& each) { return touches[each.path]; });
        ++touches[rare->path];
        return *rare;
    }

    engine::Vec2 Anywhere() {
        const engine::Vec2 screen = engine.ScreenPixels();
        return {screen.x * static_cast<float>(dice.Share()), screen.y * static_cast<float>(dice.Share())};
    }

    // The words go to the trail before the server gets them. In a calm run the move becomes a
    // rest, so the step still has its line.
    void Command(const std::string& words) {
        if (isCalm) return Rest();
        Tell("server " + words);
        engine::Driver::server(words);
    }

    // Before it is done, and at once: it may be the app's last.
    void Tell(const std::string& move) { trail << move << std::endl; }

    // True once in `count` draws on average, as the upper end of `Between` is left out.
    bool OneIn(int count) { return dice.Between(0, count) == 0; }
    template <class T, int count>
    T OneOf(const T (&all)[count]) {
        return all[dice.Between(0, count)];
    }

    engine::Engine& engine = engine::Engine::Get();
    // The one source of chance here. An added or dropped draw shifts all later ones, so an old
    // seed then leads along another path.
    core::Random dice;
    std::ofstream trail;
    std::map<std::string, int> touches;  // by path
    std::string fault;
};

}  // namespace

// Takes the number of steps, the seed and an optional `calm`, in that order. A server is needed
// even for a calm run, because `heal` is sent at the end. The loop also ends, without an error,
// once the app has asked to quit.
void RoamAtRandom(engine::Driver& driver, engine::StepWords& words) {
    const int steps = static_cast<int>(words.Number()), seed = static_cast<int>(words.Number());
    if (!engine::Driver::server) throw std::runtime_error("the app was started without a local server");
    Roamer roamer(seed, driver.Output(fmt::format("roam-{}.txt", seed)));
    roamer.isCalm = words.Take("calm");
    for (int step = 1; step <= steps && !engine::Engine::Get().QuitAsked(); ++step) {
        try {
            roamer.Step(step);
        } catch (const std::exception& error) {
            // Step and seed go into the message so that the run can be repeated.
            throw std::runtime_error(fmt::format("at step {} of seed {}: {}", step, seed, error.what()));
        }
    }
    engine::Driver::server("heal");
}
