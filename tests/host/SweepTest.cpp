// A failing script never takes the app down: every member of every registered class is used from a script with
// senseless values, and frames pass. Errors are welcome; the process must live.
//
// When it dies here, the last lines are the script. Usual cures: take an object as T& or keep it in a Ref, which both
// throw when there is none, and index with at().

#include <gtest/gtest.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <filesystem>
#include <map>
#include <set>

#include "app/start/Services.h"
#include "app/start/StartAppMono.h"
#include "core/Files.h"
#include "core/Log.h"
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

std::string Access(const Type& type, const Member& member) {
    return (member.isStatic ? Import(type) : "it") + "['" + member.name + "']";
}

// The call of a method, or the writing of a variable, on the object `it`.
std::string Use(const Type& type, const Member& member, const Values& values) {
    if (member.what != Member::Method) return Access(type, member) + " = " + ValueOf(member.type(), values);
    std::string arguments;
    for (const core::Parameter& each : member.parameters) {
        const std::string value = ValueOf(each.type(), values);
        arguments += (arguments.empty() ? "" : ", ") + (each.byReference ? "{ value = " + value + " }" : value);
    }
    return Access(type, member) + "(" + arguments + ")";
}

// What is done to a class with one of allValues. A base gets all values in a sweep of its own; here its members are
// used because the class may override what they lead to, and take turns.
struct Round {
    std::vector<std::string> reads, writes, calls, collections;

    Round(const Type& type, std::size_t number) {
        const auto add = [&](const Member& member, bool isDue) {
            if (member.what == Member::Constructor || member.what == Member::Interface || !isDue) return;
            (member.what == Member::Method ? calls : writes).push_back(Use(type, member, allValues[number]));
            if (member.what == Member::Method) return;
            reads.push_back("read = " + Access(type, member));
            if (Quelba::Conversion(member.type()).Stays()) collections.push_back(Access(type, member));
        };
        for (const Member* each : type.LayoutFields()) add(*each, true);
        std::size_t turn = type.name.size();
        for (const Type* each = &type; each; each = each->base)
            for (const auto list : {each->members, Quelba::ExtraMembers(*each)})
                for (const Member& member : list)
                    add(member, each == &type || (!member.isStatic && ++turn % std::size(allValues) == number));
    }
};

// --- What is around the app while it is swept

// Keeps the thousands of errors to itself. When the process dies it tells the last of them, where a sanitizer's report
// is too, and the script; the rest it leaves to whoever had the signal before.
class LastWords {
public:
    static inline std::string script;

    LastWords() {
        errors = dup(STDERR_FILENO);
        const int kept = memfd_create("errors", 0);
        dup2(kept, STDERR_FILENO);
        close(kept);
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
        dup2(errors, STDERR_FILENO);
        close(errors);
    }

private:
    static void Tell(int signal) {
        static char last[12000];
        const off_t from = std::max<off_t>(0, lseek(STDERR_FILENO, 0, SEEK_CUR) - static_cast<off_t>(sizeof last));
        const auto length = static_cast<int>(std::max<ssize_t>(0, pread(STDERR_FILENO, last, sizeof last, from)));
        dup2(errors, STDERR_FILENO);
        dprintf(errors, "%.*s\nThis script took the app down:\n%s\n", length, last, script.c_str());
        sigaction(signal, &before[signal], nullptr);
    }
    static inline std::map<int, struct sigaction> before;
    static inline int errors = -1;  // where they went before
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

// The app's assets without the pictures, whose decoding would take most of the time. One folder for all tests: the
// fonts of each new one would be loaded again.
struct BareAssets : TemporaryFolder {
    BareAssets() {
        const fs::path assets = path;
        core::Files::Write(assets / "sprites.json", R"({"pages": [], "sprites": {}})");
        core::Files::Write(assets / "config.json", R"({"servers": [{"key": "none"}]})");
        for (const fs::directory_entry& each : fs::directory_iterator(BINARY_DIR "/assets")) {
            const fs::path link = assets / each.path().filename();
            if (!fs::exists(link)) fs::create_symlink(each, link);
        }
    }
};

// Files that scripts name land here, and requests end at a closed port of this machine.
struct Sandbox : TemporaryFolder {
    const fs::path before = fs::current_path();
    fs::path assets;

    Sandbox() {
        static const BareAssets shared;
        assets = shared.path;
        fs::current_path(path);
        for (const char* name : {"http_proxy", "https_proxy", "all_proxy"}) setenv(name, "http://127.0.0.1:1", true);
        for (const char* name : {"no_proxy", "NO_PROXY"}) unsetenv(name);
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
        core::Log::Close();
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

    void SweepClass(const Type& type) {
        for (const Subject& subject : Subjects(type)) {
            std::set<std::string> done;
            Renew(subject);
            for (std::size_t number = 0; number < std::size(allValues); ++number) {
                const Round round(type, number);
                for (const std::string& each : round.reads)
                    if (done.insert(each).second) Run(subject, each);
                for (const std::string& each : round.collections)
                    if (done.insert(each).second) ExpectNoLostChange(each);
                for (const std::string& each : round.calls) {
                    if (!done.insert(each).second) continue;
                    Renew(subject);
                    Succeeds(each);
                    Frames();
                }
                Renew(subject);

                // Each variable by itself, then the methods again when all of them hold nonsense.
                std::string spoil, readAll;
                for (const std::string& each : round.writes)
                    if (Run(subject, each)) spoil += "Try(() => { " + each + " });";
                if (spoil.empty()) continue;
                definitions = "function Spoil() { " + spoil + " }\n";
                script.LoadString(definitions);
                for (const std::string& each : round.reads) readAll += "Try(() => { " + each + " });";
                Run(subject, "Spoil();" + readAll);
                for (const std::string& each : round.calls) Run(subject, "Spoil();" + each);
            }
        }
    }

private:
    // A script that sets `it`. A panel is dear to make, so once it is being spoiled it serves for as long as it is
    // shown.
    struct Subject {
        std::string script, panel{};
    };

    // A bare object, and for a controller or view that of an open panel too, whole and without its widgets.
    std::vector<Subject> Subjects(const Type& type) {
        std::vector<Subject> subjects = {{"it = " + OrNull(BareObject(type)) + ";"}};
        for (const core::EnumMember& each : core::TypeOf<UI::EUIPanel>().EnumMembers()) {
            const std::string panel(each.name);
            const UI::UICtrlBase* const controller = UI::UIManager::instance->GetController(panel);
            const bool isView = type.DerivesFrom(UIBase::StaticType()) && type.name == panel;
            if (!controller || (!isView && &controller->GetType() != &type)) continue;
            if (!engine.assets->GetLayout(panel)) continue;
            const std::string open =
                "it = OpenAnew('" + panel + "'); view = it.logicUI;" + (isView ? "it = view;" : "");
            EXPECT_TRUE(script.LoadString(open + "return view != null").IsTrue()) << panel;
            subjects.push_back({open, panel});
            subjects.push_back({open + "view.gameObject.DestroyChildren();", panel});
        }
        return subjects;
    }

    bool Serves(const Subject& subject) const {
        UI::UICtrlBase* const controller = UI::UIManager::instance->GetController(subject.panel);
        return controller && controller->logicUI && controller->logicUI->Owner().Active();
    }

    void Renew(const Subject& subject) {
        for (const auto& each : std::exchange(made, {}))
            if (each) each->Destroy();
        LastWords::script = definitions;
        Succeeds(subject.script);
    }

    // A list, a map or a record is what the app has, which is at the same place each time, or it refuses to be changed.
    void ExpectNoLostChange(const std::string& member) {
        ScriptValue values[2];
        const void* places[2] = {};
        for (int i = 0; i < 2; ++i) {
            script.SetGlobal("read", {});
            if (!Succeeds("read = " + member)) return;
            const ScriptValue view = (values[i] = script.GetGlobal("read")).Value();
            const Quelba::HostValue* const host = Quelba::HostValue::Of(view);
            try {
                if (host && Quelba::Conversion(host->GetType()).Stays()) places[i] = host->ToChange();
            } catch (const Quelba::ScriptError&) {
            }
        }
        EXPECT_EQ(places[0], places[1]) << member;
    }

    bool Run(const Subject& subject, const std::string& text) {
        if (!Serves(subject)) Renew(subject);
        const bool succeeded = Succeeds(text);
        Frames();
        return succeeded;
    }

    bool Succeeds(const std::string& text) {
        LastWords::script += text + "\n";
        try {
            script.LoadString(text);
            return true;
        } catch (const Quelba::ExecutionStackException&) {
            // What a script gets for its nonsense; one that does not compile fails the test.
        } catch (const Quelba::ExecutionException&) {
        }
        return false;
    }

    LastWords lastWords;
    KeptStatics statics;
    Sandbox sandbox;
    engine::Engine engine{{.dataFolder = sandbox.path, .assetFolder = sandbox.assets, .seed = 1}};
    Services services;
    Quelba::Script& script = *Quelba::ScriptManager::script;
    std::vector<engine::Ref<engine::SceneObject>> made;
    std::string definitions;
};

// --- One suite for each kind of class, so that they run side by side

enum class Group { Views, Controllers, Components, Services, Others };

Group GroupOf(const Type& type) {
    if (type.DerivesFrom(UIBase::StaticType())) return Group::Views;
    if (type.DerivesFrom(UI::UICtrlBase::StaticType())) return Group::Controllers;
    if (IsInScene(type)) return Group::Components;
    return type.DerivesFrom(HotFix::ScriptBase::StaticType()) ? Group::Services : Group::Others;
}

std::vector<const Type*> Classes(Group group) {
    std::vector<const Type*> types = Type::All();
    std::erase_if(types, [&](const Type* each) { return each->kind == Kind::Enum || GroupOf(*each) != group; });
    return types;
}

std::string TestName(const testing::TestParamInfo<const Type*>& info) {
    std::string name(info.param->fullName);
    std::ranges::replace_if(
        name, [](unsigned char c) { return !std::isalnum(c); }, '_');
    return name;
}

#define SWEEP(group)                                                           \
    using Sweep##group = Sweep;                                                \
    TEST_P(Sweep##group, NoScriptTakesTheAppDown) { SweepClass(*GetParam()); } \
    INSTANTIATE_TEST_SUITE_P(, Sweep##group, testing::ValuesIn(Classes(Group::group)), TestName)

SWEEP(Views);
SWEEP(Controllers);
SWEEP(Components);
SWEEP(Services);
SWEEP(Others);

}  // namespace
