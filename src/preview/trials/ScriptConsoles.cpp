#include "preview/trials/ScriptConsoles.h"

#include <filesystem>
#include <utility>

#include "core/Files.h"
#include "core/Log.h"
#include "engine/Engine.h"
#include "engine/io/Assets.h"
#include "hotfix/ScriptTexts.h"
#include "script/Error.h"
#include "script/Script.h"

namespace {

void Say(const std::string& line) {
    const bool was = std::exchange(core::Log::printLines, true);  // a console shows it without --log too
    core::Log::Info("ScriptValue Call Value: " + line);
    core::Log::printLines = was;
}

class Print final : public Quelba::QuelbaHandle {
public:
    Quelba::ScriptValue Call(const Quelba::ScriptValue&, const Quelba::ScriptValue* args, int length) override {
        for (const Quelba::ScriptValue& each : std::span(args, static_cast<std::size_t>(length)))
            if (!each.IsNull()) Say(each.ToUtf8());
        return {};
    }
};

// What the text returned, or why it failed. A loop without end is stopped after some seconds.
std::string RunTyped(const std::string& text) {
    Quelba::Script script({.stepLimit = 200'000'000, .texts = HotFix::ScriptTexts::Load});
    script.SetGlobal("print", script.CreateFunction(std::make_unique<Print>()));
    try {
        return "ReturnValue : " + script.LoadString(text).ToUtf8();
    } catch (const Quelba::ScriptError& error) {
        return error.FullText();
    } catch (const std::exception& error) {
        return error.what();
    }
}

void AppendLines(std::string& text, const std::vector<core::Any>& values) {
    for (const core::Any& each : values) text += each.ToText() + '\n';
}

}  // namespace

void Example1::OnCreate() {
    const std::string folder = "scripts/examples/";
    for (const auto& file : core::Files::List(engine::Engine::Get().Setup().assetFolder + "/" + folder)) {
        engine::Button& button = Button.Make<engine::Button>();
        button.Owner().name = std::filesystem::path(file.name).stem();
        button.Owner().FindDeep("Text")->Get<engine::Label>()->SetText(button.Name());
        button.onClick.Add(this, [this, sample = engine::Assets::Get().Read(folder + file.name).value_or("")] {
            Input->SetValue(sample);
        });
    }
    Scroll->SetNormalized({0, 1});
    Clear();
    core::Log::onLine.Add(this, [this](core::LogKind, const std::string& line) { Show(output + line + "\n"); });
}

void Example1::Print(const core::Params<core::Any>& values) { AppendLines(output, values); }

void Example1::Run() {
    Clear();
    const std::string result = RunTyped(Input->Value());
    Show(output + "=====================\n" + result);
}

void Example1::Show(std::string text) { Output->SetLiteral(output = std::move(text)); }

void Example2::OnCreate() {
    engine::Engine& engine = engine::Engine::Get();
    width = static_cast<int>(engine.ScreenPixels().x);
    height = static_cast<int>(engine.ScreenPixels().y);
    windowHeight = height / 2 - 30;
    text = engine.settings.GetText("__Text", "print (\"hello world\")");
    Input->SetValueSilently(text);
    Input->onChange.Add(this,
                        [this, &engine](const std::string& typed) { engine.settings.SetText("__Text", text = typed); });
    core::Log::onLine.Add(this, [this](core::LogKind, const std::string& line) { Show(line + "\n"); });
}

void Example2::Print(const core::Params<core::Any>& values) { AppendLines(output, values); }

void Example2::Run() {
    output.clear();
    Show(RunTyped(text));
}

void Example2::Show(std::string more) { Output->SetLiteral(output += more); }

CLASS_MEMBERS(Example1, engine::ScriptConsole, output, Print, Run, Clear)
CLASS_MEMBERS(Example2, engine::ScriptConsole, output, text, width, height, windowHeight, Print, Run)
