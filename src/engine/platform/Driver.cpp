#include "engine/platform/Driver.h"

#include <fmt/core.h>

#include <charconv>
#include <chrono>
#include <cstdio>
#include <map>
#include <stdexcept>
#include <thread>

#include "core/Files.h"
#include "engine/input/Pointers.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Label.h"

namespace engine {

namespace {

constexpr float kFrame = 1 / 60.f;
constexpr double kPatience = 20;

std::map<std::string, std::function<void()>, std::less<>>& Situations() {
    static auto* situations = new std::map<std::string, std::function<void()>, std::less<>>;
    return *situations;
}

double RealNow() { return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count(); }

[[noreturn]] void Fail(const std::string& reason) { throw std::runtime_error(reason); }

// Words between spaces; "…" keeps spaces and #, and stays marked by its first quotation mark.
std::vector<std::string> Split(std::string_view line) {
    std::vector<std::string> words;
    for (std::size_t i = 0; i < line.size();) {
        if (line[i] == ' ' || line[i] == '\t' || line[i] == '\r') {
            ++i;
        } else if (line[i] == '#') {
            break;
        } else if (line[i] == '"') {
            std::string word = "\"";
            for (++i; i < line.size() && line[i] != '"'; ++i) {
                if (line[i] == '\\' && i + 1 < line.size()) ++i;
                word += line[i];
            }
            ++i;
            words.push_back(std::move(word));
        } else {
            const std::size_t end = std::min(line.find_first_of(" \t\r", i), line.size());
            words.emplace_back(line.substr(i, end - i));
            i = end;
        }
    }
    return words;
}

bool IsNumber(std::string_view word, float* value = nullptr) {
    float read = 0;
    const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), read);
    if (error != std::errc() || end != word.data() + word.size()) return false;
    if (value) *value = read;
    return true;
}

float Number(const std::vector<std::string>& words, std::size_t at) {
    float value = 0;
    if (at >= words.size()) Fail("a number is missing at the end");
    if (!IsNumber(words[at], &value)) Fail("\"" + words[at] + "\" is no number");
    return value;
}

const std::string& Word(const std::vector<std::string>& words, std::size_t at) {
    if (at >= words.size()) Fail("the step is not complete");
    return words[at];
}

std::string TextOf(SceneObject& object) {
    if (const InputField* field = object.Get<InputField>()) return field->Value();
    for (Label* label : object.GetAll<Label>()) return label->PlainText();
    Fail(object.Path() + " shows no text");
}

// A field of the panel's view, "btn_confirm[0]" too.
SceneObject* Field(SceneObject& panel, std::string_view name) {
    std::size_t index = 0;
    if (const std::size_t bracket = name.find('['); bracket != name.npos) {
        std::from_chars(name.data() + bracket + 1, name.data() + name.size(), index);
        name = name.substr(0, bracket);
    }
    for (auto& component : panel.Components()) {
        const core::Member* member = component->GetType().Variable(name);
        if (!member || !member->address || member->isStatic) continue;
        const core::Type* type = &member->type();
        void* value = member->address(component.get());
        if (type->kind == core::Kind::Array) {
            if (index >= type->Count(value)) continue;
            value = type->At(value, index);
            type = type->element;
        }
        if (type->kind != core::Kind::Reference) continue;
        auto* target = static_cast<core::Object*>(type->Target(value));
        if (auto* object = core::As<SceneObject>(target)) return object;
        if (auto* part = core::As<Component>(target)) return &part->Owner();
    }
    return nullptr;
}

bool IsWithin(const SceneObject* object, const SceneObject& around) {
    for (; object; object = object->Parent())
        if (object == &around) return true;
    return false;
}

}  // namespace

void Driver::AddSituation(std::string name, std::function<void()> open) {
    Situations()[std::move(name)] = std::move(open);
}

Driver::Driver(Engine& engine, Window& window, std::string shotFolder)
    : engine(engine), window(window), shotFolder(std::move(shotFolder)) {
    engine.drawing = false;
}

int Driver::Run(const std::string& path) {
    const std::optional<std::string> file = core::Files::Read(path);
    if (!file) {
        fmt::print(stderr, "There is no file {} to drive the app with.\n", path);
        return 1;
    }
    fileFolder = path.substr(0, path.rfind('/') + 1);
    std::string_view rest = *file;
    for (int line = 1; !rest.empty(); ++line) {
        const std::size_t end = std::min(rest.find('\n'), rest.size());
        const std::string_view text = rest.substr(0, end);
        rest.remove_prefix(std::min(end + 1, rest.size()));
        const Words words = Split(text);
        if (words.empty()) continue;
        try {
            Step(words);
            if (engine.QuitAsked() && !rest.empty() && words[0] != "key") Fail("the app has quit");
        } catch (const std::exception& error) {
            fmt::print(stderr, "{}:{}: {}\n    {}\n", path, line, text, error.what());
            try {
                Shot("failed");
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
    if (Outstanding::Count() > 0 && RealNow() < due)
        std::this_thread::sleep_for(std::chrono::duration<double>(due - RealNow()));
    lastFrame = RealNow();
    engine.Tick(kFrame);
}

void Driver::Frames(double seconds) {
    for (double left = seconds; left > 0; left -= kFrame) Frame();
}

// --- Targets

SceneObject* Driver::Find(std::string_view target) const {
    const std::size_t slash = target.find('/');
    const std::string_view name = target.substr(0, slash);
    SceneObject* panel = findPanel ? findPanel(name) : nullptr;
    if (!panel) panel = SceneObject::Find(name);
    if (!panel || slash == target.npos) return panel;
    const std::string_view part = target.substr(slash + 1);
    if (SceneObject* field = Field(*panel, part)) return field;
    if (SceneObject* child = panel->Child(part)) return child;
    const std::size_t deeper = part.find('/');
    SceneObject* found = panel->FindDeep(part.substr(0, deeper));
    return found && deeper != part.npos ? found->Child(part.substr(deeper + 1)) : found;
}

SceneObject& Driver::Shown(std::string_view target) const {
    SceneObject* object = Find(target);
    if (!object) Fail("there is nothing named " + std::string(target));
    if (!object->Active()) Fail(std::string(target) + " is there, but not shown");
    return *object;
}

// A panel or part of one, or two design coordinates. Throws when a touch there would reach something else.
Vec2 Driver::TouchPoint(const Words& words, std::size_t& next) const {
    const Rect root = engine.scene.Root().Transform().WorldRect();
    if (IsNumber(Word(words, next))) {
        const Vec2 design{Number(words, next), Number(words, next + 1)};
        next += 2;
        return engine.pointers->ToPixels({root.x + design.x, root.Top() - design.y});
    }
    const std::string& name = words[next++];
    SceneObject& target = Shown(name);
    const Vec2 middle = target.Transform().WorldRect().Center();
    if (!root.Contains(middle))
        Fail(fmt::format("{} lies off the screen, at {:.0f} {:.0f}", name, middle.x - root.x, root.Top() - middle.y));
    const Vec2 pixels = engine.pointers->ToPixels(middle);
    const Graphic* hit = engine.pointers->GraphicAt(pixels);
    if (!hit) Fail("nothing at " + name + " takes a touch");
    constexpr unsigned kAny = PointerHandler::Press | PointerHandler::Click;
    const SceneObject* caught = HandlerFor(&hit->Owner(), kAny).first;
    if (!IsWithin(&hit->Owner(), target) && (!caught || caught != HandlerFor(&target, kAny).first))
        Fail(hit->Owner().Path() + " lies above " + name + " and would take the touch");
    return pixels;
}

void Driver::Touch(RawInput::Kind kind, Vec2 pixels) {
    engine.pointers->Feed({kind, pixels});
    Frame();
}

// --- Steps

void Driver::Step(const Words& words) {
    const std::string& step = words[0];
    std::size_t next = 1;
    if (step == "wait") {
        Wait(words);
    } else if (step == "tap" || step == "hold") {
        const Vec2 at = TouchPoint(words, next);
        Touch(RawInput::Down, at);
        Frames(step == "hold" ? Number(words, next) : 0.05);
        Touch(RawInput::Up, at);
        Frame();
    } else if (step == "drag") {
        const Rect root = engine.scene.Root().Transform().WorldRect();
        auto point = [&](std::size_t at) {
            return engine.pointers->ToPixels({root.x + Number(words, at), root.Top() - Number(words, at + 1)});
        };
        const Vec2 from = point(1), to = point(3);
        const float seconds = words.size() > 5 ? Number(words, 5) : 0.3f;
        Touch(RawInput::Down, from);
        for (float t = kFrame; t < seconds; t += kFrame) Touch(RawInput::Move, from + (to - from) * (t / seconds));
        Touch(RawInput::Move, to);
        Touch(RawInput::Up, to);
    } else if (step == "type") {
        if (!engine.pointers->selected) Fail("nothing takes typed text; tap a field first");
        engine.pointers->Feed({RawInput::Text, {}, Word(words, 1).substr(words[1].starts_with('"') ? 1 : 0)});
        Frame();
    } else if (step == "key") {
        static const std::map<std::string, int, std::less<>> kKeys{
            {"back", Keys::Back},     {"enter", Keys::Enter}, {"backspace", Keys::Backspace},
            {"delete", Keys::Delete}, {"left", Keys::Left},   {"right", Keys::Right}};
        const auto key = kKeys.find(Word(words, 1));
        if (key == kKeys.end()) Fail("the keys are back, enter, backspace, delete, left and right");
        engine.pointers->Feed({RawInput::Key, {}, {}, key->second});
        Frame();
    } else if (step == "expect") {
        Expect(words);
    } else if (step == "shot") {
        Shot(Word(words, 1));
    } else if (step == "music") {
        const std::string path = fileFolder + Word(words, 1);
        const std::optional<std::string> bytes = core::Files::Read(path);
        if (!bytes) Fail("there is no file " + path);
        if (!music) Fail("nothing here plays music");
        music(SoundClip::Decode(*bytes, path));
        Frame();
    } else if (step == "record") {
        engine.audio->Record(Output(Word(words, 1) + ".wav"));
    } else if (step == "show") {
        const auto situation = Situations().find(Word(words, 1));
        if (situation == Situations().end()) {
            std::string known;
            for (auto& each : Situations()) known += " " + each.first;
            Fail("no situation has that name; there are:" + known);
        }
        situation->second();
        Frame();
    } else if (step == "sleep") {
        Frames(Number(words, 1));
    } else if (step == "size") {
        window.Resize(static_cast<int>(Number(words, 1)), static_cast<int>(Number(words, 2)));
        Frame();
    } else if (step == "server") {
        if (!server) Fail("the app was started without a local server");
        std::string command;
        for (std::size_t i = 1; i < words.size(); ++i) command += (i > 1 ? " " : "") + words[i];
        server(command);
    } else {
        Fail("unknown step; docs/driving.md lists them");
    }
}

void Driver::Wait(const Words& words) {
    const bool gone = Word(words, 1) == "gone";
    const std::string& target = Word(words, gone ? 2 : 1);
    const std::size_t last = gone ? 3 : 2;
    double left = words.size() > last ? Number(words, last) : kPatience;
    for (;; left -= kFrame) {
        const SceneObject* object = Find(target);
        if ((object && object->Active()) != gone) return;
        if (left <= 0) Fail(target + (gone ? " is still shown" : object ? " is there, but not shown" : " never came"));
        Frame();
    }
}

void Driver::Expect(const Words& words) {
    const std::string &target = Word(words, 1), &wanted = Word(words, 2);
    if (wanted == "off") {
        const SceneObject* object = Find(target);
        if (object && object->Active()) Fail(target + " is shown");
        return;
    }
    SceneObject& object = Shown(target);
    if (wanted == "on") return;
    const std::string text = TextOf(object);
    if (text != wanted.substr(wanted.starts_with('"') ? 1 : 0)) Fail(target + " shows \"" + text + "\"");
}

void Driver::Shot(const std::string& name) { window.SavePng(Output(name + ".png")); }

std::string Driver::Output(const std::string& name) const {
    if (shotFolder.empty()) Fail("pictures and recordings need a folder: start with --shots DIR");
    core::Files::MakeFolders(shotFolder);
    return core::Files::Join(shotFolder, name);
}

}  // namespace engine
