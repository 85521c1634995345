/*
 * Stands in for a device's native code on the desktop: it looks up an answer for each named call
 * and records the exchange in a journal. Call returns the answer directly, while Ask hands it to a
 * callback through the engine's Post. Sharing and push registration also post a follow-up, which
 * reaches the game by object and method name or through onPushToken.
 */
#include "sdk/DesktopBridge.h"

#include <algorithm>
#include <array>

#include "app/Config.h"
#include "core/Digest.h"
#include "engine/Engine.h"
#include "engine/platform/Window.h"
#include "engine/scene/CallByName.h"
#include "net/NetManager.h"
#include "sdk/AnySdkManager.h"

namespace {

constexpr std::size_t kKeptLines = 1000;
// Compared as whole names, at every depth of the JSON; a new field that the journal must mask has
// to be added here.
constexpr std::array<std::string_view, 3> kSecrets = {"token", "deviceId", "key"};

core::Json WithoutSecrets(const core::Json& value) {
    if (value.IsArray()) {
        core::Json copy = core::Json::Array();
        for (const core::Json& each : value.Items()) copy.Add(WithoutSecrets(each));
        return copy;
    }
    if (!value.IsObject()) return value;
    core::Json copy = core::Json::Object();
    for (const auto& [key, member] : value.Members()) {
        // A secret becomes "#" and the first 8 characters of its hash, so equal secrets can still
        // be matched between lines. An empty one is left as it is, which shows that it was
        // missing.
        const bool secret = std::ranges::find(kSecrets, key) != kSecrets.end() && !member.ToText().empty();
        copy.Set(key,
                 secret ? core::Json("#" + core::Sha256Text(member.ToText()).substr(0, 8)) : WithoutSecrets(member));
    }
    return copy;
}

// As the device's own code does it: by the names of the object and the method.
void TellCallObject(const char* method, const std::string& text) {
    engine::SceneObject* const object = engine::SceneObject::Find(AnySdkManager::callObjectName);
    if (!object) return;
    // The first component that accepts the call ends the search, so the order of components
    // matters when two have the method.
    for (const auto& component : object->Components())
        if (engine::CallByName(*component, method, text)) return;
}

}  // namespace

std::unique_ptr<PlatformBridge> PlatformBridge::Make() { return std::make_unique<DesktopBridge>(); }
// Valid only while AnySdkManager::instance is set, since the manager owns the bridge.
PlatformBridge& PlatformBridge::Get() { return *AnySdkManager::instance->bridge; }

core::Json DesktopBridge::AnswerTo(std::string_view call) const {
    // The bridge's own answers win over the configuration, and both win over the built-in ones
    // below: an entry "facebook.isLoggedIn" set to false plays a logged-out user.
    for (const core::Json* source : {&answers, &Config::Value("desktop")})
        if (const core::Json* found = source->Find(call)) return *found;
    if (call == "manifest.isNetSystemUsable") return NetManager::NetIsOpen();
    if (call == "device.getDeviesModel") return engine::Device::Model();
    // There is no store app; everything else is there and works.
    for (const char* each : {"device.init", "manifest.init", "facebook.init", "facebook.isLoggedIn"})
        if (call == each) return true;
    return {};
}

core::Json DesktopBridge::Call(std::string_view call, const core::Json& with) {
    const core::Json answer = AnswerTo(call);
    Write(call, with, answer);
    if (call == "device.shareText") {
        const bool cancelled = answer.GetBool("cancelled");
        engine::Engine::Get().Post(
            [cancelled] { TellCallObject(cancelled ? "OnNativeShareCancel" : "OnNativeShareSuccess", "desktop"); });
    } else if (call == "push.listen") {
        engine::Engine::Get().Post([self = core::Ref<DesktopBridge>(this)] {
            // The token is looked up when the posted task runs, not when listening began; an empty
            // one emits nothing.
            const core::Json token = self ? self->AnswerTo("push.token") : core::Json();
            if (!token.GetText("token").empty()) self->onPushToken.Emit(token);
        });
    }
    return answer;
}

void DesktopBridge::Ask(std::string_view call, const core::Json& with, Answer answer) {
    const core::Json result = AnswerTo(call);
    Write(call, with, result);
    // The task owns the callback and a copy of the result, because both locals are gone once Ask
    // returns.
    engine::Engine::Get().Post([answer = std::move(answer), result] { answer(result); });
}

void DesktopBridge::Write(std::string_view call, const core::Json& with, const core::Json& answer) {
    const engine::Engine& engine = engine::Engine::Get();
    // Engine time rounded to thousandths: 1.23456 becomes 1235 and is written as 1.235.
    core::Json line = core::Json::Object({{"at", std::round(engine.time.real * 1000) / 1000}, {"call", call}});
    if (!with.IsNull()) line.Set("with", WithoutSecrets(with));
    if (!answer.IsNull()) line.Set("answer", WithoutSecrets(answer));
    journal.push_back(line.ToJson());
    // One line is added per call, so dropping one is enough to stay at the limit.
    if (journal.size() > kKeptLines) journal.pop_front();

    const std::string& folder = engine.Setup().dataFolder;
    if (folder.empty()) return;
    if (!file.is_open()) file.open(folder + "/platform.jsonl");
    // std::endl flushes each line, so the file is current even if the app stops abruptly.
    file << journal.back() << std::endl;
}
