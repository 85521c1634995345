/*
 * Tests the small helpers for time, records, texts, scene objects, files and members by name,
 * mostly as tables of an input and the wanted result. The fixture gives each test an engine with a
 * clock that stands still until the test moves it. Singletons keep state between calls, so they
 * are ended after each test, and also within one to imitate a restart of the app.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>

#include "app/helpers/CommonFunc.h"
#include "app/helpers/Extensions.h"
#include "app/helpers/FileUtils.h"
#include "app/helpers/ReflectionUtils.h"
#include "app/helpers/Util.h"
#include "app/time/CurDayManager.h"
#include "app/time/TimeUtils.h"
#include "core/Digest.h"
#include "core/TemporaryFolder.h"
#include "engine/Engine.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"

namespace {

using core::Json;
using testing::ElementsAre;

// Counts as UTC; the offsets of the clock are applied later by the code under test.
core::Time At(int year, unsigned month, unsigned day, int hour = 0, int minute = 0) {
    return std::chrono::sys_days(std::chrono::year(year) / month / day) + std::chrono::hours(hour) +
           std::chrono::minutes(minute);
}

// The order of declaration differs from the order of the values on purpose, so that the test for
// records can show which of them an index follows.
ENUM_TYPE(Rank, High = 9, Low = 0, Middle = 5)

class Helpers : public testing::Test {
protected:
    // Runs before the members are destroyed, so the singletons end while the engine and its clock
    // still exist.
    ~Helpers() override { Singletons::End(); }

    void Set(core::Time now) { clock->now = now; }

    std::shared_ptr<core::ManualClock> clock = std::make_shared<core::ManualClock>();
    engine::Engine engine{{.clock = clock}};
};

TEST_F(Helpers, TimesAsText) {
    using Common::TimeUtils;
    Set(At(2026, 12, 26, 9, 30));
    // The two offsets serve different functions: the zone turns 09:30 into the 11:30 of ToString,
    // while the local one, 15 hours, moves the day to the 27th for GetDateTimeByHHMM.
    clock->zoneOffset = std::chrono::hours(2);
    clock->localOffset = std::chrono::hours(15);  // tomorrow already
    const std::int64_t now = Utils::TimeUtils::Ticks();
    constexpr std::int64_t minute = 60'000, hour = 60 * minute, day = 24 * hour;
    // Remaining takes a start and a length in milliseconds. It picks the unit first and then
    // rounds, so a day less 1 ms is 24 hours. Halves go to the even number: 1.5 days and 2.5 days
    // both give 2, and half a minute gives 0. Times that are over stay in minutes, however long
    // ago.
    const std::pair<std::string, std::string> cases[] = {
        {TimeUtils::FormatBy_HHMMSS(3661), "01:01:01"},
        {TimeUtils::FormatBy_HHMMSS(3661, false), "01:01"},
        {TimeUtils::FormatBy_HHMMSS(-5), "00:00:00"},
        {TimeUtils::FormatBy_HHMMSS(360000), "100:00:00"},
        {TimeUtils::GetRemainTime(3599, false).value(), "59:59"},
        {TimeUtils::GetRemainTime(3600, false).value(), "01:00:00"},
        {TimeUtils::GetRemainTime(-1, true).value(), "00:00"},
        {TimeUtils::GetRemainTime(-1, false).value_or("nothing"), "nothing"},
        {Utils::TimeUtils::Remaining(now + 5 * hour, 0), "5 hour(s)"},
        {Utils::TimeUtils::Remaining(now, 36 * hour), "2 day(s)"},
        {Utils::TimeUtils::Remaining(now, 60 * hour), "2 day(s)"},
        {Utils::TimeUtils::Remaining(now, day - 1), "24 hour(s)"},
        {Utils::TimeUtils::Remaining(now, 3 * minute / 2), "2 min(s)"},
        {Utils::TimeUtils::Remaining(now, minute / 2), "0 min(s)"},
        {Utils::TimeUtils::Remaining(now - 2 * day, 0), "-2880 min(s)"},
        {Utils::TimeUtils::ToString(now), "Dec 26, 2026 11:30  AM"},
        {Utils::TimeUtils::ToString(At(2025, 9, 5, 22, 5)), "Sep 6, 2025 12:05  AM"},
        {Utils::TimeUtils::ToString(At(2025, 9, 5, 10, 5)), "Sep 5, 2025 12:05  PM"},
        {TimeUtils::DateTime2DateTimeStr(TimeUtils::DateTimeStr2DateTime("2024-02-29 23:59:01")),
         "2024-02-29 23:59:01"},
        {TimeUtils::DateTime2DateTimeStr(TimeUtils::DateTimeStr2DateTime("2024/3/1")), "2024-03-01 00:00:00"},
        {TimeUtils::DateTime2DateTimeStr(TimeUtils::GetDateTimeByHHMM("07:45")), "2026-12-27 07:45:00"},
    };
    for (const auto& [text, wanted] : cases) EXPECT_EQ(text, wanted);
    // One text for each kind of error: empty, no date, a day that the year lacks, an hour out of
    // range, and rest behind the date.
    for (const char* wrong : {"", "soon", "2025-02-29", "2025-01-01 25:00:00", "2025-01-01 x"})
        EXPECT_THROW(TimeUtils::DateTimeStr2DateTime(wrong), std::invalid_argument) << wrong;
    // With one argument the result is in seconds, not text, and keeps its sign.
    EXPECT_FLOAT_EQ(Utils::TimeUtils::Remaining(now - 1500), -1.5f);
    // A server may send any number.
    EXPECT_GT(Utils::TimeUtils::Remaining(std::numeric_limits<std::int64_t>::max()), 1e9f);
}

TEST_F(Helpers, ARepeatedActionWaitsItsTime) {
    using Common::TimeUtils;
    EXPECT_TRUE(TimeUtils::CheckFreq("send", 1000));
    clock->Advance(1);
    // Changes the wall clock alone. The wait is measured by the other time, which has moved 1 s,
    // and exactly 1000 ms is not yet enough.
    clock->now -= std::chrono::hours(5);  // the reader sets the clock back
    EXPECT_FALSE(TimeUtils::CheckFreq("send", 1000));
    // Each name has a wait of its own.
    EXPECT_TRUE(TimeUtils::CheckFreq("like", 1000));
    clock->Advance(0.001);
    EXPECT_TRUE(TimeUtils::CheckFreq("send", 1000));
}

TEST_F(Helpers, PeriodicCallsKeepTheRestAndEndWithTheirOwner) {
    using Common::TimeUtils;
    // Sets the time directly instead of ticking, so a single run can skip several periods.
    const auto run = [&](double time) {
        engine.time.app = time;
        TimeUtils::Run();
    };
    int calls = 0, others = 0;
    auto owner = std::make_unique<CurDayData>();
    // Kept as one object because registering the same one again changes its period and doesn't add
    // a second call.
    const TimeUtils::Action action([&] { ++calls; });
    TimeUtils::Register(owner.get(), 5, action);
    TimeUtils::Register(owner.get(), 1, action);  // the period of now
    TimeUtils::Register(
        owner.get(), 1, [&] { ++others, TimeUtils::RemoveActionByStr(owner.get(), "once"); }, "once");
    run(0);
    // Two periods of 1 s are made up for at once and 0.5 s is kept, so the run at 3 is due again.
    // The other action removes itself in its first call but still gets the second one that was
    // due.
    run(2.5);
    EXPECT_EQ(calls, 2);
    EXPECT_EQ(others, 2);
    run(3);
    EXPECT_EQ(calls, 3);
    EXPECT_EQ(others, 2);
    // The registration doesn't keep its owner alive, and it ends with it: six more seconds bring
    // no call.
    owner.reset();
    run(9);
    EXPECT_EQ(calls, 3);
    // There is no owner here and the period is zero.
    EXPECT_THROW(TimeUtils::Register(nullptr, 0, action), std::invalid_argument);
}

TEST_F(Helpers, PeriodicCallsOfOneOwnerRunOneAfterTheOther) {
    std::string order;
    // The owner is the first letter, so a1 and a2 belong together and run before b1, although b1
    // was registered between them.
    for (const std::string name : {"a1", "b1", "a2"})
        Common::TimeUtils::Register(name.substr(0, 1), 1, [&, name] { order += name; });
    for (const double time : {0, 1}) {
        engine.time.app = time;
        Common::TimeUtils::Run();
    }
    EXPECT_EQ(order, "a1a2b1");
}

TEST_F(Helpers, CountsOfADayBeginAnewTheNextDay) {
    const auto read = [](const char* key) {
        Singletons::End();  // the app was started again
        // A value that no function writes, so a 0 below shows that the count was really set.
        int count = -1;
        CurDayManager::ReadCurDayDataInt(key, count);
        return count;
    };
    Set(At(2026, 3, 5, 12));
    CurDayManager::SaveCurDayDataInt("advert", 3);
    // The record holds the day of the month and the count as text.
    EXPECT_EQ(engine.settings.GetText("advert"), R"({"curday":5,"paramInt1":"3"})");
    EXPECT_EQ(read("advert"), 3);
    Set(At(2026, 3, 6));
    EXPECT_EQ(read("advert"), 0);
    // Moves the local time back to 23:00 on the 5th. The count is there again, so reading it on
    // the 6th didn't overwrite the record.
    clock->localOffset = std::chrono::hours(-1);  // still the 5th where the reader is
    EXPECT_EQ(read("advert"), 3);
    // The local day is still the 5th, so the last text has the right day and gives 0 just because
    // its count is no number.
    for (const char* damaged : {"{", "7", R"({"paramInt1":"3"})", R"({"curday":5,"paramInt1":"x"})"}) {
        engine.settings.SetText("advert", damaged);
        EXPECT_EQ(read("advert"), 0) << damaged;
    }
}

TEST_F(Helpers, FieldsOfRecords) {
    const Json json =
        Json::Parse(R"({"second":1,"beyond":5,"name":"Middle","wrong":"middle","real":1.0,"long":5000000000,
        "red":"ff0000","short":"#0f08","none":"","bad":"zz","list":"a,,b","array":["x",2,null]})");
    // A number is an index into the values in rising order, Low 0, Middle 5, High 9, so 1 is
    // Middle. The 5 is beyond the end and isn't taken as a value. Names must match in case, and
    // what can't be used gives Low.
    const std::pair<const char*, Rank> ranks[] = {
        {"second", Rank::Middle}, {"beyond", Rank::Low}, {"name", Rank::Middle}, {"wrong", Rank::Low},
        {"real", Rank::Low},      {"long", Rank::Low},   {"missing", Rank::Low}};
    for (const auto& [key, wanted] : ranks) EXPECT_EQ(Extensions::GetEnum<Rank>(json, key), wanted) << key;

    // The 0.5 passed below is the opacity for an empty text alone: six digits are opaque, a
    // missing field is opaque white, and a wrong text is fully clear. In the short form each digit
    // is doubled, so the last 8 is 0x88.
    const std::pair<const char*, engine::Color> colors[] = {{"red", {1, 0, 0, 1}},
                                                            {"short", {0, 1, 0, 0x88 / 255.f}},
                                                            {"none", {1, 1, 1, 0.5f}},
                                                            {"missing", {1, 1, 1, 1}},
                                                            {"bad", {0, 0, 0, 0}}};
    for (const auto& [key, wanted] : colors) EXPECT_EQ(Extensions::GetColor(json, key, 0.5f), wanted) << key;

    // GetStrings leaves empty parts out, while ToStringList keeps them, even the one behind the
    // last comma. An empty text has no parts at all.
    EXPECT_THAT(Extensions::GetStrings(json, "list", ','), ElementsAre("a", "b"));
    EXPECT_THAT(Extensions::ToStringList("a,,b,", ','), ElementsAre("a", "", "b", ""));
    EXPECT_THAT(Extensions::ToStringList("", ','), ElementsAre());
    EXPECT_THAT(Extensions::ToNumberList("1, 2,x,,-3"), ElementsAre(1, 2, -3));
    std::vector<std::string> texts{"first"};
    // Adds to what the list already holds, with numbers as text and null as an empty one. A field
    // that is no array returns false and leaves the list alone.
    EXPECT_TRUE(Extensions::GetJsonList(json, "array", texts));
    EXPECT_FALSE(Extensions::GetJsonList(json, "list", texts));
    EXPECT_THAT(texts, ElementsAre("first", "x", "2", ""));

    const std::map<std::string, int> map{{"a", 1}, {"b", 2}};
    // A missing key, an index outside the range and an empty list give 0 and no exception.
    EXPECT_THAT((std::vector{Extensions::GetValue(map, "b"), Extensions::GetValue(map, "c"), Extensions::Begin(map),
                             Extensions::End(map), Extensions::GetValueByIndex(map, 2),
                             Extensions::GetValueByIndex(std::vector{7, 8}, -1), Extensions::End(std::vector<int>{})}),
                ElementsAre(2, 0, 1, 2, 0, 0, 0));
    // Cuts and doesn't round: 999,999 stays 999k and 2,500,000 is 2m.
    EXPECT_THAT((std::vector{Extensions::NumberToString(999), Extensions::NumberToString(999'999, 2),
                             Extensions::NumberToString(2'500'000)}),
                ElementsAre("999", "999k+", "2m+"));
}

TEST_F(Helpers, AnImageShowsWhatItWasAskedForLast) {
    auto& object = engine::SceneObject::Create("row");
    auto& image = object.Add<engine::Image>();
    const auto picture = [] { return std::make_shared<const engine::Sprite>(); };
    const engine::SpriteRef first = picture(), second = picture();
    // Each call makes a function that will deliver the picture later, and a newer request for the
    // same image makes the older function ineffective.
    const auto showFirst = Extensions::ShowOn(image, "first"), showSecond = Extensions::ShowOn(image, "second");
    showSecond(second);
    showFirst(first);
    EXPECT_EQ(image.GetSprite(), second);
    // An empty address loads nothing and leaves the picture, but it still counts as the latest
    // request, so the delivery below is ignored.
    Extensions::LoadSpriteByUrl(image, "");
    showSecond(first);
    EXPECT_EQ(image.GetSprite(), second);
    object.Destroy();
    // The image is gone by now, and a late delivery must notice that.
    showSecond(first);
}

TEST_F(Helpers, ALongTextEndsInItsRectangle) {
    engine::Fonts::Load(BINARY_DIR "/assets/fonts");
    auto& object = engine::SceneObject::Create("label");
    object.Transform().SetSizeDelta({400, 120});
    auto& label = object.Add<engine::Label>();
    label.SetRich(true);
    std::string text = "<b>Bold</b>";
    Extensions::SetTextWithEllipsis(label, text);
    // The text fits, yet its tags are removed although the label is rich.
    EXPECT_EQ(label.Text(), "Bold");
    for (int i = 0; i < 50; ++i) text += " and on it goes";
    Extensions::SetTextWithEllipsis(label, text);
    EXPECT_LE(label.Lines().Size().y, 120);
    EXPECT_LT(label.Text().size(), text.size() / 2);
    // The layout itself hides nothing, so the dots that end the text are really visible.
    EXPECT_EQ(label.Lines().VisibleBytes(), label.Text().size());
    EXPECT_THAT(label.Text(), AllOf(testing::StartsWith("Bold and on"), testing::EndsWith("...")));
}

// There are no three letters to take away.
TEST_F(Helpers, OneOrTwoLettersAreNotCut) {
    engine::Fonts::Load(BINARY_DIR "/assets/fonts");
    auto& object = engine::SceneObject::Create("label");
    auto& label = object.Add<engine::Label>();
    label.SetMaxLines(1);
    // In a width of 5 even one W is too wide, and it must still be left as it is.
    for (const float width : {5, 40}) {
        object.Transform().SetSizeDelta({width, 40});
        // The last text has two letters but six bytes, so the length has to be counted in letters.
        for (const std::string text : {"", "W", "WW", "好好"}) {
            Extensions::SetTextWithEllipsis(label, text);
            EXPECT_EQ(label.Text(), text) << width;
        }
    }
}

TEST_F(Helpers, ObjectsAreFoundByTheirDepth) {
    const auto make = [](const char* name, engine::SceneObject* parent = nullptr) {
        return &engine::SceneObject::Create(name, parent);
    };
    engine::SceneObject* const top = make("top");
    engine::SceneObject* const a = make("a", top);
    engine::SceneObject* const deep = make("x", make("inner", a));
    engine::SceneObject* const later = make("x", make("b", top));
    using Common::Util;
    // The number limits how many levels are searched: 1 means the direct children, and 0 finds
    // nothing.
    EXPECT_EQ(Util::FindDeepChild(top, "x", 1), nullptr);
    EXPECT_EQ(Util::FindDeepChild(top, "x", 2), later);
    // Without a limit the first branch is searched to its bottom before the next, so the match on
    // level 3 under a wins over the one on level 2 under b.
    EXPECT_EQ(Util::FindDeepChild(top, "x"), deep);
    engine::SceneObject* const direct = make("x", top);
    // Direct children are looked at before any branch, so this one wins although it was added
    // last.
    EXPECT_EQ(Util::FindDeepChild(top, "x"), direct);
    EXPECT_EQ(Util::FindDeepChild(top, "x", 0), nullptr);
    // One full turn is added or taken away before the limits apply: -400 becomes -40, and 400
    // becomes 40 and is then held at 30.
    EXPECT_EQ(Util::ClampAngle(-400, -90, 90), -40);
    EXPECT_EQ(Util::ClampAngle(400, 0, 30), 30);
}

TEST_F(Helpers, CopiesKeepTheirNameAndStandWhereTheyAreAskedFor) {
    using Common::Util;
    engine::SceneObject &list = engine::SceneObject::Create("list"), &other = engine::SceneObject::Create("other");
    engine::SceneObject& row = engine::SceneObject::Create("row", &list);
    row.Transform().SetLocalPosition({5, 6, 0});
    // Given a component, it copies the whole object, returns the same component of the copy and
    // puts it beside the original.
    const engine::Image* const beside = Util::Instantiate(&row.Add<engine::Image>());
    EXPECT_EQ(list.Children().size(), 2u);
    EXPECT_EQ(beside->Name(), "row");
    EXPECT_EQ(beside->Transform().LocalPosition(), engine::Vec3(5, 6, 0));

    row.SetActive(false);
    const engine::SceneObject* const moved = Util::Instantiate(&row, &other, {1, 2, 0});
    EXPECT_EQ(moved->Parent(), &other);
    EXPECT_EQ(moved->Transform().LocalPosition(), engine::Vec3(1, 2, 0));
    // The copy takes over that the original was switched off.
    EXPECT_FALSE(moved->ActiveSelf());
    EXPECT_EQ(Util::Instantiate(nullptr, &other), nullptr);
}

TEST_F(Helpers, FilesAndTheirSums) {
    using Common::CommonFunc;
    const TemporaryFolder temporary;
    const std::string folder = temporary.path + "/helpers";
    // Either kind of slash separates folders, and empty parts are skipped, but a path that climbs
    // out of the base folder is refused.
    const std::string inner = CommonFunc::CheckAndCreateFolder("a\\b", folder);
    EXPECT_EQ(inner, folder + "/a/b");
    EXPECT_EQ(CommonFunc::CheckAndCreateFolder("/a//b/", folder), inner);
    EXPECT_THROW(CommonFunc::CheckAndCreateFolder("../out", folder), std::invalid_argument);
    FileUtils::Write(inner + "/new/file", "123456789");
    FileUtils::Write(folder + "/file", "a");

    const std::string file = inner + "/new/file";
    // FileMD5 writes each byte without a leading zero, so its text ends in db where ComputeMD5 has
    // d0b. Files that are missing give an empty text. FolderSize counts just the file directly
    // inside, 1 byte, while GetDirectorySize adds the 9 bytes further down. Sizes up to and
    // including 1024 stay in bytes.
    const std::pair<std::string, std::string> cases[] = {
        {CommonFunc::ComputeMD5(file), "25f9e794323b453885f5181f1b624d0b"},
        {CommonFunc::ComputeSHA1(file), "f7c3bc1d808e04732adf679965ccc34ca7ae3441"},
        {CommonFunc::ComputeCRC32(file), "cbf43926"},
        {CommonFunc::ComputeMD5(folder + "/none"), ""},
        {CommonFunc::ComputeMD5(folder), ""},
        {FileUtils::FileMD5(file), "25f9e794323b453885f5181f1b624db"},
        {FileUtils::FileMD5(folder + "/none"), ""},
        {FileUtils::Read(folder + "/none"), ""},
        {FileUtils::SizeFormat(1024), "1024B"},
        {FileUtils::SizeFormat(1536), "1.50KB"},
        {FileUtils::SizeFormat(5.f * 1024 * 1024), "5.00MB"},
        {FileUtils::SizeFormat(FileUtils::FolderSize(folder)), "1B"},
        {FileUtils::SizeFormat(static_cast<float>(CommonFunc::GetDirectorySize(folder))), "10B"},
        {CommonFunc::GetAssetsPath("C:\\game\\Assets\\a.txt"), "Assets/a.txt"},
        {CommonFunc::TrimPath("a/b/c"), "c"},
    };
    for (const auto& [text, wanted] : cases) EXPECT_EQ(text, wanted);

    // Without the second argument set, a folder that has content is left alone and no exception
    // leaves the call.
    FileUtils::DeleteFolder(folder, false);  // not empty: logged
    FileUtils::DeleteFolder(file, true);     // no folder
    EXPECT_TRUE(core::Files::Exists(file));
    FileUtils::DeleteFolder(folder, true);
    EXPECT_FALSE(core::Files::Exists(folder));

    // Latin letters without accents, digits and Chinese characters are ordinary; a space or an
    // accented letter is special.
    EXPECT_FALSE(CommonFunc::IsSpecialChar("Ab1中"));
    EXPECT_TRUE(CommonFunc::IsSpecialChar("a b"));
    EXPECT_TRUE(CommonFunc::IsSpecialChar("é"));
    // Asks whether there is no small letter, so an empty text and digits pass.
    EXPECT_TRUE(CommonFunc::IsUpper("") && CommonFunc::IsUpper("A1") && !CommonFunc::IsUpper("Ab"));
}

TEST_F(Helpers, MembersByName) {
    using Common::ReflectionUtils;
    CurDayData data;
    data.day = 5;
    EXPECT_EQ(ReflectionUtils::GetField<int>(&data, "CurDayData", "day"), 5);
    // A wrong type gives the default value of the type that was asked for, and no exception.
    EXPECT_EQ(ReflectionUtils::GetField<std::string>(&data, "CurDayData", "day"), "");
    EXPECT_EQ(ReflectionUtils::GetField<int>("CurDayData", "day"), 0);  // it is no static
    // The function exists but returns text, so asking for a bool gives false. A wrong argument
    // type, as in the last call, gives the default in the same way.
    EXPECT_EQ(ReflectionUtils::Call<bool>("Common.CommonFunc", "TrimPath", {std::string("a/b")}), false);
    EXPECT_EQ(ReflectionUtils::Call<std::string>("Common.CommonFunc", "TrimPath", {std::string("a/b")}), "b");
    EXPECT_EQ(ReflectionUtils::Call<std::string>("Common.CommonFunc", "TrimPath", {1}), "");
}

}  // namespace
