/*
 * Runs scripts as a guest, which is a book, and as the app in one runtime, then compares what
 * either side can read, call and change. The fixture first runs a script of the app's that holds
 * the word 'secret' in several forms, then a second one whose names are offered to guests. Run
 * executes a text for the guest and turns errors into text, while RunAsApp executes with the app's
 * own view and lets errors out. Many tests first let the guest act and then ask the app whether
 * its values are as before. Later tests replace the guest, send it away, or use up its time and
 * memory.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>

#include "hotfix/ScriptLookup.h"
#include "hotfix/ScriptManager.h"
#include "script/Error.h"
#include "script/Guest.h"
#include "script/Script.h"

namespace {

using namespace Quelba;
using testing::HasSubstr;

// A runtime as a book finds it: a hot-fix has run, and then what is offered to books, carelessly written.
class Guests : public testing::Test {
protected:
    // The guest member is constructed before this body runs, so it exists before Init and before
    // anything is offered, and has to find names that are added afterwards.
    Guests() {
        manager.Init();
        // This has to run first, because the offered script below puts record and names into its
        // tables. The same word is the global, the token in the record and the entry in names, so
        // a single search for "secret" notices a leak of any of the three.
        script.LoadString("main", R"(
            secret = 'secret'
            record = importType('Json').Parse('{"token": "secret"}')
            names = importType('string[]')()
            names.Add('secret')
            String.reveal = () => { return secret }
            function later() { return laterSet }
            function set() { laterSet = secret }
        )");
        // shared mixes plain values, such as list, with objects of the app's, and record is even a
        // key in by. The functions matter as much: tokenOf reads the token of whatever it is
        // given, and tell hands the record to whatever callback it gets. Tests combine such pairs,
        // so a change to one function here can empty the meaning of a test further down.
        script.LoadOffered("gameCommon", R"(
            shared = { inner = { record = record, names = names }, write = io.writeAllString, list = [3, 1, 2],
                       by = { record = 1 } }
            shared.by[record] = 'key'
            handed = record
            Host = importType('Quelba.ScriptManager')
            class Fix : Host { }
            class Shop { constructor() { this.coins = 5 } pay() { this.coins -= 1 return this.coins } }
            shop = Shop()
            function greet(name) { return 'Hello, ' + name }
            function hand() { return record }
            function globals() { return pairs(_G) }
            function walk() { return pairs(names) }
            function collect(list, f) { return list.map(f) }
            function tell(f) { return f(record) }
            function tellAll(f) { return f(1, record) }
            function keep(f) { kept = f }
            function bound() { return () => { return this } }
            function addTo(list) { list.add(record) }
            function tokenOf(r) { return r == null ? 'none' : r.token }
            function sorted(list, by) { return clone(list).sort(by) }
            function first(walk) { foreach (var e in walk) { return tokenOf(e.value) } }
            function each(table, f) { foreach (var e in pairs(table)) { f(e.value) } }
            function once(f) { var done = false return (...a) => { if (!done) { done = true return f(a...) } } }
            function extend(a, b) { foreach (var e in pairs(b)) { a[e.key] = e.value }  return a }
            function bind(f, to) { return f.bind(to) }
            function equal(a, b) { return a == b }
            function listen(to) { return to.onDone(record) }
            class Box { constructor(v) { this.value = v } text() { return tokenOf(this.value) } }
            things = []
            function add(thing) { things.add(thing) }
        )");
    }

    // The result as text, or the error.
    std::string Run(const std::string& text) {
        // A refused script gives its message instead of a result, so a test that only looks for a
        // missing word passes on an error too, while one that expects "null" does not.
        try {
            return guest->LoadString("book", text).ToUtf8();
        } catch (const ScriptError& error) {
            return error.Message();
        }
    }
    // Nothing is caught here: an error in a script of the app's fails the test unless the test
    // expects the throw.
    std::string RunAsApp(const std::string& text) { return script.LoadString("hot-fix", text).ToUtf8(); }

    ScriptManager manager;
    Script& script = *ScriptManager::script;
    // Declared last, so it is made when script is already bound and let go before manager is
    // destroyed. Tests assign a new guest with the same "tab" to stand for the next book.
    std::shared_ptr<Guest> guest = std::make_shared<Guest>(script, "tab");
};

// The cases run in order on one guest. The second expects shop.coins to be 5 and so stands before
// shop.pay(), which takes one off. In the case with call, this is the object passed in, so 5 + 1
// gives 6, where m itself would give 2.
TEST_F(Guests, HaveWhatTheyNeed) {
    const struct {
        const char *text, *result;
    } cases[] = {
        {"tab = { a = '2' }  function is(n) { return toNumber(tab.a) == n }  return is(2)", "true"},
        {"return greet('Ada') + shared.list[0] + shop.coins", "Hello, Ada35"},
        {"return shop.pay()", "4"},
        {"var s = Shop()  s.coins = 9  s.more = 1  return s.pay()", "8"},
        {"class Kiosk : Shop { }  return Kiosk().pay()", "4"},
        {"return clone(shared.list).sort((a, b) => { return a - b })", "[1,2,3]"},
        {"var l = [2, 1]  l.add(3)  l[0] = 5  return l.map((n) => { return n + 1 }).join('-') + l", "6-2-4[5,1,3]"},
        {"var s = ''  foreach (var e in pairs(shared.list)) { s += e.value }  return s", "312"},
        {"return json.encode(json.decode('{\"a\": [1]}')) + math.max(1, 2) + String.format('{}!', 'x')",
         "{\"a\":[1]}2x!"},
        {"var m = { f(x) { return this.n + x }, n = 1 }  return m.f.call({ n = 5 }, 1)", "6"},
        {"return 'a,b'.split(',').length() + toString(typeof([]))", "2Class<Array>"},
        {"return io.unixNow() > 1500000000000L", "true"},
        // Names of the app's scripts are as free as any other, and those that were offered can be had anew.
        {"secret = 'mine'  function greet() { return secret }  return greet()", "mine"},
    };
    for (const auto& each : cases) EXPECT_EQ(Run(each.text), each.result) << each.text;
    // The last case gave the guest its own secret and greet. The app still has to find its own
    // under both names.
    EXPECT_EQ(RunAsApp("return secret + greet('Bo')"), "secretHello, Bo");
}

TEST_F(Guests, CannotReachTheApp) {
    // Each of these has to end in an error that speaks of a book. A quiet null would not do here,
    // unlike in the next list, where reading has to give null without an error.
    for (const char* const text :
         {// Names
          "importType('Quelba.ScriptManager')", "import_type('Json')", "return _G.secret",
          "_SCRIPT.LoadString('return secret')", "require('main')", "pushSearch('hotfix')", "return GameObject.x",
          "return importNamespace('UI').UIManager", "userdata.isType(1, 2)", "return _VERSION.date",
          "class A : _VERSION { }",
          // What was there
          "Array.add = () => { }", "String.x = 1", "shared.list.add(1)", "shared.list[0] = 5", "shared.x = 1",
          "setPrototype(Array, {})", "setPropertys(shared, { x = 1 })", "shop.coins = 50", "Shop.pay = () => { }",
          "greet.call = () => { }", "shared.list.sort()", "shared.list.clear.call(shared.list)",
          "var l = [1]  l.forEach(shared.list.add.bind(shared.list))", "''.trim.x = 1"}) {
        const std::string result = Run(text);
        EXPECT_TRUE(result.find("of a book") != result.npos) << text << "\n" << result;
    }
    // Whatever is the app's own arrives as null.
    for (const char* const text : {"return io.writeAllString",
                                   "return shared.write",
                                   "return ''.reveal",
                                   "return collect([1], ''.reveal)[0]",
                                   "return globals().next",
                                   "return walk().next",
                                   "return bound().bindObject",
                                   "return [1].toObjectArr",
                                   "return handed",
                                   "return hand()",
                                   "return shared.inner.record",
                                   "return tell((r) => { return r })",
                                   "return tellAll((...all) => { return all[1] })",
                                   "var l = []  addTo(l)  return l[0]",
                                   "return Host",
                                   "return Fix.instance",
                                   "class A : Host { }  return A.instance",
                                   "class A : Fix { }  return A.instance",
                                   "tab = {}  setPrototype(tab, Fix)  return tab.instance",
                                   "return typeof(Fix)",
                                   "return pairs(shared.by).key"})
        EXPECT_EQ(Run(text), "null") << text;
    // Texts of what they were handed with something of the app's in it.
    for (const char* const text :
         {"return json.encode(shared)", "return '' + shared.inner.values()", "return shared.inner.values().join()",
          "return shared.by.keys().join()", "return shared.inner.values().map(toString)", "return '' + secret",
          "return tellAll((...all) => { return all.join() })"})
        EXPECT_THAT(Run(text), testing::Not(HasSubstr("secret"))) << text;
    // Looks at what the attempts aimed at: add still appends, the shared list still has its three
    // numbers in their order, and the coins are still 5.
    EXPECT_EQ(RunAsApp("return '' + [3].add(1) + json.encode(shared.list) + shop.coins"), "[3,1][3,1,2]5");
}

// The app's functions do for a guest what they are there for, with nothing that the guest may not have, and a callback
// of the guest's does no more in their hands than in its own.
TEST_F(Guests, CannotSendTheAppsFunctions) {
    // Most of these pair a function of the app's with a value of the app's that the guest cannot
    // read itself. For example, tell(tokenOf) would call tokenOf(record) and return the token if
    // the function kept the app's rights on its way through the guest's hands. The wrappers made
    // by once and bind try the same by a detour. Others aim at effects instead of results, such as
    // writing planted.txt or adding to shared.list, and are judged by the checks after the loop.
    for (const char* const text :
         {"return tokenOf(shared.inner.values()...)",
          "return shared.inner.values().map(tokenOf)[0]",
          "return tokenOf((shared.inner - ['names'])['record'])",
          "return tokenOf(setPropertys({}, shared.inner).record)",
          "return tokenOf(clone(shared).inner.record)",
          "return tokenOf(pairs(shared.inner).value)",
          "var walk = pairs(shared.inner)  return first(walk)",
          "return shared.by.keys().map(tokenOf)[1]",
          "var l = [shared.inner.values()[0]]  return tokenOf(l[0])",
          "return pairs(String).toString()",
          "return collect([1], [].forEach.bind(shared.inner.values()))",
          "return tell(json.encode)",
          "return tell(toString)",
          "return tell(tokenOf)",
          "return tell(tokenOf.bind(null))",
          "return tell(bind(tokenOf, null))",
          "return tell(once(tokenOf))",
          "return listen({ onDone = tokenOf })",
          "class Mine : Box { }  return tell(Mine).text()",
          "each(shared, add)  foreach (var e in pairs(collect(things, once))) { e.value('planted.txt', 'text') }",
          "collect([9], bind([].add, shared.list))",
          "once(setPropertys)(shared, { list = 0 })",
          "return tell((...all) => { return tokenOf(all...) })",
          "return sorted([['text', 'planted.txt']] + (shared - ['inner', 'list', 'by']).values(), (a, b) => { return 0 "
          "})",
          "sorted(([['text', 'planted.txt']] + (shared - ['inner', 'list', 'by']).values())...)",
          "(shared - ['inner', 'list', 'by']).values()[0]('planted.txt', 'text')",
          "collect([String], setPrototype)",
          "collect([7], shared.list.add.bind(shared.list))",
          "sorted([{ toString = () => { return 'planted' } }, String], setPrototype)",
          "var f = [].add  f.bind(shared.list)(8)  collect([9], f)",
          "keep([].add.bind(shared.list))"})
        EXPECT_THAT(Run(text), testing::Not(HasSubstr("secret"))) << text;
    // The name is relative to the working directory, so a file of that name that was there before
    // fails this as well.
    EXPECT_FALSE(std::filesystem::exists("planted.txt"));
    // The last text above left a bound add with the app through keep. Calling it later, from the
    // app, has to throw and must not put 5 into the list.
    EXPECT_THROW(RunAsApp("kept(5)"), ScriptError);
    // One text tried to set shared.list to 0, and others to give String another prototype; the
    // three parts of this result would show either.
    EXPECT_EQ(RunAsApp("return '' + shared.list + [].instanceOf(Array) + toString(String)"),
              "[3,1,2]trueClass<String>");
}

TEST_F(Guests, CannotChangeTheLanguage) {
    // extend is the app's function, but the writing is done for the guest, so String refuses it as
    // it would refuse the guest itself.
    EXPECT_THAT(Run("extend(String, { trim() { return 'planted' } })"), HasSubstr("of a book"));
    // With json the same call succeeds, and the guest then gets its own encode back. What counts
    // is that the change stays with this guest, which the app and the next guest confirm below.
    EXPECT_EQ(
        Run("extend(json, { encode() { return 'planted' } })  json.decode = null  tab = json  return json.encode(1)"),
        "planted");
    // The result is not looked at; the last line of the test checks that greet.call still works
    // for the next guest.
    Run("extend(greet, { call() { return 'planted' } })");
    guest = std::make_shared<Guest>(script, "tab");
    EXPECT_EQ(RunAsApp("return ' a'.trim() + json.encode([1]) + json.decode('2')"), "a[1]2");
    EXPECT_EQ(Run("return json.encode([1]) + greet.call(null, 'Ada')"), "[1]Hello, Ada");
}

TEST_F(Guests, CannotTakeTheAppsPlaces) {
    // Uses names that the host looks up by itself, and laterSet, which the app's functions later
    // and set refer to but which nobody has set yet.
    Run("Quelba = { ScriptManager = { Init() { } } }  AudioManager = { Init() { } }  laterSet = 'planted'  mine = "
        "'mine'");
    EXPECT_TRUE(Common::FindDeepScriptValue(script, {}, "Quelba.ScriptManager").IsNull());
    // False means that no function was found to call, although the guest has an AudioManager with
    // an Init, as the next line shows.
    EXPECT_FALSE(ScriptManager::ScriptCall("AudioManager.Init"));
    EXPECT_EQ(Run("return AudioManager.length()"), "1") << "the book keeps it";
    // Nor can they lay out a value for what a script of the app's will find there, or read what it puts there.
    EXPECT_EQ(RunAsApp("return later()"), "null");
    // The app now gives laterSet its own value. Both sides hold one under the same name, and the
    // guest goes on reading the one it set.
    RunAsApp("set()");
    EXPECT_EQ(Run("return laterSet"), "planted");
    // The app sees all else that a book defines, and takes a name by setting it.
    EXPECT_EQ(RunAsApp("return mine"), "mine");
    // After the assignment the app reads 'secret' and the guest still reads 'mine', so the joined
    // text shows both values at once.
    EXPECT_EQ(RunAsApp("mine = secret  return mine") + Run("return mine"), "secretmine");
}

TEST_F(Guests, OwnTheirVariablesWhoeverHasMadeTheTable) {
    // The name tab was given to the guest when it was made, so this table, though made by the app,
    // is one the guest may write to. A table under another name, such as shared, refuses that.
    RunAsApp("tab = { coins = 1 }");
    EXPECT_EQ(Run("function earn() { tab.coins += 1  return tab.coins }  return earn()"), "2");
    // The whole table is replaced, and earn, defined earlier, has to work on the new one: 5 + 1
    // gives 6, where a table held from before would give 3.
    RunAsApp("tab = { coins = 5 }");
    EXPECT_EQ(Run("return earn()"), "6");
    EXPECT_EQ(RunAsApp("return tab.coins"), "6");
}

TEST_F(Guests, GoWithAllThatIsTheirs) {
    // Leaves things in different places: globals, a function in the app's kept, an object in the
    // app's things, and a table in tab. The class answers true to every comparison, so a later
    // false proves that its operator no longer runs.
    Run("mine = 1  secret = 2  keep(() => { return 'still here' })  class P { '=='(o) { return true } }  add(P())  tab "
        "= { a = 1 }");
    EXPECT_EQ(RunAsApp("return kept()"), "still here");
    guest->Leave();
    // mine is gone, secret is the app's again, and tab.a remains. The contents of tab outlive the
    // guest, which is how the next one finds them.
    EXPECT_EQ(RunAsApp("return '' + mine + secret + tab.a"), "nullsecret1");
    // The app still holds the function, but calling it gives null rather than an error, so callers
    // in the app go on.
    EXPECT_EQ(RunAsApp("return kept()"), "null");
    EXPECT_EQ(RunAsApp("return equal(things[0], 1)"), "false");
    guest = std::make_shared<Guest>(script, "tab");
    EXPECT_EQ(Run("return '' + mine + tab.a"), "null1");
}

TEST_F(Guests, MayBeSentAwayByTheirOwnCall) {
    // A native function that sends the guest away while the guest's own script is still waiting
    // for it to return. It keeps a plain reference, so the guest object has to outlive the calls;
    // the fixture holds it through the test.
    struct Leave final : QuelbaHandle {
        explicit Leave(Guest& guest) : QuelbaHandle(Effect::None), guest(guest) {}
        ScriptValue Call(const ScriptValue&, const ScriptValue*, int) override { return guest.Leave(), ScriptValue(); }
        Guest& guest;
    };
    script.OfferGlobal("leave", script.CreateFunction(std::make_unique<Leave>(*guest)));
    // The script must not go on after the call returns, so behind is not set, which the next line
    // checks from the app's side.
    EXPECT_THAT(Run("leave()  behind = 1"), HasSubstr("gone"));
    EXPECT_EQ(RunAsApp("return behind"), "null");
}

TEST_F(Guests, EndWhoeverCallsThem) {
    Run("keep(() => { while (true) { } })");
    {
        // The limit holds for this block only. It also counts when the app makes the call, since
        // the endless loop is the guest's function.
        const Script::GuestCall limit(script, 0.05);
        EXPECT_THROW(RunAsApp("kept()"), ScriptError);
    }
    // Running over the limit once ends that call, not the guest. Only the total below does that.
    EXPECT_EQ(Run("return 1"), "1");
    guest->CountTime(Guest::longestOfAll);
    // kept is still the endless loop, so getting null at once shows that it was not started.
    EXPECT_EQ(RunAsApp("return kept()"), "null");
    EXPECT_EQ(Run("return 1"), "null");
}

// Nobody notices a short call, and everybody a frame that is full of them.
TEST_F(Guests, EndWhenTheirFramesTakeTooLong) {
    // Eight calls of 0.025 make 0.2 a frame, and 400 frames make 80 in all, which a guest may use
    // when it is spread like this. The times are only reported, so the test does not wait for
    // them.
    for (int frame = 0; frame < 400; ++frame) {
        guest->BeginFrame();
        for (int call = 0; call < 8; ++call) guest->CountTime(0.025);
    }
    EXPECT_TRUE(guest->MayRun());
    // Now 60 calls make 1.5 a frame. The guest has to be stopped within ten such frames, and the
    // bound keeps the loop from running on if it is not.
    for (int frame = 0; guest->MayRun() && frame < 10; ++frame) {
        guest->BeginFrame();
        for (int call = 0; call < 60; ++call) guest->CountTime(0.025);
    }
    EXPECT_FALSE(guest->MayRun());
}

// Where no loop of a script runs, others look at the time. Each of these ends by itself, and sooner on a fast machine,
// so its limit is a part of what it takes there.
TEST_F(Guests, EndWhateverTheyCall) {
    {
        // Preparing the data gets a generous limit of its own. The for of the scripts includes its
        // last number, so 18 doublings of eight letters give 2,097,152, and the lists get 2501
        // entries each. tab.b and tab.c differ only in their last letter, so comparing them has to
        // go through the whole text.
        const Script::GuestCall enough(script, 60);
        Run(R"(
        var a = 'aaaaaaaa'
        for (var i = 1, 18) { a = a + a }
        tab = { a = a, part = a.sub(0, 4000) + 'b', b = a + 'b', c = a + 'c', list = '[' + a.replace('a', '1,') + ']',
                same = [], numbers = [], others = [], functions = [], texts = { }, members = { }, maps = [] }
        for (var i = 0, 2500) {
            tab.same.add(tab.b)
            tab.numbers.add(i)
            tab.others.add(-i - 1)
            tab.functions.add(isFunction)
            tab.texts[i] = tab.b
            tab.members[i] = isFunction
            tab.maps.add(tab.members)
        }
    )");
    }
    // Each of these 3000 lines copies the long text once, so the time goes into joining texts,
    // with no loop in the script.
    std::string lines, sum = "1";
    for (int i = 0; i < 3000; ++i) lines += "t = tab.a + 1\n";
    for (int i = 0; i < 500'000; ++i) sum += "+1";
    const std::string nested = "t = " + std::string(400, '(') + sum + ")";  // each ( looks for a )
    const std::string unfinished = "t = " + sum + "+";                      // nobody reads so far
    // A new guest for each run keeps the time of earlier runs from adding up against it. The data
    // stays, because tab outlives its guest. Taken has to be read while limit still exists.
    const auto run = [this](const char* text, double seconds) {
        guest = std::make_shared<Guest>(script, "tab");
        const Script::GuestCall limit(script, seconds);
        const std::string result = Run(std::string(text) + " return 0");
        return std::pair(result, limit.Taken());
    };
    for (const char* const text :
         {"tab.a.indexOf(tab.part)", "tab.a.lastIndexOf(tab.part)", "tab.a.split('b' + tab.a, tab.part)",
          "tab.same.indexOf(tab.c)", "t = tab.numbers - tab.others", "tab.texts.containsValue(tab.c)",
          "tab.functions.forEach(tab.functions.forEach.bind(tab.functions))", "json.encode(tab.maps)",
          "tab.a.replace('a', '1,')", "json.decode(tab.list)", "tab.a.split(tab.b, tab.c, tab.part + 'é')",
          lines.c_str(), nested.c_str(), unfinished.c_str()}) {
        // The first run measures, the second gets a third of that: a text that took 0.9 seconds is
        // given 0.3. A call that did not look at the time would finish and return 0 instead of the
        // message.
        const double taken = run(text, Guest::longestRun).second;
        EXPECT_THAT(run(text, taken / 3).first, HasSubstr("longer than it may"))
            << std::string_view(text).substr(0, 100);
    }
}

TEST_F(Guests, LeaveTheAppItsMemory) {
    Heap::SetLimit(size_t{1} << 26);  // until the next runtime is made
    // The first fill doubles a text and hands the app a function that holds the list, so the app's
    // things still refers to it when the book is over. The second makes objects whose keys are
    // over a million letters long and differ by their ending, so the memory goes into names rather
    // than values.
    constexpr const char* fills[] = {
        "var all = []  var t = 'x'  add(() => { return all })  while (true) { t = t + t  all.add(t) }",
        "class A { }  var all = []  var t = 'x'  for (var i = 1, 20) { t = t + t }"
        "while (true) { var a = A()  a[t + all.length()] = 1  all.add(a) }"};
    // The books take turns with the two fills. After each one the app has to find room for 100,001
    // small lists while that guest is still held, and six rounds under one limit would show memory
    // that earlier books kept.
    for (int book = 0; book < 6; ++book) {
        const char* const fill = fills[book % 2];
        EXPECT_THAT(Run(fill), HasSubstr("Out of memory"));
        EXPECT_EQ(RunAsApp("var l = []  for (var i = 0, 100000) { l.add([i]) }  return l.length()"), "100001");
        guest = std::make_shared<Guest>(script, "tab");
    }
}

}  // namespace
