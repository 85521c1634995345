#include "net/account/ProfileLogic.h"

#include "net/NetManager.h"
#include "net/NetProtocolManager.h"
#include "net/account/PlayerLogic.h"
#include "ui/UIManager.h"

namespace {

struct ProfileEntry {
    const char* key;  // in the message
    const std::string& (*read)(const PlayerData& player);
    void (*write)(PlayerData& player, const std::string& value);
};

const ProfileEntry& EntryOf(ChangeUserInfoType kind) {
    using Text = const std::string&;
    static constexpr std::array<ProfileEntry, 4> kEntries{{
        {"avatarUrl", [](const PlayerData& player) -> Text { return player.imgUrl(); },
         [](PlayerData& player, Text value) { player.SetImgUrl(value); }},
        {"locationName", [](const PlayerData& player) -> Text { return player.position(); },
         [](PlayerData& player, Text value) { player.SetPosition(value); }},
        {"nickName", [](const PlayerData& player) -> Text { return player.name(); },
         [](PlayerData& player, Text value) { player.SetName(value); }},
        {"brief", [](const PlayerData& player) -> Text { return player.introduce; },
         [](PlayerData& player, Text value) { player.introduce = value; }},
    }};
    return kEntries.at(static_cast<std::size_t>(kind));
}

}  // namespace

bool ProfileLogic::Change::Overdue() const {
    return engine::Engine::Get().time.app - sentAt > Questions::patience.count();
}

void ProfileLogic::Init() {
    NetProtocolManager::Add(ENetProtocolId::ChangeUserInfo, {this, &ProfileLogic::OnAnswer});
    EventManager::AddStaticHandler({this, &ProfileLogic::OnConnection}, {EEvent::Net_Connect_Ret});
}

const std::string& ProfileLogic::Expected(ChangeUserInfoType kind) const {
    const auto last = std::find_if(unanswered.rbegin(), unanswered.rend(),
                                   [kind](const Change& change) { return change.kind == kind && !change.Overdue(); });
    return last == unanswered.rend() ? EntryOf(kind).read(*PlayerLogic::playerData) : last->value;
}

void ProfileLogic::Request(ChangeUserInfoType kind, const std::string& value) const {
    if (value != Expected(kind)) EventManager::SendEvent(EEvent::SendToServerUserInfo, {kind, value});
}

void ProfileLogic::Send(ChangeUserInfoType kind, const std::string& value) {
    const core::Json body = core::Json::Object({{EntryOf(kind).key, value}});
    std::erase_if(unanswered, std::mem_fn(&Change::Overdue));
    if (NetManager::NetIsOpen()) unanswered.push_back({kind, value, engine::Engine::Get().time.app});
    NetProtocolManager::Send(ENetProtocolId::ChangeUserInfo, body, true);
}

void ProfileLogic::OnAnswer(NetProtocol& protocol) {
    if (unanswered.empty()) return;
    const Change change = std::move(unanswered.front());
    unanswered.pop_front();
    if (protocol.code != 0) return;
    UI::UIManager::instance->OpenPanel_Notice("Notice_ChangeSuccess", UI::NoticeType::Fade);
    EntryOf(change.kind).write(*PlayerLogic::playerData, change.value);
    // A new head announces itself, once its picture is there.
    if (change.kind != ChangeUserInfoType::Head) EventManager::instance->SendEv(EEvent::RefreshUserInfo);
}

CLASS_MEMBERS(ProfileLogic, core::Object, PROPERTY(instance), Request, Send, Expected)
