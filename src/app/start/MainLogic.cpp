/*
 * Counts the launch, works out where downloads come from and runs the start functions of
 * Services::Table() in table order. Afterwards Breathe passes each frame on to a fixed list of
 * services, and two functions tell whether the network can be used. The instances must have been
 * made by a Services object before Init runs, because the start functions use them.
 */
#include "app/start/MainLogic.h"

#include <fmt/core.h>

#include <stdexcept>

#include "app/Config.h"
#include "app/Platform.h"
#include "app/SystemLogic.h"
#include "app/start/Services.h"
#include "app/time/CoroutineManager.h"
#include "core/Log.h"
#include "engine/Engine.h"
#include "net/NetManager.h"
#include "net/NetProtocolManager.h"
#include "net/account/LoginLogic.h"
#include "resource/downloads/DownloadManager.h"
#include "services/ConditionLogic.h"
#include "services/books/RecommendBookLogic.h"
#include "story/player/GameLogic.h"
#include "story/player/OptionADLogic.h"
#include "ui/UIManager.h"

void MainLogic::Init() {
    // The stored number belongs to the coming launch: the first run finds none, counts as 1 and
    // stores 2, which the second run reads.
    core::Settings& settings = engine::Engine::Get().settings;
    appLaunchCount = settings.GetInt("appLaunchCount", 1);
    settings.SetInt("appLaunchCount", appLaunchCount + 1);

    EventManager::Init();
    // Both paths are set before the loop, so that a start function can already use them.
    targetPath = Platform::GetPlatFormPath();
    downServerPath = Config::abServerPath + targetPath;
    for (const Services::Entry& service : Services::Table()) {
        if (!service.start) continue;
        try {
            service.start();
        } catch (const std::exception& error) {
            // Adds the service's name to the reason. Leaving here also skips the handler below.
            throw std::runtime_error(fmt::format("{} could not start: {}", service.name(), error.what()));
        }
    }
    EventManager::AddStaticHandlerOnce({this, &MainLogic::InitCompletedCB}, {EEvent::CTRL_LogicInit});
}

void MainLogic::Breathe() {
    NetProtocolManager::Breathe();
    UI::UIManager::instance->Breathe();
    Resource::DownloadManager::Breathe();
    GameLogic::Breathe();
    LoginLogic::instance->Breathe();
    OptionADLogic::instance->Breathe();
    SystemLogic::instance->Breathe();
    ConditionLogic::Instance->Breathe();
    RecommendBookLogic::instance->Breathe();
}

namespace {
// With version control on, "files/android" and "12" give "files/android/12", and a slash already
// at the end is not doubled. With it off, the path comes back untouched.
std::string Versioned(const std::string& version) {
    std::string path = MainLogic::downServerPath;
    if (!Config::resUseVersionCtrl) return path;
    if (!path.ends_with('/')) path += '/';
    return path + version;
}
}  // namespace

std::string MainLogic::downServerUIVersionPath() { return Versioned(Config::UIResVersion); }
std::string MainLogic::downServerBookVersionPath() { return Versioned(Config::ResourceVersion); }

bool MainLogic::OnlyGetNetState() { return NetManager::isReachable && NetManager::NetIsOpen(); }

// Gives false even when a new attempt begins here, so the caller has to ask again later.
bool MainLogic::ForceCheckNet(bool isNotice, bool isForceRetry) {
    if (OnlyGetNetState()) return true;
    NetManager::isForeceRetry = isForceRetry;
    if (isNotice) UI::UIManager::instance->OpenPanel_Notice("Notice_ConnectionTimedOut", UI::NoticeType::Fade);
    // During a pause a box is open already: it asks who goes on, this device or the other one.
    if (isNotice || LoginLogic::instance->isPause)
        NetManager::TryConnect();
    else
        NetManager::AskToTryAgain();
    return false;
}

void MainLogic::InitCompletedCB(int, const EventArgs& ob) {
    const core::Any& name = ob.at(0);
    // Null and empty names are passed over without counting; a value of another type throws.
    if (!name) return;
    if (!name.As<std::string>()) throw std::invalid_argument("CTRL_LogicInit names what has started by a text");
    if (name.As<std::string>()->empty()) return;
    ++initCompletedCount;
    core::Log::Info("InitCompletedCB: {}", initCompletedCount);
}

CLASS_MEMBERS(MainLogic, HotFix::ScriptBase, PROPERTY(instance), Init, Breathe, downServerPath, targetPath,
              PROPERTY(downServerUIVersionPath), PROPERTY(downServerBookVersionPath), OnlyGetNetState, ForceCheckNet,
              appLaunchCount, initCompletedCount, initCompleted, IsInitCompleted, InitCompletedCB)
