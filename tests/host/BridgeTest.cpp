/*
 * Runs short scripts against C++ objects and checks what they see, change and are refused. The
 * types in Shop offer one member for each kind of access under test, and CLASS_MEMBERS makes them
 * known to the scripts. The fixture starts a runtime and wraps one Goods as the global goods, so a
 * test can act from either side and look from the other. Run turns a script's value or its error
 * into text to compare. Many tables share one runtime and one goods, so their rows build on what
 * earlier rows have left behind.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <map>

#include "app/EventManager.h"
#include "core/Any.h"
#include "core/Json.h"
#include "engine/scene/Math.h"
#include "hotfix/QuelbaDelegateFactoryInstance.h"
#include "hotfix/ScriptManager.h"
#include "script/Error.h"
#include "script/Script.h"
#include "script/host/MethodRedirect.h"
#include "script/host/QuelbaReflectUtil.h"
#include "script/host/TypeManager.h"

namespace Shop {

ENUM_TYPE(Size, Small = 1, Large = 2)

struct Tag {
    // A plain value that lies inside its owner as a field or a list element. Scripts must reach it
    // in place, since a change to a copy of it would be lost.
    STRUCT_TYPE(Tag)
    std::string text = "new";
    std::vector<int> days{1};
};
// The void stands where the other types name their base class, because Tag has none.
CLASS_MEMBERS(Tag, void, text, days)

class Crate : public core::Object {
    // Not related to Goods, so type checks have something to answer false to.
    CLASS_TYPE(Crate)
    int weight = 1;
};
CLASS_MEMBERS(Crate, core::Object, weight)

class Goods : public core::Object {
    CLASS_TYPE(Goods)
    CLASS_ENUM(State, New, Sold = 5)
    std::string name = "lamp";
    int price = 3;
    // Shared by all Goods of the process. A test sets it to 8 and the fixture does not put it
    // back, so no later test may count on 7.
    static inline int made = 7;
    Size size = Size::Small;
    State state = State::New;
    std::vector<int> sizes{1, 2, 3};
    std::map<std::string, int> stock{{"north", 4}};
    core::Ref<Goods> partner;
    core::Signal<int> onSold{"Goods.onSold"};
    // The only delegate here that returns a value. Assigning a script function to it is expected
    // to fail because no delegate type is found for it.
    core::Delegate<bool()> onOdd;
    const int fixed = 1;
    // A script gets only a copy of a const list, so changing it is an error while reading it
    // works.
    const std::vector<int> fixedSizes{1};
    std::vector<core::Ref<Goods>> others;
    core::Json data = core::Json::Object({{"n", 1}});
    std::uint64_t serial = 40;
    core::Delegate<void()> action;
    std::function<void()> later;
    Tag tag;
    engine::Vec2 place;
    std::vector<Tag> tags{1};
    std::map<std::string, std::map<std::string, std::string>> texts{{"Tips", {{"En", "Tips"}}}};
    std::vector<core::Any> anything{1, "two", core::Json::Object({{"n", 3}})};
    // Lists of shared_ptr accept no null, neither added alone nor as an empty place in an array
    // assigned from a script.
    std::vector<std::shared_ptr<Goods>> shelf;
    std::vector<std::shared_ptr<Crate>> crates;
    std::map<std::string, std::vector<std::shared_ptr<Crate>>> crateRows;

    // Returned by value and registered as a property, so a script that changes the result is told
    // that the change would be lost. Made also returns a copy but is a method, and there the
    // result is the script's own.
    std::vector<std::string> Labels() const { return {name}; }
    Tag Card() const { return tag; }
    // Wants the host's own list by reference. A script can pass the list itself or an object whose
    // value member holds it.
    void Restock(std::vector<int>& found) const { found.push_back(price); }
    std::vector<int> Made() const { return sizes; }
    // Raises the price after sending the event, so the price shows whether Sell went on after a
    // script that handles the event had failed.
    void Sell() {
        EventManager::SendEvent(70003);
        ++price;
    }

    int Double() const { return price * 2; }
    // Halves as whole numbers: 18 gives a price of 9, and so would 19.
    void SetDouble(int value) { price = value / 2; }
    // Changes the price as well as returning it, so a call that reaches the wrong object or runs
    // twice can be seen.
    int Add(int a, int b) { return price += a + b; }
    std::string Take(int) { return "int"; }
    std::string Take(double) { return "double"; }
    std::string Take(const std::string&) { return "text"; }
    std::string Take(Size) { return "size"; }
    // Tells the sum and how many arguments went into the rest: Sum(1, 2, 3) gives 6/2, and Sum(1)
    // gives 1/0 with an empty rest.
    std::string Sum(int first, core::Params<int> rest) {
        for (const int each : rest) first += each;
        return std::to_string(first) + "/" + std::to_string(rest.size());
    }
    // Scripts can call this with loose values or with one object array. Two loose values and an
    // array of three make the 5 that the test expects.
    int Count(const std::vector<core::Any>& values) { return static_cast<int>(values.size()); }
    // A script passes an object for a reference to a number. Its value member is read before the
    // call and written after it, so 9 becomes 4.
    bool Halve(int& number) {
        number /= 2;
        return true;
    }
    // The test passes an object without a value member, so the total starts from 0 and 1 and 2
    // make 3.
    void Total(int& total, core::Params<int> prices) {
        for (const int each : prices) total += each;
    }
    // Has the same parameters and result as Add, which is what lets it take the place of Add in
    // the redirect test.
    int Cheapen(int a, int b) { return price -= a + b; }
    static int Twice(int number) { return number * 2; }
    Goods* Same() { return this; }
    void Meet(Goods* other) { partner = other; }
    void Fail() { throw std::runtime_error("the shop is closed"); }
    std::string Kind(const core::Type* type) { return type ? std::string(type->name) : ""; }
    // With one argument, the overload for double wins although it is registered later, because
    // this one would first have to fill in defaults. With two arguments only this one fits.
    std::string Wrap(int sheets, int = 0, const std::string& ribbon = "red") { return std::to_string(sheets) + ribbon; }
    std::string Wrap(double) { return "exactly"; }
    // Works through the type only: goods.Tax() finds no fitting method, as with Twice.
    static int Tax(int percent = 7) { return percent; }
};
// The order of overloads matters, because the first that accepts the arguments is called:
// Take(1.5) reaches the one for int, as that is listed before the one for double.
CLASS_MEMBERS(Goods, core::Object, place, Restock, name, crates, crateRows, PROPERTY(Labels), PROPERTY(Card), Made,
              Sell, price, made, size, state, sizes, stock, partner, onSold, onOdd, fixed,
              ACCESSOR(double, Double, SetDouble), PROPERTY(Double), Add, Cheapen, OVERLOAD(Take, std::string(int)),
              OVERLOAD(Take, std::string(double)), OVERLOAD(Take, std::string(const std::string&)),
              OVERLOAD(Take, std::string(Size)), Sum, Count, Halve, Twice, Same, Meet, Fail, Kind, fixedSizes, others,
              data, serial, action, later, tag, tags, texts, anything, shelf, Total,
              OVERLOAD(Wrap, std::string(int, int, const std::string&)), OVERLOAD(Wrap, std::string(double)), Tax)

class Receipt : public core::Object {
    // Can be read by name through get_Item but has nothing to write with, so assigning to total
    // must fail even though ContainsKey knows it.
    CLASS_TYPE(Receipt)
    bool ContainsKey(const std::string& key) const { return key == "total"; }
    std::string Get(const std::string& key) const { return key; }
};
CLASS_MEMBERS(Receipt, core::Object, ContainsKey, NAMED(get_Item, &Receipt::Get))

// Stands in for a generated member table.
class CrateTable : public core::Object, public Quelba::QuelbaFastReflectClass {
    CLASS_TYPE(CrateTable)
    Quelba::MethodRef GetConstructor() override { return nullptr; }
    const core::Type* GetVariableType(Quelba::ScriptText&) override { return nullptr; }
    Quelba::MethodRef GetMethod(Quelba::ScriptText&) override { return nullptr; }
    // Answers with the name it was asked for. Reading weight then gives the text "weight" instead
    // of 1, which shows that the table was used and not the field.
    Quelba::ScriptValue GetValue(Quelba::HostValue*, Quelba::ScriptText& name) override { return &name; }
    void SetValue(Quelba::HostValue*, Quelba::ScriptText&, const Quelba::ScriptValue&) override {}
};
CLASS_MEMBERS(CrateTable, core::Object)

}  // namespace Shop

namespace {

using namespace Quelba;

// Gives each test a fresh runtime and fresh goods. Names that a script assigns without var stay
// global, so a later Run in the same test finds them.
class Bridge : public testing::Test {
protected:
    Bridge() {
        manager.Init();
        // The wrapper refers to goods and does not copy it, so C++ code in a test sees at once
        // what a script has changed, and the other way round.
        script.SetGlobal("goods", TypeManager::Wrap(new HostValue(goods)));
    }
    // Redirects are set and cleared through static functions, so one that a test has made must not
    // reach the next test.
    ~Bridge() override { MethodRedirect::Clear(); }

    // The result as text, or the error.
    std::string Run(const std::string& text) {
        // Only script errors become text; anything else fails the test. A failed setup step also
        // goes unseen when its result is ignored, which is why some tests call LoadString directly
        // for their setup.
        try {
            return script.LoadString(text).ToUtf8();
        } catch (const ScriptError& error) {
            return error.Message();
        }
    }

    ScriptManager manager;
    // Bound before the constructor's body calls Init, so ScriptManager::script must be set by then
    // and must stay the same object.
    Script& script = *ScriptManager::script;
    Shop::Goods goods;
};

// The rows run from top to bottom and use each other's results. The price goes from 2 to 9 by way
// of double, and Add(1, 2) makes it 12. The sizes become 1, 20, 3, 5, which gives 20 + 4 = 24 and
// then the sum 29. A new row can upset the ones below it.
TEST_F(Bridge, ScriptsUseMembersOfTheHost) {
    const struct {
        const char *script, *result;
    } cases[] = {
        // Fields and properties
        {"return goods.name", "lamp"},
        {"goods.price = 2.5; return goods.price", "2"},
        {"goods.double = 18; return goods.price", "9"},
        {"return importType('Shop.Goods').made", "7"},
        {"importType('Shop.Goods').made = 8; return goods.made", "8"},
        {"return goods.partner == null", "true"},
        {"goods.Meet(goods); return goods.partner == goods", "true"},
        {"goods.serial = toNumber(goods.serial) + 1; goods.serial = goods.serial; return toLong(goods.serial)", "41"},
        {"goods.data['n'] = 2; return goods.data.n", "2"},
        {"goods.place = '3 4'; return goods.place.y", "4"},
        // Enumerations: a number fits a field, and no parameter
        {"goods.size = 2; return goods.size", "Large"},
        {"return goods.size == importType('Shop.Size').Large", "true"},
        {"return goods.Take(importType('Shop.Size')('large', true))", "size"},
        {"return toEnum(importType('Shop.Size'), 2)", "Large"},
        {"return importType('Shop.Goods').State.Sold", "Sold"},
        // Methods: the first one that accepts the arguments
        {"return goods.Add(1, 2)", "12"},
        {"return goods.Take(1.5)", "int"},
        {"return goods.Take('x')", "text"},
        {"return goods.Wrap(1) + ' ' + goods.Wrap(2, 0) + ' ' + goods.Wrap(3, 0, 'blue')", "exactly 2red 3blue"},
        {"var Goods = importType('Shop.Goods'); return Goods.Tax() + Goods.Tax(10)", "17"},
        {"return goods.Sum(1) + ' ' + goods.Sum(1, 2, 3)", "1/0 6/2"},
        {"return goods.Count(1, 'a') + goods.Count([1, 2, 3].toObjectArr())", "5"},
        {"var n = {value = 9}; goods.Halve(n); return n.value", "4"},
        {"var n = {}; goods.Total(n, 1, 2); return n.value", "3"},
        {"var l = importType('int[]')(); goods.Restock(l); goods.Restock({ value = l }); return l.Count", "2"},
        {"var n = { value = goods.fixedSizes }; goods.Restock(n); return n.value.Count + goods.fixedSizes.Count", "3"},
        {"return importType('Shop.Goods').Twice(4)", "8"},
        {"return goods.Same().name", "lamp"},
        {"return goods.Kind(importType('Label'))", "Label"},
        {"return goods.Kind(GameObject)", "SceneObject"},
        {"return genericMethod(goods.Kind, importType('Label'))(goods)", "Label"},
        {"var add = goods.Add; goods.price = 0; add(1, 1); return goods.price", "2"},
        // Lists and maps of the host stay where they are
        {"goods.sizes[1] = 20; goods.sizes.Add(5); return goods.sizes[1] + goods.sizes.Count", "24"},
        {"var s = 0; foreach (var e in pairs(goods.sizes)) { s += e.value } return s", "29"},
        {"goods.stock['south'] = 6; return goods.stock['south'] + goods.stock.Count", "8"},
        {"goods.stock.Remove('south'); return goods.stock.Remove('none') + ' ' + goods.stock.Count", "false 1"},
        {"goods.stock.Clear(); return goods.stock.Count", "0"},
        {"var l = genericType(importType('List'), importType('int'))(); l.Add(3); return l[0]", "3"},
        {"return '' + importType('Dictionary<string,int>')", "Dictionary<string,int>"},
        {"return createArray(importType('string'), 2).Length", "2"},
        {"return goods.anything.IndexOf(1) + goods.anything.IndexOf(goods.anything[2])", "2"},
        {"return goods.anything.Contains('two') + ' ' + goods.anything.Contains('2')", "true false"},
        {"return goods.anything.Remove('two') + ' ' + goods.anything.Count", "true 2"},
        {"goods.others.Clear(); var l = createArray(importType('Shop.Goods'), 1); l[0] = goods; goods.others = l;"
         "return goods.others[0].name",
         "lamp"},
        {"var walk = pairs(goods.sizes); while (walk.next()) {} goods.sizes.Add(1); return walk.next()", "false"},
        // Plain values
        {"var Vec2 = importType('Vec2'); return (Vec2(1, 2) + Vec2(3, 4)).y", "6"},
        {"var Vec2 = importType('Vec2'); return Vec2(1, 2) == Vec2(1, 2)", "true"},
        {"var j = importType('Json').Parse('{\"a\":[1,\"b\"]}'); return j['a'][1]", "b"},
        {"var all = ''; var j = importType('Json').Parse('{\"a\":[1,\"b\"]}');"
         "foreach (var e in pairs(j)) { foreach (var i in pairs(e.value.Value)) { all += e.value.Key + i.value } }"
         "return all",
         "a1ab"},
        {"var j = importType('Json').Parse('{}'); j['n'] = 5; j['t'] = 'x'; return j.ToJson()",
         "{\"n\":5,\"t\":\"x\"}"},
        // Types
        {"return importType('Shop.Nothing')", "null"},
        {"return importNamespace('Shop').Goods == importType('Shop.Goods')", "true"},
        {"return importType('Shop.Goods')().name", "lamp"},
        {"return userdata.isType(goods, importType('Shop.Goods'))", "true"},
        {"return userdata.fieldTypeOf(goods, 'price')", "int"},
        {"return Object.instanceOf.call(goods, importType('Shop.Goods'))", "true"},
        {"return Object.instanceOf.call(goods, importType('Shop.Crate'))", "false"},
        {"class Lamp {} lamp = Lamp(); setPrototype(lamp, importType('Shop.Goods'));"
         "var is = (type) => { return Object.instanceOf.call(lamp, importType(type)) };"
         "return is('Shop.Goods') + ' ' + is('Shop.Crate') + ' ' + Object.instanceOf.call(lamp, Lamp)",
         "true false false"},
        {"return typeof(goods) == importType('Shop.Goods')", "true"},
        {"return typeof(importNamespace('Shop')) == importType('string')", "true"},
        {"return '' + typeof(_G) + ' ' + typeof(goods.Add)", "ScriptGlobal ScriptInstanceMethodFunction"},
        {"return userdata.isType(goods.Add, typeof(goods.Sum)) + ' ' + userdata.isType(_G, typeof(goods.Sum))",
         "true false"},
        {"return _VERSION.version", "2.0.0"},
        {"_SCRIPT.SetGlobal('here', 5); return here", "5"},
    };
    for (const auto& each : cases) EXPECT_EQ(Run(each.script), each.result) << each.script;
}

// The change and the look at it go separately through goods, so a change that only reached a
// temporary copy would be noticed. The rows add up here too: z0 follows only because the days were
// cleared after one had been added.
TEST_F(Bridge, ScriptsChangeAPartWhereItLies) {
    goods.data = core::Json::Parse(R"({"book": {"name": "old"}, "list": [1, {"n": 2}]})");
    // Taken before scripts change goods.data. Its list must still have two entries at the end,
    // while the one in goods has grown to three.
    const core::Json kept = goods.data;
    const struct {
        const char *change, *seen, *result;
    } cases[] = {
        {"goods.tag.text = 'x'; goods.tag.days.Add(2)", "goods.tag.text + goods.tag.days.Count", "x2"},
        {"goods.tags[0].text = 'x'; goods.tags[0].days[0] = 7", "goods.tags[0].text + goods.tags[0].days[0]", "x7"},
        {"goods.texts['Tips']['En'] = 'Hints'", "goods.texts.Tips.En", "Hints"},
        {"foreach (var e in pairs(goods.texts)) { e.value.Value['De'] = 'Tipps' }", "goods.texts.Tips.De", "Tipps"},
        {"foreach (var e in pairs(goods.tags)) { e.value.text = 'y' }", "goods.tags[0].text", "y"},
        {"var t = goods.tag; t.text = 'z'; t.days.Clear()", "goods.tag.text + goods.tag.days.Count", "z0"},
        {"goods.data['book']['name'] = 'new'", "goods.data.book.name", "new"},
        {"goods.data.list.Add(5); goods.data.list[1].n = 6; goods.data.list[0] = 0", "goods.data.ToJson()",
         R"({"book":{"name":"new"},"list":[0,{"n":6},5]})"},
        {"goods.anything[2].n = 4", "goods.anything[2].n", "4"},
        {"goods.tags.Remove(goods.tags[0])", "goods.tags.Count", "0"},
    };
    for (const auto& each : cases) {
        EXPECT_EQ(Run(std::string(each.change) + "; return " + each.seen), each.result) << each.change;
    }
    EXPECT_EQ(kept["list"].Count(), 2u) << "a copy that the app has made keeps what it had";
}

TEST_F(Bridge, APartIsFoundAnewAtEachUse) {
    goods.data = core::Json::Parse(R"({"list": [{"n": 1}], "book": {"n": 2}})");
    // Keeps parts of several kinds in globals: list elements, a list inside an element, a map
    // entry and members of a record. The C++ code below then changes what they lie in.
    Run("tag = goods.tags[0]; days = tag.days; tips = goods.texts.Tips; first = goods.data.list[0]; book = "
        "goods.data.book;"
        "three = goods.anything[2]");
    // New neighbours beside Tips and book must not disturb them, because both are looked up by
    // name again when they are used.
    goods.texts["Other"];
    goods.data.Set("more", 1);
    EXPECT_EQ(Run("return tips.En + book.n"), "Tips2") << "what has a name stays what it is";

    // Growing from one element to a hundred moves the elements in memory. tags[0] still exists
    // afterwards, yet the kept tag must count as null, since it cannot be told whether it is the
    // same element.
    goods.tags.resize(100);
    goods.texts.clear();
    goods.data = {};
    goods.anything[2] = "else";
    EXPECT_EQ(Run("return tag == null"), "true");
    for (const char* use :
         {"tag.text = 'x'", "return days.Count", "return tips.En", "return first.n", "book.n = 3", "return three.n"}) {
        EXPECT_THAT(Run(use), testing::HasSubstr("has changed")) << use;
    }
}

// The kept element is the one at index 1, with the text b. Where scripts move it within the list,
// it is followed: after RemoveAt(0) it is found at index 0. Where it is itself removed or
// overwritten, its use is an error. Every row leaves the list with three elements, so the length
// alone gives nothing away.
TEST_F(Bridge, AnElementStaysTheSameWhenScriptsChangeItsList) {
    const struct {
        const char *change, *result;
    } cases[] = {
        {"list.RemoveAt(0); list.Add(copy)", "b"},
        {"list.Insert(0, copy); list.RemoveAt(3)", "b"},
        {"list[0] = copy; list[1] = second", "b"},
        {"list.RemoveAt(1); list.Add(copy)", "has changed"},
        {"list[1] = copy", "has changed"},
        {"list.Clear(); list.Add(copy); list.Add(copy); list.Add(copy)", "has changed"},
    };
    for (const std::string list : {"goods.tags", "goods.anything", "goods.data.list"}) {
        for (const auto& each : cases) {
            // Set up anew for each row, since the rows rearrange the lists.
            goods.tags = {{.text = "a"}, {.text = "b"}, {.text = "c"}};
            goods.anything = {goods.tags[0], goods.tags[1], goods.tags[2]};
            goods.data = core::Json::Parse(R"({"list": [{"text": "a"}, {"text": "b"}, {"text": "c"}]})");
            const bool isJson = list.starts_with("goods.data");
            // Leaves only the two rows that begin with an assignment to an index.
            if (isJson && std::string(each.change).find("list[") != 0) continue;  // it has no such methods
            Run("list = " + list + "; second = list[1]; copy = " +
                (isJson ? "importType('Json').Parse('{}')" : "importType('Shop.Tag')()"));
            // Writes through the kept element and then reads it, so both ways have to find the
            // right one.
            EXPECT_THAT(Run(std::string(each.change) + "; second.text += ''; return second.text"),
                        testing::HasSubstr(each.result))
                << list << ": " << each.change;
        }
    }
    Run("second = goods.tags[1]; goods.tags = typeof(goods.tags)(); goods.tags.Add(copy); goods.tags.Add(copy)");
    // Brings the list back to the three elements it had when second was taken, so an unchanged
    // length must not pass for an unchanged list.
    goods.tags.resize(3);
    EXPECT_THAT(Run("return second.text"), testing::HasSubstr("has changed"));
}

TEST_F(Bridge, AChangeThatWouldBeLostIsAnError) {
    // What these share is that the script holds a temporary: a const field, a property's result,
    // the keys or values of a map, or the value of an entry met while walking. Changing something
    // inside such an entry's value is allowed, as the test of texts shows; replacing the value is
    // not.
    for (const char* change :
         {"goods.fixedSizes.Add(2)", "goods.fixedSizes[0] = 2", "goods.Labels.Clear()", "goods.Card.text = 'x'",
          "goods.Card.days.Add(2)", "goods.stock.Keys.Clear()", "goods.stock.Values.Clear()",
          "foreach (var e in pairs(goods.stock)) { e.value.Value = 2 }"}) {
        EXPECT_THAT(Run(change), testing::HasSubstr("is only a copy, and a change to it would be lost")) << change;
    }
    // Shows that the refused changes left nothing behind and that the same members can still be
    // read.
    EXPECT_EQ(Run("return goods.fixedSizes[0] + goods.Labels[0] + goods.Card.days[0]"), "1lamp1");
    // A method's result belongs to the script, so it may be changed: three sizes, one added and
    // one removed, leave three.
    EXPECT_EQ(Run("var own = goods.Made(); own.Add(2); own.RemoveAt(0); return own.Count"), "3");
    EXPECT_EQ(Run("var v = importType('Vec2')(1, 2); v.x = 5; return v.x"), "5");
}

// A record put into itself goes in as it was at that moment, so no cycle arises. Adding j to its
// own list [1] gives a list of 1 and the old record. A record is either a list or has names, and
// an empty new one becomes whichever its first use asks for.
TEST_F(Bridge, AJsonRecordStaysWhatItIs) {
    const struct {
        const char *change, *result;
    } cases[] = {
        {"j.a.Add(j); return j.ToJson()", R"({"a":[1,{"a":[1]}]})"},
        {"j.a[0] = j; j.b = j; return j.ToJson()", R"({"a":[{"a":[1]}],"b":{"a":[{"a":[1]}]}})"},
        {"j.a['x'] = 1", "This record has no names: it is a list"},
        {"j.Add(1)", "This record is no list: its members have names"},
        {"j[0] = 1", "This record is no list: its members have names"},
        {"var n = importType('Json')(); n.x = 1; return n.ToJson()", R"({"x":1})"},
    };
    for (const auto& each : cases) {
        // A fresh record for each row, because the rows change it.
        Run("j = importType('Json').Parse('{\"a\": [1]}')");
        EXPECT_THAT(Run(each.change), testing::HasSubstr(each.result)) << each.change;
    }
}

TEST_F(Bridge, AScriptHearsThatTheDelegateItCalledHasFailed) {
    // The function in fail raises an error by reading a member of a name that was never set. The
    // error text contains [more], which the checks look for.
    Run("Action = importType('Action'); fail = Action(() => { nothing.more() }); ok = Action(() => { ran = true })");
    // The joined delegates are tried in both orders, so the error must come through whether the
    // failing function runs first or last. The last two rows pass through the two C++ types that
    // can hold a function.
    for (const char* call : {"fail()", "var both = ok + fail; both()", "var both = fail + ok; both()",
                             "goods.action = fail; goods.action()", "goods.later = fail; goods.later()"}) {
        EXPECT_THAT(Run(std::string(call) + "; return 'after'"), testing::HasSubstr("[more]")) << call;
    }
    EXPECT_NO_THROW(goods.action()) << "the app only logs it";
    // A signal differs from a delegate: a listener that fails does not fail the one who invokes
    // it, even when this happens inside a delegate that a script has called.
    EXPECT_EQ(Run("goods.onSold.AddListener(() => { nothing.more() });"
                  "Action(() => { goods.onSold.Invoke(1) })(); return 'after'"),
              "after");

    // What the app does on the way goes on.
    goods.action = {&goods, &Shop::Goods::Sell};
    int heard = 0;
    // Added before the C++ handler, so its failure comes first and the count in heard shows that
    // the next handler still ran.
    Run("importType('EventManager').AddStaticHandler(importType('GlobalEventHandler')(() => { nothing.more() }), "
        "70003)");
    EventManager::AddStaticHandler({&goods, [&](int, const EventArgs&) { ++heard; }}, {70003});
    for (const char* call : {"goods.action()", "goods.action += ok; goods.action()"}) {
        EXPECT_EQ(Run(std::string(call) + "; return 'after'"), "after") << call;
    }
    // The handlers outlive this test unless they are removed, and the C++ one refers to the local
    // heard.
    EventManager::ClearStaticHandler(70003);
    EXPECT_EQ(heard, 2);
    // Sell ran once in each of the two rows, so the price went from 3 to 5 despite the failing
    // handler.
    EXPECT_EQ(goods.price, 5);
}

// Covers refusals of members, conversions, calls, lists and types. The price of 1000000 * 1000000
// is refused because it does not fit an int, which ends at 2147483647.
TEST_F(Bridge, ErrorsTellWhatWasAsked) {
    const struct {
        const char *script, *error;
    } cases[] = {
        {"return goods.nothing", "GetValue 类[Shop.Goods] 变量 [nothing] 不存在"},
        {"goods.nothing = 1", "SetValue 类[Shop.Goods] 变量 [nothing] 不存在"},
        {"importType('Shop.Receipt')().total = 1", "SetValue 类[Shop.Receipt] 变量 [total] 不存在"},
        {"goods.price = 'x'", "SetValue 出错 源类型:String 目标类型:int"},
        {"goods.price = 1000000 * 1000000", "SetValue 出错"},
        {"goods.fixed = 1", "Property [fixed] 不支持 SetValue"},
        {"goods.Fail()", "类[Shop.Goods] 调用函数出错 [Shop.Goods.Fail] : "},
        {"goods.Fail()", "the shop is closed"},
        {"goods.Add(1)", "找不到合适的函数"},
        {"goods.Wrap()", "找不到合适的函数"},
        {"goods.Tax()", "找不到合适的函数"},
        {"typeof(_G)()", "cannot be made this way"},
        {"typeof(_SCRIPT)().GetGlobal('goods')", "cannot be made this way"},
        {"goods.Twice(1)", "找不到合适的函数"},
        {"goods.Restock()", "找不到合适的函数"},
        {"goods.Add(null, 1)", "找不到合适的函数"},
        {"genericMethod(goods.Kind, importType('Label'))(goods, 1)", "调用函数出错"},
        {"genericMethod(goods.Add, importType('Label'))", "没有找到合适的泛型函数 Shop.Goods.Add"},
        {"genericMethod(goods.sizes.Add, importType('int'))", "没有找到合适的泛型函数 int[].Add"},
        {"genericType(importType('List'))", "List 传入的泛型参数个数错误 需要:1 传入:0"},
        {"createArray(importType('string'), 2000000000)", "Out of memory"},
        {"pairs(goods)", "pairs 只支持继承 IEnumerable 的类"},
        {"Object.instanceOf.call(goods, Map)", "instanceOf"},
        {"importType('Action')(5)", "is made from a function"},
        {"goods.Halve(1)", "调用函数出错"},
        {"return goods + 1", "类[Goods]找不到[+]运算符重载"},
        {"return goods.sizes[9]", "outside"},
        {"goods.sizes.Add('x')", "类[int[]] 调用函数出错 [int[].Add] : "},
        {"foreach (var e in pairs(goods.sizes)) { goods.sizes.Add(1) }", "The list was changed while it was walked"},
        {"goods.sizes.Add()", "类[int[]] 找不到合适的函数 [int[].Add]"},
        {"goods.shelf.Add(null)", "There is no null in a Shop.Goods[]"},
        {"goods.crates = createArray(importType('Shop.Crate'), 1)", "There is no null in a Shop.Crate[]"},
        {"goods.crateRows['a'] = createArray(importType('Shop.Crate'), 1)", "There is no null in a Shop.Crate[]"},
        {"class Odd { '=='(o) { goods.anything.Clear() return false } }; goods.anything.Insert(0, Odd());"
         "goods.anything.IndexOf(5)",
         "The list was changed while it was searched"},
        {"return importType('Shop.Size').Huge", "枚举[Shop.Size] 元素[Huge] 不存在"},
        {"goods.sizes = null", "A Null cannot become a "},
        {"goods.Restock(goods.fixedSizes)", "is only a copy"},
        {"goods.crateRows['a'] = null", "A Null cannot become a "},
        {"goods.onOdd = () => {}", "Delegate Type is not found : "},
        {"return importType('Label')()", "cannot be made this way"},
        {"return importType('Type')()", "cannot be made this way"},
        {"return importType('Quelba.ScriptManager')()", "cannot be made this way"},
        {"return genericType(importType('Vec2'), importType('int'))", "不是未定义的泛型类"},
        {"toInt32(1)()", "类型[int]不支持函数调用"},
        {"pushAssembly('liblibrary')", "No module of this name is part of the program"},
    };
    // Looks for a part of the message only, as the text around it can hold more.
    for (const auto& each : cases) EXPECT_THAT(Run(each.script), testing::HasSubstr(each.error)) << each.script;
}

TEST_F(Bridge, ADestroyedObjectIsNullAndNeverTouched) {
    auto other = std::make_unique<Shop::Goods>();
    script.SetGlobal("other", TypeManager::Wrap(new HostValue(*other)));
    // Keeps a method and a list apart from their object, to see that these notice its end as well.
    // A failure here would throw and fail the test at once.
    script.LoadString("add = other.Add; sizes = other.sizes");
    other.reset();
    EXPECT_EQ(Run("return other == null"), "true");
    // As an argument a destroyed object arrives as null, while the uses below, which need the
    // object itself, are errors.
    EXPECT_EQ(Run("goods.Meet(other); return goods.partner == null"), "true");
    for (const char* use : {"return other.name", "other.price = 1", "return add(1, 1)", "return sizes[0]"}) {
        EXPECT_THAT(Run(use), testing::HasSubstr("was destroyed")) << use;
    }
}

TEST_F(Bridge, ScriptsListenToSignals) {
    script.LoadString("sum = 0; listener = (n) => { sum += n }; goods.onSold.AddListener(listener)");
    goods.onSold(4);
    EXPECT_EQ(Run("return sum"), "4");

    // Two delegates of one function are two listeners. Who wants to take one away keeps it.
    script.LoadString(
        "goods.onSold.RemoveAllListeners();"
        "kept = importType('Action<int>')(listener); goods.onSold.AddListener(kept); goods.onSold.AddListener(kept)");
    // The listener runs twice here, so the sum goes from 4 to 6. Removing kept takes away one of
    // the two, and the next signal adds 1 more.
    goods.onSold(1);
    EXPECT_EQ(Run("goods.onSold.RemoveListener(kept); return sum"), "6");
    goods.onSold(1);
    EXPECT_EQ(Run("return sum"), "7");

    // What fails is logged, and the other listeners still run.
    int heard = 0;
    script.LoadString("goods.onSold.AddListener((n) => { return n.nothing.more })");
    // Added after the failing listener, so heard can only become 1 if the signal goes on past the
    // failure.
    goods.onSold.Add([&](int) { ++heard; });
    EXPECT_NO_THROW(goods.onSold(1));
    EXPECT_EQ(heard, 1);
}

// The listener invokes its own signal before it uses n, so five calls are open at once. They
// finish from the inside out and add 0, 1, 2, 3 and 4, which makes 10. If an inner call overwrote
// the arguments of an outer one, the sum would differ.
TEST_F(Bridge, ACallBackIntoTheSameMethodKeepsTheArgumentsOfBoth) {
    script.LoadString(
        "goods.price = 0;"
        "goods.onSold.AddListener((n) => { if (n > 0) { goods.onSold.Invoke(n - 1) } goods.Add(n, 0) })");
    goods.onSold(4);
    EXPECT_EQ(goods.price, 10);
}

TEST_F(Bridge, DelegatesAreJoinedAndTakenApart) {
    script.LoadString(
        "text = '';"
        "Action = importType('Action');"
        "a = Action(() => { text += 'a' }); b = Action(() => { text += 'b' });"
        "both = a + b; both(); rest = both - a; rest();");
    EXPECT_EQ(Run("return text"), "abb");
    EXPECT_EQ(Run("return a - a"), "null");
    EXPECT_EQ(Run("return a.Type == Action"), "true");
    // What is joined to one later does not reach the others that were made of it.
    EXPECT_EQ(Run("text = ''; one = both + a; two = both + b; both(); one(); two(); return text"), "ababaabb");
    // Each round doubles the number of functions. After 16 rounds there are 65536, and the 17th
    // would make 131072, so the limit stops the loop long before 40 rounds could use up the
    // memory.
    EXPECT_THAT(Run("for (var i = 1, 40) { a += a }"), testing::HasSubstr("More than 100000 functions are joined"));
}

// One function passes through two C++ types and must still be recognised when it is taken away.
// The text grows by a and a from the loop, ab from later, and a from action once b is gone: aaaba.
TEST_F(Bridge, AJoinedDelegateCanBeTakenApartAfterTheHostHeldIt) {
    EXPECT_EQ(Run("text = ''; return goods.action == null && goods.later == null"), "true");
    for (const std::string field : {"goods.action", "goods.later"}) {
        Run(field + " = () => { text += 'a' };" + field + "()");
    }
    Run("b = importType('Action')(() => { text += 'b' }); goods.action += b; goods.later = goods.action");
    goods.later();
    Run("goods.action -= b");
    goods.action();
    EXPECT_EQ(Run("return text"), "aaaba");
}

TEST_F(Bridge, EachDelegateTypePassesItsArgumentsItsOwnWay) {
    // Records what arrives as this and as the first two arguments. The rows show that TextAction
    // and LogCallback pass their first argument as this, that Action<int> turns 2.5 into 2, and
    // that surplus arguments are dropped.
    script.LoadString("function f(a, b) { got = '' + this + '|' + a + '|' + b }");
    const struct {
        const char *call, *got;
    } cases[] = {
        {"importType('Action')(f)()", "null|null|null"},
        {"importType('YieldCallback')(f)()", "null|null|null"},
        {"class Called { '()'() { got = 'called' } } importType('Action')(Called())()", "called"},
        {"importType('TextAction')(f)('x')", "x|null|null"},
        {"importType('LogCallback')(f)('x', 'stack', importType('core.LogKind').Error)", "x|stack|Error"},
        {"importType('Action<bool>')(f)(true)", "null|true|null"},
        {"importType('Action<int>')(f)(2.5, 'ignored')", "null|2|null"},
        {"importType('Action<float>')(f)(2.5)", "null|2.5|null"},
        {"importType('Action<string>')(f)('x')", "null|x|null"},
        {"importType('Action<Vec2>')((v) => { got = v.y })(importType('Vec2')(1, 2))", "2"},
    };
    for (const auto& each : cases) EXPECT_EQ(Run(std::string(each.call) + "; return got"), each.got) << each.call;
}

TEST_F(Bridge, AGeneratedTableServesObjectsThatAreWrappedAfterwards) {
    Shop::Crate crate;
    script.SetGlobal("before", TypeManager::Wrap(new HostValue(crate)));
    // goods is no member table, so this must leave the type without one, as the next check shows.
    Run("Crate = importType('Shop.Crate'); setFastReflectClass(Crate, goods)");
    EXPECT_EQ(Run("return isFastReflectClass(Crate)"), "false");
    Run("setFastReflectClass(Crate, importType('Shop.CrateTable')())");
    // The same crate is wrapped a second time. The wrapper made before the table was set still
    // reads the field and gives 1, while this one asks the table and gives the name.
    script.SetGlobal("after", TypeManager::Wrap(new HostValue(crate)));
    EXPECT_EQ(Run("return isFastReflectClass(Crate) + ' ' + before.weight + ' ' + after.weight"), "true 1 weight");
}

TEST_F(Bridge, TypesHaveNamesForGeneratedSource) {
    const core::Type* const nested = &core::TypeOf<std::map<std::string, Shop::Goods::State>>();
    EXPECT_EQ(QuelbaReflectUtil::GetFullName(*nested), "Dictionary<string,Shop.Goods.State>");
    // A List without its element type is not a complete type, so it has no name that source code
    // could use.
    EXPECT_THROW(QuelbaReflectUtil::GetFullName(*TypeManager::LoadType("List")), ScriptError);
    const core::Type *const goods = &Shop::Goods::StaticType(), *const number = &core::TypeOf<int>();
    std::vector<const core::Type*> types = {goods, number, nested, nullptr};
    QuelbaReflectUtil::SortType(types);
    // The null comes first and the rest go by name without regard to case. Byte order would put
    // Shop.Goods before int, because capitals come before small letters.
    EXPECT_THAT(types, testing::ElementsAre(nullptr, nested, number, goods));
}

TEST_F(Bridge, AMethodCanBeRedirected) {
    const core::Type& type = Shop::Goods::StaticType();
    const core::Type* one[] = {&core::TypeOf<int>()};
    EXPECT_FALSE(MethodRedirect::ReplaceMethod(type, "Nothing", type, "Twice", one));
    EXPECT_EQ(Run("return goods.Take(1)"), "int");
    // The parameters match, but Take gives a text and Twice a number. A script that calls Take
    // would get a result of another type, so the redirect is refused.
    EXPECT_FALSE(MethodRedirect::ReplaceMethod(type, "Take", type, "Twice", one)) << "another result";
    const core::Type* two[] = {&core::TypeOf<int>(), &core::TypeOf<int>()};
    EXPECT_TRUE(MethodRedirect::ReplaceMethod(type, "Add", type, "Cheapen", two));
    // Cheapen runs in place of Add: 3 - (1 + 1) = 1. The direct C++ call that follows is not
    // redirected and adds 2 to that, which gives 3.
    EXPECT_EQ(Run("return goods.Add(1, 1)"), "1");
    EXPECT_EQ(goods.Add(1, 1), 3) << "C++ calls what it names";
}

}  // namespace
