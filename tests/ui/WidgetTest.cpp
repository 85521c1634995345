// Texts that count, buttons that tell one touch from another, and movements.

#include "PanelFixture.h"
#include "engine/layout/Layout.h"
#include "ui/AnimatorHelper.h"
#include "ui/ButtonExtension.h"
#include "ui/DoubleButton.h"
#include "ui/DragButton.h"
#include "ui/EffectHelper.h"
#include "ui/NumberText.h"
#include "ui/SimpleAnimation.h"
#include "ui/TimerText.h"
#include "ui/UISuspensionWindow.h"

namespace UI {

class WidgetTest : public PanelTest {
protected:
    template <class T>
    T& Make(const std::string& attributes = "", const std::string& content = "") {
        const std::string name(T::StaticType().name);
        const auto layout =
            engine::LayoutFile::Parse("<" + name + " " + attributes + ">" + content + "</" + name + ">", "Test");
        return *layout->Make(ui.GetParent(PanelType::Top)).template Get<T>();
    }
    void Feed(engine::RawInput::Kind kind, engine::Vec2 pixels) {
        engine.pointers->Feed({.kind = kind, .pixels = pixels});
        engine.Tick(1 / 60.f);
    }
    const engine::Vec2 middle{498, 1080};
};

TEST_F(WidgetTest, ACountdownSplitsItsSeconds) {
    struct Case {
        const char* display;
        float seconds;
        const char* shown;  // days hours minutes seconds
    };
    for (const Case& each :
         {Case{"SMH", 3725, " 01 02 05"}, Case{"SMHD2", 3 * 86400, "3 days   "}, Case{"SMHD2", 5 * 3600, " 05 00 00"},
          Case{"SMHD", 90061, "01 01 01 01"}, Case{"SM", 125, "  02 05"}, Case{"S", 125, "   125"}}) {
        auto& timer = Make<TimerText>(
            std::string("unbound='obj_detail txt_colon txt_countdown obj_respire' display='") + each.display + "'",
            "<Label name='txt_day'/><Label name='txt_hour'/><Label name='txt_minute'/><Label name='txt_second'/>");
        timer.CountDown(each.seconds, {});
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
    Pass(1.2);
    EXPECT_EQ(timer.txt_second->Text(), "0");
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
    for (const Case& each :
         {Case{Digits::None, 999, "999"}, Case{Digits::One, 1500, "1.5K"}, Case{Digits::None, 2345678, "2M"},
          Case{Digits::Two, 1250, "1.25K"}, Case{Digits::One, 999999, "1000K"}}) {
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
    Pass(0.8);
    Feed(engine::RawInput::Up, middle);
    EXPECT_EQ(longs, 1);
    EXPECT_EQ(clicks, 0);
    Feed(engine::RawInput::Down, middle);
    Feed(engine::RawInput::Up, middle);
    EXPECT_EQ(clicks, 1);
}

TEST_F(WidgetTest, TwoQuickTapsAreNeeded) {
    auto& button = Make<DoubleButton>("with='TouchArea' count='2' interval='0.3'");
    int fired = 0;
    button.onClick.Add(&guard, [&] { ++fired; });
    const auto tap = [&] {
        Feed(engine::RawInput::Down, middle);
        Feed(engine::RawInput::Up, middle);
    };
    tap();
    Pass(0.5);
    tap();
    EXPECT_EQ(fired, 0);
    tap();
    EXPECT_EQ(fired, 1);
}

TEST_F(WidgetTest, AFloatingButtonGoesToTheNearestEdge) {
    auto& window =
        Make<UISuspensionWindow>("with='TouchArea' width='100' height='100' anchor='Auto' boundary='50 50 50 50'");
    int clicks = 0;
    window.onClick.Add(&guard, [&] { ++clicks; });
    Feed(engine::RawInput::Down, middle);
    for (int x = 498; x <= 900; x += 40) Feed(engine::RawInput::Move, {static_cast<float>(x), 1080});
    Feed(engine::RawInput::Up, {900, 1080});
    EXPECT_EQ(window.Transform().AnchoredPosition().x, 946);
    EXPECT_EQ(clicks, 0);
}

TEST_F(WidgetTest, AHiddenAnimationEndsOnceAndSwitchedOff) {
    auto& animation = Make<SimpleAnimation>();
    animation.ScaleAnimation(0, 1);
    Pass(0.3);
    int ended = 0;
    animation.Hide([&] { ++ended; });
    Pass(0.5);
    EXPECT_EQ(ended, 1);
    EXPECT_FALSE(animation.Owner().ActiveSelf());
}

TEST_F(WidgetTest, RowsComeInOnceHoweverOftenTheyAreAsked) {
    const std::string row = "<Object with='Animator'><Clip name='Show' length='0.2'/></Object>";
    auto& rows = Make<AnimatorHelper>("", row + "<Object with='Animator'/>" + row);
    int ended = 0;
    rows.callBack = [&] { ++ended; };
    rows.Show();
    Pass(0.1);
    rows.Show();
    Pass(0.45);
    EXPECT_EQ(ended, 0);
    Pass(0.5);
    EXPECT_EQ(ended, 1);
}

TEST_F(WidgetTest, EffectsFollowTheReadersChoice) {
    auto& effect = Make<EffectHelper>();
    Pass(0.1);
    EventManager::SendEvent(EEvent::Notice_Effect, {1});
    effect.ShowOrHide(true);
    EXPECT_FALSE(effect.Owner().ActiveSelf());
    EventManager::SendEvent(EEvent::Notice_Effect, {0});
    EXPECT_TRUE(effect.Owner().ActiveSelf());
}

}  // namespace UI
