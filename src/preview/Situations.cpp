/*
 * Opens panels with fixed texts and rewards by name, so that a driven run can put one on the
 * screen without playing up to it. The table pairs a name with a plain function. AddSituations
 * hands the table to the driver, adds three entries that are not in it, and installs the lookup
 * from a panel's name to its scene object. The panels are reached through the UIManager instance,
 * which must exist before they are shown. The start screen is looked up in the scene instead, and
 * nothing happens when it is not there.
 */
#include "preview/Situations.h"

#include "engine/platform/Driver.h"
#include "screens/UICheckVersion.h"
#include "screens/UIInitDownLoad.h"
#include "services/RewardInformation.h"
#include "ui/UIManager.h"
#include "ui/UIMsgReward.h"

namespace UI {

namespace {

// Dereferences without a test: what may run before the manager exists has to look at `instance`
// first, as findPanel below does.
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

// Writes straight into the controller's queue before the panel opens. It is emptied first, or the
// rewards of an earlier showing would be counted in.
void ShowSeveralRewards(int count) {
    auto* const panel = Ui().GetController<CtrlMsgReward>(EUIPanel::UIMsgReward);
    if (!panel) return;
    panel->rewardDatas.clear();
    const char* const titles[] = {"First week in the library", "Ten chapters read", "A friend came along",
                                  "Summer in the Lantern Quarter", "Thank you for your patience"};
    // With a count of 7, round 5 starts the titles over at index 0 and gives 35 diamonds, 2
    // tickets and six items, so that one reward is fuller than the rest. The six are copies of one
    // reference, each numbered 6.
    for (int i = 0; i < count; ++i)
        panel->rewardDatas.push_back(
            Gifts(titles[i % 5], 10 + i * 5, i % 3,
                  std::vector<ItemRef>(i == 5 ? 6 : 1, Item("Day ticket", "day-ticket", 1 + i))));
    Ui().OpenPanel(EUIPanel::UIMsgReward);
}

UIInitDownLoad* StartScreen() {
    engine::SceneObject* const object = engine::SceneObject::Find("UIInitDownLoad");
    return object ? object->Get<UIInitDownLoad>() : nullptr;
}

// The start stands still from here on.
void ShowStart(const std::string& tip) {
    UIInitDownLoad* const start = StartScreen();
    if (!start) return;
    // Stopping and disabling come before the values are set, so that the running start does not
    // write over the bar and the tip.
    start->StopAll();
    start->SetEnabled(false);
    start->ShowSignedIn(false);
    start->ShowProgress(0.675f);
    start->TipText->SetLiteral(tip);
    start->netTipObj->SetActive(true);
}

void ShowUpdate(bool forced) {
    // The flag is set both ways, because the controller may still hold that of an earlier showing:
    // "update" after "forced-update" has to take it back.
    if (auto* panel = Ui().GetController<CtrlCheckVersion>(EUIPanel::UICheckVersion)) {
        panel->forceUpdate = forced;
        panel->downUrl = "https://vorelle.example/app";
    }
    Ui().OpenPanel(EUIPanel::UICheckVersion);
}

void ShowBox(const char* title, const char* text, int type) { Ui().OpenPanel_MessageBox(title, text, {}, {}, type); }
void ShowNotice(const char* text) { Ui().OpenPanel_Notice(text, NoticeType::Stay, 5); }

// Long German texts and 17 items, to see what still fits. Even indices are day tickets and odd
// ones gifts; the numbers run from 1 to 17.
void ShowManyGifts() {
    std::vector<ItemRef> items;
    for (int i = 0; i < 17; ++i) items.push_back(Item("Gutschein für einen Tag", i % 2 ? "gift" : "day-ticket", i + 1));
    Ui().OpenPanel_Reward(Gifts("Deine Belohnungen aus der großen Sommeraktion", 1500, 12, std::move(items)));
}

// The functions must capture nothing, or they would not convert to the plain pointer in Situation.
// The manager is asked for when an entry is shown, not when the table is built.
constexpr Situation kSituations[] = {
    {"start", [] { ShowStart("A choice you do not take is not lost. Start the chapter again and see."); }},
    {"message-box", [] { Ui().MessageBox("Message_ResetChapter", {}, {}, 1); }},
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
    {"waiting", [] { Ui().OpenPanel_Waitting("Waitting_Loading"); }},
    {"waiting-white", [] { Ui().OpenPanel_WaittingWhite("Waitting_Loading"); }},
    {"tips", [] { Ui().OpenPanel(EUIPanel::UITips); }},
    {"reward",
     [] {
         Ui().OpenPanel_Reward(Gifts("", 50, 3, {Item("Day ticket", "day-ticket", 1), Item("Gift box", "gift", 2)}));
     }},
    {"reward-one", [] { Ui().OpenPanel_Reward(Gifts("Redeemed", 20, 0)); }},
    {"reward-many", ShowManyGifts},
    {"reward-effect", [] { Ui().OpenPanel_RewardWithEffect(Gifts("", 20, 2)); }},
    {"reward-effect-one", [] { Ui().OpenPanel_RewardWithEffect(Gifts("", 0, 3)); }},
    {"rewards", [] { ShowSeveralRewards(2); }},
    {"rewards-many", [] { ShowSeveralRewards(7); }},
    {"update", [] { ShowUpdate(false); }},
    {"forced-update", [] { ShowUpdate(true); }},
    {"login", [] { Ui().OpenPanel(EUIPanel::UILogin); }},
};

}  // namespace

// The span points into a static table and stays valid as long as the program runs.
std::span<const Situation> Situations() { return kSituations; }

void LengthenTexts() {
    // Those of the panels, or else those of the screen below them.
    std::vector<engine::Label*> labels;
    // Labels are gathered first and changed afterwards. Nothing marks a label as done, so a second
    // call lengthens the longer text once more.
    for (const UIBase* view : Ui().UI2DRoot()->Owner().GetAll<UIBase>())
        for (engine::Label* label : view->Owner().GetAll<engine::Label>()) labels.push_back(label);
    if (labels.empty()) labels = Ui().UI2DRoot()->Owner().GetAll<engine::Label>();
    for (engine::Label* label : labels) {
        const std::string& text = label->PlainText();
        // A lone "x" or anything with a digit counts as an amount, so "12" and "3 days" both stay
        // as they are.
        const bool amount = text == "x" || text.find_first_of("0123456789") != text.npos;
        const bool measured =
            label->Name() == "txt_notice" || label->Owner().Parent()->Path().ends_with("UIMessageBox/Content");
        if (text.empty() || amount || measured) continue;
        // Rounded up, then moved on past UTF-8 continuation bytes. "für" has 4 bytes, which gives
        // 2; byte 2 is the second half of the "ü", so the cut moves to 3 and "fü" is added.
        std::size_t third = (text.size() + 2) / 3;
        while (third < text.size() && (text[third] & 0xC0) == 0x80) ++third;  // whole characters
        label->SetText(label->Text() + " " + text.substr(0, third));
    }
}

void AddSituations() {
    using engine::Driver;
    // A panel that is closed counts as not found, just like an unknown name or a manager that is
    // not there yet.
    Driver::findPanel = [](std::string_view panel) -> engine::SceneObject* {
        UICtrlBase* const controller = UIManager::instance ? Ui().GetController(std::string(panel)) : nullptr;
        UIBase* const view = controller && controller->IsShow() ? controller->GetBaseUI() : nullptr;
        return view ? &view->Owner() : nullptr;
    };
    for (const Situation& each : kSituations) Driver::AddSituation(each.name, each.show);
    // This one and the two below are known to the driver only; whoever walks through Situations()
    // does not meet them.
    Driver::AddSituation("server-choice", [] {
        if (UIInitDownLoad* start = StartScreen(); start && start->choiceServer) start->InitServerChoice();
    });
    Driver::AddSituation("longer", LengthenTexts);
    Driver::AddSituation("no-panels", [] {
        Ui().CloseAllPanel();
        Ui().RemovePanel(EUIPanel::UIMessageBox);
    });
}

}  // namespace UI
