#include "ui/Situations.h"

#include "app/StartAppMono.h"
#include "engine/platform/Driver.h"
#include "screens/UICheckVersion.h"
#include "screens/UIInitDownLoad.h"
#include "services/RewardInformation.h"
#include "ui/UIManager.h"
#include "ui/UIMsgReward.h"

namespace UI {

namespace {

UIManager& Ui() { return *UIManager::instance; }

ItemRef Item(const char* name, const char* icon, int number) {
    auto item = std::make_shared<ItemData>();
    item->propName = name;
    item->iconString = icon;
    item->number = number;
    return item;
}

RewardRef Gifts(const char* title, int diamond, int tickets, std::vector<ItemRef> items = {}) {
    auto reward = std::make_shared<RewardInformation>(diamond, tickets, std::move(items));
    reward->title = title;
    return reward;
}

void ShowSeveralRewards(int count) {
    auto* const panel = Ui().GetController<CtrlMsgReward>(EUIPanel::UIMsgReward);
    if (!panel) return;
    panel->rewardDatas.clear();
    const char* const titles[] = {"First week in the library", "Ten chapters read", "A friend came along",
                                  "Summer in the Lantern Quarter", "Thank you for your patience"};
    for (int i = 0; i < count; ++i)
        panel->rewardDatas.push_back(
            Gifts(titles[i % 5], 10 + i * 5, i % 3,
                  std::vector<ItemRef>(i == 5 ? 6 : 1, Item("Day ticket", "day-ticket", 1 + i))));
    Ui().OpenPanel(EUIPanel::UIMsgReward);
}

void ShowStart(const std::string& tip) {
    Ui().HidePanel("UIMessageBox");
    UIInitDownLoad* const start = StartAppMono::instance ? StartAppMono::instance->initDownLoad.Get() : nullptr;
    if (!start) return;
    start->TipText->SetLiteral(tip);
    start->prepareValue = start->changeValue = 0.675f;
    start->showNetTip = true;
    start->netTipObj->SetActive(true);
}

void ShowUpdate(bool forced) {
    if (auto* panel = Ui().GetController<CtrlCheckVersion>(EUIPanel::UICheckVersion)) {
        panel->forceUpdate = forced;
        panel->downUrl = "https://vorelle.example/app";
    }
    Ui().OpenPanel(EUIPanel::UICheckVersion);
}

}  // namespace

void AddSituations() {
    using engine::Driver;
    Driver::findPanel = [](std::string_view panel) -> engine::SceneObject* {
        UICtrlBase* const controller = UIManager::instance ? Ui().GetController(std::string(panel)) : nullptr;
        return controller && controller->IsShow() ? &controller->GetBaseUI()->Owner() : nullptr;
    };
    Driver::AddSituation("start",
                         [] { ShowStart("A choice you do not take is not lost. Start the chapter again and see."); });
    Driver::AddSituation("start-long", [] {
        ShowStart(
            "Eine Entscheidung, die du nicht triffst, ist nicht verloren. Beginne das Kapitel einfach noch einmal von "
            "vorn und finde heraus, was geschieht.");
    });
    Driver::AddSituation("message-box", [] {
        Ui().OpenPanel_MessageBox("Start this chapter again?",
                                  "Your choices in The Paper Bridge are forgotten. Paid ones stay yours.", {}, {}, 1);
    });
    Driver::AddSituation("message-box-ok", [] {
        Ui().OpenPanel_MessageBox("Tips", "The letter was sent. An answer comes within three days.", {}, {}, 0);
    });
    Driver::AddSituation("message-box-long", [] {
        Ui().OpenPanel_MessageBox(
            "Möchtest du dieses Kapitel wirklich noch einmal von vorn beginnen?",
            "Deine Entscheidungen in „Die Papierbrücke“ werden dabei vergessen. Alles, wofür du bezahlt hast, bleibt "
            "natürlich weiterhin freigeschaltet und steht dir auch beim nächsten Mal zur Verfügung.",
            {}, {}, 1);
    });
    Driver::AddSituation("notice", [] { Ui().OpenPanel_Notice("Your comment was sent", NoticeType::Stay, 5); });
    Driver::AddSituation("notice-long", [] {
        Ui().OpenPanel_Notice("Deine Nachricht konnte nicht zugestellt werden. Bitte versuche es später noch einmal.",
                              NoticeType::Stay, 5);
    });
    Driver::AddSituation("waiting", [] { Ui().OpenPanel_Waitting("Waitting_Loading"); });
    Driver::AddSituation("waiting-white", [] { Ui().OpenPanel_WaittingWhite("Waitting_Loading"); });
    Driver::AddSituation("tips", [] { Ui().OpenPanel(EUIPanel::UITips); });
    Driver::AddSituation("reward", [] {
        Ui().OpenPanel_Reward(Gifts(
            "", 50, 0,
            {Item("Day ticket", "day-ticket", 1), Item("Gift box", "gift", 2), Item("Book ticket", "bookTicket", 3)}));
    });
    Driver::AddSituation("reward-one", [] { Ui().OpenPanel_Reward(Gifts("Redeemed", 20, 0)); });
    Driver::AddSituation("reward-many", [] {
        std::vector<ItemRef> items;
        for (int i = 0; i < 11; ++i) items.push_back(Item("Geschenkgutschein", i % 2 ? "gift" : "day-ticket", i + 1));
        Ui().OpenPanel_Reward(Gifts("Deine Belohnungen aus der Sommeraktion", 1500, 12, std::move(items)));
    });
    Driver::AddSituation("reward-effect", [] { Ui().OpenPanel_RewardWithEffect(Gifts("", 20, 2)); });
    Driver::AddSituation("reward-effect-one", [] { Ui().OpenPanel_RewardWithEffect(Gifts("", 0, 3)); });
    Driver::AddSituation("update", [] { ShowUpdate(false); });
    Driver::AddSituation("forced-update", [] { ShowUpdate(true); });
    Driver::AddSituation("no-update", [] { Ui().ClosePanel(EUIPanel::UICheckVersion); });
    Driver::AddSituation("login", [] { Ui().OpenPanel(EUIPanel::UILogin); });
    Driver::AddSituation("rewards", [] { ShowSeveralRewards(2); });
    Driver::AddSituation("rewards-many", [] { ShowSeveralRewards(7); });
}

}  // namespace UI
