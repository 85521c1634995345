/*
 * Drives the app's pop-ups as a user would: it opens them through the UIManager or an event, lets
 * time pass and clicks their buttons. Shown gives the view of an open panel after its appearance,
 * and the checks then read its texts, heights and active objects. Many tests are about callbacks
 * that open the next pop-up, fail or come during a load. Others follow timed pop-ups, with Pass
 * calls that add up to moments just before and after a change.
 */
#include "PanelFixture.h"
#include "app/EventManager.h"
#include "engine/anim/Emitter.h"
#include "engine/input/Pointers.h"
#include "engine/ui/ScrollView.h"
#include "screens/start/UICheckVersion.h"
#include "screens/start/UILogin.h"
#include "services/items/RewardInformation.h"
#include "ui/popups/UIMessageBox.h"
#include "ui/popups/UIMsgReward.h"
#include "ui/popups/UINotice.h"
#include "ui/popups/UIReward.h"
#include "ui/popups/UIRewardWithEffect.h"
#include "ui/popups/UITips.h"
#include "ui/popups/UIWaitting.h"

namespace UI {

class PopUpTest : public PanelTest {
protected:
    PopUpTest() {
        // An entry holds title, text and button words, parted by bars; T_Text has an empty title.
        // The double backslash leaves a backslash and an n in the parsed text, which the box shows
        // as a line break.
        LanguageLogic::ParseText(R"([{"key": "T_All", "en": "Title|One\\ntwo|Yes|No"},
                                     {"key": "T_Text", "en": "|Only {0}"}])");
    }
    // The panel must have been opened before. The 0.3 seconds cover its load and its appearance,
    // and a failed check does not stop the test, so a missing view would be used as null.
    template <class View>
    View& Shown(EUIPanel panel) {
        Pass(0.3);
        EXPECT_TRUE(ui.GetController(panel)->IsShow());
        return *ui.GetPanel<View>(panel);
    }
    // Five diamonds, no tickets and the wanted number of items, which all point to one ItemData.
    static RewardRef Diamonds(int items = 0) {
        return std::make_shared<RewardInformation>(5, 0, std::vector<ItemRef>(items, std::make_shared<ItemData>()));
    }
    bool IsShown(EUIPanel panel) { return ui.GetController(panel)->IsShow(); }
};

TEST_F(PopUpTest, AMessageBoxTakesItsWordsFromTheTable) {
    struct Case {
        std::string key, message, title, text, ok;
        float height;  // beside the texts
    };
    // A known key gives all the words. With a message, the key itself is the title. With neither,
    // the key becomes the text and there is no title.
    for (const Case& each : {Case{"T_All", "", "Title", "One\ntwo", "Yes", 300},
                             Case{"Tips", "From the server", "Tips", "From the server", "OK", 300},
                             Case{"No key of ours", "", "", "No key of ours", "OK", 300}}) {
        ui.OpenPanel_MessageBox(each.key, each.message, {}, {}, 1);
        UIMessageBox& box = Shown<UIMessageBox>(EUIPanel::UIMessageBox);
        EXPECT_EQ(box.txt_title->Text(), each.title);
        EXPECT_EQ(box.txt_content->Text(), each.text);
        EXPECT_EQ(box.txt_confirm[1]->Text(), each.ok);
        EXPECT_FALSE(box.view[0]->Active());
        EXPECT_TRUE(box.view[1]->Active());
        // An empty title must take no room, so its height is left out of the sum.
        const float title = each.title.empty() ? 0 : box.txt_title->PreferredHeight();
        EXPECT_EQ(box.content->Height(), each.height + title + box.txt_content->PreferredHeight());
    }
    // Far more text than fits, in length and in lines. The box has to stay lower than the screen.
    ui.OpenPanel_MessageBox("Server", std::string(9000, 'x') + std::string(100, '\n'), {}, {}, 0);
    EXPECT_LT(Shown<UIMessageBox>(EUIPanel::UIMessageBox).content->Height(), ui.Resolution().y);
    // The argument contains a bar and a placeholder of its own. It is put in after the entry has
    // been split and is not filled again, so both appear as they are.
    ui.MessageBox("T_Text", {}, {}, 0, {"3|{0}"});
    EXPECT_EQ(Shown<UIMessageBox>(EUIPanel::UIMessageBox).txt_content->Text(), "Only 3|{0}");
    ui.MessageBox("T_Missing", {}, {}, 0, {3});
    EXPECT_EQ(Shown<UIMessageBox>(EUIPanel::UIMessageBox).txt_content->Text(), "T_Missing");
}

TEST_F(PopUpTest, ABoxThatAButtonOpensStays) {
    int answered = 0;
    // The callback opens the same panel that is just being answered. If the box closed itself
    // after the callback, the second question would be lost.
    ui.OpenPanel_MessageBox(
        "First", "x",
        [&] {
            ui.OpenPanel_MessageBox(
                "Second", "y", [&] { ++answered; }, {}, 0);
        },
        {}, 0);
    UIMessageBox& box = Shown<UIMessageBox>(EUIPanel::UIMessageBox);
    box.btn_confirm[0]->Click();
    EXPECT_TRUE(IsShown(EUIPanel::UIMessageBox));
    EXPECT_EQ(box.txt_title->Text(), "Second");
    // The same view serves both questions, so the old reference still works, and the click now
    // runs the second callback.
    box.btn_confirm[0]->Click();
    EXPECT_FALSE(IsShown(EUIPanel::UIMessageBox));
    EXPECT_EQ(answered, 1);
}

TEST_F(PopUpTest, ACallbackThatFailsLeavesNobodyInFrontOfThePopUp) {
    const auto fail = [] { throw std::runtime_error("no such chapter"); };
    ui.OpenPanel_MessageBox("First", "x", fail, {}, 0);
    Shown<UIMessageBox>(EUIPanel::UIMessageBox).btn_confirm[0]->Click();
    EXPECT_FALSE(IsShown(EUIPanel::UIMessageBox));
    ui.OpenPanel_Reward(Diamonds(), fail);
    Shown<UIReward>(EUIPanel::UIReward).btn_close->Click();
    EXPECT_FALSE(IsShown(EUIPanel::UIReward));
    // One message from the box and one from the reward: the failure is logged, and the pop-up
    // closes nevertheless.
    EXPECT_THAT(log, testing::Contains(testing::HasSubstr("no such chapter")).Times(2));
}

TEST_F(PopUpTest, ARewardThatAnotherOneOpensStays) {
    // The first reward fills four cells, diamonds and three items, and the second one just the
    // first cell. The others have to be hidden again when the view is reused.
    ui.OpenPanel_Reward(Diamonds(3), [&] { ui.OpenPanel_Reward(Diamonds()); });
    Pass(1);
    UIReward& view = Shown<UIReward>(EUIPanel::UIReward);
    view.btn_close->Click();
    Pass(1);
    EXPECT_TRUE(IsShown(EUIPanel::UIReward));
    EXPECT_TRUE(view.items[0]->Owner().Active());
    EXPECT_FALSE(view.items[1]->Owner().Active()) << "left from the one before";
    view.btn_close->Click();
    EXPECT_FALSE(IsShown(EUIPanel::UIReward));
}

TEST_F(PopUpTest, GiftsAreSeenOneAfterTheOther) {
    std::vector<int> closed;
    // All three are asked for before the first is visible. They wait in a queue, and closing one
    // brings the next.
    for (const int each : {1, 2, 3}) ui.OpenPanel_Reward(Diamonds(), [&closed, each] { closed.push_back(each); });
    for (int left = 3; left > 0; --left) {
        Pass(0.5);
        Shown<UIReward>(EUIPanel::UIReward).btn_close->Click();
    }
    Pass(0.5);
    EXPECT_THAT(closed, testing::ElementsAre(1, 2, 3));
    EXPECT_FALSE(IsShown(EUIPanel::UIReward));
}

TEST_F(PopUpTest, AListOfRewardsScrollsOnlyWhenLongAndBeginsAtItsTop) {
    auto& panel = *ui.GetController<CtrlMsgReward>(EUIPanel::UIMsgReward);
    panel.rewardDatas.assign(6, Diamonds(4));
    // This callback replaces panel.action while it runs and uses its captures afterwards. The
    // controller must therefore call a copy or a function that it has moved out.
    panel.action = [&] {
        panel.rewardDatas = {Diamonds()};
        panel.action = [] { throw std::runtime_error("no such letter"); };
        ui.OpenPanel(EUIPanel::UIMsgReward);
    };
    ui.OpenPanel(EUIPanel::UIMsgReward);
    UIMsgReward& view = Shown<UIMsgReward>(EUIPanel::UIMsgReward);
    auto& list = *view.tran_Scroll->Get<engine::ScrollView>();
    // Six rewards reach the greatest height, 900, and scroll. The single one later needs 240 and
    // does not.
    EXPECT_EQ(view.tran_Scroll->Height(), 900);
    EXPECT_TRUE(list.Enabled());
    // Scrolls away from the top, so that the later check can tell whether the list was put back.
    list.SetNormalized({0, 0});

    view.btn_OK->Click();
    Shown<UIMsgReward>(EUIPanel::UIMsgReward);
    EXPECT_EQ(view.tran_Scroll->Height(), 240);
    EXPECT_FALSE(list.Enabled());
    EXPECT_NEAR(view.parent->Transform().WorldRect().Top(), view.tran_Scroll->WorldRect().Top(), 1);
    // The cells of the six rewards before must be gone and not just hidden.
    EXPECT_EQ(view.parent->Owner().Children().size(), 1u);
    EXPECT_EQ(view.Owner().FindDeep("giftContent")->GetAll<engine::Label>().size(), 2u) << "x and 5";
    view.btn_Close->Click();
    EXPECT_FALSE(IsShown(EUIPanel::UIMsgReward));
}

TEST_F(PopUpTest, AListOfRewardsWithoutItsCellIsAnErrorAndNoCrash) {
    std::string xml = *engine.assets->Read("layouts/UIMsgReward.xml");
    // 11 is the length of name="gift" with its quotes. If the app's layout no longer had this
    // name, find would give npos and replace would throw, so the test cannot pass by accident.
    xml.replace(xml.find("name=\"gift\""), 11, "name='misspelt'");
    Layout("UIMsgReward", xml.insert(xml.find("name=\"item\""), "unbound='gift' "));
    ui.GetController<CtrlMsgReward>(EUIPanel::UIMsgReward)->rewardDatas = {Diamonds()};
    ui.OpenPanel(EUIPanel::UIMsgReward);
    Pass(0.3);
    EXPECT_THAT(log, testing::Contains(testing::HasSubstr("is missing")));
}

TEST_F(PopUpTest, NothingSparklesWhileEffectsAreOff) {
    // With the value 1 the view must contain no Emitter at all, while its numbers still appear.
    engine.settings.SetInt("Key_Effect", 1);
    for (int time = 0; time < 2; ++time) {
        ui.OpenPanel_RewardWithEffect(std::make_shared<RewardInformation>(20, 2, std::vector<ItemRef>()));
        const auto& view = Shown<UIRewardWithEffect>(EUIPanel::UIRewardWithEffect);
        EXPECT_EQ(view.txt_ticket_double->Text(), "x2");
        EXPECT_THAT(view.Owner().GetAll<engine::Emitter>(), testing::IsEmpty());
    }
}

TEST_F(PopUpTest, AnOverlayTakesEveryTouchButThoseForAQuestion) {
    // Names the panel that owns the topmost graphic at this point, found through the parents of
    // the graphic.
    const auto touched = [&] {
        return engine.pointers->GraphicAt({498, 1080})->Owner().GetInParents<UIBase>()->Name();
    };
    ui.OpenPanel(EUIPanel::UILogin);
    ui.OpenPanel_Waitting("Waitting_Loading");
    // Three frames: the overlay is not yet visible but must already keep touches from the login
    // screen.
    Pass(0.05);
    EXPECT_EQ(touched(), "UIWaitting") << "before it can be seen";
    ui.OpenPanel_MessageBox("T_All", "", {}, {}, 0);
    ui.OpenPanel_Notice("Saved", NoticeType::Stay, 5);
    // The notice is open as well, yet the touch goes to the question, which lies above the
    // overlay.
    Pass(0.3);
    EXPECT_EQ(touched(), "UIMessageBox");
}

TEST_F(PopUpTest, AnEventMayNameOnlyAText) {
    EventManager::SendEvent(EEvent::MessageBox, {std::string("T_All")});
    EXPECT_EQ(Shown<UIMessageBox>(EUIPanel::UIMessageBox).txt_title->Text(), "Title");
    // The number stands where the event does not accept one, and SendOrFail passes the exception
    // on.
    EXPECT_THROW(EventManager::SendOrFail(EEvent::MessageBox, {std::string("a"), std::string("b"), 1}), std::exception);
}

TEST_F(PopUpTest, ANoticeRisesAndFalls) {
    ui.OpenPanel_Notice("", NoticeType::Fade);
    Pass(0.3);
    EXPECT_FALSE(IsShown(EUIPanel::UINotice)) << "without a word";
    ui.OpenPanel_Notice("Saved", NoticeType::Fade);
    Pass(0.3);
    UINotice& notice = *ui.GetPanel<UINotice>(EUIPanel::UINotice);
    EXPECT_EQ(notice.canvas->Alpha(), 1);
    // Adds up to 2.7 seconds since the opening, with the notice still at full strength. At 2.9 it
    // is about half gone and at 3.2 it is hidden.
    Pass(2.4);
    EXPECT_EQ(notice.canvas->Alpha(), 1) << "gone before it could be read";
    Pass(0.2);
    EXPECT_NEAR(notice.canvas->Alpha(), 0.5, 0.3);
    Pass(0.3);
    EXPECT_FALSE(IsShown(EUIPanel::UINotice));

    // The place of rest, read before a notice moves the target.
    const engine::Vec2 place = notice.target->AnchoredPosition();
    ui.OpenPanel_Notice("Saved", NoticeType::Move);
    Pass(1.1);
    // Takes over from the moving notice. It must return to the place of rest, and its 1.2 seconds
    // count from here: it is still there after 1.15 and gone after 1.25.
    ui.OpenPanel_Notice("Saved", NoticeType::Stay, 1.2f);
    Pass(1.15);
    EXPECT_EQ(notice.target->AnchoredPosition(), place) << "not where the moving one ended";
    EXPECT_TRUE(IsShown(EUIPanel::UINotice));
    Pass(0.1);
    EXPECT_FALSE(IsShown(EUIPanel::UINotice));
}

TEST_F(PopUpTest, AnOverlayEndsWithItsAnswerEvenWhenThatIsQuick) {
    ui.OpenPanel_Waitting("Waitting_Loading");
    ui.OpenPanel_WaittingWhite("Waitting_Loading");
    // Both overlays are still loading. The closing has to be remembered, or they would appear
    // after their answer and stay.
    ui.ClosePanel_Waitting();
    ui.ClosePanel_WaittingWhite();
    Pass(0.1);
    EXPECT_FALSE(IsShown(EUIPanel::UIWaitting) || IsShown(EUIPanel::UIWaittingWhite));

    // Removed so that the next opening has to load again and the closing once more falls into the
    // load.
    ui.RemovePanel(EUIPanel::UIWaitting);
    ui.OpenPanel_WaittingWithCommond("showTextRead", "Waitting_Loading");
    ui.ClosePanel_Waitting("showTextRead");
    Pass(0.1);
    EXPECT_FALSE(IsShown(EUIPanel::UIWaitting));

    ui.RemovePanel(EUIPanel::UIWaitting);
    ui.OpenPanel_WaittingWithCommond("showTextRead", "Waitting_Loading");
    ui.ClosePanel_Waitting("other");  // while it loads
    Shown<UIWaitting>(EUIPanel::UIWaitting);
    // An overlay opened with a command ends with the same command. Neither a call without one nor
    // one with another name closes it.
    ui.ClosePanel_Waitting();
    ui.ClosePanel_Waitting("other");
    EXPECT_TRUE(IsShown(EUIPanel::UIWaitting));
    ui.ClosePanel_Waitting("showTextRead");
    EXPECT_FALSE(IsShown(EUIPanel::UIWaitting));

    // Answers from inside the opening, at the event sent after showing. The overlay is in memory
    // by now, so this happens before OpenPanel_Waitting returns.
    const GlobalEventHandler answer(&guard, [&](int, const EventArgs&) { ui.ClosePanel_Waitting(); });
    EventManager::AddStaticHandler(answer, {EEvent::UI_ShowAfterUpdate});
    ui.OpenPanel_Waitting("Waitting_Loading");
    // Taken away at once, or the handler would close the overlay whenever a later panel is shown.
    EventManager::DelStaticHandler(EEvent::UI_ShowAfterUpdate, answer);
    EXPECT_FALSE(ui.GetPanel<UIWaitting>(EUIPanel::UIWaitting)->Owner().Active()) << "while it appears";
}

TEST_F(PopUpTest, AnOverlayWithoutAnAnswerTellsThatItTookTooLong) {
    ui.OpenPanel_Waitting("Waitting_Loading", false, 30);
    // The text has changed by 9.5 seconds. By 10.2 the overlay is gone and a notice has taken its
    // place.
    Pass(9.5);
    EXPECT_EQ(ui.GetPanel<UIWaitting>(EUIPanel::UIWaitting)->txt_Loading->Text(), "The request timeout");
    Pass(0.7);
    EXPECT_FALSE(IsShown(EUIPanel::UIWaitting));
    EXPECT_TRUE(IsShown(EUIPanel::UINotice));

    ui.OpenPanel_WaittingWhite("Waitting_Loading");
    // The white overlay is still there at 29.9 seconds and gone at 30.1. It ends without a notice,
    // and the one from before has run out in the meantime.
    Pass(29.9);
    EXPECT_TRUE(IsShown(EUIPanel::UIWaittingWhite));
    Pass(0.2);
    EXPECT_FALSE(IsShown(EUIPanel::UIWaittingWhite) || IsShown(EUIPanel::UINotice));
}

TEST_F(PopUpTest, TipsCallBackOnceHoweverOftenTheyWereShown) {
    int calls = 0;
    ui.GetController<CtrlTips>(EUIPanel::UITips)->callBack = [&] { ++calls; };
    ui.OpenPanel(EUIPanel::UITips);
    Pass(1);
    // Starts the countdown again one second after the first showing. The first countdown must not
    // go on beside it, or there would be two calls.
    ui.OpenPanel(EUIPanel::UITips);
    Pass(1);
    EXPECT_EQ(calls, 0) << "the second showing counts anew";
    Pass(3);
    EXPECT_EQ(calls, 1);
    EXPECT_FALSE(IsShown(EUIPanel::UITips));
}

TEST_F(PopUpTest, RewardsAppearOneByOneAndStopWhenClosed) {
    const auto reward =
        std::make_shared<RewardInformation>(50, 0, std::vector<ItemRef>(3, std::make_shared<ItemData>()));
    const auto shown = [&] {
        const auto& items = ui.GetPanel<UIReward>(EUIPanel::UIReward)->items;
        // Asks for the cell's own state. After closing, the panel above is inactive, and a state
        // that took parents into account would hide cells left switched on.
        return std::count_if(items.begin(), items.end(), [](auto& item) { return item->Owner().ActiveSelf(); });
    };
    int closed = 0;
    for (int time = 0; time < 2; ++time) {
        ui.OpenPanel_Reward(reward, [&] { ++closed; });
        Pass(0.32);
        EXPECT_EQ(ui.GetPanel<UIReward>(EUIPanel::UIReward)->txt_title->Text(), "REWARD");
        // There are four cells, diamonds and three items, and after 0.32 seconds some are still to
        // come.
        EXPECT_LT(shown(), 4);
        ui.GetPanel<UIReward>(EUIPanel::UIReward)->btn_close->Click();
        // Long enough for the missing cells to appear, if closing had not stopped them.
        Pass(0.5);
        EXPECT_EQ(shown(), 0);
    }
    EXPECT_EQ(closed, 2);
    // Opened without a callback. The one from the showing before must not be kept and called
    // again.
    ui.OpenPanel_Reward(reward);
    Pass(1);
    EXPECT_EQ(shown(), 4);
    ui.GetPanel<UIReward>(EUIPanel::UIReward)->btn_close->Click();
    EXPECT_EQ(closed, 2) << "a callback belongs to one showing";
}

TEST_F(PopUpTest, ARewardThatCountsInCannotBeTappedAway) {
    int closed = 0;
    ui.OpenPanel_RewardWithEffect(std::make_shared<RewardInformation>(20, 0, std::vector<ItemRef>()),
                                  [&] { ++closed; });
    UIRewardWithEffect& view = Shown<UIRewardWithEffect>(EUIPanel::UIRewardWithEffect);
    EXPECT_EQ(view.txt_diamond_single->Text(), "x20");
    EXPECT_FALSE(view.obj_ticket_single->Active());
    EXPECT_FALSE(view.obj_double->Active());
    view.btn_bg->Click();
    // Taps on the background at 0.3 seconds and on the button at 1.2 do nothing. At 1.5 the button
    // works, and the callback comes once.
    Pass(0.9);
    view.btn_close->Click();
    EXPECT_EQ(closed, 0);
    Pass(0.3);
    view.btn_close->Click();
    EXPECT_EQ(closed, 1);
}

TEST_F(PopUpTest, OnlyAnUpdateThatMayWaitCanBeSkipped) {
    auto& panel = *ui.GetController<CtrlCheckVersion>(EUIPanel::UICheckVersion);
    int goesOn = 0;
    EventManager::AddStaticHandler(GlobalEventHandler([&](int, const EventArgs&) { ++goesOn; }),
                                   {EEvent::Version_CheckOk});
    // The forced update comes first and the view is reused, so the second round also checks that
    // hidden buttons come back.
    for (const bool forced : {true, false}) {
        panel.forceUpdate = forced;
        ui.OpenPanel(EUIPanel::UICheckVersion);
        UICheckVersion& view = Shown<UICheckVersion>(EUIPanel::UICheckVersion);
        EXPECT_EQ(view.skipBtn->Owner().Active(), !forced);
        EXPECT_EQ(view.updateBtn->Owner().Active(), !forced);
        EXPECT_EQ(view.sourceUpdateBtn->Owner().Active(), forced);
    }
    ui.GetPanel<UICheckVersion>(EUIPanel::UICheckVersion)->skipBtn->Click();
    EXPECT_EQ(goesOn, 1);
    EXPECT_FALSE(IsShown(EUIPanel::UICheckVersion));
    // The handler refers to the local goesOn and must be gone before the test ends.
    EventManager::ClearStaticHandler(EEvent::Version_CheckOk);
}

TEST_F(PopUpTest, SigningInNeedsConsent) {
    ui.OpenPanel(EUIPanel::UILogin);
    UILogin& view = Shown<UILogin>(EUIPanel::UILogin);
    const auto colour = [&] { return view.txt_agree->Get<engine::Label>()->GetColor(); };
    const engine::Label& consent = *view.txt_agree->Get<engine::Label>();
    // One and a half line heights down is the middle of the second line, so the text found there
    // is where that line begins.
    EXPECT_EQ(consent.Lines().ByteAt({0, consent.LineHeight() * 1.5f}), consent.PlainText().find("Privacy"))
        << "the first line takes all that it has room for";
    EXPECT_FALSE(view.btn_Apple->Owner().Active());
    // Consent has not been given, so the click does not sign in but shakes the toggle and colours
    // the text. Both are back to normal 0.9 seconds later.
    view.btn_Google->Click();
    EXPECT_TRUE(view.obj_toggleShake->Active());
    EXPECT_EQ(colour(), engine::Color::Hex(0x7F5CF4));
    Pass(0.9);
    EXPECT_FALSE(view.obj_toggleShake->Active());
    EXPECT_EQ(colour(), engine::Color::Hex(0x858585));
    // The arrival of user data closes the screen, with no click needed.
    EventManager::SendEvent(EEvent::RefreshUserData);
    EXPECT_FALSE(IsShown(EUIPanel::UILogin));
}

}  // namespace UI
