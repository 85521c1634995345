// Story text: its two parsers, the writer, and the catalogue of commands.

#include "hotfix/ScriptManager.h"
#include "script/Script.h"
#include "story/data/DataFixture.h"
#include "story/data/text/StoryLine.h"
#include "story/data/text/ZelDataNode.h"
#include "story/forscripts/IstCompiler.h"
#include "story/forscripts/OviCommandLibrary.h"

using namespace testing;

// Runs story text through two parsers, a writer and a script, and compares the results with
// strings written out by hand. ZelDataManager holds its nodes in static data, and another compile
// replaces what At() can find. IstCompiler keeps statements and errors in the object, so it can go
// on with a second text. Each side has a helper that flattens its result to one string per node or
// one nested outline. Taking the log empties it, so a check sees what was reported since the last
// one. ShakeCommand serves the catalogue test at the end.
class ShakeCommand : public core::Object {
    CLASS_TYPE(ShakeCommand)
    static inline const OviCommandAttribute commandMark{"effect.shake", "Effects"};
    // The first number is the place in the syntax text, not the order of declaration: STRENGTH has
    // 0 and SECONDS has 1, which gives "effect.shake STRENGTH SECONDS".
    static inline const OviCommandParameterAttribute secondsMark{1, "SECONDS"}, strengthMark{0, "STRENGTH"};
    // A field without a mark stays out of the syntax text, although it is in the member list; that
    // is what unmarked is for.
    float seconds = 1, strength = 1, unmarked = 0;
};
CLASS_MEMBERS(ShakeCommand, core::Object, commandMark, secondsMark, strengthMark, seconds, strength, unmarked)

namespace {

using Lines = std::vector<std::string>;
using Manager = ZelDataManager;

// Splitting keeps the order, so the index of a piece is the line that At() takes, counted from 0:
// At(2) is the third line of the sample.
Lines Sample() { return StoryLine::Pieces(*core::Files::Read(SOURCE_DIR "/tests/story/data/sample.txt"), '\n'); }

// All that a node has read of its line.
std::string Summary(const ZelDataNode& node) {
    std::string text = std::string(node.deep, '\t') + std::string(core::EnumName(node.type));
    const auto add = [&](bool when, const std::string& what) { text += when ? ' ' + what : ""; };
    // A key that is just the line number is left out, so "key=" appears where the text gave the
    // node a key of its own, as in "key=heard".
    add(node.key != std::to_string(node.line), "key=" + node.key);
    add(node.instant, "instant");
    add(!node.isExec, "off");
    // The arguments of add are worked out before it looks at its flag. A pointer that may be null
    // therefore needs an if of its own here, and so does the character below.
    if (node.preCode) add(true, "if " + node.preCode->code);
    add(!node.command.empty(), node.command);
    // The brackets show where one parameter ends: <Dear Ann,> <Do not wait.> are two, <Dear Ann,
    // Do not wait.> is one.
    for (const std::string& each : node.commandParams) add(true, '<' + each + '>');
    if (node.character) add(true, node.character->ToString());
    add(node.monologue, "thinks");
    // Message and comment share one pair of quotes. With both empty there are no quotes at all, as
    // in "CharactorDialog ann] thinks".
    add(!node.message.empty() || !node.comment.empty(), '\'' + node.message + node.comment + '\'');
    for (const SCodeRef& each : node.codeList) add(true, '{' + each->code + '}');
    return text;
}

class TextForm : public DataFixture {
protected:
    // Both names are static and outlive a test, so a speaker left by an earlier one has to be
    // cleared before a line without a name is read.
    TextForm() { Manager::frontCharacterName = Manager::frontCharacterFace = ""; }
    // Walks the nodes and not the lines: a line that yields no node is missing from the result,
    // and two lines with the same key give one entry.
    static Lines Compiled(const Lines& lines) {
        Manager::CompileLines(lines);
        Lines nodes;
        for (const auto& [key, node] : Manager::data->tdataDict) nodes.push_back(Summary(*node));
        return nodes;
    }
    // Follows the pointer unchecked, so the line must have a node.
    static ZelDataNode& At(int line) { return *Manager::GetTNodeByLine(line); }
};

TEST_F(TextForm, EveryFormIsRead) {
    EXPECT_THAT(Compiled(Sample()),
                ElementsAreArray(Lines{
                    "Comment off '# Every form that a line of story text can have'",
                    "Logic instant",
                    "Command background.set <quay> <0.4> <1> <0.5> <Sad|0.25>",
                    "Command background.act <{move=0.2;scale=1.5;blur=3}> {move=0.2} {scale=1.5} {blur=3}",
                    "Command instant effect.set <Ago>",
                    "Command effect.act.flashlight",
                    "Command instant effect.act.colorShake",
                    "Command instant bgm.set <tide> <0.5>",
                    "Command instant character.side.set <ann> <Left> ann: < Left>]",
                    "Command instant character.part.set <ann> <Hair> <tied> ann|hair: tied]",
                    "Command instant character.part.unset <ann> <pin> <brass> ann]",
                    "Command character.dress.select <ann> <clothes> ann]",
                    "Narrative 'The bell rang at six\\: nobody came.'",
                    "Narrative 'You have {0} coins and {1} keys.' {coins} {count(\"redkey\",2)}",
                    "Logic instant {coins+=1} {seen=1}",
                    "CharactorDialog ann|face: calm] 'Is anybody there?'",
                    "CharactorDialog key=heard ann|face: calm] 'I heard you.'",
                    "CharactorDialog ann|face: sad] thinks 'Nobody, then.'",
                    "CharactorDialog bo] thinks 'Keep still, he thought.'",
                    "CharactorDialog if brave ann|face: calm] 'Which way?'",
                    "BrachOption 'Up the steps {0}' {trust+=1}",
                    "\tCommand stage.phone <Video> <ann> <bo> <quay> <0.3>",
                    "\tCharactorDialog bo] 'Can you see me?'",
                    "\tBrachOption 'Yes'",
                    "\t\tCommand instant stage.main",
                    "\tBrachOption off 'No'",
                    "BrachOption if owns(boat) 'By boat'",
                    "\tCommand instant if late game.jumpKey <heard>",
                    "Command open.letter <Dear Ann,> <Do not wait.>",
                    "Command open.phoneDynamic <a whole post, with | in it>",
                    "Command open.phoneSocial",
                    "Logic instant if boat",
                }));
    EXPECT_THAT(log.Take(), IsEmpty());
    EXPECT_EQ(Manager::data->chapterInfo->loadScriptFile, "harbour");
    // The numbers come from <quay> <0.4> <1> <0.5> <Sad|0.25>; the last parameter is cut at its
    // bar into the effect and its alpha.
    EXPECT_EQ(std::tuple(At(2).sceneData->position(), At(2).sceneData->fadeOutTime, At(2).effect->eEffect,
                         At(2).effect->alpha),
              std::tuple(0.4f, 0.5f, EEfect::Sad, 0.25f));
    // The three braces end up under short names, with their numbers kept as text: move=0.2 is "p",
    // scale=1.5 is "s" and blur=3 is "b".
    EXPECT_EQ(At(3).sceneData->ToJson().ToJson(), R"({"n":"","bgn":"","p":"0.2","s":"1.5","b":"3"})");
    // These parameters are absent from the summary above because they are kept as JSON in the
    // effect.
    EXPECT_EQ(At(5).effectAct->effectJson["effectActPaths"].ToJson(), R"([{"x":"0","y":"0"},{"x":"1","y":"0.5"}])");
    EXPECT_EQ(At(6).GetJsonStringByKey("effectActColorShakeShakeTime"), "2");
    EXPECT_EQ(At(16).delay() + At(16).GetFont(), "2Book");
    EXPECT_EQ(core::As<ZelPhoneStage>(At(21).stage.get())->sceneData->position(), 0.3f);
    EXPECT_EQ(At(30).GetJsonByIndex(0)[0].GetText("n"), "bo");
}

TEST_F(TextForm, WhatIsWrittenBackReadsTheSameButForWhatIsLost) {
    // The texts are collected before the second compile, which replaces the nodes they come from.
    Lines expected = Compiled(Sample()), written;
    for (const auto& [key, node] : Manager::data->tdataDict) written.push_back(node->GetWriteText());

    // The indices are those of the sample. The erase has to stay last, since it moves the entries
    // behind it up by one.
    expected[19] = "CharactorDialog ann|face: calm] 'Which way?'";  // preconditions
    expected[26] = "BrachOption 'By boat'";
    expected[27] = "\tCommand instant game.jumpKey <heard>";
    expected[31] = "Logic instant";
    expected[28] = "Command open.letter <Dear Ann, Do not wait.>";  // the bars
    expected.erase(expected.begin() + 6);                           // its parameters went into JSON, and it needs them
    EXPECT_THAT(Compiled(written), ElementsAreArray(expected));
    EXPECT_THAT(log.Take(), ElementsAre(HasSubstr("[>effect.act.colorShake  ]")));
    // The refused line still counts, so the dialogue is found under 16 although there is one node
    // less before it.
    EXPECT_EQ(At(16).delay(), "2");
}

TEST_F(TextForm, Oddities) {
    // The spelled-out pair gives the list its element type, which cannot be deduced from the bare
    // braces after it. Of the cases, "{a}? >bgm.stop" shows that a blank before the mark turns a
    // command into narration.
    for (const auto& [line, node] : {std::pair("{a;b;c;d}", "Narrative '{0}{1}{2}{3}' {a} {b} {c} {d}"),
                                     {"{a}? >bgm.stop", "Narrative if a ' >bgm.stop'"},
                                     {"  two blanks", "Narrative '  two blanks'"},
                                     {"é{\"a\": 1}nd", "Narrative 'nd'"},
                                     {"a\\:b: c", "CharactorDialog a\\] 'b: c'"},
                                     {"ann: “never closed", "CharactorDialog ann] thinks"},
                                     {"ann: “a“", "CharactorDialog ann] '“a“'"},
                                     {"ann: ”b", "CharactorDialog ann] thinks 'b'"},
                                     {": nobody yet", "CharactorDialog 'nobody yet'"}})
        EXPECT_THAT(Compiled({line}), ElementsAre(node));
    // Three lines give two nodes: the third takes over key "k" and stands at the place of the
    // first.
    EXPECT_THAT(Compiled({R"(one{"key": "k"})", "two", R"(three{"key": "k"})"}),
                ElementsAre("Narrative key=k 'three'", "Narrative 'two'"));
}

TEST_F(TextForm, AFaultyLineIsNamedAndTheRestIsRead) {
    // Sets the "3-2" that the messages below contain.
    GameLogic::SetChapter(3, 2);
    for (const std::string line :
         {">background.set quay", ">background.set quay left", ">effect.set sad", ">effect.set |",
          ">background.act {move=far}", ">effect.act.flashlight 1 1 5", ">stage.phone Fax a b",
          ">character.part.set ann hair", ">effect.act.colorShake a b c"}) {
        // The neighbours prove that a fault costs its own line and nothing else. They also put the
        // faulty line at 1, the number that the message must name.
        EXPECT_THAT(Compiled({"Before", line, "After"}), SizeIs(2));
        EXPECT_THAT(log.Take(), ElementsAre("解析数据错误书名:[tides] 章节: 3-2   行号: 1   内容:[" + line +
                                            "  ] (this line cannot be read)"));
    }
    // Seventy letters pass without a warning, code in braces notwithstanding. The é makes 71 in
    // the second option, which is reported but still gets its node.
    const std::string seventy(70, 'x');
    EXPECT_THAT(Compiled({"-" + seventy + "{a}", "-é" + seventy, ">open.letter ||", ">open.phoneSocial {", " "}),
                SizeIs(4));
    // The blank line at 4 is reported and has no node, so the highest line is 3.
    EXPECT_EQ(Manager::GetMaxLine(), 3);
    EXPECT_THAT(log.Take(), ElementsAre(HasSubstr("行号: 1  选项文字超过了可配置长度，可能会显示不全"),
                                        HasSubstr("行号: 2  解析的参数个数为0 command: open.letter ||"),
                                        HasSubstr("解析手机社交参数出错，请检查json格式"),
                                        HasSubstr("解析数据发现有空行: 4"), HasSubstr("行号: 4")));
}

TEST_F(TextForm, OptionsHangBelowTheirQuestion) {
    Compiled(Sample());
    // Sorting a second time must change nothing; children added twice would fail the check below.
    for (int times = 0; times < 2; ++times) Manager::SortNode();
    // It was read as a dialogue. Sorting makes it a branch because options follow it.
    EXPECT_EQ(At(19).type, ZelType::Branch);
    // Compares addresses, so the children must be the very nodes of the dictionary and not copies.
    EXPECT_THAT(At(19).children, ElementsAre(Pointer(&At(20)), Pointer(&At(26))));
    // The inner question at 22 has the options 23 and 25, and ends with the last of them.
    EXPECT_EQ(At(22).GetEndNode().get(), &At(25));
    EXPECT_EQ(At(15).GetJumpKey(), "heard");
    EXPECT_EQ(Manager::GetTNextNode(At(25))->line, 26);
    // Going back from the first line below an option passes over the option at 20 and its question
    // at 19.
    EXPECT_EQ(Manager::GetTFrontNode(At(21))->line, 18);
    EXPECT_EQ(Manager::GetTFrontNodeByType(At(24), ZelType::Narrative)->line, 13);
    EXPECT_FALSE(Manager::GetTNextNode(At(31)) || Manager::GetTFrontNode(At(1)));

    // Two options without a question and a line two levels too deep: each is reported with its own
    // line.
    Compiled({"-No question", "-Nor here", "\t\tToo deep"});
    Manager::SortNode();
    EXPECT_THAT(log.Take(),
                ElementsAre(HasSubstr("解析排序列的深度不对: 0"), HasSubstr("深度不对: 1"), HasSubstr("深度不对: 2")));
}

TEST_F(TextForm, Editing) {
    Compiled({"\t>bgm.set tide 1", "#Note", "ann@calm: {a} then"});
    At(0).SetIsExec(false);
    // The mark goes behind the tabs of the depth and before the whole old text, so switching the
    // line on again can restore it exactly.
    EXPECT_EQ(At(0).text(), "\t#\t>bgm.set tide 1");
    At(0).SetIsExec(true);
    EXPECT_EQ(At(0).text(), "\t>bgm.set tide 1");
    At(1).SetIsExec(true);
    EXPECT_EQ(At(1).text() + At(1).GetWriteText(), "##Note#Note");

    EXPECT_EQ(At(2).text(), "ann@calm: {a} then");
    At(2).SetCharactor("face", "sad", true);
    At(2).SetComment("why", true);
    // A dialogue is not marked with # like the command above; the state joins the other edits in
    // the JSON at its end.
    At(2).SetIsExec(false);
    const std::string edited = R"(ann@sad: {a} then{"char":{"face":"sad"},"ext":{"comment":"why"},"isExec":false})";
    // Writing is asked for twice to show that it does not alter the node.
    EXPECT_THAT((Lines{At(2).text(), At(2).GetWriteText(), At(2).GetWriteText()}), Each(edited));
}

TEST_F(TextForm, ScriptsUseBothParsers) {
    Quelba::ScriptManager::instance->Init();
    // The tables with a value field stand in for reference parameters, so the result has to be
    // fetched from them afterwards. GetDeep returns 2 for the two tabs and leaves "x" in rest; the
    // 2 then serves as the new node's line. Its message is "Yes" + "x" + "Coming?".
    Quelba::ScriptManager::instance->Execute(R"(
        var Manager = importType("ZelDataManager")
        var compiler = importType("IstCompiler")()
        var lines = importType("string[]")()
        lines.Add("ann: Coming?")
        lines.Add("- Yes")
        compiler.CompileLines(lines)
        var list = { value = compiler.stmts }
        compiler.ReplaceBranchForOptionsRoot(list)
        compiler.stmts = list.value
        var rest = { value = "" }
        var node = Manager.CompileLineToZelData(compiler.stmts[0].children[0].ToString(), Manager.GetDeep("\t\tx", rest))
        node.SetMessage(node.message + rest.value + compiler.stmts[0].dialog.text)
        Manager.data.AddZelDataNode(node))");
    EXPECT_THAT(log.Take(), IsEmpty());
    // Asserts, because At() would otherwise follow a null pointer.
    ASSERT_TRUE(Manager::GetTNodeByKey("2"));
    EXPECT_EQ(At(2).text(), "-YesxComing?");
}

// --- The stricter parser

class Ist : public DataFixture {
protected:
    // "KEY if CODE TEXT (CHILDREN)"
    static std::string Outline(const IstCompiler::Stmts& list) {
        std::string text;
        for (const IstStmtRef& each : list) {
            // Neighbours are parted by " / ", and children follow their parent in brackets through
            // a recursive call, so an outline shows order and depth at once.
            text += (text.empty() ? "" : " / ") + each->GetKey() + ' ';
            if (!each->firstCode.empty()) text += "if " + each->firstCode + ' ';
            if (const auto* const command = core::As<IstCommandStmt>(each.get())) {
                text += command->name;
                for (const std::string& parameter : command->parameters) text += '<' + parameter + '>';
            } else {
                text += (core::As<IstBranchStmt>(each.get()) ? "? " : "") + each->ToString();
            }
            if (!each->children.empty()) text += " (" + Outline(each->children) + ')';
        }
        return text;
    }
    // The outline, and behind it what is wrong.
    static Lines Compiled(const std::string& text) {
        // A new compiler for each text, so keys start at 0 and no speaker is carried over.
        IstCompiler compiler;
        compiler.CompileLines(StoryLine::Pieces(text, '\n'));
        // Text without errors gives exactly one element; a check for the outline alone therefore
        // also proves that no error was listed.
        Lines result{Outline(compiler.stmts)};
        for (const auto& each : compiler.errors) result.push_back(each->ToString());
        return result;
    }
};

TEST_F(Ist, Statements) {
    // Keys are lines from 0, and notes and blank lines count: the first case starts at 2. A lone
    // colon repeats speaker and face, while "@sad:" changes just the face. Of two keys the later
    // wins, and "[key&]" stays text. A quoted parameter may hold blanks or be empty, and an open
    // quote runs to the end. Four spaces are worth one tab.
    const std::pair<const char*, const char*> cases[] = {
        {"# note\n \nAt six\\： late", "2 At six: late"},
        {"[key&a]ann@calm: Hi\n: “Hm” then\nbo: =Yes\n@sad:No",
         "a ann@calm: Hi / 1 ann@calm: \"Hm then\" / 2 bo: Yes / 3 ann@sad: No"},
        {"[key&]x\n[a][key&b]y", "0 [key&]x / b y"},
        {">open.letter  a'b c' '' 'open end", "0 open.letter<a><b c><><open end>"},
        {"{\"a\": {\"b\": 1}}\n{a=1;b=2}\n{a}?>go\n{a}?",
         "0 {\"a\":{\"b\":1}}\n / 1 JS: {a=1;b=2} / 2 if a go / 3 if a "},
        {"=Block\n\t{n} left\n\t=ann: Deeper\n\t\tThree\nPlain\n\tLost",
         "0 Block (1 {n} left / 2 ann: Deeper (3 Three)) / 4 Plain"},
        {"{a}?[key&q]Which?\n- One\n    bo: Sure?\n\t-Yes\n{b}?- Two\nOn",
         "0 if a ? Which? (1 - One (2 ? Sure? (3 - Yes)) / 4 if b - Two) / 5 On"},
    };
    for (const auto& [text, outline] : cases) EXPECT_THAT(Compiled(text), ElementsAre(outline));
    EXPECT_THAT(log.Take(), IsEmpty());
}

TEST_F(Ist, OptionsBehindACommandJoinTheQuestionBeforeIt) {
    // B and C move up to the question across the command, which then stands behind the whole
    // group.
    EXPECT_THAT(Compiled("Which?\n-A\n>wait\n-B\n-C"), ElementsAre("0 ? Which? (1 - A / 3 - B / 4 - C) / 2 wait"));
    // The log shows that they are taken from the back, C before B.
    EXPECT_THAT(log.Take(), ElementsAre("Index = -1[- C]", "Index = -1[- B]"));
}

TEST_F(Ist, WhatIsWrongIsListedWithItsLine) {
    // The line two tabs deep is dropped, but the one indented by two blanks is kept at the top
    // level. The option without a question is reported last, although it comes first in the text.
    EXPECT_THAT(Compiled("-A\n\t\tFar\n  Which?\n-B"),
                ElementsAre("0 - A / 2 Which? / 3 - B",
                            "[Error] Ln 1: Exactly 1 indentation should be added following a branch option.",
                            "[Error] Ln 2: Error indentation. Only tab and 4-spaces are allowed.",
                            "[Error] Ln 0: Previous narrative cannot be found as a branch for this option."));

    IstCompilerSettings& limits = *IstCompilerSettings::instance();
    // Four different limits, so the number in a warning shows which one was applied.
    limits.narrativeCharacterLimit = 1;
    limits.branchOptionCharacterLimit = 2;
    limits.dialogCharacterLimit = 3;
    limits.monologueCharacterLimit = 4;
    // The first line has one character outside its braces and stays quiet, so é counts once and
    // code does not count. The 5 named for "ab{c}" is the length with its code. The underscore
    // skips the outline.
    EXPECT_THAT(
        Compiled("é{fits}\nab{c}\n-abc\na: abcd\na: \"abcde\""),
        ElementsAre(_, "[Warning] Ln 1: Narrative exceeds character limit: 5, which should not be greater than 1.",
                    "[Warning] Ln 2: Branch option exceeds character limit: 3, which should not be greater than 2.",
                    "[Warning] Ln 3: Dialog exceeds character limit: 4, which should not be greater than 3",
                    "[Warning] Ln 4: Monologue exceeds character limit: 5, which should not be greater than 4"));
}

TEST_F(Ist, ASecondTextGoesOnWhereTheFirstEnded) {
    IstCompiler compiler;
    compiler.CompileLines({"ann@calm: Which?", "-A"});
    // Depth and speaker carry over, so the line goes below option A and is spoken by ann@calm. Its
    // key is 0 because lines are counted anew in each call.
    compiler.CompileLines({"\t: Good"});
    EXPECT_EQ(Outline(compiler.stmts), "0 ? Which? (1 - A (0 ann@calm: Good))");
    EXPECT_THAT(compiler.errors, IsEmpty());
}

TEST(CommandCatalogue, HoldsTheMarkedClasses) {
    EXPECT_EQ(OviCommandLibrary::GetCommand("effect.shake")->syntax(), "effect.shake STRENGTH SECONDS");
    EXPECT_FALSE(OviCommandLibrary::GetCommand("bgm.set"));
    // The class is in the catalogue already, as the first check shows; handing it in once more
    // must throw.
    EXPECT_ANY_THROW(OviCommandLibrary::ProcessCommand(&ShakeCommand::StaticType()));
}

}  // namespace
