/*
 * Drives the runtime from outside: it loads texts and compiled forms, sets globals, calls
 * functions by name and checks what comes back or which error is thrown. Limits on time are
 * objects that count while they are in scope, whereas limits on steps and memory are options given
 * to a Script when it is made. The Limits tests run once for each of the two machines, which must
 * agree, and some alter compiled instructions by hand. After an error the same Script is often
 * used again, because it has to stay usable.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <thread>

#include "script/Error.h"
#include "script/Script.h"
#include "script/Serializer.h"
#include "script/machine/LongRuns.h"
#include "script/values/Array.h"

// The runtime as its host uses it. What scripts themselves can show is in tests/language.
namespace Quelba {
namespace {

// A ScriptError gives its full text, with the name of the error and the places in the script, so
// that tests can compare these too. Other exceptions give only their message.
std::string ErrorOf(const std::function<void()>& action) {
    try {
        action();
    } catch (const ScriptError& error) {
        return error.FullText();
    } catch (const std::exception& error) {
        return error.what();
    }
    return "no error";
}

TEST(Runtime, RunsTextsAndCompiledForms) {
    Script script;
    EXPECT_EQ(script.LoadString("return 1 + 2").ToUtf8(), "3");
    EXPECT_TRUE(script.LoadString("").IsNull());
    EXPECT_TRUE(script.LoadBuffer("").IsNull());
    const std::string form = Serializer::Serialize("sum", "return 'a' + 1").ToArray();
    EXPECT_EQ(script.LoadBuffer(form).ToUtf8(), "a1");
    // What begins with a zero byte is never taken for a text.
    EXPECT_NE(ErrorOf([&] { script.LoadBuffer(std::string_view("\0return 1", 9)); }).find("damaged"),
              std::string::npos);
}

TEST(Runtime, KeepsGlobals) {
    Script script;
    EXPECT_TRUE(script.GetGlobal("x").IsNull());
    EXPECT_FALSE(script.HasGlobal("x"));
    // Merely reading x in a script creates the global, with null as its value; GetGlobal above did
    // not.
    script.LoadString("var y = x");
    EXPECT_TRUE(script.HasGlobal("x"));
    script.NewNameGlobal("unknown", "alias");
    EXPECT_TRUE(script.HasGlobal("alias"));

    // An instruction that ran once goes to the slot of its global, and sees what others put there.
    script.LoadString("function read() { return x }");
    script.SetGlobal("x", 1.0);
    EXPECT_EQ(script.call("read").ToUtf8(), "1");
    script.SetGlobal("x", "new");
    // The slot has to stay valid while a hundred globals are added, since read no longer looks up
    // x by its name.
    for (int i = 0; i < 100; ++i) script.SetGlobal("filler" + std::to_string(i), true);
    EXPECT_EQ(script.call("read").ToUtf8(), "new");
}

TEST(Runtime, CallsFunctionsByName) {
    Script script;
    script.LoadString("function join(a, b) { return '${this} ${a} ${b}' } number = 5");
    EXPECT_EQ(script.call("join", "x", 2.0).ToUtf8(), "null x 2");
    EXPECT_EQ(ErrorOf([&] { script.call("missing"); }), "Quelba.ExecutionException: 类型[Null]不支持函数调用");
    EXPECT_EQ(ErrorOf([&] { script.call("number"); }), "Quelba.ExecutionException: 类型[Number]不支持函数调用");
}

class Failing : public QuelbaHandle {
public:
    ScriptValue Call(const ScriptValue&, const ScriptValue*, int) override { throw std::runtime_error("host fault"); }
};

TEST(Runtime, GoesOnAfterErrors) {
    Script script;
    script.SetGlobal("fail", script.CreateFunction(std::make_unique<Failing>()));
    script.LoadString("deep", "function deep(n) { if (n == 0) { fail() } deep(n - 1) } function fine() { return 1 }");
    // Each failing call breaks off about a hundred nested calls of deep. Were they not cleared
    // away, some 30,000 would pile up over the 300 rounds, so fine is called after each error to
    // show that the machine starts afresh.
    for (int i = 0; i < 300; ++i) {
        const std::string error = ErrorOf([&] { script.call("deep", 100.0); });
        ASSERT_NE(error.find("host fault"), std::string::npos) << error;
        ASSERT_EQ(script.call("fine").ToUtf8(), "1");
    }
}

TEST(Runtime, SearchesFilesInTheOrderOfItsFolders) {
    const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "runtime";
    for (const char* name : {"first", "second"}) {
        std::filesystem::create_directories(folder / name);
        // The stream is a temporary and closes at the end of the statement, so the text is in the
        // file before a script loads it.
        std::ofstream(folder / name / "both.script") << "return '" << name << "'";
    }
    std::ofstream(folder / "second" / "one.script") << "return missing.x";
    Script script;
    EXPECT_EQ(ErrorOf([&] { script.LoadSearchPathFile("both.script"); }),
              "Quelba.ExecutionException: require 找不到文件 : both.script");
    script.PushSearchPath((folder / "first").string());
    script.PushSearchPath((folder / "second").string());
    EXPECT_EQ(script.LoadSearchPathFile("both.script").ToUtf8(), "first");
    // Only the second folder has this file. The error names it by its path, followed by the line
    // and, in brackets, the position of the instruction.
    const std::string place = (folder / "second/one.script").string() + ":1(2)";
    EXPECT_NE(ErrorOf([&] { script.LoadSearchPathFile("one.script"); }).find(place), std::string::npos);
    EXPECT_NE(ErrorOf([&] { script.LoadFile("no such file"); }), "no error");
}

// Where a loop has one way back to its start, both machines name the same place.
TEST(Runtime, EndsWhatTakesTooLong) {
    const auto errorOf = [](const char* body, double seconds, bool plain) {
        Script script({.plain = plain});
        script.LoadString("s", "function f() {\n" + std::string(body) + "\n}");
        // Two limits hold during the call. The inner one allows 1000 seconds but must not lengthen
        // an outer one of 0.01, so the shorter wins.
        const Script::GuestCall limit(script, seconds), inner(script, 1000);
        return ErrorOf([&] { script.call("f"); });
    };
    const std::pair<const char*, const char*> cases[] = {{"while (true) {\n}", "s:4(3)"},
                                                         {"for (var i = 0, 1) {\ni = 0\n}", "s:2(16)"},
                                                         {"while (x == null) {\ny = x\n}", "s:5(8)"}};
    for (const auto& [body, place] : cases)
        for (const bool plain : {true, false})
            EXPECT_EQ(errorOf(body, 0.01, plain),
                      "Quelba.ExecutionStackException: " + std::string(place) +
                          "\n    Quelba.ExecutionException: The script ran longer than it may.");
    EXPECT_EQ(errorOf("for (var i = 1, 1000) { }", 1000, false), "no error");
}

TEST(Runtime, EndsWhatHasNoEndAndCallsItOnlyOnce) {
    // The function endless calls f before its loop, and the last loop spends its time calling f
    // again and again, yet f can still be called afterwards. What is barred is the function that
    // the host called.
    for (const char* loop : {"while (true) {}", "for (var i = 0, 1) { i = 0 }", "while (x == null) { y = x }",
                             "var list = [1, 2] while (true) { list.forEach(f) }"}) {
        for (const bool plain : {true, false}) {
            Script script({.plain = plain});
            const LongRuns limit(0.02);
            script.LoadString("s", "function f() { return 7 } function endless() { f() " + std::string(loop) + " }");
            EXPECT_THAT(ErrorOf([&] { script.call("endless"); }),
                        testing::HasSubstr("The script ran longer than it may."));
            EXPECT_THAT(ErrorOf([&] { script.call("endless"); }), testing::HasSubstr("It is not called again."));
            EXPECT_EQ(script.call("f").ToInt32(), 7);
        }
    }
}

// Callbacks of one text have something of their own each, and may be made anew for each call.
TEST(Runtime, TakesTheSecondListenerWithoutAnEndForAllOfItsText) {
    // Three ways to make a new function around f from a shared text: a closure, a method of maps
    // bound to f as its this, and a method of a class that is declared anew in each call.
    for (const char* make :
         {"return () => { return f() }", "return {}.run.bind(f)", "class C { run() { return f() } } return C().run"}) {
        Script script;
        const LongRuns limit(0.02);
        script.LoadString("Map.run = () => { return this() }  function listener(f) { " + std::string(make) + " }" + R"(
            function loop() { while (true) {} }
            function good() { return 7 }
            one = listener(good) two = listener(loop) three = listener(loop) four = listener(loop))");
        EXPECT_THAT(ErrorOf([&] { script.call("two"); }), testing::HasSubstr("ran longer")) << make;
        // The first listener shares its text with the second, which has just failed, and still
        // runs: one failure speaks only for the function itself.
        EXPECT_EQ(script.call("one").ToInt32(), 7) << make;
        EXPECT_THAT(ErrorOf([&] { script.call("two"); }), testing::HasSubstr("not called again")) << make;
        EXPECT_THAT(ErrorOf([&] { script.call("three"); }), testing::HasSubstr("ran longer")) << make;
        // The fourth listener has not run before. Two others of its text have failed by now, and
        // with the second failure the whole text is given up, so this one is refused on its first
        // call.
        EXPECT_THAT(ErrorOf([&] { script.call("four"); }), testing::HasSubstr("not called again")) << make;
        EXPECT_EQ(script.call("good").ToInt32(), 7) << make;
    }
}

TEST(Runtime, KnowsATextWithoutAnEndWhenItIsLoadedAgain) {
    Script script;
    const LongRuns limit(0.02);
    const auto load = [&](const char* text) { return ErrorOf([&] { script.LoadString("panel", text); }); };
    EXPECT_THAT(load("x = 1 while (true) {}"), testing::HasSubstr("ran longer"));
    EXPECT_THAT(load("x = 1 while (true) {}"), testing::HasSubstr("not called again"));
    // The name is the same but the text is not, so it runs: y goes from 1 to 9 and the loop ends.
    EXPECT_EQ(load("y = 1 while (y < 9) { y += 1 }"), "no error");
}

TEST(Runtime, TellsOfLongCallsWhileTheyRunAndOfTheirEnd) {
    Script script;
    std::vector<bool> told;
    // The callback hears false while a long call is still running and true once, as its last
    // report, when the call is ended.
    const LongRuns limit(0.2, [&](bool isEndless) { told.push_back(isEndless); });
    script.LoadString("function quick() {} function endless() { while (true) {} }");
    script.call("quick");
    EXPECT_THAT(told, testing::IsEmpty());
    EXPECT_NE(ErrorOf([&] { script.call("endless"); }), "no error");
    ASSERT_GT(told.size(), 1u);
    EXPECT_EQ(std::ranges::count(told, true), 1);
    EXPECT_TRUE(told.back());
}

class Waits : public QuelbaHandle {
public:
    // Sleeps, so it takes time but hardly any work of the processor. It reads the first argument
    // without looking at the count, so scripts must pass a number.
    ScriptValue Call(const ScriptValue&, const ScriptValue* milliseconds, int) override {
        std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds->ToInt32()));
        return {};
    }
};

TEST(Runtime, CountsTheWaitsOfALoopButNotASingleOne) {
    Script script;
    script.SetGlobal("wait", script.CreateFunction(std::make_unique<Waits>()));
    const LongRuns limit(0.2);
    // A single wait of 1000 milliseconds is five times the limit, and once still returns 7. The
    // waits in endless last a millisecond each, but they are repeated by a loop and therefore
    // count.
    script.LoadString(
        "function once() { wait(1000) for (var i = 1, 1000) {} return 7 }"
        "function endless() { while (true) { wait(1) } }");
    EXPECT_EQ(script.call("once").ToInt32(), 7);
    // std::clock measures processor time. Less than a tenth of a second, half the limit, shows
    // that the loop was ended for the time it waited and not for its work.
    const std::clock_t before = std::clock();
    EXPECT_THAT(ErrorOf([&] { script.call("endless"); }), testing::HasSubstr("The script ran longer than it may."));
    EXPECT_LT(std::clock() - before, CLOCKS_PER_SEC / 10);
}

class Limits : public testing::TestWithParam<bool> {};
INSTANTIATE_TEST_SUITE_P(Machines, Limits, testing::Values(true, false),
                         [](const auto& info) { return info.param ? "plain" : "fast"; });

TEST_P(Limits, StepsOfOneRun) {
    Script::Options options;
    options.plain = GetParam();
    options.stepLimit = 1000;
    Script script(options);
    script.LoadString("s", "function spin(n) { for (var i = 1, n) {} return 'done' } function call() { call() }");
    // Steps are counted anew for each call from the host: five runs of 990 rounds make 4950 in
    // all, yet none passes the limit of 1000. A run of 1010 rounds does.
    for (int i = 0; i < 5; ++i) EXPECT_EQ(script.call("spin", 990.0).ToUtf8(), "done");
    EXPECT_EQ(ErrorOf([&] { script.call("spin", 1010.0); }),
              "Quelba.ExecutionStackException: s:1(14)\n"
              "    Quelba.ExecutionException: The script ran longer than it may.");
    EXPECT_EQ(ErrorOf([&] { script.LoadString("e", "function empty() {} empty() while (true) { empty() }"); }),
              "Quelba.ExecutionStackException: e:1(9)\n"
              "    Quelba.ExecutionException: The script ran longer than it may.");
}

TEST_P(Limits, Memory) {
    Script::Options options;
    options.plain = GetParam();
    // The limit is compared with all that the heap holds, so what is held already is added to the
    // 16 MB meant for this script.
    options.byteLimit = Heap::BytesHeld() + (16 << 20);
    Script script(options);
    for (const char* text :
         {"a = [] while (true) { a.next = { before = a.next } }", "t = 'x' while (true) { t = t + t }",
          "a = [] a[1000000000] = 1", "m = {} i = 0 while (true) { i += 1 m[i] = i }"}) {
        EXPECT_NE(ErrorOf([&] { script.LoadString(text); }).find("Out of memory"), std::string::npos) << text;
        // Globals survive the error, so they are set to null to let go of what they hold.
        script.LoadString("a = null t = null m = null");
        // What small objects had filled serves a large one.
        EXPECT_EQ(script.LoadString("var list = [] list[500000] = 1 return 'still here'").ToUtf8(), "still here")
            << text;
    }
}

// A compiled form may say anything: what is wrong shows when the instruction runs, with its place, and never before.
TEST_P(Limits, OperandsThatPointNowhere) {
    const std::pair<Opcode, int32_t> broken[] = {
        {Opcode::LoadConstDouble, 9},
        {Opcode::LoadConstLong, -1},
        {Opcode::LoadConstString, 1 << 30},
        {Opcode::LoadLocal, 128},
        {Opcode::LoadLocal, -1},
        {Opcode::LoadInternal, 0},
        {Opcode::LoadGlobal, 1 << 30},
        {Opcode::LoadGlobalString, 7},
        {Opcode::LoadValueString, 7},
        {Opcode::CopyStackTopIndex, 5},
        {Opcode::NewFunction, 0},
        {Opcode::NewLambadaFunction, -5},
        {Opcode::NewArray, 2},
        {Opcode::NewArray, -1},
        {Opcode::NewMap, 1},
        {Opcode::NewType, 0},
        {Opcode::StoreLocal, 1000},
        {Opcode::StoreInternal, 3},
        {Opcode::StoreGlobal, -1},
        {Opcode::StoreGlobalString, 9},
        {Opcode::StoreValueObjectAssign, 0},
        {Opcode::Plus, 0},
        {Opcode::Jump, -1},
        {Opcode::Call, 3},
        {Opcode::CallUnfold, 5},
        {Opcode::CallEach, 0},
    };
    Script::Options options;
    options.plain = GetParam();
    Script script(options);
    for (const auto& [opcode, operand] : broken) {
        SerializeData data;
        data.context.scriptInstructions = {
            {Opcode::LoadConstTrue, 0, 1}, {Opcode::TrueTo, 3, 1}, {opcode, operand, 2}, {Opcode::LoadConstTrue, 0, 3}};
        EXPECT_TRUE(script.Execute("broken", data).IsTrue()) << NameOf(opcode);
        data.context.scriptInstructions[1] = {Opcode::Jump, 2, 1};
        const std::string error = ErrorOf([&] { script.Execute("broken", data); });
        EXPECT_EQ(error.find("Quelba.ExecutionException: broken:2(3) : "), 0u) << NameOf(opcode) << " " << error;
    }
}

// The end of a loop leads back into it, where no compiler would put it.
TEST_P(Limits, ALoopThatLeavesToItsOwnStep) {
    SerializeData data = Serializer::Serialize("loop", "for (var i = 0, 1) { if (i == 5) { return i } }");
    std::vector<ScriptInstruction>& code = data.context.scriptInstructions;
    const auto place = [&](Opcode opcode) {
        return std::find_if(code.begin(), code.end(), [=](const auto& step) { return step.opcode == opcode; });
    };
    // Jump targets are indexes into the list of instructions. The first FalseTo now leads to the
    // first CopyStackTop instead of its own target, and the limit of 100 steps has to end the run.
    place(Opcode::FalseTo)->opvalue = static_cast<int32_t>(place(Opcode::CopyStackTop) - code.begin());
    Script script({.stepLimit = 100, .plain = GetParam()});
    EXPECT_NE(ErrorOf([&] { script.Execute("loop", data); }).find("ran longer"), std::string::npos);
}

// No compiler writes this: a value that was just read is used twice.
TEST_P(Limits, CopiesOfWhatWasJustRead) {
    const std::pair<const char*, const char*> cases[] = {
        {"var o = { a = 3 } return 0 + (o.a + null)", "6"},
        {"var o = [3] var k = 0 return 0 + (o[k] + null)", "6"},
        {"var o = { a = 'ab' } String.b = 'c' return '' + (o.a + null.b)", "abc"},
        {"var c = 3 var f = () => { return c } c = c + null return f()", "6"},
    };
    Script script({.plain = GetParam()});
    for (const auto& [text, expected] : cases) {
        SerializeData data = Serializer::Serialize("copy", text);
        for (ScriptInstruction& instruction : data.context.scriptInstructions) {
            // Each null in the texts becomes a second copy of the value just read. So o.a + null
            // adds 3 to 3 and gives 6, and null.b reads b from 'ab', which String.b answers with
            // 'c', giving 'abc'.
            if (instruction.opcode == Opcode::LoadConstNull) instruction.SetOpcode(Opcode::CopyStackTop);
        }
        EXPECT_EQ(script.Execute("copy", data).ToUtf8(), expected) << text;
    }
}

}  // namespace
}  // namespace Quelba
