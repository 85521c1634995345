#include "app/SystemLogic.h"

#include <malloc.h>

#include <algorithm>
#include <cctype>

#include "app/Config.h"
#include "app/helpers/Extensions.h"
#include "core/Digest.h"
#include "core/Disk.h"
#include "core/Files.h"
#include "core/Log.h"
#include "core/Numbers.h"
#include "core/Utf.h"
#include "engine/Engine.h"
#include "engine/platform/Window.h"
#include "preview/dev/PingManager.h"
#include "sdk/DeviceSdk.h"

namespace {

// Asked once, then the same for ever.
template <class Ask>
const std::string& Remembered(std::string& value, const char* key, Ask ask) {
    if (!value.empty()) return value;
    core::Settings& settings = engine::Engine::Get().settings;
    value = settings.GetText(key);
    if (value.empty()) settings.SetText(key, value = ask());
    return value;
}

constexpr const char* kDeviceId = "deviceId";

std::string InDataFolder(const char* name) {
    const std::string& folder = engine::Engine::Get().Setup().dataFolder;
    return folder.empty() ? folder : folder + "/" + name;
}

bool IsTall() {
    const engine::Vec2 screen = engine::Engine::Get().ScreenPixels();
    return screen.y / screen.x > 2;
}

std::int64_t VersionNumber(const std::string& version) {
    const std::vector<std::string> parts = Extensions::ToStringList(version, '.');
    const auto part = [&parts](int i) { return core::TryParseInteger<int>(Extensions::GetValueByIndex(parts, i)); };
    const std::optional<int> a = part(0), b = part(1), c = part(2);
    if (!a || !b || !c)
        core::Log::Warning("The version \"{}\" is not three numbers; what it lacks counts as 0.", version);
    return std::int64_t{100000} * a.value_or(0) + std::int64_t{100} * b.value_or(0) + c.value_or(0);
}

}  // namespace

// It is the reader's account. The settings are written all the time, and may be damaged; this file is written once, and
// wins.
const std::string& SystemLogic::deviceId() {
    if (!_deviceId.empty()) return _deviceId;
    std::string problem;
    try {
        const std::string file = InDataFolder("device-id");
        if (!file.empty()) _deviceId = core::Trim(core::Files::Read(file).value_or(""));
    } catch (const std::exception& error) {
        problem = error.what();
    }
    // A power cut may have left zeros.
    if (!std::ranges::all_of(_deviceId, [](unsigned char each) { return std::isgraph(each); })) _deviceId.clear();
    isIdKept = !_deviceId.empty() || !problem.empty();  // what cannot be read may be good, and is not replaced
    if (!_deviceId.empty()) engine::Engine::Get().settings.SetText(kDeviceId, _deviceId);
    Remembered(_deviceId, kDeviceId, [] { return DeviceSdk::instance->GetDeviceIdNew(); });
    // Nothing is logged before it is known, because the log looks for it in every line.
    if (!problem.empty()) core::Log::Error("The device's id is only in the settings: {}", problem);
    KeepDeviceId();
    return _deviceId;
}

SystemLogic::Keeping SystemLogic::KeepDeviceId() {
    const std::string &id = deviceId(), file = InDataFolder("device-id");
    if (isIdKept || file.empty()) return Keeping::Done;
    try {
        core::Files::Write(file, id, core::Files::Access::Private);
        isIdKept = true;
        return Keeping::Done;
    } catch (const std::exception& error) {
        core::Log::Error("The device's id has no file of its own: {}", error.what());
        engine::Engine::Get().settings.SaveAll();
        const std::string settings = core::Files::Read(InDataFolder("settings.json")).value_or("");
        if (settings.find(id) != settings.npos) return Keeping::Done;
        return dynamic_cast<const core::Disk::Full*>(&error) ? Keeping::NoRoom : Keeping::Refused;
    }
}

std::string SystemLogic::deviceDigest() { return core::Sha256Text(deviceId()); }

std::string SystemLogic::WithoutDeviceId(std::string text) {
    const std::string& id = deviceId();
    for (std::size_t at = 0; (at = text.find(id, at)) != std::string::npos;) {
        const std::string mark = deviceMark();
        text.replace(at, id.size(), mark);
        at += mark.size();
    }
    return text;
}

const std::string& SystemLogic::currentDeviceModel() {
    return Remembered(_currentDeviceModel, "currentDeviceModel", &engine::Device::Model);
}
std::string SystemLogic::deviceName() const { return engine::Device::Name(); }
std::string SystemLogic::deviceType() const { return engine::Device::IsPhone() ? "Handheld" : "Desktop"; }
std::string SystemLogic::operatingSystem() const { return engine::Device::System(); }
std::string SystemLogic::SystemMemorySize() const { return std::to_string(engine::Device::MemoryMegabytes()); }
float SystemLogic::gcMemory() const { return static_cast<float>(mallinfo2().uordblks) / 1024 / 1024; }

std::string SystemLogic::appVersion() const { return Config::appVersion; }
bool SystemLogic::CompareVersion(const std::string& version) const {
    return VersionNumber(Config::appVersion) < VersionNumber(version);
}

void SystemLogic::SetScreenState(const std::string& phoneModels) {
    const std::vector<std::string> exceptions = Extensions::ToStringList(core::ToUpper(phoneModels), ',');
    isStrange = IsTall() && std::ranges::count(exceptions, core::ToUpper(currentDeviceModel())) == 0;
    engine::Engine::Get().settings.SetInt("isStrangeScreen", isStrange ? 1 : 2);
    isGetMsgFromServer = true;
}

bool SystemLogic::GetIsStrange() {
    if (isGetMsgFromServer) return isStrange;
    const int known = engine::Engine::Get().settings.GetInt("isStrangeScreen");
    return isStrange = known ? known == 1 : IsTall();
}

void SystemLogic::Breathe() {
    if (!Config::printLog) return;
    PingManager::Instance()->Breathe();
    const double now = engine::Engine::Get().time.real;
    if (firstTime) {
        firstTime = false;
        lastUpdate = now;
        frames = 0;
        return;
    }
    ++frames;
    const double passed = now - lastUpdate;
    if (passed <= 0.25 || frames < 11) return;
    m_fps = static_cast<float>(frames / passed);
    lastUpdate = now;
    frames = 0;
}
float SystemLogic::pingValue() const { return PingManager::Instance()->pingValue; }

CLASS_MEMBERS(SystemLogic, HotFix::ScriptBase, PROPERTY(instance), PROPERTY(deviceId), PROPERTY(deviceMark),
              PROPERTY(currentDeviceModel), PROPERTY(deviceName), PROPERTY(deviceType), PROPERTY(operatingSystem),
              PROPERTY(appVersion), PROPERTY(SystemMemorySize), PROPERTY(gcMemory), PROPERTY(fps), PROPERTY(pingValue),
              PROPERTY(platformId), CompareVersion, GetIsStrange, SetScreenState, Breathe)
