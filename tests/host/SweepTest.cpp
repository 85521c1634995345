// A failing script never takes the app down: every member of every registered class is used from a script with
// senseless values, and frames pass. Errors are welcome; the process must live.
//
// When it dies here, the last lines name the script. Usual cures: take an object as T& or keep it in a Ref, which both
// throw when there is none, and index with at().

#include <gtest/gtest.h>

#include <algorithm>
#include <csignal>
#include <filesystem>
#include <map>

#include "app/start/Services.h"
#include "app/start/StartAppMono.h"
#include "core/Files.h"
#include "core/TemporaryFolder.h"
#include "engine/Engine.h"
#include "engine/io/Assets.h"
#include "hotfix/ScriptManager.h"
#include "script/Error.h"
#include "script/Script.h"
#include "script/host/TypeManager.h"
#include "ui/UIManager.h"

namespace {

namespace fs = std::filesystem;
using core::Kind;
using core::Member;
using core::Type;
using Quelba::ScriptValue;
using Quelba::TypeManager;

// No text here is a path outside the working folder, or an address.
struct Values {
    enum Objects { Missing, Destroyed, Bare, Own };
    const char *number, *truth, *text, *function;
    Objects objects;
};
constexpr Values allValues[] = {
    {"0", "false", "''", "null", Values::Missing},
    {"-1", "true", "'{'", "null", Values::Destroyed},
    {"10000", "true", "'{'", "Failing", Values::Bare},
    {"1", "false", "'swept'", "Destroying", Values::Own},
};

// --- Pieces of scripts

std::string Import(const Type& type) { return "importType('" + TypeManager::NameOf(type) + "')"; }

bool IsComponent(const Type& type) { return type.DerivesFrom(engine::Component::StaticType()); }
bool IsInScene(const Type& type) { return IsComponent(type) || &type == &engine::SceneObject::StaticType(); }

// An object as a script comes by one, without any of what a layout or its owner would give it.
std::string BareObject(const Type& type) {
    for (const char* name : {"instance", "Instance"}) {
        if (type.Variable(name)) return Import(type) + "." + name;
    }
    if (type.name == "Timer") return "importType('TimerManager').AddGameTimer(1, Failing)";
    if (&type == &engine::RectTransform::StaticType()) return "NewObject().transform";
    if (IsComponent(type)) return "NewObject().AddComponent(" + Import(type) + ")";
    return IsInScene(type) ? "NewObject()" : Import(type) + "()";
}

std::string OrNull(const std::string& expression) { return "Try(() => { return " + expression + " })"; }

std::string ObjectOf(const Type& type, Values::Objects objects) {
    if (objects == Values::Bare) return OrNull(BareObject(type));
    if (objects == Values::Missing || !IsInScene(type)) return "null";
    if (objects == Values::Destroyed) return "Destroyed(" + OrNull(BareObject(type)) + ")";
    return OrNull(IsComponent(type) ? "it.GetComponent(" + Import(type) + ")" : "it.gameObject");
}

std::string ValueOf(const Type& type, const Values& values) {
    switch (type.kind) {
        case Kind::Bool:
            return values.truth;
        case Kind::Char:
        case Kind::Integer:
        case Kind::Float:
            return values.number;
        case Kind::Text:
            return values.text;
        case Kind::Enum:
            return Import(type) + "(" + values.number + ")";
        case Kind::Struct:
            return Quelba::Conversion(type).Accepts({}) ? "null" : Import(type) + "()";
        case Kind::Delegate:
            return values.function;
        case Kind::Reference:
            return ObjectOf(*type.element, values.objects);
        default:
            return "null";
    }
}

constexpr const char* helpers = R"(
    function Failing() { nothing.more() }
    function Destroyed(object) {
        Try(() => { object.gameObject.Destroy() })
        Try(() => { object.Destroy() })
        return object
    }
    function Destroying() { Destroyed(it) }
)";

// The call of a method, or the reading and writing of a variable, on the object `it`.
std::string Use(const Type& type, const Member& member, const Values& values) {
    const std::string access = (member.isStatic ? Import(type) : "it") + "['" + member.name + "']";
    if (member.what != Member::Method) {
        return "Try(() => { var read = " + access + "; " + access + " = " + ValueOf(member.type(), values) + " });";
    }
    std::string arguments;
    for (const core::Parameter& each : member.parameters) {
        const std::string value = ValueOf(each.type(), values);
        arguments += (arguments.empty() ? "" : ", ") + (each.byReference ? "{ value = " + value + " }" : value);
    }
    return access + "(" + arguments + ")";
}

// With those of its bases, whose methods it may override.
std::vector<const Member*> MembersOf(const Type& type) {
    const auto fields = type.LayoutFields();
    std::vector<const Member*> members(fields.begin(), fields.end());
    for (const Type* each = &type; each; each = each->base) {
        for (const auto list : {each->members, Quelba::ExtraMembers(*each)}) {
            for (const Member& member : list) {
                if (member.what != Member::Constructor && member.what != Member::Interface) members.push_back(&member);
            }
        }
    }
    return members;
}

// --- What is around the app while it is swept

// Tells which script ran when the process dies, and leaves the rest to whoever had the signal before.
class LastWords {
public:
    static inline std::string script;

    LastWords() {
        struct sigaction action = {};
        action.sa_handler = &Tell;
        action.sa_flags = SA_ONSTACK;  // the usual one may have run over
        const stack_t spare = {.ss_sp = stack, .ss_flags = 0, .ss_size = sizeof stack};
        sigaltstack(&spare, &stackBefore);
        for (const int signal : {SIGSEGV, SIGABRT, SIGFPE, SIGBUS, SIGILL}) sigaction(signal, &action, &before[signal]);
    }
    ~LastWords() {
        for (const auto& [signal, action] : before) sigaction(signal, &action, nullptr);
        sigaltstack(&stackBefore, nullptr);
    }

private:
    static void Tell(int signal) {
        std::fprintf(stderr, "\nThis script took the app down:\n%s\n", script.c_str());
        sigaction(signal, &before[signal], nullptr);
    }
    static inline std::map<int, struct sigaction> before;
    static inline char stack[1 << 18];
    stack_t stackBefore;
};

// Static fields outlive the app, and the next test should not find what this one wrote there.
class KeptStatics {
public:
    KeptStatics() {
        for (const Type* type : Type::All()) {
            for (const Member& each : type->members) {
                if (each.what != Member::Field || !each.isStatic || !each.CanWrite()) continue;
                values.emplace_back(&each, core::Any::Copy(each.type(), each.address(nullptr)));
            }
        }
    }
    ~KeptStatics() {
        for (const auto& [member, value] : values) member->Set(nullptr, value.Data());
    }

private:
    std::vector<std::pair<const Member*, core::Any>> values;
};

// Files that scripts name land here, and requests end at a closed port of this machine. The assets are the app's
// without the pictures, whose decoding would take most of the time.
struct Sandbox : TemporaryFolder {
    const fs::path before = fs::current_path(), assets = fs::path(path) / "shipped";

    Sandbox() {
        fs::current_path(path);
        for (const char* name : {"http_proxy", "https_proxy", "all_proxy"}) setenv(name, "http://127.0.0.1:1", true);
        for (const char* name : {"no_proxy", "NO_PROXY"}) unsetenv(name);
        fs::create_directory(assets);
        core::Files::Write(assets / "sprites.json", R"({"pages": [], "sprites": {}})");
        core::Files::Write(assets / "config.json", R"({"servers": [{"key": "none"}]})");
        for (const fs::directory_entry& each : fs::directory_iterator(BINARY_DIR "/assets")) {
            const fs::path link = assets / each.path().filename();
            if (!fs::exists(link)) fs::create_symlink(each, link);
        }
    }
    ~Sandbox() { fs::current_path(before); }
};

struct Function final : Quelba::QuelbaHandle {
    using Body = std::function<ScriptValue(const ScriptValue& argument)>;
    explicit Function(Body body) : body(std::move(body)) {}
    ScriptValue Call(const ScriptValue&, const ScriptValue* args, int length) override {
        return body(length > 0 ? ScriptValue(args[0]) : ScriptValue());
    }
    Body body;
};

ScriptValue Try(const ScriptValue& function) {
    try {
        return function.Call({});
    } catch (const std::exception&) {
        return {};
    }
}

// Opens the panel with a new controller, which it returns.
ScriptValue OpenAnew(const ScriptValue& name) {
    UI::UIManager& ui = *UI::UIManager::instance;
    const std::string panel = name.ToUtf8();
    UI::UICtrlBase& old = *ui.GetController(panel);
    ui.SetController(panel,
                     std::unique_ptr<UI::UICtrlBase>(static_cast<UI::UICtrlBase*>(old.GetType().Create().release())));
    ui.OpenPanel(panel);
    UI::UICtrlBase& controller = *ui.GetController(panel);
    while (controller.loadState == UI::UICtrlBase::EState::Loading) engine::Engine::Get().Tick(0.001f);
    return TypeManager::Wrap(new Quelba::HostValue(controller));
}

class Sweep : public testing::TestWithParam<const Type*> {
protected:
    Sweep() {
        StartAppMono::Start(engine.scene.Root());
        Frames();
        Give("Try", &Try);
        Give("OpenAnew", &OpenAnew);
        Give("NewObject", [this](const ScriptValue&) {
            made.emplace_back(
                engine::SceneObject::Create("swept", UI::UIManager::instance->GetParent(UI::PanelType::Base)));
            return TypeManager::Wrap(new Quelba::HostValue(*made.back()));
        });
        script.LoadString(helpers);
    }

    void Give(const char* name, Function::Body body) {
        script.SetGlobal(name, script.CreateFunction(std::make_unique<Function>(std::move(body))));
    }
    void Frames() {
        for (int i = 0; i < 2; ++i) engine.Tick(0.1f);
    }

    // Each is a script that sets `it`: to a bare object, and for a controller or view to that of an open panel too,
    // whole and without its widgets.
    std::vector<std::string> Subjects(const Type& type) {
        std::vector<std::string> subjects = {"it = " + OrNull(BareObject(type)) + ";"};
        for (const core::EnumMember& each : core::TypeOf<UI::EUIPanel>().EnumMembers()) {
            const std::string panel(each.name);
            const UI::UICtrlBase* const controller = UI::UIManager::instance->GetController(panel);
            const bool isView = type.DerivesFrom(UIBase::StaticType()) && type.name == panel;
            if (!controller || (!isView && &controller->GetType() != &type)) continue;
            if (!engine.assets->GetLayout(panel)) continue;
            const std::string open =
                "it = OpenAnew('" + panel + "'); view = it.logicUI;" + (isView ? "it = view;" : "");
            EXPECT_TRUE(script.LoadString(open + "return view != null").IsTrue()) << panel;
            subjects.push_back(open);
            subjects.push_back(open + "view.gameObject.DestroyChildren();");
        }
        return subjects;
    }

    void Run(const std::string& text) {
        LastWords::script = text;
        try {
            script.LoadString(text);
        } catch (const Quelba::ExecutionStackException&) {
            // What a script gets for its nonsense.
        }
        Frames();
        for (const auto& each : std::exchange(made, {})) {
            if (each) each->Destroy();
        }
    }

    LastWords lastWords;
    KeptStatics statics;
    Sandbox sandbox;
    engine::Engine engine{{.dataFolder = sandbox.path, .assetFolder = sandbox.assets, .seed = 1}};
    Services services;
    Quelba::Script& script = *Quelba::ScriptManager::script;
    std::vector<engine::Ref<engine::SceneObject>> made;
};

TEST_P(Sweep, NoScriptTakesTheAppDown) {
    const Type& type = *GetParam();
    const std::vector<const Member*> members = MembersOf(type);
    for (const std::string& subject : Subjects(type)) {
        for (const Values& values : allValues) {
            for (const Member* each : members) {
                if (each->what == Member::Method) Run(subject + Use(type, *each, values));
            }
        }
        // Each variable by itself, then the methods again when all of them hold nonsense.
        for (const Values& values : allValues) {
            std::string spoiled = subject;
            for (const Member* each : members) {
                if (each->what == Member::Method) continue;
                Run(subject + Use(type, *each, values));
                spoiled += Use(type, *each, values);
            }
            for (const Member* each : members) {
                if (each->what == Member::Method) Run(spoiled + Use(type, *each, values));
            }
        }
    }
}

std::vector<const Type*> Classes() {
    std::vector<const Type*> types = Type::All();
    std::erase_if(types, [](const Type* each) { return each->kind == Kind::Enum; });
    return types;
}

std::string TestName(const testing::TestParamInfo<const Type*>& info) {
    std::string name(info.param->fullName);
    std::ranges::replace_if(
        name, [](unsigned char c) { return !std::isalnum(c); }, '_');
    return name;
}

INSTANTIATE_TEST_SUITE_P(, Sweep, testing::ValuesIn(Classes()), TestName);

}  // namespace
