// The text that the generators wrote during the build, and the older library: two more ways to the same results.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "bridge/Lamp.h"
#include "hotfix/ScriptManager.h"
// After the declarations of its types.
#include "LampBridge.inc"

namespace {

using namespace Quelba;
using testing::HasSubstr;

// Gives the tests here one script runtime and a way to run a line of script in it. Run makes a new
// lamp for each text, so what one text does to its lamp does not reach the next.
class Generated : public testing::Test {
protected:
    Generated() {
        // The reference script is already bound when this body starts, from the pointer as it
        // stood once manager had been constructed.
        manager.Init();
        QuelbaType::QuelbaTypeFactory::Initialize(script);
    }

    // The result as text, or the error.
    std::string Run(const std::string& text) {
        try {
            return script.LoadString("var Lamp = _G['Hall.Lamp']; var lamp = Lamp(4); " + text).ToUtf8();
        } catch (const ScriptError& error) {
            // An error comes back as ordinary text, so two runs can be compared by their failures
            // just as by their results.
            return error.Message();
        }
    }

    ScriptManager manager;
    Script& script = *ScriptManager::script;
};

TEST_F(Generated, ATableGivesWhatTheRegistryGives) {
    const char* const scripts[] = {
        "return lamp.oil + lamp.wicks + Lamp.made",
        "lamp.light = 90; lamp.name = 'torch'; return lamp.name + lamp.oil + lamp.Owner()",
        "lamp.hours.Add(5); return lamp.hours[2]",
        "return lamp.Fill(1) + lamp.Fill('a') + lamp.Sum() + lamp.Sum(1, 2, 3)",
        "var box = {value = 8}; lamp.Halve(box); return box.value",
        "return lamp + Lamp(2)",
        "return Lamp().oil",
        "return lamp.onLit == null",
        "lamp.oil = 'much'",
        "return Lamp.oil",
        "lamp.Fill([])",
        "lamp.Drop()",
        "Lamp('a', 'b')",
    };
    // These results have to be taken before the generated class is registered below, or the loop
    // would compare the table with itself.
    std::vector<std::string> usual;
    for (const char* each : scripts) usual.push_back(Run(each));
    // One result is fixed by hand, for if all the texts failed alike, before and after, the
    // comparison would still hold.
    EXPECT_EQ(usual[0], "7");

    TypeManager::SetFastReflectClass(&Hall::Lamp::StaticType(), std::make_shared<QuelbaClass_Hall_Lamp>());
    QuelbaType::QuelbaTypeFactory::Initialize(script);
    for (std::size_t i = 0; i < usual.size(); ++i) EXPECT_EQ(Run(scripts[i]), usual[i]) << scripts[i];
    // These two name the class in the message. wicks can be read, as the first text shows, but
    // setting it ends like an unknown name.
    EXPECT_THAT(Run("return lamp.secret"), HasSubstr("Hall.Lamp [GetValue] 找不到变量 : secret"));
    EXPECT_THAT(Run("lamp.wicks = 2"), HasSubstr("Hall.Lamp [SetValue] 找不到变量 : wicks"));
}

TEST_F(Generated, AFactoryMakesTheListedDelegatesOnly) {
    // Both generated forms run on the same script, one after the other, and have to give the same
    // answers.
    for (const auto initialize :
         {table::QuelbaDelegateFactoryGenerated::Initialize, chain::QuelbaDelegateFactoryGenerated::Initialize}) {
        initialize(script);
        EXPECT_EQ(Run("return lamp.Ask((oil) => { return oil == 4 })"), "true");
        EXPECT_EQ(Run("return lamp.Call((name, part) => { return name.length() + part })"), "4.5");
        // What a callback returns is converted to a number: '12' counts as 12 and true as 1, which
        // makes 13.
        EXPECT_EQ(Run("return lamp.Count(() => { return '12' }) + lamp.Count(() => { return true })"), "13");
        EXPECT_THAT(Run("lamp.Never(() => {})"), HasSubstr("Delegate Type is not found : "));
    }
}

TEST_F(Generated, TheOlderLibraryComesWhenAskedFor) {
    EXPECT_EQ(Run("return array == null && is_bool == null"), "true");
    // Array.add goes first, so array.add below has to work without it. The result is dropped; a
    // failed load shows in the cases.
    Run("Array.add = null; _SCRIPT.LoadLibraryV1()");
    // The order matters: the last case loads the library again, which drops array.mine. Insert
    // puts each value at the same index, so 'a' and then 'b' at 0 give b,a,1. The third argument
    // of substring is a length: 1 from index 1 gives "b".
    const std::pair<const char*, const char*> cases[] = {
        {"return is_bool(true) && typeOf([]) == Array && tostring(1) == '1'", "true"},
        {"return is_double(array.count([1, 2, 3]))", "true"},
        {"var list = array.add([], 1, 2, 3); return array.pop(list) + '|' + list.join(',')", "1|2,3"},
        {"return array.insert([1], 0, 'a', 'b').join(',')", "b,a,1"},
        {"return string.substring('abc') + string.substring('abc', 1) + string.substring('abc', 1, 1)", "abcbcb"},
        {"return string.split('a b', ' ').join('|') + string.split('a b').join('|') + string.split('').length()",
         "a|ba b0"},
        {"return string.format('{}+{}', 1, 2) + string.cs_format('{0}', 3) + string.indexof('abab', 'a', 1)", "1+232"},
        {"var map = table.remove({a = 1, b = 2, c = 3}, 'a', 'b'); return table.count(map) + table.keys(map)[0]", "1c"},
        {"array.mine = 1; _SCRIPT.LoadLibraryV1(); return array.mine", "null"},
    };
    for (const auto& [text, result] : cases) EXPECT_EQ(Run(text), result) << text;
    EXPECT_THAT(Run("array.removeat([1], 5)"), HasSubstr("RemoveAt 索引小于0或超过最大值 index : 5"));
    for (const char* wrong : {"string.length(5)", "string.substring(5)", "array.first()", "table.count([])"})
        EXPECT_THAT(Run(wrong), HasSubstr("CallFunction [Quelba.LibraryV1.")) << wrong;
}

}  // namespace
