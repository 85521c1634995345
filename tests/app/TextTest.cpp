/*
 * Checks text lookup by key and language, masking of blocked words, named stopwatches and a
 * component that exists once per scene. LanguageLogic and VexTimer are called through static
 * functions, so what one call stores is there for the next, and the order of the lines within a
 * test matters. The stopwatch and singleton tests build an engine first, because the clock and the
 * scene come from it.
 */
#include <gtest/gtest.h>

#include <regex>

#include "app/helpers/Singleton.h"
#include "app/texts/BlockedTextLogic.h"
#include "app/texts/LanguageLogic.h"
#include "app/time/VexTimer.h"
#include "core/Json.h"
#include "engine/Engine.h"

extern const char builtInTexts[];

namespace {

using Language = LanguageLogic::LanguageEnum;

TEST(Texts, AreFoundByKeyAndLanguage) {
    // The entry without a key is filed under the empty key. The second "A" ends the table, so "x"
    // stays and "again" is not taken.
    LanguageLogic::ParseText(
        R"([{"key": "A", "en": "x", "fr": "y"}, {"en": "no key"}, {"key": "Hello", "en": "Hello {0}"},
        {"key": "Two", "en": "{1}"}, {"key": "Chinese", "zh_cn": "你好"}, {"key": "A", "en": "again"},
        {"key": "B", "en": "z"}])");
    EXPECT_EQ(LanguageLogic::GetText("A"), "x");
    EXPECT_EQ(LanguageLogic::GetText("A", Language::Fr), "y");
    // A language that an entry lacks gives nothing; there is no falling back to another one.
    EXPECT_EQ(LanguageLogic::GetText("A", Language::Ja), std::nullopt);
    EXPECT_EQ(LanguageLogic::GetText("Chinese"), std::nullopt);
    EXPECT_EQ(LanguageLogic::GetText(""), "no key");
    EXPECT_EQ(LanguageLogic::GetText("B"), std::nullopt);  // the table ends where a key comes again
    EXPECT_EQ(LanguageLogic::GetText("Notice_BackAgain"), "Press back again to leave");  // which the app has built in
    EXPECT_EQ(LanguageLogic::GetTextParams("Hello"), "Hello {0}");
    EXPECT_EQ(LanguageLogic::GetTextParams("Hello", {"Ines"}), "Hello Ines");
    EXPECT_EQ(LanguageLogic::GetTextParams("Hello", {7}), "Hello 7");
    // "{1}" asks for a second argument and gets only one, so the text comes back unfilled instead
    // of throwing.
    EXPECT_EQ(LanguageLogic::GetTextParams("Two", {"one"}), "{1}");

    // Neither broken JSON nor JSON that is no array may replace the table loaded above.
    for (const char* damaged : {"", "[{", "{}", "5"}) LanguageLogic::ParseText(damaged);
    EXPECT_EQ(LanguageLogic::GetText("A"), "x");
}

TEST(Texts, WhatSaysThatAPlaceIsSavedHasAnotherTextForWhenItIsNot) {
    const std::regex claim("(place|story|stories) (is|are) saved");
    const core::Json texts = core::Json::Parse(builtInTexts);
    int claims = 0;
    for (const core::Json& each : texts.Items()) {
        if (!std::regex_search(each.GetText("en"), claim)) continue;
        EXPECT_TRUE(LanguageLogic::GetText(each.GetText("key") + "NotKept")) << each.GetText("key");
        ++claims;
    }
    // Without this the test would also pass if the pattern matched no text at all.
    EXPECT_GT(claims, 0);
}

TEST(Words, AreMaskedWhereTheyStand) {
    BlockedTextLogic words;
    // Both "abc" and "AB" fit in "xABcx", yet only two letters are masked: the shorter word wins.
    // Entries with no word or an empty one mask nothing.
    words.Load(R"([{"word": "abc"}, {"word": "AB"}, {"nothing": 1}, {"word": ""}, {"word": "bad"}, {"word": "über"}])");
    // An object in place of a list leaves the words loaded before in force.
    words.Load(R"({"word": "bad"})");
    const std::pair<std::string, std::string> cases[] = {{"xABcx", "x**cx"},   {"Bad Word", "*** Word"},
                                                         {"5 * 5", "5 * 5"},   {"İÜBERİ bad😀", "İ****İ ***😀"},
                                                         {"badbad", "******"}, {"", ""}};
    for (const auto& [text, masked] : cases) {
        EXPECT_EQ(words.DetectionOfBlockedText(text), masked);
        // "5 * 5" has a star of its own and still counts as free of blocked words.
        EXPECT_EQ(words.HaveBlockedText(text), text != masked);
    }
    EXPECT_EQ(words.DetectionOfInput("Héllo 你好! \\ / `\"'"), "Hllo !   \"'");
    // Curly quotation marks are turned into plain ones, while other signs outside ASCII are
    // dropped.
    EXPECT_EQ(words.DetectionOfInput("“Don’t”"), "\"Don't\"");
    EXPECT_TRUE(words.DetectionOfKeyWords("well…"));
    EXPECT_FALSE(words.DetectionOfKeyWords("well..."));
}

TEST(Stopwatches, MeasureByName) {
    auto clock = std::make_shared<core::ManualClock>();
    engine::Engine engine({.clock = clock});
    // A watch that was not begun measures 0, and a tick does not create it.
    EXPECT_EQ(VexTimer::End("step"), 0);
    VexTimer::AddNowTick("step", "half");
    EXPECT_FALSE(VexTimer::IsHas("step"));
    VexTimer::Begin("step");
    EXPECT_EQ(VexTimer::GetBeginTicks("step"), 621'355'968'000'000'000);
    // Time moves only here: 1.5 seconds are measured as 1500, so End counts in milliseconds.
    clock->Advance(1.5);
    EXPECT_DOUBLE_EQ(VexTimer::End("step"), 1500);
    VexTimer::AddNowTick("step", "half");
    VexTimer::Begin("step");
    EXPECT_DOUBLE_EQ(VexTimer::End("step"), 0);
    // The clock stood still between the tick and the second Begin, so both have the same time. The
    // tick also outlives that Begin.
    EXPECT_EQ(VexTimer::GetTickTicks("step", "half"), VexTimer::GetBeginTicks("step"));
    VexTimer::Remove("step");
    EXPECT_FALSE(VexTimer::IsHas("step"));
}

class OnlyOne : public SceneSingleton<OnlyOne> {
    CLASS_TYPE(OnlyOne)
};
CLASS_MEMBERS(OnlyOne, engine::Component)

TEST(SceneSingleton, IsMadeAgainAfterItsObjectWasDestroyed) {
    engine::Engine engine({});
    OnlyOne* const first = OnlyOne::Instance();
    EXPECT_EQ(OnlyOne::Instance(), first);
    EXPECT_EQ(first->Name(), "OnlyOne");
    first->Owner().Destroy();
    OnlyOne* const second = OnlyOne::Instance();
    EXPECT_NE(second, first);
    // No step of the engine lies between Destroy and this count, and the destroyed one is already
    // left out.
    EXPECT_EQ(engine.scene.Root().GetAll<OnlyOne>().size(), 1u);
}

}  // namespace
