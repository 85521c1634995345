#include "engine/platform/Window.h"

#include <SDL2/SDL.h>

#include <algorithm>
#include <chrono>
#include <optional>
#include <stdexcept>

#include "core/Log.h"
#include "engine/input/Pointers.h"
#include "engine/render/Renderer.h"

namespace engine {

namespace {

// A device that slept, or a debugger that held the app, must not let hours pass in one frame.
constexpr float kLongestFrame = 0.1f;
constexpr int kFrameMilliseconds = 16;
// A driver may give the window its new size only with the next picture, so the last one is shown again so often.
constexpr int kSizeSettles = 30;

std::optional<int> KeyOf(const SDL_Keysym& key) {
    const bool command = key.mod & (KMOD_CTRL | KMOD_GUI);
    const int shift = key.mod & KMOD_SHIFT ? Keys::Shift : 0;
    switch (key.sym) {
        case SDLK_AC_BACK:
        case SDLK_ESCAPE:
            return Keys::Back;
        case SDLK_RETURN:
        case SDLK_KP_ENTER:
            return Keys::Enter;
        case SDLK_BACKSPACE:
            return Keys::Backspace;
        case SDLK_DELETE:
            return Keys::Delete;
        case SDLK_LEFT:
            return Keys::Left + shift;
        case SDLK_RIGHT:
            return Keys::Right + shift;
        case SDLK_UP:
            return Keys::Up + shift;
        case SDLK_DOWN:
            return Keys::Down + shift;
        case SDLK_HOME:
            return Keys::Home + shift;
        case SDLK_END:
            return Keys::End + shift;
        default:
            break;
    }
    if (!command) return {};
    // A keyboard that writes another script has these letters by their places.
    switch (key.sym < 128 ? key.sym : 'a' + key.scancode - SDL_SCANCODE_A) {
        case SDLK_a:
            return Keys::SelectAll;
        case SDLK_c:
            return Keys::Copy;
        case SDLK_v:
            return Keys::Paste;
        case SDLK_x:
            return Keys::Cut;
        default:
            return {};
    }
}

// Without a display the library draws into memory, for nobody, unless somebody asked for just that.
bool HasDisplay() {
    const char* const asked = SDL_GetHint(SDL_HINT_VIDEODRIVER);
    if ((asked && *asked) || std::string_view(SDL_GetCurrentVideoDriver()) != "offscreen") return true;
    SDL_SetError("there is no display");
    return false;
}

}  // namespace

struct Window::State {
    Engine& engine;
    SDL_Window* window = nullptr;          // null off the screen
    std::optional<SDL_FingerID> finger{};  // the first one; others do not count
    bool typing = false;
    int showsAgain = 0;    // in so many frames to come
    bool isDriven = true;  // until Loop hands it to a reader

    Vec2 Pixels() const {
        int width = 0, height = 0;
        SDL_GL_GetDrawableSize(window, &width, &height);
        return {static_cast<float>(width), static_cast<float>(height)};
    }
    // The mouse counts in points, of which a fine screen has fewer than pixels.
    Vec2 FromPoints(int x, int y) const {
        int width = 1, height = 1;
        SDL_GetWindowSize(window, &width, &height);
        const Vec2 pixels = Pixels();
        return {x * pixels.x / std::max(1, width), y * pixels.y / std::max(1, height)};
    }
    // From one picture of the screen to the next, rounded down.
    int ScreenMilliseconds() const {
        SDL_DisplayMode mode;
        const bool known = window && SDL_GetCurrentDisplayMode(SDL_GetWindowDisplayIndex(window), &mode) == 0;
        return known && mode.refresh_rate > 60 ? 1000 / mode.refresh_rate : kFrameMilliseconds;
    }
    void ShowAgain() {
        engine.GetRenderer()->ShowAgain();
        engine.RequestDraw();
    }
    void Feed(RawInput::Kind kind, Vec2 pixels, std::string text = {}, int key = 0) {
        engine.pointers->Feed({kind, pixels, std::move(text), key});
    }
    void SetLeft(bool left);
    void Take(const SDL_Event& event);
    void TakeFinger(const SDL_Event& event);
    void ShowKeyboard();
    void FitOnDisplay();
};

// To leave the window is to leave the app, as on a phone. A driven run goes on whoever has the focus.
void Window::State::SetLeft(bool left) {
    if (isDriven) return;
    if (left) engine.Focus(false);
    engine.Pause(left);
    if (!left) engine.Focus(true);
}

void Window::State::TakeFinger(const SDL_Event& event) {
    const SDL_TouchFingerEvent& touch = event.tfinger;
    const Vec2 pixels = Vec2{touch.x, touch.y} * Pixels();
    if (event.type == SDL_FINGERDOWN && !finger) {
        finger = touch.fingerId;
        Feed(RawInput::Down, pixels);
    } else if (finger == touch.fingerId) {
        Feed(event.type == SDL_FINGERUP ? RawInput::Up : RawInput::Move, pixels);
        if (event.type == SDL_FINGERUP) finger.reset();
    }
}

void Window::State::Take(const SDL_Event& event) {
    switch (event.type) {
        case SDL_QUIT:
            engine.Quit();
            break;
        case SDL_FINGERDOWN:
        case SDL_FINGERMOTION:
        case SDL_FINGERUP:
            TakeFinger(event);
            break;
        case SDL_MOUSEBUTTONDOWN:
            if (event.button.button == SDL_BUTTON_LEFT)
                Feed(RawInput::Down, FromPoints(event.button.x, event.button.y));
            break;
        case SDL_MOUSEBUTTONUP:
            if (event.button.button == SDL_BUTTON_LEFT) Feed(RawInput::Up, FromPoints(event.button.x, event.button.y));
            break;
        case SDL_MOUSEMOTION:
            Feed(RawInput::Move, FromPoints(event.motion.x, event.motion.y));
            break;
        case SDL_MOUSEWHEEL: {
            const Vec2 steps{event.wheel.preciseX, event.wheel.preciseY};
            Feed(RawInput::Wheel, SDL_GetModState() & KMOD_SHIFT ? Vec2{steps.x - steps.y, 0} : steps);
            break;
        }
        case SDL_TEXTINPUT:
            // In scripts other than Latin a shortcut writes its letter, too.
            if (!(SDL_GetModState() & (KMOD_CTRL | KMOD_GUI))) Feed(RawInput::Text, {}, event.text.text);
            break;
        case SDL_TEXTEDITING:
            Feed(RawInput::Compose, {}, event.edit.text);
            break;
        case SDL_KEYDOWN:
            // A back key that is held must not count as the second press, which leaves the app.
            if (const std::optional<int> key = KeyOf(event.key.keysym);
                key && !(*key == Keys::Back && event.key.repeat))
                Feed(RawInput::Key, {}, {}, *key);
            break;
        case SDL_APP_DIDENTERBACKGROUND:
            engine.Pause(true);
            break;
        case SDL_APP_DIDENTERFOREGROUND:
            engine.Pause(false);
            break;
        case SDL_WINDOWEVENT:
            if (event.window.event == SDL_WINDOWEVENT_SIZE_CHANGED) {
                engine.Resize(Pixels());
                showsAgain = kSizeSettles;
            }
            if (event.window.event == SDL_WINDOWEVENT_EXPOSED) ShowAgain();
            if (event.window.event == SDL_WINDOWEVENT_FOCUS_GAINED) SetLeft(false);
            if (event.window.event == SDL_WINDOWEVENT_FOCUS_LOST) SetLeft(true);
            break;
        default:
            break;
    }
}

// The phone's keyboard is there while something takes text, and leaves that field free.
void Window::State::ShowKeyboard() {
    const Ref<Component>& selected = engine.pointers->selected;
    // Who puts the keyboard away has ended the typing, or the next touch of the field would not bring it back.
    if (typing && !SDL_IsTextInputActive()) engine.pointers->Select(nullptr);
    if (static_cast<bool>(selected) == typing) return;
    typing = !typing;
    if (!typing) return SDL_StopTextInput();
    const Rect area = selected->Transform().WorldRect();
    const Vec2 leftTop = engine.pointers->ToPixels({area.x, area.Top()});
    const Vec2 rightBottom = engine.pointers->ToPixels({area.Right(), area.y});
    const SDL_Rect place{static_cast<int>(leftTop.x), static_cast<int>(leftTop.y),
                         static_cast<int>(rightBottom.x - leftTop.x), static_cast<int>(rightBottom.y - leftTop.y)};
    SDL_SetTextInputRect(&place);
    SDL_StartTextInput();
}

// A phone's shape is higher than many a desktop: the window becomes smaller, so that its foot can be reached.
void Window::State::FitOnDisplay() {
    constexpr int kTitleBar = 48;
    SDL_Rect room;
    int width = 0, height = 0;
    SDL_GetWindowSize(window, &width, &height);
    if (Device::IsPhone() || SDL_GetDisplayUsableBounds(SDL_GetWindowDisplayIndex(window), &room) != 0) return;
    const int highest = room.h - kTitleBar;
    if (height <= highest || highest <= 0) return;
    SDL_SetWindowSize(window, width * highest / height, highest);
    SDL_SetWindowPosition(window, SDL_WINDOWPOS_CENTERED, room.y + kTitleBar);
}

Window::Window(Engine& engine, WindowSetup setup) : state(std::make_unique<State>(State{.engine = engine})) {
    if (setup.headless) {
        // Nobody reads events here, so Ctrl-C must end the process rather than become one.
        SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
        engine.SetRenderer(Renderer::Create(nullptr, setup.width, setup.height));
        Resize(setup.width, setup.height);
        return;
    }
    // A finger would otherwise come a second time, as a mouse.
    SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0");
    SDL_SetHint(SDL_HINT_MOUSE_TOUCH_EVENTS, "0");
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) == 0 && HasDisplay()) {
        Renderer::AskForContext();
        state->window =
            SDL_CreateWindow(setup.title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, setup.width,
                             setup.height, SDL_WINDOW_OPENGL | SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI);
    }
    if (!state->window)
        throw std::runtime_error(std::string("No window can be opened: ") + SDL_GetError() +
                                 ". A file of steps drives the app without one: --headless --drive FILE.");
    SDL_StopTextInput();
    const Vec2 pixels = state->Pixels();
    engine.SetRenderer(Renderer::Create(state->window, static_cast<int>(pixels.x), static_cast<int>(pixels.y)));
    SDL_GL_SetSwapInterval(1);
    engine.Resize(pixels);
}

Window::~Window() {
    state->engine.SetRenderer(nullptr);
    if (!state->window) return;
    SDL_DestroyWindow(state->window);
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

void Window::TakeEvents() {
    SDL_Event event;
    while (state->window && SDL_PollEvent(&event)) state->Take(event);
}

void Window::Loop(std::optional<double> seconds) {
    state->isDriven = false;
    TakeEvents();  // only then is the height of the window's frame known, and counts where it is put
    if (state->window) state->FitOnDisplay();
    using Clock = std::chrono::steady_clock;
    const Clock::time_point begun = Clock::now();
    Clock::time_point last = begun;
    while (!state->engine.QuitAsked() && !(seconds && last - begun > std::chrono::duration<double>(*seconds))) {
        TakeEvents();
        const Clock::time_point now = Clock::now();
        const float passed = std::chrono::duration<float>(now - last).count();
        last = now;
        constexpr Uint32 kUnseen = SDL_WINDOW_HIDDEN | SDL_WINDOW_MINIMIZED;
        if (state->showsAgain > 0) {
            --state->showsAgain;
            state->ShowAgain();
        }
        state->engine.drawing = !state->window || !(SDL_GetWindowFlags(state->window) & kUnseen);
        const std::uint64_t drawn = state->engine.FramesDrawn();
        state->engine.Tick(std::min(passed, kLongestFrame));
        if (state->window) state->ShowKeyboard();
        // Showing a picture waits for the screen only on some, and only when the picture is a new one.
        const int frame = state->engine.FramesDrawn() != drawn ? state->ScreenMilliseconds() : kFrameMilliseconds;
        const auto spent = std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - now).count();
        const int rest = std::max(0, frame - static_cast<int>(spent));
        if (SDL_Event event; SDL_WaitEventTimeout(&event, rest)) state->Take(event);
    }
    if (seconds) state->SetLeft(false);
    state->isDriven = true;
    // Whatever the app has still to end, its reader sees it closed.
    if (state->window && state->engine.QuitAsked()) SDL_HideWindow(state->window);
}

void Window::Resize(int width, int height) {
    if (state->window) SDL_SetWindowSize(state->window, width, height);
    state->engine.Resize(state->window ? state->Pixels() : Vec2{static_cast<float>(width), static_cast<float>(height)});
}

void Window::SavePng(const std::string& path) {
    state->engine.DrawNow();
    const Vec2 size = state->engine.ScreenPixels();
    engine::SavePng(path, static_cast<int>(size.x), static_cast<int>(size.y),
                    state->engine.GetRenderer()->Screenshot());
}

}  // namespace engine
