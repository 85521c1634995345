/*
 * Compiles short Quelba sources and compares the instructions, function and class tables or error
 * texts with expected ones, then takes compiled data to bytes and back. Serializer::Serialize
 * gives a SerializeData whose context holds the code outside of functions, with the functions
 * themselves in a list beside it. The helpers turn that result, or the exception, into one line of
 * text, so that most tests are tables of a source and its expected text. Instruction indexes are
 * part of these texts, so one more or one fewer instruction also changes the jump targets behind
 * it.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <sstream>

#include "script/Serializer.h"

using namespace Quelba;
using testing::HasSubstr;

namespace {

// The listing in one line: "00000 LoadLocal                 01" as "LoadLocal 01; ".
std::string Shorten(const SerializeData& data, const ScriptFunctionData& function) {
    std::istringstream listing(function.ToString(data.constDouble, data.constLong, data.constString));
    std::string code;
    for (std::string line; std::getline(listing, line);) {
        // Lines about captured cells go into the result unchanged. The others begin with the index
        // of their instruction, which std::stoul reads up to the first space.
        if (!line.starts_with("internal")) {
            const ScriptInstruction& instruction = function.scriptInstructions[std::stoul(line)];
            // The operand starts at offset 32, after the five digits, a space and the padded name.
            // A change to the layout of the listing has to be followed here.
            const std::string operand = line.substr(32);
            // A listed 0 is left out if the opcode takes no operand. So Pop stands alone, while
            // Call 0 keeps its number of arguments.
            const bool isRead = operand != "0" || OperandOf(instruction.opcode) != OperandKind::None;
            line = std::string(NameOf(instruction.opcode)) + (isRead && !operand.empty() ? " " + operand : "");
        }
        code += (code.empty() ? "" : "; ") + line;
    }
    return code;
}

// Shows only the code outside of functions. What is inside a function appears as no more than a
// NewFunction with its index.
std::string CodeOf(std::string_view source) {
    const SerializeData data = Serializer::Serialize("test", source);
    return Shorten(data, data.context);
}

// Catches parser errors only, so an exception of an unrelated type leaves the helper and fails the
// test.
std::string ErrorOf(std::string_view source) {
    try {
        Serializer::Serialize("test", source);
    } catch (const ParserException& error) {
        return error.Message();
    }
    return "no error";
}

std::string Repeat(std::string_view text, int count) {
    std::string all;
    for (int i = 0; i < count; ++i) all += text;
    return all;
}

}  // namespace

// Error texts of running scripts count instructions, so every one of these is behaviour.
TEST(Compiler, InstructionsOfStatements) {
    // Jump operands are instruction indexes counted from 0. In the elif case a false a goes from 1
    // to 3 and a false b from 4 to 6, and each Jump 00007 leads just past the last instruction. In
    // the loop from 0 to 3, the limit and the step of 1 stay on the stack: continue jumps to 10,
    // where the step is added, and break to 15, where PopNumber 2 removes both. An exit that
    // missed instruction 15 would leave two values behind.
    const std::pair<std::string_view, std::string_view> cases[] = {
        {"var a = 1", "LoadConstDouble 1; StoreLocalAssign 01; Pop"},
        {"if (a) { } elif (b) { } else { }",
         "LoadGlobalString a; FalseTo 00003; Jump 00007; LoadGlobalString b; FalseTo 00006; Jump 00007; Jump 00007"},
        {"for (i = 0, 3) { continue break }",
         "LoadConstDouble 0; StoreLocal 01; LoadConstDouble 3; LoadConstDouble 1; CopyStackTopIndex 1; LoadLocal 01; "
         "GreaterOrEqual; FalseTo 00015; Jump 00010; Jump 00015; CopyStackTop; LoadLocal 01; Plus; StoreLocal 01; "
         "Jump 00004; PopNumber 2"},
        {"for (;;) { break }", "Jump 00002; Jump 00000; Jump 00004; Jump 00001"},
        {"for (var i = 0; i < 3; i += 1) { }",
         "LoadConstDouble 0; StoreLocalAssign 01; Pop; LoadLocal 01; LoadConstDouble 3; Less; FalseTo 00015; "
         "Jump 00014; LoadLocal 01; LoadConstDouble 1; Plus; StoreLocalAssign 01; Pop; Jump 00003; Jump 00008"},
        {"while (a) { continue }", "LoadGlobalString a; FalseTo 00004; Jump 00000; Jump 00000"},
        {"foreach (var p in x) { }",
         "LoadGlobalString x; CopyStackTop; CopyStackTop; StoreLocal 01; LoadValueString next; CallEach; "
         "FalseTo 00008; Jump 00005; Pop; Pop"},
        {"switch (v) { case 1: a() default: b() }",
         "LoadGlobalString v; LoadConstFalse false; TrueLoadTrue 00006; CopyStackTop; LoadConstDouble 1; Equal; "
         "FalseLoadFalse 00011; LoadConstTrue true; LoadGlobalString a; Call 0; Pop; LoadGlobalString b; Call 0; Pop; "
         "PopNumber 2"},
        {"while (a) { switch (b) { case 1: continue } }",
         "LoadGlobalString a; FalseTo 00014; LoadGlobalString b; LoadConstFalse false; TrueLoadTrue 00008; "
         "CopyStackTop; LoadConstDouble 1; Equal; FalseLoadFalse 00012; LoadConstTrue true; PopNumber 2; Jump 00000; "
         "PopNumber 2; Jump 00000"},
        {"function f() { } { function g() { } }", "NewFunction 0; StoreGlobalString f; NewFunction 1; StoreLocal 01"},
        {"return", "RetNone"},
        {"return a", "LoadGlobalString a; Ret"},
    };
    // A switch keeps its value and a flag for a match on the stack. That is why a continue inside
    // it, in the while case, first does PopNumber 2 at 10 and only then jumps to 0; the way past
    // the case has a PopNumber 2 of its own at 12.
    for (const auto& [source, expected] : cases) EXPECT_EQ(CodeOf(source), expected) << source;
}

TEST(Compiler, InstructionsOfExpressions) {
    // The operators || and && are worked from left to right with equal rank: in a || b && c a true
    // a jumps to 3, where FalseLoadFalse still goes on to c. Comparison binds tighter than &, so x
    // & 1 == 1 compares first. Arguments are loaded before the function they go to, and those of
    // the last call first, hence 2 before 1 in o.m(1)(2).
    const std::pair<std::string_view, std::string_view> cases[] = {
        {"1 + 2 * 3 - 4",
         "LoadConstDouble 1; LoadConstDouble 2; LoadConstDouble 3; Multiply; Plus; "
         "LoadConstDouble 4; Minus"},
        {"a || b && c",
         "LoadGlobalString a; TrueLoadTrue 00003; LoadGlobalString b; FalseLoadFalse 00005; "
         "LoadGlobalString c"},
        {"x & 1 == 1", "LoadGlobalString x; LoadConstDouble 1; LoadConstDouble 1; Equal; Combine"},
        {"-5", "LoadConstDouble -5"},
        {"-(5)", "LoadConstDouble -5"},
        {"~3L", "LoadConstLong -4"},
        {"!(a && b)", "LoadGlobalString a; FalseLoadFalse 00003; LoadGlobalString b; FlagNot"},
        {"-a.b()", "LoadGlobalString a; LoadValueString b; CallVi 0; FlagMinus"},
        {"a.b += 1",
         "LoadGlobalString a; CopyStackTop; LoadValueString b; LoadConstDouble 1; Plus; "
         "StoreValueStringAssign 1"},
        {"a[k] -= 1",
         "LoadGlobalString a; LoadGlobalString k; LoadValueObjectDup; LoadConstDouble 1; Minus; "
         "StoreValueObjectAssign"},
        {"a = b = 3", "LoadConstDouble 3; StoreGlobalStringAssign b; StoreGlobalStringAssign a"},
        {"f(a, b...)", "LoadGlobalString a; LoadGlobalString b; LoadGlobalString f; CallUnfold 2 - 10"},
        {"o.m(1)(2)",
         "LoadConstDouble 2; LoadConstDouble 1; LoadGlobalString o; LoadValueString m; CallVi 1; CallVi 1"},
        {"F() { a = 1, 2: 3 }", "LoadGlobalString F; Call 0; CopyStackTop; LoadConstDouble 1; StoreValueString a"},
        {"{1: 'x', y: 2}",
         "LoadConstString x; LoadConstDouble 2; LoadConstDouble 1; LoadConstString y; NewMapObject 2"},
        {"{a, b = 1; c, f(x) { } function g() { }}",
         "LoadConstNull null; LoadConstDouble 1; LoadConstNull null; NewFunction 0; NewFunction 1; LoadConstString a; "
         "LoadConstString b; LoadConstString c; LoadConstString f; LoadConstString g; NewMap 5"},
        {"[1, 2;]", "LoadConstDouble 1; LoadConstDouble 2; NewArray 2"},
        {"c ? 1 : d ? 2 : 3",
         "LoadGlobalString c; FalseTo 00004; LoadConstDouble 1; Jump 00009; LoadGlobalString d; "
         "FalseTo 00008; LoadConstDouble 2; Jump 00009; LoadConstDouble 3"},
    };
    for (const auto& [source, expected] : cases) {
        // The return uses the value, so no Pop follows it. Ret also gives jumps to the end a
        // target: in the nested choice the instructions run from 0 to 8, and both Jump 00009 lead
        // to Ret.
        EXPECT_EQ(CodeOf("return " + std::string(source)), std::string(expected) + "; Ret") << source;
    }
}

// A captured local moves to a cell of its own, also when another of that name had one before, and the locals behind it
// close the gap.
TEST(Compiler, CapturedVariables) {
    const SerializeData data = Serializer::Serialize("test", R"(
        var n = 1
        var m = 2
        function outer(a) {
            return () => { n = a }
        }
        { var n = 3 f = () => { return n } }
        m = n)");
    // Without the capture n would be local 01 and m local 02. As n becomes cell 00, m moves down
    // to 01. The n of the block gets cell 01, and the last line reads cell 00 again because that
    // block has ended.
    EXPECT_EQ(Shorten(data, data.context),
              "LoadConstDouble 1; StoreInternalAssign 00; Pop; LoadConstDouble 2; StoreLocalAssign 01; Pop; "
              "NewFunction 1; StoreGlobalString outer; LoadConstDouble 3; StoreInternalAssign 01; Pop; "
              "NewLambadaFunction 2; StoreGlobalStringAssign f; Pop; LoadInternal 00; StoreLocalAssign 01; Pop");
    // Locals are numbered from 01, so the single local m makes a count of 2.
    EXPECT_EQ(data.context.variableCount, 2);
    EXPECT_EQ(data.context.internalCount, 2);
    // Functions are numbered when they end, so the lambda inside outer is 0 and outer itself is 1.
    // To the left of an arrow stands the cell of the enclosing function, to the right the own one:
    // here n comes from cell 0 of outer and a from its cell 1.
    EXPECT_EQ(Shorten(data, data.functions[0]),
              "internal  0 => 0; internal  1 => 1; LoadInternal 01; StoreInternalAssign 00; Pop");
    EXPECT_EQ(Shorten(data, data.functions[1]), "internal  0 => 0; StoreInternal 1; NewLambadaFunction 0; Ret");
    // Cell 1 of the context becomes cell 0 here, since a function numbers the cells it captures
    // for itself.
    EXPECT_EQ(Shorten(data, data.functions[2]), "internal  1 => 0; LoadInternal 00; Ret");
}

// An own variable hides the one of the same name that an inner function captured before.
TEST(Compiler, OwnVariableHidesCapturedOne) {
    const SerializeData data = Serializer::Serialize("test", R"(
        var z = 1
        function outer() {
            a = () => { return z }
            var z = 2
            b = () => { return z }
        })");
    EXPECT_EQ(data.functions[0].internals, std::vector<int32_t>{0});
    // The upper 16 bits hold the cell of the enclosing function and the lower 16 the own one. The
    // z of outer is its cell 1, behind the captured one, so 1 => 0 is stored as 1 << 16.
    EXPECT_EQ(data.functions[1].internals, std::vector<int32_t>{1 << 16});
}

TEST(Compiler, Functions) {
    const SerializeData data = Serializer::Serialize("test", R"(
        function f(a, ...rest) { }
        class Child : Parent { one() { } function two { } "three" { } }
        g = # named(x) { })");
    // The rest parameter counts as an ordinary one, and only the flag tells that it collects what
    // is left.
    EXPECT_EQ(data.functions[0].parameterCount, 2);
    EXPECT_TRUE(data.functions[0].param);
    EXPECT_EQ(Shorten(data, data.functions[0]), "StoreLocal 01; StoreLocal 02");
    ASSERT_EQ(data.classes.size(), 1u);
    EXPECT_EQ(data.constString[static_cast<size_t>(data.classes[0].name)], "Child");
    EXPECT_EQ(data.constString[static_cast<size_t>(data.classes[0].parent)], "Parent");
    std::string methods;
    for (const int64_t method : data.classes[0].functions) {
        // A method is packed into 64 bits: the index of its name among the string constants in the
        // upper half, the index of its function in the lowest 16 bits. As f is function 0, the
        // three methods are 1 to 3, whichever way they are written.
        methods += data.constString[static_cast<size_t>(method >> 32)] + std::to_string(method & 0xFFFF) + " ";
    }
    EXPECT_EQ(methods, "one1 two2 three3 ");
}

TEST(Compiler, Errors) {
    const std::string_view nested = "The source is nested deeper than 500 levels.";
    const std::pair<std::string, std::string_view> cases[] = {
        {"if (a) x = 1", "test Line:1 Column:7 Token:Identifier(x) : Left brace '{' expected."},
        {"x\n\ny",
         "test Line:3 Column:1 Token:Identifier(y) : 语法错误 Quelba.CodeMemberString (line 1: Identifier(x) "
         "does nothing. A statement calls a function or sets a variable)"},
        {"\n(a)", "test Line:2 Column:1 Token:LeftPar(() : 不支持的语法 "},
        {"f(a,)", "test Line:1 Column:4 Token:RightPar()) : Object起始关键字错误 "},
        {"a = {b}", "test Line:1 Column:5 Token:Identifier(b) : Map变量赋值符号为[=]或者[:]"},
        {"a = {null = 1}", "test Line:1 Column:8 Token:Null() : Map开始关键字必须为[变量名称]或者[function]关键字"},
        {"a = ~3", "test Line:1 Column:6 Token:Number(3) : double 不支持 [!][~] 符号"},
        {"a = -'a'", "test Line:1 Column:7 Token:String(a) : 数据类型不支持 [!][-][~] 符号"},
        {"a = -true", "test Line:1 Column:8 Token:Boolean(True) : bool 不支持 [-][~] 符号"},
        {"a = !3L", "test Line:1 Column:6 Token:Number(3) : long 不支持 [!] 符号"},
        {"break", "test Line:1 Column:4 Token:Break(break) : 当前代码块不支持 break 操作"},
        {"while (a) { f = () => { continue } }",
         "test Line:1 Column:31 Token:Continue(continue) : 当前代码块不支持 continue 操作"},
        {"switch (a) { case 1: f = () => { case 2: } }",
         "test Line:1 Column:36 Token:Case(case) : 当前代码块不支持 case 操作"},
        {"function f(...rest, a) {}",
         "test Line:1 Column:18 Token:Comma(,) : Comma ',' or right parenthesis ')' "
         "expected in function declararion."},
        {"F() { a, }", "test  解析错误 : 不支持的语法 : "},
        {"a =\n(1\n", "test  解析错误 : Unexpected end of token stream. (line 2: the ( there is never closed)"},
        {"class A {\nm() { }\n",
         "test Line:3 Column:1 Token:Finished(\uFFFF) : Class 开始关键字必须为[变量名称]或者[function]关键字"},
        {"f(1, 2, 3, 4, 5, 6, 7, 8, a...)",
         "test Line:1 Column:29 Token:Params(...) : Only the first eight arguments of a call can be spread."},
        {"{ a()", "test Line:1 Column:5 Token:Finished(\uFFFF) : 不支持的语法 "},
    };
    for (const auto& [source, expected] : cases) EXPECT_EQ(ErrorOf(source), expected) << source;
    // Each opening leads into the parser's recursion by another way, and each has to meet the
    // limit of 500 long before 10000 levels are reached. Only a part of the text is compared,
    // because the place differs from case to case.
    for (const std::string_view opening : {"(", "[", "{a:", "f(", "a=", "b?", "()=>{a="}) {
        EXPECT_THAT(ErrorOf("a = " + Repeat(opening, 10000) + ")"), HasSubstr(nested)) << opening;
    }
    EXPECT_THAT(ErrorOf(Repeat("{", 10000)), HasSubstr(nested));
    EXPECT_THAT(ErrorOf(Repeat("for (a = () => {", 10000)), HasSubstr(nested));
}

// Long chains are no deep nesting.
TEST(Compiler, LongExpressions) {
    // Each + takes the result so far as its left operand, and each call or index works on what
    // stands before it. Such steps must not count as levels, or 20000 of them would run into the
    // limit of 500.
    EXPECT_EQ(ErrorOf("a = 1" + Repeat(" + 1", 20000)), "no error");
    EXPECT_EQ(ErrorOf("a" + Repeat(".b(1)[2]", 20000) + " = 1"), "no error");
}

TEST(CompiledForm, RoundTrip) {
    SerializeData nothing;
    // Even without any content the form has its fixed fields, which take 42 bytes that are all
    // zero here.
    EXPECT_EQ(nothing.ToArray(), std::string(42, '\0'));

    // The source is chosen to fill many tables at once: a class with a parent, a rest parameter, a
    // captured variable, long and double constants, and strings that are empty or not ASCII.
    const SerializeData data = Serializer::Serialize("test", R"(
        class A : B { m(a, ...b) { return 0x7F } }
        function f(x) { return () => { return x + "é" + "" + 1.5 } })");
    const std::string bytes = data.ToArray();
    EXPECT_EQ(Deserializer::Deserialize(bytes), data);
    std::ostringstream stream;
    data.WriteTo(stream);
    EXPECT_EQ(stream.str(), bytes);
    // Bytes behind the end of the form are ignored.
    EXPECT_EQ(Deserializer::Deserialize(bytes + "more"), data);
    // Cuts the form after each byte but the last. The loop starts at 1, so empty input is not
    // covered.
    for (size_t size = 1; size < bytes.size(); ++size) {
        EXPECT_THROW(Deserializer::Deserialize(bytes.substr(0, size)), CompiledFormException) << size;
    }
}

TEST(CompiledForm, FalseCountsAreErrors) {
    SerializeData greedy;
    // Claims 60000 cells in a form that is otherwise empty.
    greedy.context.internalCount = 60000;
    EXPECT_THROW(Deserializer::Deserialize(greedy.ToArray()), CompiledFormException);

    const std::string bytes(42, '\0');
    // These are the offsets at which a four-byte count begins, the last one taking up bytes 38 to
    // 41. Low byte first, the two values are -1 and 2147483647, so both a negative count and one
    // far beyond the data have to be refused.
    for (const size_t count : {1, 5, 9, 13, 22, 26, 30, 34, 38}) {
        for (const char* value : {"\xFF\xFF\xFF\xFF", "\xFF\xFF\xFF\x7F"}) {
            std::string damaged = bytes;
            damaged.replace(count, 4, value, 4);
            EXPECT_THROW(Deserializer::Deserialize(damaged), CompiledFormException) << count;
        }
    }
}
