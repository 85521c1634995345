/*
 * Keeps a mark, on or off, for each RedKey and sends Refresh_Reddot when one is set, so that a
 * display can ask Get again. Marks are set through SetActive: by the handlers of two server
 * answers, which Register has to add before the requests go out, by Today and by other callers.
 * The answer to RequestReddot also takes part in loading: it ends a reported step, may bring the
 * pop-ups and moves the schedule on.
 */
#include "services/RedDotLogic.h"

#include <algorithm>
#include <chrono>

#include "app/EventManager.h"
#include "app/time/CoroutineManager.h"
#include "net/ENetProtocolId.h"
#include "net/NetManager.h"
#include "net/NetProtocolManager.h"
#include "net/account/UserLogic.h"
#include "services/ScheduleLogic.h"
#include "services/activities/ActivityLogic.h"
#include "services/books/BookLogic.h"
#include "ui/UIManager.h"

using core::Json;

namespace {

// What pops up at the start belongs over the home screen, which may still be on its way.
void PopUpAtHome() {
    const auto isHome = [] {
        // The controller can be null while the home screen does not exist yet, so its presence is
        // tested before IsShow.
        UI::UICtrlBase* const home = UI::UIManager::instance->GetController(UI::EUIPanel::UIMain);
        return home && home->IsShow();
    };
    CoroutineManager::StartCoroutine(engine::Condition(isHome), [] { ActivityLogic::Instance->Popup(); });
}

}  // namespace

void RedDotLogic::Register() {
    NetProtocolManager::Add(ENetProtocolId::Reddot, {this, &RedDotLogic::OnReceive_Reddot});
    NetProtocolManager::Add(ENetProtocolId::ReddotInteract, {this, &RedDotLogic::OnReceive_ReddotInteract});
}

bool RedDotLogic::Get(const std::vector<RedKey>& keys) const {
    // A key that was never set counts as off, None is off even if it has an entry, and an empty
    // list gives false.
    return std::ranges::any_of(keys, [this](RedKey key) {
        const auto found = reddots.find(key);
        return key != RedKey::None && found != reddots.end() && found->second.active;
    });
}

void RedDotLogic::SetActive(RedKey key, bool value) {
    reddots[key].active = value;
    EventManager::SendEvent(EEvent::Refresh_Reddot);
}

void RedDotLogic::Today(RedKey key) {
    using namespace std::chrono;
    engine::Engine& engine = engine::Engine::Get();
    const sys_days today = floor<days>(engine.clock.Now());
    // Day 0 of January is the day before the 1st, so January 1 gives 1 and February 1 gives 32.
    const int dayOfYear = static_cast<int>((today - sys_days(year_month_day(today).year() / January / 0)).count());
    const std::string setting = "red_" + std::string(core::EnumName(key));
    // The day is noted when the mark goes on. A mark that was switched off since then therefore
    // stays off for the rest of that day.
    if (engine.settings.GetInt(setting) == dayOfYear) return;
    engine.settings.SetInt(setting, dayOfYear);
    SetActive(key, true);
}

void RedDotLogic::RequestReddot() {
    NetManager::SendStaticLoadMain(ELoadMainProcess::GetRedDot, true);
    NetProtocolManager::Ask(ENetProtocolId::Reddot);
}

void RedDotLogic::RequestReddotInteract() { NetProtocolManager::Ask(ENetProtocolId::ReddotInteract); }

void RedDotLogic::OnReceive_Reddot(NetProtocol& protocol) {
    // Closes the step that RequestReddot opened. It stands before the check of the code, so a
    // refusal ends the step too.
    NetManager::SendStaticLoadMain(ELoadMainProcess::GetRedDot, false, "code: " + std::to_string(protocol.code));
    if (protocol.code != 0) return DisplayOfNotification(protocol.msg);
    // An answer without data leaves the mark as it was.
    if (!protocol.data.IsNull()) SetActive(RedKey::SignIn, protocol.data.GetBool("userActivityLoginRedPoint"));
    // This only switches the mark on; when no such books are there, its earlier state stays.
    if (const auto free = BookLogic::Instance->bookTimeLimit(); free && !free->empty())
        SetActive(RedKey::TimeLimitFreeDiamond, true);
    // Both calls of SetActive above can be skipped, and the displays would then hear nothing of
    // this answer.
    EventManager::SendEvent(EEvent::Refresh_Reddot);
    if (!UserLogic::instance->isFirst_Login) PopUpAtHome();
    // The value 1 reports the step as done, which also starts the next pending one. If Reddot is
    // not listed in the schedule, its own state is not recorded.
    ScheduleLogic::Instance->ScheduleUpdate(Schedule::Reddot, 1);
}

void RedDotLogic::OnReceive_ReddotInteract(NetProtocol& protocol) {
    if (protocol.code != 0) return DisplayOfNotification(protocol.msg);
    // The reader may be looking at them by now.
    const Json firstPage = Json::Object({{"currentPage", 1}});
    if (NetProtocolManager::IsAsked(ENetProtocolId::BookCommentInteractList, firstPage)) return;
    if (!protocol.data.IsNull()) SetActive(RedKey::Interact, protocol.data.GetBool("interactStatus"));
}

void RedDotLogic::DisplayOfNotification(const std::string& message) {
    UI::UIManager::instance->OpenPanel_Notice(message, UI::NoticeType::Fade);
}

CLASS_MEMBERS(Reddot, void, active)
CLASS_MEMBERS(RedDotLogic, HotFix::ScriptBase, PROPERTY(Instance), reddots, Init, Register, Get, SetActive, Today,
              RequestReddot, RequestReddotInteract, OnReceive_Reddot, OnReceive_ReddotInteract, DisplayOfNotification)
