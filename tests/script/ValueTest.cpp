/*
 * Checks single values and the texts behind them: which kind a C++ value becomes, how it is
 * written, converted and compared, and which operations it refuses. Most of this needs no Script;
 * one is made only where members are looked up through the built-in types. The tests of texts
 * watch what is shared, since a text may be held in several places and must not change for the
 * others.
 */
#include "script/values/Value.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "script/Error.h"
#include "script/ErrorOf.h"
#include "script/Script.h"
#include "script/values/Type.h"

using namespace Quelba;

namespace {

TEST(Value, KeepsTheKindItWasMadeWith) {
    EXPECT_TRUE(ScriptValue(static_cast<const char*>(nullptr)).IsNull());
    EXPECT_TRUE(ScriptValue(static_cast<ScriptObject*>(nullptr)).IsNull());
    EXPECT_FALSE(ScriptValue(1.0) == ScriptValue(int64_t{1}));
    // Exact keeps the C++ type as a kind of its own, so an int32 is no Number and differs from an
    // int16 of the same value. CreateValue turns such a value into a double.
    EXPECT_FALSE(ScriptValue::Exact(int32_t{1}).IsNumber());
    EXPECT_EQ(ScriptValue::Exact(int32_t{-1}).ToInt32(), -1);
    EXPECT_FALSE(ScriptValue::Exact(int32_t{1}) == ScriptValue::Exact(int16_t{1}));
    EXPECT_EQ(ScriptValue::CreateValue(ScriptValue::Exact(uint32_t{7})), ScriptValue(7.0));
    EXPECT_EQ(ScriptValue("a"), ScriptValue(std::string("a")));
    EXPECT_FALSE(ScriptValue("a") == ScriptValue("A"));
}

TEST(Value, HasATextAndAJsonForm) {
    // JSON writes characters beyond ASCII as UTF-16 units, so U+1F600 becomes the pair d83d and
    // de00. The largest uint64 is put in quotes there, unlike the int64.
    const std::tuple<ScriptValue, const char*, const char*> cases[] = {
        {{}, "null", "null"},
        {true, "true", "true"},
        {3.0, "3", "3"},
        {1e20, "1E+20", "1E+20"},
        {int64_t{-7}, "-7", "-7"},
        {"a\"é\n", "a\"é\n", "\"a\\\"\\u00e9\\n\""},
        {"", "", "\"\""},
        {"\U0001F600", "\U0001F600", "\"\\ud83d\\ude00\""},
        {ScriptValue::Exact(UINT64_MAX), "18446744073709551615", "\"18446744073709551615\""},
    };
    for (const auto& [value, text, json] : cases) {
        EXPECT_EQ(value.ToUtf8(), text);
        EXPECT_EQ(value.ToJson(false)->ToUtf8(), json);
    }
}

TEST(Value, ConvertsNumbersWithHalvesToEven) {
    EXPECT_EQ(ScriptValue(2.5).ToInt32(), 2);
    EXPECT_EQ(ScriptValue(3.5).ToLong(), 4);
    EXPECT_THROW(ScriptValue(3e9).ToInt32(), OverflowException);
    EXPECT_THROW(ScriptValue(int64_t{1} << 40).ToInt32(), OverflowException);
    EXPECT_EQ(ErrorOf([] { ScriptValue("1").ToInt32(); }), "类型[String]不支持转换为 int32");
    EXPECT_EQ(ErrorOf([] { ScriptValue().ToDouble(); }), "类型[Null]不支持转换为 double");
}

TEST(Value, OrdersOnlyNumbersOfOneKind) {
    EXPECT_TRUE(ScriptValue(1.0).Less(2.0));
    EXPECT_TRUE(ScriptValue(int64_t{3}).Greater(int64_t{2}));
    // Both are numbers, but a double is not ordered against an int64; the error names the kind on
    // the left.
    EXPECT_EQ(ErrorOf([] { ScriptValue(1.0).Less(int64_t{2}); }), "【<】运算符不支持当前类型 : Number");
    EXPECT_EQ(ErrorOf([] { ScriptValue("a").Greater("b"); }), "【>】运算符不支持当前类型 : String");
}

TEST(Value, AnswersMembersThroughTheBuiltInTypes) {
    Script script;
    TextRef name = ScriptText::Intern("unit");
    // A member set on the type Number answers for each number, while a text, whose type lacks it,
    // gives null. Null has no type to ask, so it throws.
    script.TypeNumber->SetValue(*name, "kg");
    EXPECT_EQ(ScriptValue(5.0).GetValue(*name, script), "kg");
    EXPECT_TRUE(ScriptValue("text").GetValue(*name, script).IsNull());
    EXPECT_EQ(ErrorOf([&] { ScriptValue().GetValue(*name, script); }), "类型[Null]不支持获取变量 String : [unit]");
    EXPECT_EQ(ErrorOf([&] { ScriptValue().GetValueByIndex(0, script); }), "类型[Null]不支持获取变量 Index : [0]");
    EXPECT_EQ(ErrorOf([&] { ScriptValue(1.0).SetValue(*name, 1.0); }), "类型[Number]不支持设置变量 String : [unit]");
    EXPECT_EQ(ErrorOf([&] { ScriptValue(1.0).Call({}); }), "类型[Number]不支持函数调用");
}

TEST(Text, CountsUnitsAndKeepsLoneHalves) {
    TextRef face = ScriptText::FromUtf8("a\U0001F600");
    EXPECT_EQ(face->Length(), 3u);
    // The character takes two units, and one half alone is written as U+FFFD. The half itself is
    // kept, so joining both cuts gives the character back.
    EXPECT_EQ(face->Sub(1, 1)->ToUtf8(), "\uFFFD");
    EXPECT_EQ(ScriptText::Concat(*face->Sub(0, 2), *face->Sub(2, 1))->ToUtf8(), "a\U0001F600");
    EXPECT_EQ(ScriptText::FromUtf8("ü")->ToUtf8(), "ü");
    // A cut that needs one byte per unit only is the same text as one made so.
    EXPECT_TRUE(face->Sub(0, 1)->Equals(*ScriptText::FromUtf8("a")));
    EXPECT_EQ(face->Sub(0, 1)->Hash(), ScriptText::Intern("a")->Hash());
}

TEST(Text, AppendsInPlaceOnlyWhenNobodyElseSeesIt) {
    TextRef text = ScriptText::FromUtf8("ab");
    ScriptText::Append(text, "cd");
    // From here two references share the text, so the next Append has to work on a copy or the
    // other would change too.
    TextRef other = text;
    ScriptText::Append(text, *ScriptText::FromUtf8("你"));
    ScriptText::Append(text, *text);
    EXPECT_EQ(other->ToUtf8(), "abcd");
    EXPECT_EQ(text->ToUtf8(), "abcd你abcd你");
    // The hash is asked for before the Append, so one that was remembered must not outlive the
    // change.
    const uint32_t hash = text->Hash();
    ScriptText::Append(text, "!");
    EXPECT_NE(text->Hash(), hash);
    TextRef interned = ScriptText::Intern("member");
    ScriptText::Append(interned, "s");
    EXPECT_EQ(ScriptText::Intern("member")->ToUtf8(), "member");
}

TEST(Text, InternsEachTextOnce) {
    std::vector<TextRef> texts;
    for (int i = 0; i < 5000; ++i) texts.push_back(ScriptText::Intern("name" + std::to_string(i)));
    // Releasing every second reference must take those texts out of the table: below, even numbers
    // find null and odd ones the very object still held.
    for (int i = 0; i < 5000; i += 2) texts[static_cast<size_t>(i)] = nullptr;
    for (int i = 0; i < 5000; ++i) {
        TextRef made = ScriptText::FromUtf8("name" + std::to_string(i));
        EXPECT_EQ(ScriptText::FindInterned(*made), texts[static_cast<size_t>(i)].Get());
    }
}

}  // namespace
