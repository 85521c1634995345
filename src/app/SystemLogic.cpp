/*
 * Answers questions about the device and the app: its lasting id, model, memory, version, screen
 * shape and frame rate. The id takes the most care: deviceId chooses between two stored copies or
 * gets a new one, and KeepDeviceId sees to it that the choice is on disk. Model and screen shape
 * are remembered in the engine's settings, so later runs can start from them. Breathe has to be
 * called once per frame for the frame rate to be right.
 */
#include "app/SystemLogic.h"

#include <malloc.h>

#include <algorithm>
#include <cctype>
#include <utility>

#include "app/Config.h"
#include "app/helpers/Extensions.h"
#include "core/Digest.h"
#include "core/Disk.h"
#include "core/Files.h"
#include "core/JsonFile.h"
#include "core/Log.h"
#include "core/Numbers.h"
#include "core/Random.h"
#include "core/Utf.h"
#include "engine/Engine.h"
#include "engine/platform/Window.h"
#include "preview/dev/PingManager.h"
#include "sdk/DeviceSdk.h"
#include "services/ReaderFile.h"

namespace {

constexpr const char* kDeviceId = "deviceId";

// How much there is of an id. Damage cuts it short, or leaves what no id has in it. Those that the app has made have a
// form, and a platform gives others.
constexpr std::size_t kWhole = std::string::npos;
// Ranks copies of an id. 32 hex digits count as whole and beat any length; an empty text, or one
// with a space or control character, counts 0; the rest count by length, so 20 characters beat 12.
std::size_t Wholeness(const std::string& id) {
    if (!std::ranges::all_of(id, [](unsigned char each) { return std::isgraph(each); })) return 0;
    return id.size() == 32 && core::FromHex(id) ? kWhole : id.size();
}

// Empty when there is no data folder. TextOf and KeepDeviceId take an empty path to mean that
// there is no file.
std::string InDataFolder(const char* name) {
    const std::string& folder = engine::Engine::Get().Setup().dataFolder;
    return folder.empty() ? folder : folder + "/" + name;
}

// Of a file that there may be; why it cannot be read goes to `problem`.
std::string TextOf(const std::string& file, std::string& problem) {
    try {
        return file.empty() ? "" : core::Files::Read(file).value_or("");
    } catch (const std::exception& error) {
        problem = error.what();
        return {};
    }
}

// Settings that do not parse give an empty id, which Wholeness ranks lowest.
std::string IdIn(const std::string& settings) {
    try {
        return core::Json::Parse(settings).GetText(kDeviceId);
    } catch (const core::JsonError&) {
        return {};
    }
}

// 1080 x 2400 gives 2.22 and is tall; 1080 x 2160 gives exactly 2 and is not.
bool IsTall() {
    const engine::Vec2 screen = engine::Engine::Get().ScreenPixels();
    return screen.y / screen.x > 2;
}

// "1.12.3" becomes 100000 + 1200 + 3 = 101203. The numbers sort like the versions while the second
// part stays below 1000 and the third below 100. The sum is 64 bits wide, so a large first part
// does not overflow.
std::int64_t VersionNumber(const std::string& version) {
    const std::vector<std::string> parts = Extensions::ToStringList(version, '.');
    const auto part = [&parts](int i) { return core::TryParseInteger<int>(Extensions::GetValueByIndex(parts, i)); };
    const std::optional<int> a = part(0), b = part(1), c = part(2);
    if (!a || !b || !c)
        core::Log::Warning("The version \"{}\" is not three numbers; what it lacks counts as 0.", version);
    return std::int64_t{100000} * a.value_or(0) + std::int64_t{100} * b.value_or(0) + c.value_or(0);
}

}  // namespace

// It is the reader's account, and there are two copies: a file that is written once, and the settings. The whole one
// heals the other.
const std::string& SystemLogic::deviceId() {
    // The work below is done once; later calls return the id already chosen.
    if (!_deviceId.empty()) return _deviceId;
    std::string problem, unread;
    const std::string text = TextOf(InDataFolder("device-id"), problem), own(core::Trim(text));
    core::Settings& settings = engine::Engine::Get().settings;
    std::string other = settings.GetText(kDeviceId);
    const std::string file = InDataFolder("settings.json");
    // The settings in memory lack what an unread file holds, so the id is looked up in the file's
    // text itself.
    if (core::JsonFile::IsUnread(file)) {
        other = IdIn(TextOf(file, unread));  // it may be possible by now
        isIdHidden = std::max(Wholeness(own), Wholeness(other)) != kWhole;
        // Without a whole copy, a better one may still be in the file. This id is for the moment
        // only: nothing is saved, so nothing good is overwritten, and KeepDeviceId tries again.
        if (isIdHidden) return _deviceId = core::RandomId();  // for the log
    }
    // On a tie the file's copy wins. With a file cut to 20 characters and 32 hex digits in the
    // settings, the settings win and the file is rewritten.
    _deviceId = Wholeness(other) > Wholeness(own) ? other : own;
    if (Wholeness(_deviceId) == 0) {
        settings.Delete(kDeviceId);
        _deviceId = DeviceSdk::instance->GetDeviceIdNew();
    }
    settings.SetText(kDeviceId, _deviceId);
    isIdKept = own == _deviceId || !problem.empty();  // what cannot be read may be good, and is not replaced
    // Nothing is logged before it is known, because the log looks for it in every line.
    if (!problem.empty()) core::Log::Error("The device's id is only in the settings: {}", problem);
    // Reached only with a whole id from the id's own file, since unread settings leave `other`
    // empty.
    if (!unread.empty()) PutAside(file);
    // With `_deviceId` filled, the call to deviceId in there returns at once, so the two do not go
    // round in circles.
    KeepDeviceId();
    return _deviceId;
}

// Done means that nothing more needs writing or that the id was found in the saved settings.
// Refused and NoRoom tell the caller that it may be lost.
SystemLogic::Keeping SystemLogic::KeepDeviceId() {
    // Drops a momentary id so that deviceId reads both copies afresh; it sets the flag again if
    // there is still no whole one.
    if (std::exchange(isIdHidden, false)) _deviceId.clear();
    const std::string &id = deviceId(), file = InDataFolder("device-id");
    if (isIdHidden) return Keeping::Refused;
    if (isIdKept || file.empty()) return Keeping::Done;
    try {
        core::Files::Write(file, id, core::Files::Access::Private);
        isIdKept = true;
        return Keeping::Done;
    } catch (const std::exception& error) {
        core::Log::Error("The device's id has no file of its own: {}", error.what());
        // The settings are the second place for the id. They are saved and then read back from
        // disk, because only what is really there counts as kept.
        engine::Engine::Get().settings.SaveAll();
        std::string problem;
        if (IdIn(TextOf(InDataFolder("settings.json"), problem)) == id) return Keeping::Done;
        return dynamic_cast<const core::Disk::Full*>(&error) ? Keeping::NoRoom : Keeping::Refused;
    }
}

std::string SystemLogic::deviceDigest() { return core::Sha256Text(deviceId()); }

std::string SystemLogic::WithoutDeviceId(std::string text) {
    const std::string& id = deviceId();
    for (std::size_t at = 0; (at = text.find(id, at)) != std::string::npos;) {
        const std::string mark = deviceMark();
        text.replace(at, id.size(), mark);
        // Goes on behind the mark, so the replacement itself is not searched and the loop ends.
        at += mark.size();
    }
    return text;
}

const std::string& SystemLogic::currentDeviceModel() {
    if (!_currentDeviceModel.empty()) return _currentDeviceModel;
    constexpr const char* kModel = "currentDeviceModel";
    core::Settings& settings = engine::Engine::Get().settings;
    _currentDeviceModel = settings.GetText(kModel);
    // The model is stored when first asked for, and from then on the stored one is used.
    if (_currentDeviceModel.empty()) settings.SetText(kModel, _currentDeviceModel = engine::Device::Model());
    return _currentDeviceModel;
}
std::string SystemLogic::deviceName() const { return engine::Device::Name(); }
std::string SystemLogic::deviceType() const { return engine::Device::IsPhone() ? "Handheld" : "Desktop"; }
std::string SystemLogic::operatingSystem() const { return engine::Device::System(); }
std::string SystemLogic::SystemMemorySize() const { return std::to_string(engine::Device::MemoryMegabytes()); }
// Bytes that malloc has handed out, in megabytes: 52428800 gives 50.
float SystemLogic::gcMemory() const { return static_cast<float>(mallinfo2().uordblks) / 1024 / 1024; }

std::string SystemLogic::appVersion() const { return Config::appVersion; }
// True when the app is older than `version`: 1.2.3 against 1.3.0 compares 100203 with 100300.
// Equal versions give false.
bool SystemLogic::CompareVersion(const std::string& version) const {
    return VersionNumber(Config::appVersion) < VersionNumber(version);
}

// `phoneModels` is a comma-separated list of models that do not count as strange although they are
// tall; upper and lower case are alike.
void SystemLogic::SetScreenState(const std::string& phoneModels) {
    const std::vector<std::string> exceptions = Extensions::ToStringList(core::ToUpper(phoneModels), ',');
    isStrange = IsTall() && std::ranges::count(exceptions, core::ToUpper(currentDeviceModel())) == 0;
    // Stored as 1 or 2 and not as 0, which GetIsStrange reads as not known yet.
    engine::Engine::Get().settings.SetInt("isStrangeScreen", isStrange ? 1 : 2);
    isGetMsgFromServer = true;
}

// The server's word from this run comes first, then the stored answer, then the screen's shape
// alone.
bool SystemLogic::GetIsStrange() {
    if (isGetMsgFromServer) return isStrange;
    const int known = engine::Engine::Get().settings.GetInt("isStrangeScreen");
    return isStrange = known ? known == 1 : IsTall();
}

void SystemLogic::Breathe() {
    if (!Config::printLog) return;
    PingManager::Instance()->Breathe();
    const double now = engine::Engine::Get().time.real;
    // The first call only starts the clock; there is no earlier time to measure from.
    if (firstTime) {
        firstTime = false;
        lastUpdate = now;
        frames = 0;
        return;
    }
    ++frames;
    const double passed = now - lastUpdate;
    // Needs more than a quarter of a second and at least 11 frames. At 60 frames a second that is
    // 16 frames in 0.267 s; at 20 it waits for 11 frames, 0.55 s.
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
