// Texts that count, buttons that tell one touch from another, and movements.

#include "WidgetFixture.h"
#include "engine/io/Assets.h"
#include "engine/platform/Window.h"
#include "engine/ui/Material.h"
#include "screens/user/legal/CtrlUserAgreementAndPrivacyPolicy.h"
#include "story/stage/OviAnimationSettings.h"
#include "ui/effects/EffectHelper.h"
#include "ui/effects/NumberText.h"
#include "ui/effects/SimpleAnimation.h"
#include "ui/effects/TimerText.h"
#include "ui/effects/UIEffectClip.h"
#include "ui/effects/UIFadeIn.h"
#include "ui/forscripts/AnimatorHelper.h"
#include "ui/forscripts/DragButton.h"
#include "ui/forscripts/SmallEffects.h"
#include "ui/forscripts/TapButton.h"
#include "ui/forscripts/TextHelper.h"
#include "ui/forscripts/TouchUIAnimation.h"
#include "ui/forscripts/TweenColorEx.h"
#include "ui/touch/ButtonAnim.h"
#include "ui/touch/ButtonExtension.h"
#include "ui/touch/DoubleButton.h"
#include "ui/touch/EventTriggerListener.h"
#include "ui/touch/LinkText.h"
#include "ui/touch/UISuspensionWindow.h"

namespace UI {

using WidgetTest = WidgetFixture;

TEST_F(WidgetTest, ACountdownSplitsItsSeconds) {
    struct Case {
        const char* display;
        float seconds;
        const char* shown;  // days hours minutes seconds
    };
    // 3725 seconds are 1 h 2 min 5 s, and 90061 are one of each unit. SMHD2 shows days alone once
    // there is a whole day, else the smaller units. With SM the hour moves into the minute label,
    // as in "1:59", while S leaves 125 undivided. 2^31 seconds would be 24855 days; 11574 is what
    // a billion seconds give, so long times are capped.
    for (const Case& each :
         {Case{"SMH", 3725, " 01 02 05"}, Case{"SMHD2", 3 * 86400, "3 days   "}, Case{"SMHD2", 5 * 3600, " 05 00 00"},
          Case{"SMHD", 90061, "01 01 01 01"}, Case{"SM", 125, "  02 05"}, Case{"SM", 7197, "  1:59 57"},
          Case{"S", 125, "   125"}, Case{"SMHD2", 0x1p31f, "11574 days   "}}) {
        // "unbound" names the fields for which this layout brings no object.
        auto& timer = Make<TimerText>(
            std::string("unbound='obj_detail txt_colon txt_countdown obj_respire' display='") + each.display + "'",
            "<Label name='txt_day'/><Label name='txt_hour'/><Label name='txt_minute'/><Label name='txt_second'/>");
        timer.CountDown(each.seconds, {});
        // An empty label leaves just its separating space, which is why some expected texts begin
        // or end with spaces.
        EXPECT_EQ(timer.txt_day->Text() + " " + timer.txt_hour->Text() + " " + timer.txt_minute->Text() + " " +
                      timer.txt_second->Text(),
                  each.shown)
            << each.display;
    }
    auto& timer = Make<TimerText>(
        "unbound='obj_detail txt_colon txt_countdown obj_respire txt_day txt_hour txt_minute' display='S'",
        "<Label name='txt_second'/>");
    int ended = 0;
    timer.CountDown(2, [&] { ++ended; });
    // 0.8 seconds are left, shown as 0 because fractions are cut off.
    Pass(1.2);
    EXPECT_EQ(timer.txt_second->Text(), "0");
    // Runs well past the end, so a second call of the callback would be noticed.
    Pass(2);
    EXPECT_EQ(ended, 1);
    EXPECT_FALSE(timer.Owner().ActiveSelf());
}

TEST_F(WidgetTest, NumbersAreWrittenShort) {
    struct Case {
        NumberText::Digits digits;
        float number;
        const char* text;
    };
    using Digits = NumberText::Digits;
    auto& text = Make<NumberText>("unbound='m_text m_richText'", "<Label/>");
    // Digits are cut, not rounded: 1999 with one digit is 1.9K rather than 2.0K, and 2345678 with
    // none is 2M. Below 1000 the number stays whole.
    for (const Case& each :
         {Case{Digits::None, 999, "999"}, Case{Digits::One, 1500, "1.5K"}, Case{Digits::None, 2345678, "2M"},
          Case{Digits::Two, 1250, "1.25K"}, Case{Digits::One, 1999, "1.9K"}, Case{Digits::Three, 1001, "1.001K"}}) {
        text.m_digits = each.digits;
        text.SetNumber(each.number);
        EXPECT_EQ(text.m_text->Text(), each.text);
    }
}

TEST_F(WidgetTest, ALongPressIsNoClick) {
    auto& button = Make<ButtonExtension>("with='TouchArea' onlyOnce='true' durationThreshold='0.5'");
    int clicks = 0, longs = 0;
    button.onClick.Add(&guard, [&] { ++clicks; });
    button.onLongPress.Add(&guard, [&] { ++longs; });
    Feed(engine::RawInput::Down, middle);
    // Beyond the threshold of 0.5, so the long press is reported while the finger is still down
    // and the release must not add a click. The tap afterwards shows that clicks work again.
    Pass(0.8);
    Feed(engine::RawInput::Up, middle);
    EXPECT_EQ(longs, 1);
    EXPECT_EQ(clicks, 0);
    Tap(middle);
    EXPECT_EQ(clicks, 1);
}

TEST_F(WidgetTest, TwoQuickTapsAreNeeded) {
    auto& button = Make<DoubleButton>("with='TouchArea' count='2' interval='0.3'");
    int fired = 0;
    button.onClick.Add(&guard, [&] { ++fired; });
    Tap(middle);
    // Longer than the interval of 0.3, so the next tap counts as a first one again. The third
    // follows it at once and completes the pair.
    Pass(0.5);
    Tap(middle);
    EXPECT_EQ(fired, 0);
    Tap(middle);
    EXPECT_EQ(fired, 1);

    auto& impatient = Make<DoubleButton>("countdown='true' duration='1'");
    impatient.onClick.Add(&guard, [&] { ++fired; });
    // Three times the duration, to show that the countdown does not start over. The counter
    // already stood at 1 from the button above.
    Pass(3);
    EXPECT_EQ(fired, 2) << "presses itself, once";
}

TEST_F(WidgetTest, ASwipeCountsOneWayOrBoth) {
    auto& button = Make<DragButton>("with='TouchArea' spring='100'");
    int fired = 0;
    button.onClick.Add(&guard, [&] { ++fired; });
    struct Case {
        bool reverse;
        float way;
        int fires;
    };
    // A swipe has to cover the spring of 100: 200 does, 60 does not. Leftwards it counts only with
    // reverse set.
    for (const Case& each : {Case{false, 200, 1}, {false, -200, 0}, {false, 60, 0}, {true, -200, 1}}) {
        button.reverse = each.reverse;
        Feed(engine::RawInput::Down, middle);
        // A mouse tells of several moves in a frame.
        for (int i = 1; i <= 9; ++i)
            engine.pointers->Feed(
                {.kind = engine::RawInput::Move, .pixels = middle + engine::Vec2{each.way * i / 10, 0}});
        // The nine moves above reach 90% of the way without a frame between them; this one
        // completes it and lets a frame run.
        Feed(engine::RawInput::Move, middle + engine::Vec2{each.way, 0});
        Feed(engine::RawInput::Up, middle + engine::Vec2{each.way, 0});
        // Reads the count and zeroes it, so each case starts afresh.
        EXPECT_EQ(std::exchange(fired, 0), each.fires) << each.way;
    }
}

TEST_F(WidgetTest, APressMovesOnlyWhenItLastsAndGoesBack) {
    auto& press =
        Make<TouchUIAnimation>("with='TouchArea' touchType='Press' interval='0.5' speed='10' scaleDestination='2'");
    // 0.3 seconds are below the interval of 0.5 and change nothing. At 0.8 the scale has had 0.3
    // seconds to move and must be exactly at its destination.
    for (const auto& [seconds, scale] : {std::pair(0.3, 1.f), {0.8, 2.f}}) {
        Feed(engine::RawInput::Down, middle);
        Pass(seconds);
        EXPECT_EQ(press.Transform().LocalScale().x, scale);
        Feed(engine::RawInput::Up, middle);
        Tap({10, 10});  // elsewhere, while it goes back
        Pass(1);
        EXPECT_EQ(press.Transform().LocalScale().x, 1);
    }
}

TEST_F(WidgetTest, WhatIsSwitchedOffUnderTheFingerLetsGo) {
    auto& button = Make<ButtonAnim>("with='TouchArea'");
    int longs = 0;
    EventTriggerListener::Get(&button.Owner())->onLongPress = [&](engine::SceneObject*) { ++longs; };
    Feed(engine::RawInput::Down, middle);
    Pass(0.2);
    EXPECT_FLOAT_EQ(button.Transform().LocalScale().x, 1.1f);
    // The button is off when the finger lifts, so it cannot learn of the release from the event.
    // It has to drop the press by itself, or it would come back enlarged and report a long press.
    button.Owner().SetActive(false);
    Feed(engine::RawInput::Up, middle);
    button.Owner().SetActive(true);
    Pass(2);
    EXPECT_EQ(button.Transform().LocalScale().x, 1);
    EXPECT_EQ(longs, 0);
    // The same wait with a finger that stays down does report one, which proves that the listener
    // was working all along.
    Feed(engine::RawInput::Down, middle);
    Pass(2);
    EXPECT_EQ(longs, 1);
}

TEST_F(WidgetTest, TheChosenTabCannotBePressed) {
    auto& tabs =
        Make<TapButton>("unbound='root'", "<Object name='ButtonList'><Button name='a'/><Button name='b'/></Object>");
    tabs.SetSelectMenuByIndex(0, false);
    // Choosing "b" by its name also has to release "a", which was chosen by its index.
    tabs.SetSelectMenuByStr("b", true);
    EXPECT_TRUE(tabs.ButtonList[0]->Interactable());
    EXPECT_FALSE(tabs.ButtonList[1]->Interactable());
    EXPECT_EQ(tabs.mNewButton, tabs.ButtonList[1]);
}

TEST_F(WidgetTest, LinksOpenLegalTextsAndWebAddressesOnly) {
    Layout("UIUserAgreementAndPrivacyPolicy", "<UIUserAgreementAndPrivacyPolicy panel.layer='Window'/>");
    std::vector<std::string> opened;
    engine::Device::openUrlHook = [&](const std::string& url) { opened.push_back(url); };
    // Centred both ways, so that a tap in the middle of the screen meets the link.
    auto& link = Make<LinkText>("with='Label' rich='true' align='Center' place='Middle'");
    // Both links numbered 3 carry an address, but only the web address may be opened, not the one
    // of a local file. Number 2 leads to the privacy text in a panel.
    for (const char* text : {"<link=3>https://vorelle.example/help</link>", "<link=3>file:///etc/passwd</link>",
                             "<link=2>Privacy</link>"}) {
        link.txt_rich->SetText(text);
        Tap(middle);
    }
    // The hook refers to a local variable and must not outlive this test.
    engine::Device::openUrlHook = nullptr;
    EXPECT_THAT(opened, testing::ElementsAre("https://vorelle.example/help"));
    EXPECT_EQ(ui.GetController<CtrlUserAgreementAndPrivacyPolicy>(EUIPanel::UIUserAgreementAndPrivacyPolicy)->key,
              "privacypolicy");
}

TEST_F(WidgetTest, AFloatingButtonGoesToTheNearestEdge) {
    auto& window =
        Make<UISuspensionWindow>("with='TouchArea' width='100' height='100' anchor='Auto' boundary='50 50 50 50'");
    int clicks = 0;
    window.onClick.Add(&guard, [&] { ++clicks; });
    Feed(engine::RawInput::Down, middle);
    // Moves in steps of 40, from 498 to 898, so this is a drag and the release must not count as a
    // click.
    for (int x = 498; x <= 900; x += 40) Feed(engine::RawInput::Move, {static_cast<float>(x), 1080});
    Feed(engine::RawInput::Up, {900, 1080});
    // Let go at 900, the button is nearer to the right edge and settles 50 inside it: 996 - 50 =
    // 946.
    EXPECT_EQ(window.Transform().AnchoredPosition().x, 946);
    EXPECT_EQ(clicks, 0);
}

TEST_F(WidgetTest, TheReadingBarsFloatingButtonStaysWhollyOnTheScreen) {
    engine::SceneObject& bar = *engine::Assets::Get()
                                    .GetLayout("UIFrameFront")
                                    ->Make(ui.GetParent(PanelType::Top), false)
                                    .FindDeep("view_debuger");
    // Moves the bar out of its frame, to stand directly on the top layer.
    bar.SetParent(ui.GetParent(PanelType::Top));
    Pass(0.1);
    auto& button = *bar.FindDeep("entry_debuger")->Get<UISuspensionWindow>();
    const engine::Vec2 screen = ui.Resolution(), half = button.Transform().Size() * 0.5f;
    // Sent to two opposite corners, the button must keep its centre at least half its size away
    // from every edge.
    for (const engine::Vec2 corner : {engine::Vec2{0, 0}, screen}) {
        button.Homing(corner.x, corner.y);
        const engine::Vec2 at = button.Transform().AnchoredPosition();
        EXPECT_TRUE(at.x >= half.x && at.x <= screen.x - half.x && at.y >= half.y && at.y <= screen.y - half.y)
            << at.x << " " << at.y;
    }
}

TEST_F(WidgetTest, AHiddenAnimationEndsOnceAndSwitchedOff) {
    auto& animation = Make<SimpleAnimation>("curve='0:0 0.5:1 1:1'");
    animation.FadeAnimation(0, 1);
    // The curve is at 1 from its middle onwards, so the group is opaque before the curve has run
    // to its end.
    Pass(0.12);
    EXPECT_EQ(animation.canvas->Alpha(), 1) << "along its curve, on a group that it added";
    // Lets the fade finish before hiding begins.
    Pass(0.3);
    int ended = 0;
    animation.Hide([&] { ++ended; });
    Pass(0.5);
    EXPECT_EQ(ended, 1);
    EXPECT_FALSE(animation.Owner().ActiveSelf());
}

TEST_F(WidgetTest, RowsComeInOnceHoweverOftenTheyAreAsked) {
    const std::string row = "<Object with='Animator'><Clip name='Show' length='0.2'/></Object>";
    // The middle row has an Animator but no clip, and must not keep the others from finishing.
    auto& rows = Make<AnimatorHelper>("", row + "<Object with='Animator'/>" + row);
    int ended = 0;
    rows.callBack = [&] { ++ended; };
    rows.Show();
    Pass(0.1);
    // Asked again while the rows are still coming in: this must neither add a second callback nor
    // lose the first.
    rows.Show();
    Pass(0.45);
    EXPECT_EQ(ended, 0);
    Pass(0.5);
    EXPECT_EQ(ended, 1);

    OviAnimationSettings::instance().multiple = 4;
    rows.Show();
    // At normal speed the rows were unfinished after 0.55 seconds. Four times as fast, 0.2 seconds
    // count as 0.8 and are enough.
    Pass(0.2);
    // The settings are shared through instance(), so the normal speed is restored for whatever
    // runs next.
    OviAnimationSettings::instance().multiple = 1;
    EXPECT_EQ(ended, 2) << "as fast as the stage";
}

TEST_F(WidgetTest, CountsEndOnTheirNumber) {
    // The first text, "many", is no number, and counting has to cope with that.
    auto& text = Make<TextHelper>("with='Label' unbound='m_text m_richText' value='many'");
    auto& bar = Make<SliderHelper>("with='Slider'");
    Pass(0.05);
    text.SetNumber(100, true, 1);
    bar.Play(0, 1);
    Pass(0.05);
    EXPECT_EQ(text.m_text->Text(), "10");
    // Goes beyond the full second: both must stop exactly on their goal instead of overshooting.
    Pass(1);
    EXPECT_EQ(text.m_text->Text(), "100");
    EXPECT_EQ(bar.slider->Value(), 1);
    EXPECT_FALSE(bar.play);
}

TEST_F(WidgetTest, APictureFadesIntoTheNext) {
    auto& fade = Make<UIFadeIn>("with='Image' sprite='icons/gift' type='Fade'");
    int ended = 0;
    fade.Fade(engine.assets->GetSprite("icons/diamond"), [&] { ++ended; });
    // A quarter of the way, the old picture in graphic_base is at 0.75 and the new one in graphic
    // at 0.25.
    Pass(0.25);
    EXPECT_EQ(fade.graphic_base->SpriteName(), "icons/gift");
    EXPECT_NEAR(fade.graphic_base->Alpha(), 0.75, 0.02);
    EXPECT_NEAR(fade.graphic->Alpha(), 0.25, 0.02);
    Pass(1);
    EXPECT_FALSE(fade.graphic_base->Owner().Active());
    EXPECT_EQ(ended, 1);
}

TEST_F(WidgetTest, ABlinkEndsOnItsOwnColour) {
    auto& blink = Make<TweenColorEx>("from='#FF0000' to='#00FF00' duration='0.9'", "<Image color='#0000FF'/>");
    const engine::Graphic& picture = *blink.Owner().GetAll<engine::Graphic>().front();
    // The 0.9 seconds hold three phases of 0.3. Starting at 0.15 and stepping by 0.3 checks the
    // middle of each, then, at 1.05, the blue that the picture had before.
    Pass(0.15);
    for (const unsigned colour : {0x00FF00, 0xFF0000, 0x00FF00, 0x0000FF}) {
        EXPECT_EQ(picture.GetColor(), engine::Color::Hex(colour));
        Pass(0.3);
    }
    // With a duration of 0 the colour is there without any frame in between.
    TweenColorEx::Begin(&blink.Owner(), 0, engine::Color::Hex(0x123456));
    EXPECT_NEAR(picture.GetColor().r, 0x12 / 255., 1e-4) << "at once";
}

TEST_F(WidgetTest, OfTwoBlursTheLaterOneCounts) {
    engine::SceneObject& picture = Make<engine::Image>().Owner();
    TweenBlur::Begin(&picture, 2, 1);
    Pass(0.5);
    // The first blur is at 0.5 / 2 = 0.25 by now, and the second has to start from that value, not
    // jump.
    const TweenBlur& blur = *TweenBlur::Begin(&picture, 0.2f, 0);
    EXPECT_NEAR(blur.Value(), 0.25, 0.02);
    // Long enough for the first blur to have reached 1, had it still been running.
    Pass(2);
    EXPECT_EQ(blur.Value(), 0);
}

TEST_F(WidgetTest, ABubbleRisesAndIsGone) {
    // A Ref turns false when its object is gone, which a plain reference could not show.
    const engine::Ref<FoamingEffect> bubble = Make<FoamingEffect>("positionDestination='0 100 0'");
    Pass(0.5);
    EXPECT_NEAR(bubble->Transform().LocalPosition().y, 50, 2);
    Pass(0.6);
    EXPECT_FALSE(bubble);
}

TEST_F(WidgetTest, EffectsAreTintedAndKeptInTheirRectangle) {
    auto& effect = Make<EffectHelper>("auto='false' variety='true' width='400' height='200' center='100 0' scale='0.4'",
                                      "<UIEffectClip name='clip'><Image/></UIEffectClip>");
    const auto material = std::make_shared<engine::Material>("effect");
    effect.Owner().GetAll<engine::Graphic>().front()->SetMaterial(material);
    effect.Owner().Child("clip")->Get<UIEffectClip>()->Compute();
    // A centre of 100 and a width of 400 give x from -100 to 300; a height of 200 around 0 gives y
    // from -100 to 100. The scale of 0.4 must not shrink this.
    EXPECT_EQ(material->Numbers("_Area"), (engine::Color{-100, -100, 300, 100})) << "also while its panel springs up";
    effect.SetLighteness(128);
    // 0 leaves the tint as it was: 128 / 255 is about 0.5.
    effect.SetLighteness(0);
    EXPECT_NEAR(material->Numbers("_TintColor").a, 0.5, 0.01);
}

TEST_F(WidgetTest, EffectsFollowTheReadersChoice) {
    auto& effect = Make<EffectHelper>();
    Pass(0.1);
    EventManager::SendEvent(EEvent::Notice_Effect, {1});
    // While effects are switched off, a wish to show one is only remembered. The next event
    // fulfils it without another call.
    effect.ShowOrHide(true);
    EXPECT_FALSE(effect.Owner().ActiveSelf());
    EventManager::SendEvent(EEvent::Notice_Effect, {0});
    EXPECT_TRUE(effect.Owner().ActiveSelf());
}

}  // namespace UI
