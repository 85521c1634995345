#include "hotfix/ScriptManager.h"

#include "app/helpers/Singleton.h"
#include "app/helpers/Util.h"
#include "app/time/CoroutineManager.h"
#include "core/Log.h"
#include "core/Numbers.h"
#include "engine/Engine.h"
#include "hotfix/ForScripts.h"
#include "hotfix/HotFixManager.h"
#include "hotfix/QuelbaDelegateFactoryInstance.h"
#include "hotfix/ScriptComponentBase.h"
#include "hotfix/ScriptLookup.h"
#include "hotfix/ScriptTexts.h"
#include "net/ENetProtocolId.h"
#include "net/NetManager.h"
#include "net/NetProtocolManager.h"
#include "script/Error.h"
#include "script/Guest.h"
#include "script/HostBridge.h"
#include "script/Script.h"
#include "script/host/TypeManager.h"
#include "script/values/Convert.h"
#include "ui/UIManager.h"

namespace Quelba {

namespace {

std::string HostText(const ScriptValue& value) {
    return value.IsTrue() ? "True" : value.IsFalse() ? "False" : value.ToUtf8();
}

ScriptValue Logged(auto action) {
    try {
        return action();
    } catch (const std::exception& error) {
        core::Log::Warning("StackInfo:{}", Util::FullText(error));
        return {};
    }
}

ScriptValue Runtime() { return HostBridge::Current().RuntimeValue(*ScriptManager::script); }

// For the app's own scripts.
auto ReportWith(const std::string& text) {
    return [&text](const std::string& message) { core::Log::Error("Exec Code{} \n StackInfo: {}", text, message); };
}

// A hot-fix runs at every start, and may crash the app, hold it up or take every screen away. So the settings always
// say what the start would count against it if the app ended now. Several failures in a row are followed by a start
// without the hot-fix; then one more is enough.
class Trial : public Singleton<Trial> {
public:
    // False when this start has to do without it.
    bool Begin(const std::string& text) {
        const std::string digest = Common::Util::GetMD5WithString(text);
        if (std::exchange(tried, digest) == digest) return !isLeftOut;
        const std::string noted = engine::Engine::Get().settings.GetText(kNote);
        const bool isSame = noted.starts_with(digest + " ");
        before = isSame ? core::TryParseInteger<int>(noted.substr(digest.size() + 1)).value_or(0) : 0;
        isLeftOut = before >= kMost;
        counted = -1;  // what stands there was for another text
        if (isLeftOut) {
            core::Log::Error("The hot-fix is left out this time: several starts with it froze or had no home screen");
            Note(kMost - kFailed);
            return false;
        }
        Note(before + kFailed);
        home = silence = engine::Engine::Get().time.app;
        hasFrozen = wasHome = false;
        if (!std::exchange(isWatched, true))
            CoroutineManager::StartCoroutine([] { return Instance()->Watch(), false; }, nullptr);
        return true;
    }

    // A script holds the app up. Only the next frame can tell whether the reader has waited for it.
    void Freeze(bool isEndless) {
        if (tried.empty() || isLeftOut) return;
        hasFrozen |= isEndless;
        Note(before + kFailed);
    }

private:
    static constexpr int kFailed = 4, kKeptWaiting = 1, kMost = 12;
    static constexpr const char* kNote = "hotFixOnTrial";

    // All failures are forgotten once the reader has had the home screen for a while. While the server keeps the start
    // waiting for the login or the shelf, that is hardly the hot-fix's doing, and counts next to nothing.
    void Watch() {
        if (isLeftOut || hasFrozen) return;
        const double now = engine::Engine::Get().time.app;
        const UI::UICtrlBase* const main = UI::UIManager::instance->GetController(UI::EUIPanel::UIMain);
        if (!main || !main->m_IsShow) home = now;  // also while it loads
        if (!NetProtocolManager::IsOwed(ENetProtocolId::Login) &&
            !NetProtocolManager::IsOwed(ENetProtocolId::BookShelf))
            silence = now;
        wasHome |= now - home > 1;
        Note(wasHome ? 0 : before + (now - silence > 3 ? kKeptWaiting : kFailed));
    }

    void Note(int points) {
        if (std::exchange(counted, points) == points) return;  // as in nearly every frame
        core::Settings& settings = engine::Engine::Get().settings;
        if (points == 0)
            settings.Delete(kNote);
        else
            settings.SetText(kNote, fmt::format("{} {}", tried, points));
        settings.Save();
    }

    std::string tried;  // the digest of the text
    int before = 0;     // what earlier starts have counted
    int counted = 0;    // and what the settings say now
    bool isLeftOut = false, isWatched = false, wasHome = false, hasFrozen = false;
    double home = 0, silence = 0;  // since when
};

}  // namespace

// The global `print`: a line of the log for each argument, of what can still be read there.
class ScriptManager::ScriptPrint final : public QuelbaHandle {
public:
    ScriptPrint() : QuelbaHandle(Effect::None) {}
    ScriptValue Call(const ScriptValue&, const ScriptValue* args, int length) override {
        for (int i = 0; i < length; ++i) {
            if (args[i].IsNull()) continue;
            core::Log::Info(
                "<color=#ff0000>[Quelba Log]:  {}</color>",
                args[i].IsString() ? Util::Shown(args[i].stringValue(), Util::printedMax) : HostText(args[i]));
        }
        return {};
    }
};

// A phone offers to end an app that gives no answer for five seconds.
ScriptManager::ScriptManager() : longRuns(4, [](bool isEndless) { Trial::Instance()->Freeze(isEndless); }) {
    TypeManager::Install();
    TypeManager::onMade = [](core::Object& object) {
        if (auto* made = core::As<HotFix::ScriptBase>(&object)) HotFix::BindIfRegistered(*made);
    };
    runtime = std::make_unique<Script>(Script::Options{.texts = HotFix::ScriptTexts::Load});
    script = runtime.get();
}

ScriptManager::~ScriptManager() {
    QuelbaDelegateFactory::SetFactory(nullptr);
    if (script == runtime.get()) script = nullptr;
}

void ScriptManager::Init() {
    QuelbaDelegate::QuelbaDelegateFactoryInstance::Initialize();
    script->SetGlobal("print", script->CreateFunction(std::make_unique<ScriptPrint>()));
    HotFix::HotFixManager::StaticBinding(*script);
}

void ScriptManager::LoadMainScript() {
    NetManager::SendStaticLoadMain(ELoadMainProcess::LoadQuelbaScript, true);
    if (const std::string text = HotFix::ScriptTexts::Load("hotfix", "main");
        !text.empty() && Trial::Instance()->Begin(text))
        Execute(text, "main");
    // What books have in common.
    if (const std::string text = HotFix::ScriptTexts::Load("ingamescript", "gameCommon"); !text.empty())
        Run([&] { return script->LoadOffered("gameCommon", text); }, ReportWith(text));
}

ScriptValue ScriptManager::Execute(const std::string& text, const std::string& source) {
    return Run([&] { return script->LoadString(source, text); }, ReportWith(text));
}

ScriptValue ScriptManager::ExecuteFor(Guest& guest, const std::string& text, const std::string& source) {
    // An error would reach the crash service, where a writer's slips and words do not belong. The message names the
    // source.
    return Run([&] { return guest.LoadString(source, text); },
               [](const std::string& message) { core::Log::Warning("A script of the book has failed: {}", message); });
}

ScriptValue ScriptManager::Run(const std::function<ScriptValue()>& load, const Report& report) {
    ScriptValue result;
    std::string message;
    try {
        result = load();
    } catch (const std::exception& error) {
        message = error.what();
        report(message);
    }
    NetManager::SendStaticLoadMain(ELoadMainProcess::LoadQuelbaScript, false, message);
    return result;
}

ScriptValue ScriptManager::RunScriptFile(const std::string& path) {
    const std::string text = HotFix::ScriptTexts::Shipped(path);
    return text.empty() ? ScriptValue() : Execute(text, path);
}

ScriptValue ScriptManager::ExecuteFunc(const std::string& name, const std::vector<core::Any>& args) {
    return Logged([&] {
        const ScriptValue function = script->GetGlobal(name);
        return function.IsNull() ? ScriptValue() : function.call({}, args);
    });
}

ScriptValue ScriptManager::ExecuteFunc(const std::string& name, const std::optional<std::string>& arg) {
    return Logged([&] {
        const ScriptValue function = script->GetGlobal(name);
        if (function.IsNull()) return ScriptValue();
        const ScriptValue argument = arg ? ScriptValue(*arg) : ScriptValue();
        return function.Call(name, &argument, arg == "" ? 0 : 1);
    });
}

ScriptValue ScriptManager::ExecuteVariable(const std::string& name) {
    return Logged([&] { return script->GetGlobal(name); });
}

bool ScriptManager::ScriptCall(std::string_view path, std::span<const core::Any> args) {
    return HotFix::TryCallPath(path, args);
}
namespace {
bool CallForScripts(std::string_view path, std::span<const core::Any> args) {
    return HotFix::TryCallPath(path, args, &Common::FindForScripts);
}
}  // namespace

void ScriptManager::AddBindScript(HotFix::ScriptBase& obj, const std::optional<std::string>& scriptName) {
    if (scriptName != "") obj.scriptName = scriptName.value_or("");
    obj.InitScript(script);
}

void ScriptManager::AddMonoBindScript(HotFix::ScriptComponentBase& com, const std::optional<std::string>& scriptName) {
    if (scriptName != "") com.scriptName = scriptName.value_or("");
    com.InitScript(script);
}

void ScriptManager::InstanceBindScript(const std::string& typeName) {
    const core::Type* type = core::Type::Find(typeName);
    if (!type) return;
    if (!TypeManager::IsService(*type)) return core::Log::Warning("property {} does not exist!", "instance");
    core::Object* const object = TypeManager::ServiceOf(*type);
    if (auto* service = core::As<HotFix::ScriptBase>(object)) service->InitScript(script);
    if (auto* component = core::As<HotFix::ScriptComponentBase>(object)) component->InitScript(script);
}

void ScriptManager::Test() {
    Logged([] {
        ScriptValue value = script->GetGlobal("_m1");
        if (value.IsNull()) return value;
        const ScriptValue argument = 13.0;
        if (!value.IsString()) value = value.Call({}, &argument, 1);
        core::Log::Info("FFFFFFFFFFFFF: {}", HostText(value));
        return value;
    });
}

CLASS_MEMBERS(ScriptManager, core::Object, PROPERTY(instance), Init, LoadMainScript, Execute, RunScriptFile,
              OVERLOAD(ExecuteFunc, ScriptValue(const std::string&, const std::optional<std::string>&)),
              OVERLOAD(ExecuteFunc, ScriptValue(const std::string&, const std::vector<core::Any>&)), ExecuteVariable,
              AddBindScript, AddMonoBindScript, InstanceBindScript, Test, NAMED_ADAPTED(ScriptCall, &CallForScripts),
              Breathe, STATIC_PROPERTY(script, &Runtime))

}  // namespace Quelba
