/*
 * Drives the running app from a text file with one step a line. Run cuts the lines, Step finds the
 * method for the first word, and that method reads the other words, looks up objects by name,
 * feeds input to the pointers and lets frames pass. App time goes on in fixed frames through
 * Frame, mostly faster than real time. Whatever goes wrong is thrown, mainly by Fail; Run catches
 * it, prints the line with the reason, tries to save a picture and ends with 1.
 */
#include "engine/platform/Driver.h"

#include <fmt/core.h>

#include <algorithm>
#include <charconv>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <map>
#include <stdexcept>
#include <thread>

#include "core/Files.h"
#include "engine/anim/Animator.h"
#include "engine/input/Pointers.h"
#include "engine/platform/StepWords.h"
#include "engine/ui/Controls.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Label.h"

namespace engine {

namespace {

constexpr float kFrame = 1 / 60.f;
// Those that loops count down are app time, taken off a frame at a time: a patience of 20 is 1200
// frames, which may pass in far less real time.
constexpr float kTap = 0.05f, kPatience = 20, kServerActs = 0.5f, kLastAnswers = 2;  // seconds
constexpr int kSmallestScreen = 100, kLargestScreen = 8000;

// Made at the first call, so AddSituation works even from a static initialiser of another file. It
// is never deleted, so its functions are not destroyed while the app exits.
std::map<std::string, std::function<void()>, std::less<>>& Situations() {
    static auto* situations = new std::map<std::string, std::function<void()>, std::less<>>;
    return *situations;
}

std::map<std::string, Driver::OwnStep>& OwnSteps() {
    static std::map<std::string, Driver::OwnStep> steps;
    return steps;
}

// From the steady clock, which does not jump when the time of day is set.
double RealNow() { return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count(); }

[[noreturn]] void Fail(const std::string& reason) { throw std::runtime_error(reason); }

std::string TextOf(SceneObject& object) {
    // A field comes first, because what was typed counts there and not the labels it may contain.
    if (const InputField* field = object.Get<InputField>()) return field->Value();
    // The loop returns in its first round: it takes the first label, and falls through to Fail
    // when there is none.
    for (Label* label : object.GetAll<Label>()) return label->PlainText();
    Fail(object.Path() + " shows no text");
}

// A field of the panel's view, "btn_confirm[0]" too.
SceneObject* Field(SceneObject& panel, std::string_view name) {
    std::size_t index = 0;
    // "btn_confirm[0]" becomes the name "btn_confirm" and index 0. Right after the digits only "]"
    // may follow, so "a[x]" and "a[1]b" name no field.
    if (const std::size_t bracket = name.find('['); bracket != name.npos) {
        const char* const end = name.data() + name.size();
        const auto read = std::from_chars(name.data() + bracket + 1, end, index);
        if (std::string_view(read.ptr, end) != "]") return nullptr;
        name = name.substr(0, bracket);
    }
    // A component that lacks the field, has too short a list or holds nothing fitting in it does
    // not end the search; the next one is asked.
    for (auto& component : panel.Components()) {
        const core::Member* member = component->GetType().Variable(name);
        if (!member || !member->address || member->isStatic) continue;
        const core::Type* type = &member->type();
        void* value = member->address(component.get());
        if (type->kind == core::Kind::Array) {
            if (index >= type->Count(value)) continue;
            value = type->At(value, index);
            type = type->element;
        } else if (index > 0) {
            continue;
        }
        if (type->kind != core::Kind::Reference) continue;
        auto* target = static_cast<core::Object*>(type->Target(value));
        if (auto* object = core::As<SceneObject>(target)) return object;
        // A reference to a component stands for the object that owns it, since steps work with
        // objects.
        if (auto* part = core::As<Component>(target)) return &part->Owner();
    }
    return nullptr;
}

// The first label on the screen that says so.
SceneObject* Saying(SceneObject& panel, std::string_view text, const Rect& screen) {
    // The text must match in full, and the label's centre must lie on the screen; one that is
    // scrolled out of it is passed over.
    for (Label* label : panel.GetAll<Label>())
        if (label->PlainText() == text && screen.Contains(label->Transform().WorldRect().Center()))
            return &label->Owner();
    return nullptr;
}

// Whether a movement that ends, such as a panel's opening, still moves the object or something in it.
bool IsMoving(const SceneObject& object) {
    const auto moves = [](const Component* component) {
        const auto* const animator = core::As<const Animator>(component);
        const Clip* const clip = animator && animator->Playing() ? animator->Find(animator->Current()) : nullptr;
        // Clips that loop are left out, as they never end and a wait would run out of patience
        // beside them. The hook reports movement that no Animator plays, and may be unset.
        return (clip && !clip->loop) || (Driver::moves && Driver::moves(*component));
    };
    // Of the objects around it only their own components count, not their other children: a panel
    // that slides in moves its button, a neighbour of the button does not.
    for (const SceneObject* around = object.Parent(); around; around = around->Parent())
        for (const auto& component : around->Components())
            if (moves(component.get())) return true;
    return std::ranges::any_of(object.GetAll<Component>(), moves);
}

// A button that has just come under the finger, or named its price, takes no tap for a moment.
bool MayBeTapped(SceneObject& object) {
    Pointers& pointers = *Engine::Get().pointers;
    // Only buttons are asked about; anything else passes.
    return !object.Get<Button>() || pointers.TakesTap(pointers.ToPixels(object.Transform().WorldRect().Center()));
}

bool IsWithin(const SceneObject* object, const SceneObject& around) {
    // Starts with the object itself, so an object counts as within itself.
    for (; object; object = object->Parent())
        if (object == &around) return true;
    return false;
}

}  // namespace

void Driver::AddSituation(std::string name, std::function<void()> open) {
    // A name that is added again replaces the earlier function.
    Situations()[std::move(name)] = std::move(open);
}

// Step looks through its own table first, so a step added under a name from there, such as "tap",
// is never called.
void Driver::AddStep(std::string name, OwnStep step) { OwnSteps()[std::move(name)] = step; }

Driver::Driver(Engine& engine, Window& window, std::string shotFolder)
    : engine(engine), window(window), shotFolder(std::move(shotFolder)) {
    engine.drawing = false;
}

// Gives 0 when all lines have run and 1 at the first that fails; the lines after it are not tried.
int Driver::Run(const std::string& path) {
    const std::optional<std::string> file = core::Files::Read(path);
    if (!file) {
        fmt::print(stderr, "There is no file {} to drive the app with.\n", path);
        return 1;
    }
    // "steps/shop.txt" gives "steps/". Without a slash, rfind gives npos, adding 1 wraps it to 0,
    // and the folder is empty. Music looks for its files from here.
    fileFolder = path.substr(0, path.rfind('/') + 1);
    std::string_view rest = *file;
    // Empty lines are counted too, so the number printed with a failure is the one an editor
    // shows.
    for (int line = 1; !rest.empty(); ++line) {
        const std::size_t end = std::min(rest.find('\n'), rest.size());
        const std::string_view text = rest.substr(0, end);
        // The last line may lack its line break; min then removes just what is left, and the loop
        // ends.
        rest.remove_prefix(std::min(end + 1, rest.size()));
        try {
            StepWords words(text);
            if (!words.AtEnd()) Step(words);
        } catch (const std::exception& error) {
            fmt::print(stderr, "{}:{}: {}\n    {}\n", path, line, text, error.what());
            // Output itself throws when no folder was given. Caught here, that does not hide the
            // first failure, and Run still returns 1.
            try {
                window.SavePng(Output("failed.png"));
            } catch (const std::exception& second) {
                fmt::print(stderr, "    No picture of it: {}\n", second.what());
            }
            return 1;
        }
    }
    return 0;
}

// --- Time

void Driver::Frame() {
    // What answers from outside needs real time, so app time waits for it; everything else is over as fast as it can
    // be.
    const double due = lastFrame + kFrame;
    // Sleeps only until a sixtieth of a second after the last frame. A frame that is late already
    // starts at once, and if the moment passes between the two looks at the clock, a negative
    // sleep returns immediately.
    if ((Outstanding::Count() > 0 || engine.time.app < serverActsUntil) && RealNow() < due)
        std::this_thread::sleep_for(std::chrono::duration<double>(due - RealNow()));
    lastFrame = RealNow();
    window.TakeEvents();
    engine.Tick(kFrame);
}

void Driver::Frames(double seconds) {
    // Rounded, because the division may end just below a whole number: 0.05 seconds are 3 frames,
    // and cutting off could make them 2. Less than half a frame is none. It stops early when the
    // app has quit.
    for (long left = std::lround(seconds / kFrame); left > 0 && !engine.QuitAsked(); --left) Frame();
}

// --- Targets

SceneObject* Driver::Find(std::string_view target) const {
    const std::size_t slash = target.find('/');
    const std::string_view name = target.substr(0, slash);
    // The hook has the first say about what a name means; objects of the scene come after it.
    SceneObject* panel = findPanel ? findPanel(name) : nullptr;
    if (!panel) panel = SceneObject::Find(name);
    if (!panel || slash == target.npos) return panel;
    const std::string_view part = target.substr(slash + 1);
    // Decided before the rest is split any further, so the text looked for may contain slashes
    // itself, as in "shop/=1/2".
    if (part.starts_with('=')) return Saying(*panel, part.substr(1), engine.scene.Root().Transform().WorldRect());
    // Fields of the view go before objects of the same name.
    if (SceneObject* field = Field(*panel, part)) return field;
    if (SceneObject* child = panel->Child(part)) return child;
    const std::size_t deeper = part.find('/');
    SceneObject* found = panel->FindDeep(part.substr(0, deeper));
    // For "shop/list/row" the last attempt looks for "list" at any depth and then for "row" from
    // there. With a single name, what was found is the answer.
    return found && deeper != part.npos ? found->Child(part.substr(deeper + 1)) : found;
}

bool Driver::IsShown(std::string_view target) const {
    const SceneObject* const object = Find(target);
    return object && object->Active();
}

SceneObject& Driver::Shown(std::string_view target) const {
    // Two different failures, because a misspelt name and a hidden object need different repairs
    // in the file of steps.
    SceneObject* object = Find(target);
    if (!object) Fail("there is nothing named " + std::string(target));
    if (!object->Active()) Fail(std::string(target) + " is there, but not shown");
    return *object;
}

// Design coordinates, from the top left corner, as pixels.
Vec2 Driver::Point(StepWords& words) const {
    const Rect root = engine.scene.Root().Transform().WorldRect();
    // Two declarators in one statement are read from left to right, so x gets the first number. As
    // arguments of one call their order would be open.
    const float x = words.Number(), y = words.Number();
    if (x < 0 || y < 0 || x > root.width || y > root.height)
        Fail(fmt::format("{} {} lies off the screen, which is {:.0f} by {:.0f} units", x, y, root.width, root.height));
    // The file counts y downwards from the top, the scene upwards, hence Top() - y. Points on the
    // edge itself were let through above.
    return engine.pointers->ToPixels({root.x + x, root.Top() - y});
}

// The middle of a panel or of a part of one, at which the driver looks first, as a reader would; or a point, at once.
Vec2 Driver::TouchPoint(StepWords& words) {
    // A point is taken as it is, without the checks in Reach: it touches whatever lies there.
    if (words.AtNumber()) return Point(words);
    const std::string name = words.Text();
    for (double left = kPatience;; left -= kFrame) {
        // Looked up anew in each round, since a frame may move, hide or replace the object. Only a
        // refused tap is waited out; a missing, hidden or covered target fails at once.
        const Vec2 pixels = Reach(Shown(name), name);
        if (engine.pointers->TakesTap(pixels)) return pixels;
        if (left <= 0) Fail(name + " takes no touch: something comes and goes there");
        Frame();
    }
}

Vec2 Driver::Reach(SceneObject& target, const std::string& name) const {
    const Rect root = engine.scene.Root().Transform().WorldRect();
    const Vec2 middle = target.Transform().WorldRect().Center();
    if (!root.Contains(middle))
        Fail(fmt::format("{} lies off the screen, at {:.0f} {:.0f}", name, middle.x - root.x, root.Top() - middle.y));

    const Vec2 pixels = engine.pointers->ToPixels(middle);
    const Graphic* hit = engine.pointers->GraphicAt(pixels);
    if (!hit) Fail("nothing at " + name + " takes a touch");
    constexpr unsigned kAny = PointerHandler::Press | PointerHandler::Click;
    // The graphic under the point need not be the target itself, so both are compared by the
    // object that handles their touches. Two that have no handler would be equal as well, which is
    // why the test below also asks for one to be there.
    const SceneObject* const meant = HandlerFor(&target, kAny).first;
    const SceneObject* const caught = HandlerFor(&hit->Owner(), kAny).first;
    // What handles no touch itself stands for whatever lies in it.
    const bool reached = (caught && caught == meant) || (meant != &target && IsWithin(&hit->Owner(), target));
    if (!reached) Fail((caught ? *caught : hit->Owner()).Path() + " would take the touch in place of " + name);
    return pixels;
}

void Driver::Touch(RawInput::Kind kind, Vec2 pixels) {
    // Each event gets a frame of its own, so the app sees a press before its release and not both
    // in one tick.
    engine.pointers->Feed({kind, pixels});
    Frame();
}

// --- Steps

void Driver::Step(StepWords& words) {
    static constexpr std::pair<std::string_view, void (Driver::*)(StepWords&)> kSteps[] = {
        {"wait", &Driver::Wait},     {"tap", &Driver::Tap},       {"hold", &Driver::Hold},
        {"drag", &Driver::Drag},     {"type", &Driver::Type},     {"key", &Driver::Key},
        {"expect", &Driver::Expect}, {"shot", &Driver::Shot},     {"show", &Driver::Show},
        {"sleep", &Driver::Sleep},   {"size", &Driver::Size},     {"server", &Driver::Server},
        {"music", &Driver::Music},   {"record", &Driver::Record}, {"received", &Driver::Received},
        {"stay", &Driver::Stay}};
    // Checked at the start of a step, so a file may end with the step that quits the app and still
    // succeed; only a step after it fails.
    if (engine.QuitAsked()) Fail("the app has quit");
    const std::string name = words.Text();
    const auto step = std::ranges::find(kSteps, name, [](const auto& each) { return each.first; });
    if (step != std::end(kSteps))
        (this->*step->second)(words);
    else if (OwnSteps().contains(name))
        OwnSteps().at(name)(*this, words);
    else
        Fail("there is no step \"" + name + "\"; docs/driving.md lists them");
    // Checked after the step was carried out: words too many fail the line, but its tap or wait
    // has already happened.
    if (!words.AtEnd()) Fail("\"" + words.Text() + "\" has no meaning in this step");
}

void Driver::Wait(StepWords& words) {
    constexpr int kStill = 4;  // frames; what moves in fixed steps may rest for one
    const bool gone = words.Take("gone");
    const std::string target = words.Text();
    // Read in the order target, text, seconds, and both of the last may be missing. What looks
    // like a number here is taken as the seconds, and "gone" expects no text.
    const std::string text = gone || words.AtEnd() || words.AtNumber() ? "" : words.Text();
    Rect place;
    int still = 0;
    // Found again in each round, as the object may not exist yet or be made anew while the step
    // waits.
    for (double left = words.AtEnd() ? kPatience : words.Seconds();; left -= kFrame) {
        SceneObject* const object = Find(target);
        std::string lack = object ? " is there, but not shown" : " never came";
        if (object && object->Active()) {
            const Rect now = object->Transform().WorldRect();
            // The exchange stores the new place and gives back the old one. It stands first so
            // that it runs in each round in which the object is shown, whatever IsMoving says. Any
            // change sets the count back to 0, so four unchanged looks in a row are needed: an
            // object that already rests normally passes at the fifth look, four frames later.
            still = now == std::exchange(place, now) && !IsMoving(*object) ? still + 1 : 0;
            // The first reason that holds is the one reported. TextOf is asked only if a text is
            // wanted, because it throws for an object without any; such an object fails the step
            // at once instead of being waited for.
            lack = gone                                       ? " is still shown"
                   : still < kStill                           ? " does not come to rest"
                   : !text.empty() && TextOf(*object) != text ? " shows \"" + TextOf(*object) + "\""
                   : !MayBeTapped(*object)                    ? " takes no tap yet"
                                                              : "";
            if (lack.empty()) return;
        } else if (gone) {
            return;
        }
        // Comes after the tests for success, so a panel that went away together with the app still
        // counts as gone.
        if (engine.QuitAsked()) Fail("the app has quit");
        // The time is checked after the object, so "wait gone shop 0" is a test of the present
        // moment.
        if (left <= 0) Fail(target + lack);
        Frame();
    }
}

void Driver::Press(Vec2 pixels, float seconds) {
    Touch(RawInput::Down, pixels);
    Frames(seconds);
    Touch(RawInput::Up, pixels);
    Frame();
}

void Driver::Tap(StepWords& words) { Press(TouchPoint(words), kTap); }

void Driver::Hold(StepWords& words) {
    // Kept apart from the call below, because the order in which arguments are evaluated is open,
    // and the seconds stand after the target in the line.
    const Vec2 pixels = TouchPoint(words);
    Press(pixels, words.Seconds());
}

void Driver::Drag(StepWords& words) {
    // Both ends are points, never names, and nothing checks what lies under them.
    const Vec2 from = Point(words), to = Point(words);
    const double seconds = words.AtEnd() ? 0.3 : words.Seconds();
    Touch(RawInput::Down, from);
    // Moves along the line by the share of time that has passed, so halfway through the finger is
    // halfway. With 0 seconds the loop never runs, and nothing is divided by 0.
    for (double t = kFrame; t < seconds; t += kFrame)
        Touch(RawInput::Move, from + (to - from) * static_cast<float>(t / seconds));
    // The loop stops short of the end, so this puts the finger exactly there before it is lifted.
    Touch(RawInput::Move, to);
    Touch(RawInput::Up, to);
}

void Driver::Type(StepWords& words) {
    if (!engine.pointers->selected) Fail("nothing takes typed text; tap a field first");
    // The whole text goes in as one event, not letter by letter.
    engine.pointers->Feed({RawInput::Text, {}, words.Text()});
    Frame();
}

void Driver::Key(StepWords& words) {
    static const std::map<std::string, int, std::less<>> kKeys{{"back", Keys::Back},           {"enter", Keys::Enter},
                                                               {"backspace", Keys::Backspace}, {"delete", Keys::Delete},
                                                               {"left", Keys::Left},           {"right", Keys::Right}};
    const auto key = kKeys.find(words.Text());
    if (key == kKeys.end()) Fail("the keys are back, enter, backspace, delete, left and right");
    engine.pointers->Feed({RawInput::Key, {}, {}, key->second});
    Frame();
}

void Driver::Expect(StepWords& words) {
    const std::string target = words.Text();
    // Hidden and missing both count as off. A missing part is an error only while its panel can be
    // found; with the panel away, its parts are off too.
    if (words.Take("off")) {
        const SceneObject* object = Find(target);
        if (object && object->Active()) Fail(target + " is shown");
        // A misspelt part would be off for ever.
        if (!object && Find(target.substr(0, target.find('/')))) Fail("there is nothing named " + target);
        return;
    }
    // Looks once and fails at once, unlike Wait, which gives the object time to arrive and settle.
    SceneObject& object = Shown(target);
    if (words.Take("on")) return;
    const std::string wanted = words.Text(), text = TextOf(object);
    if (text != wanted) Fail(target + " shows \"" + text + "\"");
}

void Driver::Shot(StepWords& words) { window.SavePng(Output(words.Text() + ".png")); }

void Driver::Show(StepWords& words) {
    const auto situation = Situations().find(words.Text());
    if (situation == Situations().end()) {
        std::string known;
        // Lists the known names in the failure, in the order of the map, which is alphabetical.
        for (auto& each : Situations()) known += " " + each.first;
        Fail("no situation has that name; there are:" + known);
    }
    situation->second();
    Frame();
}

void Driver::Sleep(StepWords& words) { Frames(words.Seconds()); }

void Driver::Size(StepWords& words) {
    const float width = words.Number(), height = words.Number();
    // Both limits are allowed themselves. Checked before the conversion below, which drops
    // fractions and would be undefined for numbers too large for an int.
    if (std::min(width, height) < kSmallestScreen || std::max(width, height) > kLargestScreen)
        Fail(fmt::format("a screen has {} to {} pixels a side", kSmallestScreen, kLargestScreen));
    window.Resize(static_cast<int>(width), static_cast<int>(height));
    Frame();
}

void Driver::Server(StepWords& words) {
    if (!server) Fail("the app was started without a local server");
    // The words are joined again with single spaces, so the server gets one command whatever the
    // spacing in the file was.
    std::string command = words.Text();
    while (!words.AtEnd()) command += " " + words.Text();
    // After this, frames keep to the real clock for half a second of app time, about 30 of them,
    // even with no request outstanding.
    server(command);
    // What the server does about it comes unasked, and would miss a whole `wait` that passes in a millisecond.
    serverActsUntil = engine.time.app + kServerActs;
}

void Driver::Music(StepWords& words) {
    // Looked for beside the file of steps, not in the folder the app was started from.
    const std::string path = fileFolder + words.Text();
    const std::optional<std::string> bytes = core::Files::Read(path);
    if (!bytes) Fail("there is no file " + path);
    if (!music) Fail("nothing here plays music");
    music(SoundClip::Decode(*bytes, path));
    Frame();
}

void Driver::Record(StepWords& words) { engine.audio->Record(Output(words.Text() + ".wav")); }

void Driver::Received(StepWords& words) {
    // Comes first, so that a missing output folder fails the step before any time is spent on
    // waiting.
    const std::string file = Output(words.Text() + ".json");
    if (!server) Fail("the app was started without a local server");
    // What was sent last may still be on its way.
    for (double left = kLastAnswers; Outstanding::Count() > 0 && left > 0; left -= kFrame) Frame();
    // Asked again every 50 milliseconds until two answers in a row are equal, which shows that
    // nothing more is coming in. An empty first answer equals the empty start value and ends this
    // at once.
    std::string list = server("received");
    for (std::string before; list != before; before = std::exchange(list, server("received")))
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
    core::Files::Write(file, list);
    // The extension is replaced, not added: "mail.json" is joined by "mail.files.json" and
    // "mail.connections.json".
    core::Files::Write(std::filesystem::path(file).replace_extension("files.json"), server("fetched"));
    core::Files::Write(std::filesystem::path(file).replace_extension("connections.json"), server("connections"));
}

void Driver::Stay(StepWords& words) {
    // Without a number the window's loop gets no time limit.
    window.Loop(words.AtEnd() ? std::nullopt : std::optional<double>(words.Seconds()));
}

std::string Driver::Output(const std::string& name) const {
    // Checked at use and not at the start, so a file of steps that writes nothing runs without a
    // folder.
    if (shotFolder.empty()) Fail("pictures and recordings need a folder: start with --shots DIR");
    core::Files::MakeFolders(shotFolder);
    return core::Files::Join(shotFolder, name);
}

}  // namespace engine
