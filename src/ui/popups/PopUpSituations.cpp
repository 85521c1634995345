/*
 * Opens pop-ups by name with made-up content: message boxes, notices, waiting panels and rewards,
 * each in short and long or single and many forms where that changes the layout. The helpers build
 * items and rewards, and the table ties a name to a function without captures. Nothing is built or
 * opened until such a function is called, and UIManager::instance has to exist by then.
 */
#include "services/items/RewardInformation.h"
#include "ui/Situations.h"
#include "ui/popups/UIMsgReward.h"

namespace UI {

namespace {

// The limit is kept in minutes and the remainder in seconds: 14 days give 20,160 minutes and
// 1,209,600 seconds. Without `days` both are 0.
ItemRef Item(const char* name, const char* icon, int number, int days = 0) {
    auto item = std::make_shared<ItemData>();
    item->propName = name;
    item->iconString = icon;
    item->number = number;
    item->limitMinute = days * 24 * 60;
    item->remainSecond = item->limitMinute * 60;
    return item;
}

RewardRef Gifts(const char* title, int diamond, int tickets, std::vector<ItemRef> items = {}) {
    auto reward = std::make_shared<RewardInformation>(diamond, tickets, std::move(items));
    reward->title = title;
    return reward;
}

// The titles repeat after five. Only the sixth reward has six items, copies of one reference, so a
// count of 2 shows rows of one item each and 7 also shows the crowded one.
void ShowSeveralRewards(int count) {
    std::vector<RewardRef> rewards;
    const char* const titles[] = {"First week in the library", "Ten chapters read", "A friend came along",
                                  "Summer in the Lantern Quarter", "Thank you for your patience"};
    for (int i = 0; i < count; ++i)
        rewards.push_back(Gifts(titles[i % 5], 10 + i * 5, i % 3,
                                std::vector<ItemRef>(i == 5 ? 6 : 1, Item("Day ticket", "day-ticket", 1 + i))));
    // `rewards` is captured by reference, which holds only while this function runs; a lambda kept
    // for later would need its own copy.
    UIManager::instance->Open<CtrlMsgReward>([&](CtrlMsgReward& panel) { panel.rewardDatas = rewards; });
}

void ShowBox(const char* title, const char* text, int type) {
    UIManager::instance->OpenPanel_MessageBox(title, text, {}, {}, type);
}
void ShowNotice(const char* text) { UIManager::instance->OpenPanel_Notice(text, NoticeType::Stay, 5); }

void ShowManyGifts() {
    std::vector<ItemRef> items;
    // Nine day tickets with a limit of 14 days alternate with eight gifts without one, numbered 1
    // to 17.
    for (int i = 0; i < 17; ++i)
        items.push_back(Item("Gutschein für einen Tag", i % 2 ? "gift" : "day-ticket", i + 1, i % 2 ? 0 : 14));
    UIManager::instance->OpenPanel_Reward(
        Gifts("Deine Belohnungen aus der großen Sommeraktion", 1500, 12, std::move(items)));
}

const Situations kPopUpSituations = {
    {"message-box", [] { UIManager::instance->MessageBox("Message_ResetChapter", {}, {}, 1, {""}); }},
    {"message-box-ok", [] { ShowBox("Tips", "The letter was sent. An answer comes within three days.", 0); }},
    {"message-box-long",
     [] {
         ShowBox("Möchtest du dieses Kapitel wirklich noch einmal von vorn beginnen?",
                 "Deine Entscheidungen in „Die Papierbrücke“ werden dabei vergessen. Alles, wofür du bezahlt hast, "
                 "bleibt natürlich weiterhin freigeschaltet und steht dir auch beim nächsten Mal zur Verfügung.",
                 1);
     }},
    {"notice", [] { ShowNotice("Your comment was sent"); }},
    {"notice-long",
     [] { ShowNotice("Deine Nachricht konnte nicht zugestellt werden. Bitte versuche es später noch einmal."); }},
    {"waiting", [] { UIManager::instance->OpenPanel_Waitting("Waitting_Loading"); }},
    {"waiting-white", [] { UIManager::instance->OpenPanel_WaittingWhite("Waitting_Loading"); }},
    {"tips", [] { UIManager::instance->OpenPanel(EUIPanel::UITips); }},
    {"reward",
     [] {
         // The empty title leaves the heading to the panel, and the two items put one with a time
         // limit beside one without.
         UIManager::instance->OpenPanel_Reward(
             Gifts("", 50, 3, {Item("Day ticket", "day-ticket", 1, 14), Item("Gift box", "gift", 2)}));
     }},
    {"reward-one", [] { UIManager::instance->OpenPanel_Reward(Gifts("Redeemed", 20, 0)); }},
    {"reward-many", ShowManyGifts},
    {"reward-effect", [] { UIManager::instance->OpenPanel_RewardWithEffect(Gifts("", 20, 2)); }},
    {"reward-effect-one", [] { UIManager::instance->OpenPanel_RewardWithEffect(Gifts("", 0, 3)); }},
    {"rewards", [] { ShowSeveralRewards(2); }},
    {"rewards-many", [] { ShowSeveralRewards(7); }},
};

}  // namespace

}  // namespace UI
