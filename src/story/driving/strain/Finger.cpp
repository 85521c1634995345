/*
 * Plays touches, drags, typed text and keys into the engine's pointer input and ticks the engine
 * itself, so input and app time advance together on the calling thread. Each gesture feeds its raw
 * events and ends with one more frame, in which the app can act on the last of them. Callers give
 * positions in pixels, so the search for reachable controls converts its scene spots before it
 * asks what a touch would hit.
 */
#include "story/driving/strain/Finger.h"

#include <algorithm>
#include <chrono>
#include <set>
#include <thread>

#include "engine/Engine.h"
#include "engine/ui/Graphic.h"
#include "ui/popups/UIMessageBox.h"

namespace {

constexpr unsigned kAnyTouch =
    engine::PointerHandler::Press | engine::PointerHandler::Click | engine::PointerHandler::Drag;

engine::SceneObject* HandlerAt(engine::Vec2 pixels) {
    const engine::Graphic* const hit = engine::Engine::Get().pointers->GraphicAt(pixels);
    return hit ? engine::HandlerFor(&hit->Owner(), kAnyTouch).first : nullptr;
}

// The box on show must bear the title parsed from `boxKey`, and the touch must land on the last
// button of the confirm or cancel list. Without a box the answer is no.
bool WouldAnswer(engine::Vec2 pixels, const std::string& boxKey, bool yes) {
    const auto* const box = UI::UIManager::instance->GetController<UI::CtrlMessageBox>();
    if (!box || !box->ui) return false;
    UI::MessageInfomation meant;
    meant.Parse(boxKey);
    const auto& buttons = yes ? box->ui->btn_confirm : box->ui->btn_cancel;
    return box->infomation.title == meant.title && HandlerAt(pixels) == &buttons.back()->Owner();
}

void FeedInput(engine::RawInput input) { engine::Engine::Get().pointers->Feed(std::move(input)); }

}  // namespace

std::vector<Finger::Control> Finger::Controls() {
    engine::Engine& engine = engine::Engine::Get();
    const engine::Rect screen = engine.scene.Root().Transform().WorldRect();
    std::vector<Control> controls;
    std::set<const engine::SceneObject*> found;
    for (engine::Graphic* graphic : engine.scene.Root().GetAll<engine::Graphic>()) {
        if (!graphic->touch) continue;
        const engine::SceneObject* const handler = engine::HandlerFor(&graphic->Owner(), kAnyTouch).first;
        // A handler enters `found` only once a spot has reached it, so if one of its graphics is
        // covered, a later one still gets its turn.
        if (!handler || found.contains(handler)) continue;
        // A veil's middle lies behind its pop-up, and its edges beyond the screen.
        const engine::Rect place = graphic->Transform().WorldRect();
        const float low = std::max(place.y, screen.y), high = std::min(place.Top(), screen.Top());
        const float left = std::max(place.x, screen.x), right = std::min(place.Right(), screen.Right());
        if (left >= right || low >= high) continue;
        constexpr engine::Vec2 kShares[] = {{0.5f, 0.5f}, {0.5f, 0.1f}, {0.5f, 0.9f}, {0.95f, 0.5f}};
        for (const engine::Vec2& share : kShares) {
            // Shares are of the visible part: from x 100 to 300, a share of 0.95 gives 290.
            const engine::Vec2 spot{left + share.x * (right - left), low + share.y * (high - low)};
            if (HandlerAt(engine.pointers->ToPixels(spot)) != handler) continue;
            found.insert(handler);
            controls.push_back({handler->Path(), engine.pointers->ToPixels(spot)});
            break;
        }
    }
    return controls;
}

bool Finger::WouldLeaveBook(engine::Vec2 pixels) { return WouldAnswer(pixels, "Message_Home", true); }

bool Finger::WouldQuit(engine::Vec2 pixels) {
    return WouldAnswer(pixels, "Message_QuitGameTip", true) || WouldAnswer(pixels, "Message_LoginByOtherDevice", false);
}

void Finger::Frames(int count) {
    using Clock = std::chrono::steady_clock;
    // An eighth of the 16667 microseconds that a tick adds to app time. The wait counts from
    // before the tick, so the tick's own work is part of it.
    constexpr std::chrono::microseconds kFrameOfWaiting{2083};
    for (int i = 0; i < count; ++i) {
        const Clock::time_point begin = Clock::now();
        engine::Engine::Get().Tick(1 / 60.f);
        if (engine::Outstanding::Count() > 0) std::this_thread::sleep_until(begin + kFrameOfWaiting);
    }
}

void Finger::Press(engine::Vec2 pixels, int frames) {
    // With 0 frames, down and up are both fed before a single tick.
    FeedInput({engine::RawInput::Down, pixels});
    Frames(frames);
    FeedInput({engine::RawInput::Up, pixels});
    Frames(1);
}

void Finger::Drag(engine::Vec2 from, engine::Vec2 to, int frames) {
    FeedInput({engine::RawInput::Down, from});
    for (int frame = 1; frame <= frames; ++frame) {
        // With 4 frames the moves land at 25, 50, 75 and 100 percent, so the finger is at `to`
        // before it lifts. With 0 frames nothing is divided.
        FeedInput({engine::RawInput::Move, from + (to - from) * (static_cast<float>(frame) / frames)});
        Frames(1);
    }
    FeedInput({engine::RawInput::Up, to});
    Frames(1);
}

void Finger::Type(const std::string& text) {
    FeedInput({engine::RawInput::Text, {}, text});
    Frames(1);
}

void Finger::Key(int key) {
    FeedInput({engine::RawInput::Key, {}, {}, key});
    Frames(1);
}
