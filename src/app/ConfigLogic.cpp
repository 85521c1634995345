/*
 * Asks the server for settings by their keys, keeps the answers as text and applies some of them
 * at once. Register ties the answer to OnReceive_Information, so it belongs before Enter, which
 * sends the first request. Each answer adds to `information` or overwrites what is there, but does
 * not clear it, so GetInformation and GetBoolKey still find values from earlier requests.
 */
#include "app/ConfigLogic.h"

#include <fmt/ranges.h>

#include "app/Config.h"
#include "app/EventManager.h"
#include "app/SystemLogic.h"
#include "core/Numbers.h"
#include "net/ENetProtocolId.h"
#include "net/NetManager.h"
#include "net/NetProtocolManager.h"
#include "screens/library/home/UIMain.h"
#include "services/ScheduleLogic.h"
#include "ui/UIManager.h"

namespace {

using Key = ConfigLogic::InformationKey;

// Keys that are not named here are only stored, for those who ask later.
void TakeEffect(std::string_view key, const std::string& value) {
    if (key == Key::TIPS)
        EventManager::SendEvent(EEvent::TipMsgGetOk);
    else if (key == Key::MAIN)
        UIMain::Index = core::TryParseInteger<int>(value).value_or(0);
    else if (key == Key::OPEN_LOADGAME_TAG)
        Config::IS_OPEN_SEND_LOADGMAE_LOG = value != "false";
    else if (key == Key::OPEN_STATICIS_LOG_TAG)
        Config::IS_OPEN_SEND_STATICS_LOG = value != "false";
    else if (key == Key::SPECIALPHONE)
        SystemLogic::instance->SetScreenState(value);
}

}  // namespace

void ConfigLogic::Register() {
    NetProtocolManager::Add(ENetProtocolId::InformationList, {this, &ConfigLogic::OnReceive_Information});
}

void ConfigLogic::Enter() {
    NetManager::SendStaticLoadMain(ELoadMainProcess::GetInformation, true);
    RequestInformation({Key::MAIN, Key::BOOKTOP, Key::IndexLast, Key::IndexEngagement, Key::FIRSTRECOMMENDSKIPTIME,
                        Key::PopupTimeLimitFreeDiamond, Key::BOOKADSHOWTIME, Key::OPEN_LOADGAME_TAG,
                        Key::OPEN_STATICIS_LOG_TAG});
}

void ConfigLogic::RequestInformation(const std::vector<std::string>& keys) {
    const std::string joined = fmt::format("{}", fmt::join(keys, ","));
    // An empty list of keys joins to an empty text, and nothing is sent.
    if (joined.empty()) return;
    NetProtocolManager::Ask(ENetProtocolId::InformationList, core::Json::Object({{"infoKeys", joined}}));
}

void ConfigLogic::OnReceive_Information(NetProtocol& protocol) {
    // Stands before the test of the code, so a failed request is reported as finished, too.
    NetManager::SendStaticLoadMain(ELoadMainProcess::GetInformation, false, fmt::format("code:{}", protocol.code));
    // On an error the stored values stay as they are, and the schedule below is not told of any
    // progress.
    if (protocol.code != 0) return ShowNotification(protocol.code, protocol.msg);
    for (const core::Json& each : protocol.data["infoList"].Items()) {
        const std::string key = each.GetText(Key::KEY);
        // The assignment is done before the call, so whoever hears TipMsgGetOk already finds the
        // new text in `information`.
        TakeEffect(key, information[key] = each.GetText(Key::VALUE));
    }
    ScheduleLogic::Instance->ScheduleUpdate(Schedule::Config, 1);
}

// nullopt means that the key never came, which is not the same as a key with an empty value.
std::optional<std::string> ConfigLogic::GetInformation(const std::string& key) const {
    const auto found = information.find(key);
    return found == information.end() ? std::nullopt : std::optional(found->second);
}

// A key that is missing counts as false, and so does every text but "true" and "1", even "TRUE".
bool ConfigLogic::GetBoolKey(const std::string& key) const {
    const std::string value = GetInformation(key).value_or("");
    return value == "true" || value == "1";
}

void ConfigLogic::ShowNotification(int, const std::string& msg) {
    UI::UIManager::instance->OpenPanel_Notice(msg, UI::NoticeType::Fade);
}

CLASS_MEMBERS(ConfigLogic, HotFix::ScriptBase, PROPERTY(Instance), Init, Register, Enter, RequestInformation,
              OnReceive_Information, GetInformation, GetBoolKey, ShowNotification, information)
CLASS_MEMBERS(ConfigLogic::InformationKey, void, KEY, VALUE, TIPS, MAIN, BOOKTOP, IndexLast, IndexEngagement,
              PopupTimeLimitFreeDiamond, INITDOWNLINE, SPECIALPHONE, FIRSTRECOMMENDSKIPTIME, BOOKADSHOWTIME,
              OPEN_LOADGAME_TAG, OPEN_STATICIS_LOG_TAG)
