/*
 * Checks the JSON reader, its messages, the lenient getters and the value type itself. Parse
 * throws JsonError with line and column, while the getters fall back to a default and do not
 * throw. Copies act as separate values. Limits on depth and memory turn hostile or runaway data
 * into errors.
 */
#include "core/Json.h"

#include <gtest/gtest.h>

using core::Json;
using core::JsonError;

namespace {

TEST(Json, IsReadAndWrittenBack) {
    // Output is plain ASCII, with other signs as escapes in capital hex digits. Half of a
    // surrogate pair becomes U+FFFD. A whole number beyond 64 bits turns into a double, and a
    // double keeps its ".0" so that it is read back as one. For a repeated key the last value
    // counts, at the place of the first. A byte order mark at the start is skipped.
    const std::pair<const char*, const char*> cases[] = {
        {R"( {"b" : [ 1 , -2.50 , true , null ] , "a" : {} , "c":[]} )", R"({"b":[1,-2.5,true,null],"a":{},"c":[]})"},
        {R"("\u00e9\n\/\"\\ \ud83d\ude00 é")", R"("\u00E9\n/\"\\ \uD83D\uDE00 \u00E9")"},
        {R"("\b\t\n\u000b\f\r\u007f")", R"("\b\t\n\u000B\f\r\u007F")"},
        {R"("cut \ud83d")", R"("cut \uFFFD")"},
        {R"(["\\ud83d","\ude00\ud83d\ude00"])", R"(["\\ud83d","\uFFFD\uD83D\uDE00"])"},
        {"[3.0,100000.0,1e300,0.1,0.30000000000000004,-0.0]", "[3.0,100000.0,1E+300,0.1,0.30000000000000004,0.0]"},
        {"[1e-999]", "[0.0]"},
        {"[2147483647,2147483648,-9223372036854775808,18446744073709551616]",
         "[2147483647,2147483648,-9223372036854775808,18446744073709551616.0]"},
        {R"({"a":1,"b":2,"a":3})", R"({"a":3,"b":2})"},
        {"\xEF\xBB\xBF\"longer than what fits inside\"", R"("longer than what fits inside")"},
    };
    for (const auto& [text, expected] : cases) EXPECT_EQ(Json::Parse(text).ToJson(), expected);
}

TEST(Json, TellsNumbersApart) {
    // 2147483648 is one more than an int holds, so it becomes a Long; the point alone makes 1.0 a
    // Double.
    const Json json = Json::Parse("[1,2147483648,1.0]");
    EXPECT_EQ(json[0].GetKind(), Json::Kind::Int);
    EXPECT_EQ(json[1].GetKind(), Json::Kind::Long);
    EXPECT_EQ(json[2].GetKind(), Json::Kind::Double);
}

TEST(Json, FaultsNameTheirPlace) {
    // Lines and columns count from 1. A fault is told where it arose, not where the reader got
    // stuck: in "[1\n2]" the comma is missed right behind the 1, and a text without an end is
    // placed at its opening mark. Of the 100,000 brackets the 201st is refused, before the nesting
    // can use up the stack.
    const std::pair<std::string, const char*> cases[] = {
        {"{\n  \"a\": 1,\n  \"b\" 2\n}", "line 3, column 7: a colon is missing after \"b\""},
        {"", "line 1, column 1: the text ends"},
        {"[1] x", "line 1, column 5: "},
        {"[1\n2]", "line 1, column 3: a comma or ] is missing"},
        {"{\"a\":1,\n}", "line 1, column 7: this comma is one too many"},
        {"{\"a\":1,b:2}", "line 1, column 8: the name"},
        {"{“a”:1}", "line 1, column 2: “ is no quotation mark here: write \""},
        {"{\"a\":\u200B1}", "line 1, column 6: the sign U+200B"},
        {"[1]\n\u00A0", "line 2, column 1: the sign U+00A0"},
        {"{\"a\":1 // one", "line 1, column 8: JSON has no comments"},
        {"{\"a\":\"one”,\n\"b\":\"two\"}", "line 1, column 6: this text does not end: write \" behind it"},
        {"[\"one\ntwo\",tru]", "line 2, column 6: this is no value"},
        {"[tru]", "line 1, column 2: "},
        {"-", "line 1, column 2: a digit"},
        {"01", "line 1, column 2: "},
        {"1e999", "line 1, column 1: this number is too large"},
        {std::string(100000, '['), "line 1, column 201: more than 200"},
        {"[\"a\\\"]", "line 1, column 2: this text does not end"},
        {"\"\\u12x4\"", "line 1, column 2: "},
        {"\"\\ud83d\\u1", "line 1, column 2: "},
        {"\"\\", "line 1, column 2: "},
    };
    for (const auto& [text, place] : cases) {
        try {
            Json::Parse(text);
            ADD_FAILURE() << text.substr(0, 20);
        } catch (const JsonError& error) {
            // The message has to begin with the place, hence the 0; some cases give only the start
            // of it.
            EXPECT_EQ(std::string(error.what()).find(place), 0u) << error.what();
        }
    }
}

TEST(Json, ASmallTextCannotFillTheMemory) {
    // Three bytes for each empty array make three million values, which take far more memory than
    // the text.
    std::string many = "[";
    while (many.size() < 9'000'000) many += "[],";  // packed, it takes some kilobytes
    EXPECT_THROW(Json::Parse(many + "0]"), JsonError);
}

TEST(Json, ReadingNeverFails) {
    const Json json = Json::Parse(R"({"text":"12","part":12.5,"whole":7.0,"large":5000000000,"yes":true,"said":"true",
                                      "none":null,"list":[1],"decimal":"0.25"})");
    // For each key, what the getters return; -1 is the default passed to the two for numbers.
    struct Case {
        const char* key;
        int number;
        double decimal;
        const char* text;
        bool truth;
    };
    // Texts that hold a number are converted, so "12" gives 12, but "0.25" gives no int. 7.0 is
    // whole and passes as 7, while 12.5 and 5000000000 do not fit an int and give the default.
    // Only a real true counts as true, not the text "true".
    const Case cases[] = {
        {"text", 12, 12, "12", false},       {"part", -1, 12.5, "12.5", false},       {"whole", 7, 7, "7", false},
        {"yes", -1, -1, "True", true},       {"large", -1, 5e9, "5000000000", false}, {"said", -1, -1, "true", false},
        {"none", -1, -1, "", false},         {"missing", -1, -1, "", false},          {"list", -1, -1, "[1]", false},
        {"decimal", -1, .25, "0.25", false},
    };
    for (const Case& each : cases) {
        EXPECT_EQ(json.GetInt(each.key, -1), each.number) << each.key;
        EXPECT_EQ(json.GetDouble(each.key, -1), each.decimal) << each.key;
        EXPECT_EQ(json.GetText(each.key), each.text) << each.key;
        EXPECT_EQ(json.GetBool(each.key), each.truth) << each.key;
    }
    // Find is the way to tell a null that is there from a missing member; the getters treat both
    // alike.
    EXPECT_NE(json.Find("none"), nullptr);
    EXPECT_EQ(json.Find("missing"), nullptr);
    // Looking up something in a missing value gives null again, so long chains need no checks.
    EXPECT_TRUE(json["list"][0]["deeper"][3].IsNull());
}

TEST(Json, CopiesChangeApart) {
    Json first = Json::Parse(R"({"data":{"books":[1,2]}})");
    // The copy must not see the changes made to the nested list afterwards.
    const Json second = first;
    first.At("data").At("books").Add("three");
    first.At("data").Set("more", 4.0);
    EXPECT_EQ(first.ToJson(), R"({"data":{"books":[1,2,"three"],"more":4.0}})");
    EXPECT_EQ(second.ToJson(), R"({"data":{"books":[1,2]}})");
    // The old value must not be released before its part has been taken over.
    first = first["data"]["books"];  // a part of itself
    EXPECT_EQ(first, Json::Array({1, 2, "three"}));
}

TEST(Json, WhatLiesTooDeepInItselfIsAnErrorAndNoCrash) {
    Json deep;
    // Arrays and objects take turns, so both kinds are nested. Building and destroying 200,000
    // levels has to work as well, without a call inside a call for each.
    for (int i = 0; i < 200000; ++i) deep = i % 2 ? Json::Array({std::move(deep)}) : Json::Object({{"in", deep}});
    const Json same = deep;
    EXPECT_THROW(deep.ToJson(), JsonError);
    // Even a comparison with its own copy goes by depth and throws.
    EXPECT_THROW(static_cast<void>(deep == same), JsonError);
}

TEST(Json, LargeObjectsKeepOrderAndFindTheirMembers) {
    Json json;
    for (int i = 0; i < 1000; ++i) json.Set("key" + std::to_string(i), i);
    EXPECT_TRUE(json.Remove("key5"));
    EXPECT_FALSE(json.Remove("key5"));
    json.Set("key7", "seven");
    ASSERT_EQ(json.Count(), 999u);
    // Removing "key5" moves the later ones up, so index 5 now holds "key6".
    EXPECT_EQ(json.Members()[5].key, "key6");
    // Setting an existing key replaces its value and adds no member, so the count stays 999.
    EXPECT_EQ(json.GetText("key7"), "seven");
    EXPECT_EQ(json.GetInt("key999"), 999);
    EXPECT_EQ(json.GetInt("key5", -1), -1);
    EXPECT_EQ(Json::Parse(json.ToJson()), json);
}

}  // namespace
