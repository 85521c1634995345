#include "net/account/ProfileLogic.h"

#include "net/ENetProtocolId.h"
#include "net/NetProtocolManager.h"
#include "net/Refusal.h"
#include "net/account/PlayerLogic.h"
#include "net/account/UserLogic.h"
#include "ui/UIManager.h"

namespace {

struct ProfileEntry {
    const char* key;  // in the message
    const std::string& (*read)(const PlayerData& player);
    void (*write)(PlayerData& player, const std::string& value);
};

constexpr std::array<ProfileEntry, 4> kEntries{{
    // In the order of ChangeUserInfoType
    {"avatarUrl", [](const PlayerData& player) -> const std::string& { return player.imgUrl(); },
     [](PlayerData& player, const std::string& value) { player.SetImgUrl(value); }},
    {"locationName", [](const PlayerData& player) -> const std::string& { return player.position(); },
     [](PlayerData& player, const std::string& value) { player.SetPosition(value); }},
    {"nickName", [](const PlayerData& player) -> const std::string& { return player.name(); },
     [](PlayerData& player, const std::string& value) { player.SetName(value); }},
    {"brief", [](const PlayerData& player) -> const std::string& { return player.introduce; },
     [](PlayerData& player, const std::string& value) { player.introduce = value; }},
}};

}  // namespace

void ProfileLogic::Init() { NetProtocolManager::Add(ENetProtocolId::ChangeUserInfo, {this, &ProfileLogic::OnAnswer}); }

std::string ProfileLogic::Expected(ChangeUserInfoType kind) const {
    const auto place = static_cast<std::size_t>(kind);
    const ProfileEntry& entry = kEntries.at(place);
    const QuestionRef& change = last[place];
    return change && change->IsOpen() ? change->body.GetText(entry.key) : entry.read(*PlayerLogic::playerData);
}

void ProfileLogic::Request(ChangeUserInfoType kind, const std::string& value) {
    if (value != Expected(kind)) EventManager::SendEvent(EEvent::SendToServerUserInfo, {kind, value});
    if (value != Expected(kind)) Send(kind, value);  // that tab is not there yet
}

// An answer does not say which change it is about. So that a lost one does not leave the next one's answer to the wrong
// change, each goes out with AskOnce first, which notices the loss.
void ProfileLogic::Send(ChangeUserInfoType kind, const std::string& value) {
    const auto place = static_cast<std::size_t>(kind);
    const ProfileEntry& entry = kEntries.at(place);  // a script may name a kind that there is not
    last[place] = NetProtocolManager::AskOnce(ENetProtocolId::ChangeUserInfo, core::Json::Object({{entry.key, value}}));
}

void ProfileLogic::OnAnswer(NetProtocol& reply) {
    if (!reply.question || reply.isNews) return;
    const core::Json& change = reply.question->body;
    const auto entry = std::ranges::find_if(kEntries, [&](const ProfileEntry& each) { return change.Find(each.key); });
    if (entry == kEntries.end()) return;
    if (reply.code == NetProtocol::kLost) {
        QuestionRef& latest = last[entry - kEntries.begin()];
        if (latest == reply.question && latest->reader == UserLogic::instance->userData->userId())
            latest = NetProtocolManager::Ask(ENetProtocolId::ChangeUserInfo, change);
        return;
    }
    if (reply.code != 0) {
        TellRefusal(reply);
    } else {
        UI::UIManager::instance->OpenPanel_Notice("Notice_ChangeSuccess", UI::NoticeType::Fade);
        entry->write(*PlayerLogic::playerData, change.GetText(entry->key));
        // A new head announces itself, once its picture is there.
        if (entry == kEntries.begin()) return;
    }
    EventManager::instance->SendEv(EEvent::RefreshUserInfo);
}

CLASS_MEMBERS(ProfileLogic, core::Object, PROPERTY(instance), Request, Send, Expected)
