// A chapter's nodes, and the records of the story's state.

#include <fmt/core.h>

#include <ctime>

#include "story/data/DataFixture.h"
#include "story/data/StoryCommand.h"
#include "story/data/chapter/ChapterFile.h"
#include "story/data/fonts/GameFontProfile.h"

using namespace testing;
using core::Json;

namespace {

using Chapter = DataFixture;
using StoryState = DataFixture;
using BookDefinition = DataFixture;

// Puts a statement into one line for comparing: "call " for a function, the name with its sign,
// and the parameters in angle brackets. So v+=5 gives "v+=<5>", and "f()" gives "call f<>", which
// shows that it has one empty parameter.
std::string Shape(const SCode& code) {
    std::string shape = (code.isFunc ? "call " : "") + code.name + code.sign;
    for (int i = 0; i < std::ssize(code.param); ++i) shape += '<' + code.GetParam(i) + '>';
    return shape;
}

// Sets the given members behind the key 12 and reads the node. They come without outer braces and
// must not be empty, as a comma stands before them. The 12 is what the log names in the tests
// below.
ZelJDNodeRef Parsed(const std::string& members) {
    const auto node = std::make_shared<ZelJDNode>(Json::Parse(R"({"k": 12, )" + members + "}"));
    node->ParseJson();
    return node;
}

// The file ends with a mark of its own, 0x1f, so even the loss of the last byte is noticed. A page
// that a network sends in place of the file is refused too.
TEST_F(Chapter, ItsFileIsTakenOnlyWhole) {
    const std::string file = ChapterFile::Pack("{}");
    EXPECT_EQ(file.back(), '\x1f');
    EXPECT_EQ(ChapterFile::Unpack(file), "{}");
    // Tries every cut, from nothing at all to one byte short.
    for (std::size_t size = 0; size < file.size(); ++size) EXPECT_ANY_THROW(ChapterFile::Unpack(file.substr(0, size)));
    EXPECT_ANY_THROW(ChapterFile::Unpack("<html>Please sign in</html>"));
}

TEST_F(Chapter, NodesAreFoundByKeyLineAndOrder) {
    ASSERT_TRUE(ZelDataManager::ParseJson(R"({"info": {"script": ["common", "one", "two"], "start": 7}, "content": [
        {"k": "a", "li": 55}, {"k": 7, "li": "40"}, {"k": "c", "li": 40}]})"));
    const ZelChapterData& chapter = *ZelDataManager::data;
    EXPECT_EQ(chapter.chapterInfo->loadScriptFile, "one");
    EXPECT_EQ(chapter.startJNode->key, "7");
    EXPECT_EQ(ZelDataManager::GetJNodeByLine(40), chapter.startJNode);
    // The node in front goes by the order in the file, not by line: before "c" stands "7". The
    // first node has none, and neither has a stranger that merely bears the key "c".
    EXPECT_EQ(ZelDataManager::GetJFrontNode(*ZelDataManager::GetJNodeByKey("c")), chapter.startJNode);
    EXPECT_FALSE(ZelDataManager::GetJFrontNode(*ZelDataManager::GetJNodeByKey("a")));
    EXPECT_FALSE(ZelDataManager::GetJFrontNode(ZelJDNode(R"({"k": "c"})"_json)));

    ZelDataManager::Reset();
    // chapter still refers to the object from before, so this needs Reset to empty it in place.
    EXPECT_FALSE(ZelDataManager::GetJNodeByKey("a") || ZelDataManager::GetJNodeByLine(55) || chapter.startJNode);
    // The greatest line outlives Reset. It is 40, the line of the last node, although "a" stands
    // on 55.
    EXPECT_EQ(ZelDataManager::GetMaxLine(), 40);
    EXPECT_EQ(chapter.chapterInfo->loadScriptFile, "");
}

// The number in a row counts the nodes that remain after the fault. A node without a key is passed
// over and those around it stay; the text "1" equals the number 1, so the third node is a repeat;
// and a fault in the downloads leaves the nodes alone. An empty complaint asks for no particular
// words.
TEST_F(Chapter, AFaultIsNamedAndTheRestStays) {
    const std::tuple<const char*, const char*, std::size_t> cases[] = {
        {"{", "line 1", 0},
        {R"({"content": [{"k": 1}, {"li": 9}, {"k": 3}]})", "line 9 has no key", 2},
        {R"({"content": [{"k": 1}, {"k": 2}, {"k": "1"}]})", "\"1\" comes a second time", 2},
        {R"({"download": [{"n": "a"}, {"n": "a"}], "content": [{"k": 1}]})", "named \"a\"", 1},
        {R"({"download": [{"l": [0, 1]}]})", "no name", 0},
        {R"({"download": [{"n": "a", "l": [0, "many"]}]})", "", 0},
    };
    for (const auto& [text, complaint, nodes] : cases) {
        // Without this, nodes of the row before would be counted too.
        ZelDataManager::Reset();
        EXPECT_FALSE(ZelDataManager::ParseJson(text)) << text;
        // ElementsAre asks for exactly one line, so a fault may not be told twice.
        EXPECT_THAT(log.Take(), ElementsAre(AllOf(StartsWith("ParseJson Error: "), HasSubstr(complaint))));
        EXPECT_EQ(ZelDataManager::data->jdataDict.size(), nodes) << text;
    }
    ZelDataManager::Reset();
    // A member of the wrong kind, a number or an object where a list belongs, is no fault; it must
    // not make the chapter fail.
    EXPECT_TRUE(ZelDataManager::ParseJson(R"({"download": 1, "content": {"k": 1}})"));
}

TEST_F(Chapter, UnitsCoverTheirLinesAndKeepWhatCanBeFetched) {
    // Ann has a path that differs from her name, and Teo has none, so there is nothing to fetch
    // for him.
    ZelResourceManager::bookInfoObject =
        std::make_shared<BookInfoObject>(R"({"characters": [{"name": "ann", "path": "Ann2"}, {"name": "teo"}]})"_json);
    // A unit covers its first line but not its last: at 9 come "a" and the one after it, at 10
    // already "b" and "c", and at 30 none is left. "none" has a single number and covers no line.
    ASSERT_TRUE(ZelDataManager::ParseJson(R"({"download": [
        {"n": "none", "l": [10]},
        {"n": "a", "l": [0, 10], "down": [{"t": "character", "n": "ann"}, {"t": "character", "n": "teo"},
            {"t": "character", "n": "who"}, {"t": "Atlas", "n": "x"}, {"t": "ui"}, {"t": "profab", "n": "Box"}]},
        {"n": "b", "l": ["10", 20]}, {"n": "c", "l": [20, 30]}]})"));
    const auto names = [](int line) {
        std::string text;
        for (const auto& each : ZelDataManager::data->GetDownloadsByLine(line, 2)) text += *each->name;
        return text;
    };
    EXPECT_THAT((std::vector{names(9), names(10), names(25), names(30)}), ElementsAre("ab", "bc", "c", ""));
    // Of six entries two remain: Ann, by her path in small letters, and the box, whose kind is
    // spelt "profab". Teo, the unknown "who", the atlas and the entry without a name are left out.
    EXPECT_THAT(ZelDataManager::data->GetDownloadItemsByKey("a")->downloadItem(),
                ElementsAre(Pointee(Property(&DownloadData::GetKey, "character_ann2")),
                            Pointee(Property(&DownloadData::downloadUrl, "prefab/box"))));
}

TEST_F(Chapter, WhatNoDeviceCouldShowIsRefused) {
    // Needs a count of at least 1: the first item is written before the loop, and the count is
    // lowered before it is tested, so 0 would wrap round to a huge number.
    const auto list = [](std::size_t count, const std::string& item) {
        std::string text = item;
        while (--count > 0) text += ',' + item;
        return '[' + text + ']';
    };
    // The cases are one above their limits, and the complaint gives the number found. The last has
    // 10,000 entries within one unit and is reported as 10001.
    const std::pair<std::string, const char*> cases[] = {
        {R"({"content": )" + list(ChapterFile::kMostNodes + 1, "{}") + "}", "50001 nodes"},
        {R"({"content": [{"k": 1, "cmd": {"p": {"c": )" + list(1001, "0") + "}}}]}", "\"c\" has 1001 items"},
        {R"({"content": [{"k": 1, "n": {"m": ")" + std::string(20'001, 'a') + "\"}}]}", "\"m\" has 20001 bytes"},
        {R"({"download": [{"n": "a", "down": )" + list(10'000, "{}") + "}]}", "\"download\" lists 10001 files"},
    };
    for (const auto& [text, complaint] : cases) {
        ZelDataManager::Reset();
        EXPECT_FALSE(ZelDataManager::ParseJson(text));
        EXPECT_THAT(log.Take(), ElementsAre(HasSubstr(complaint)));
    }
    // The limit holds when a file is written, not just when one is read.
    EXPECT_ANY_THROW(ChapterFile::Pack(std::string(ChapterFile::kMostBytes + 1, ' ')));
}

TEST_F(Chapter, ManyPlacesOnOneLineTakeHardlyLongerThanOnManyLines) {
    const auto time = [](int lines) {
        std::string nodes;
        for (int i = 0; i < 20'000; ++i)
            nodes +=
                fmt::format(R"({}{{"k":{},"li":{},"t":"cmd","cmd":{{"m":"background","a":"set","p":{{"n":"p{}"}}}}}})",
                            i ? "," : "", i, i % lines, i);
        ZelDataManager::Reset();
        ZelGameDownLogic::Reset(false);
        const std::clock_t start = std::clock();  // of the processor's, so that a busy machine changes little
        EXPECT_TRUE(ZelDataManager::ParseJson(R"({"content": [)" + nodes + "]}"));
        return std::clock() - start;
    };
    // This first run is not counted, so that the cost of starting up does not fall on either side
    // of the comparison.
    time(20'000);
    // If every place were compared with all others on its line, one line would take thousands of
    // times the steps. A factor of 10 leaves room for chance and still tells the two apart.
    EXPECT_LT(time(1), 10 * time(20'000));
}

TEST_F(Chapter, LinesAndChoices) {
    // The text "true" counts like the value, but in small letters alone; "True" and 1 do not.
    for (const auto& [flag, isThought] :
         {std::pair("true", true), {"\"true\"", true}, {"\"True\"", false}, {"1", false}})
        EXPECT_EQ(Parsed(fmt::format(R"("t": "cd", "cd": {{"ml": {}}})", flag))->monologue, isThought) << flag;
    // The type is read whatever its case, and a text on the node itself comes before the one
    // within.
    EXPECT_EQ(Parsed(R"("t": "N", "m": "top", "n": {"m": "own"})")->GetText(), "top");

    // Numbers and texts are mixed on purpose, and the accessors must give one kind. The choice's
    // own false stands against the true in its character, the first of two conditions is taken,
    // and without a next key the result is empty.
    const ZelJDNodeRef choice = Parsed(R"("t": "b", "pre": [{"fn": "a", "p": []}, {"fn": "b", "p": []}], "elne": 9,
        "b": {"m": "Well?", "bo": [1, "2"], "c": {"n": "ann", "ml": true}, "ml": false, "dt": 8, "di": "1"})");
    EXPECT_THAT(choice->branchOptions(), ElementsAre("1", "2"));
    EXPECT_EQ(
        std::tuple(choice->GetText(), choice->character()->Name(), choice->monologue, choice->branchCountTime(),
                   choice->branchDefaultIndex(), choice->preCode()->name, choice->elseNextKey(), choice->nextKey()),
        std::tuple("Well?", "ann", false, "8", 1, "a", "9", ""));

    // Once the inner object is there, the price is looked for in it and not on the node, so the 3
    // is not seen.
    EXPECT_EQ(Parsed(R"("t": "bo", "p": 3, "bo": {})")->payDiamond(), "");
    EXPECT_EQ(Parsed(R"("t": "bo", "p": 3)")->payDiamond(), "3");
    EXPECT_THAT(Parsed(R"("t": "b")")->branchOptions(), IsEmpty());
    // Just the node without any options is told, by its key 12; the missing price is not.
    EXPECT_THAT(log.Take(), ElementsAre("BranchOptions: 12"));
}

TEST_F(Chapter, CommandsAreReadAndTellWhetherTheStoryWaits) {
    const auto command = [](const char* module, const char* action, const char* parameters = "") {
        return Parsed(
            fmt::format(R"("t": "cmd", "cmd": {{"m": "{}", "a": "{}", "p": {{{}}}}})", module, action, parameters));
    };
    // An action that nobody knows must not hold up the story, so it counts as instant. The
    // newspaper and the social page of the phone are waited for.
    EXPECT_TRUE(command("open", "letter")->instant && command("game", "unheardOf")->instant);
    EXPECT_FALSE(command("open", "newpaper")->instant || command("open", "phoneSocial")->instant);
// The macro picks the second argument of every entry in STORY_COMMANDS, so a command added there
// is tested without a change here. The name is cut at its first dot into module and action and
// must come out whole again.
#define NAME(constant, name, ...) name,
    for (const std::string name : {STORY_COMMANDS(NAME)}) {
        const std::size_t dot = name.find('.');
        EXPECT_EQ(command(name.substr(0, dot).c_str(), name.substr(dot + 1).c_str())->command(), name);
    }
#undef NAME
    EXPECT_EQ(command("Open", "letter")->command(), "Null.");
    // This is the one line in the log, so "game.unheardOf" above has passed without a complaint;
    // an unknown module is told, an unknown action is not.
    EXPECT_THAT(log.Take(), ElementsAre(HasSubstr("(node 12 of chapter -1: no command begins with \"Open\")")));

    const ZelJDNodeRef input = command("open", "inputVar", R"("n": "pet", "list": ["a", 1, "b"])");
    EXPECT_EQ(input->cmd()->GetListToString("list"), "a,1,b");
    // No length was given, so this is the default. In the same way stage() falls back to the main
    // stage, while ownStage() stays empty to show that none was named.
    EXPECT_EQ(input->cmd()->GetCommandStruct<InputVar>().length, 20);
    EXPECT_EQ(input->stage()->eStage, EStage::Main);
    EXPECT_FALSE(input->ownStage());
    const ZelStageRef call = command("stage", "phone", R"("stagePhoneT": "Video", "bn": "quay")")->ownStage();
    EXPECT_EQ(core::As<ZelPhoneStage>(call.get())->sceneData->position(), 0.5f);
}

TEST_F(Chapter, Statements) {
    // A sign with both a variable and a value is an assignment. With the value missing, "*=" is
    // taken for a function's name and the log tells of it. The mark for a variable must be a real
    // true, as the text "true" leaves a call, and without a list of parameters nothing is read at
    // all.
    for (const auto& [json, shape] : {std::pair(R"({"n": "=", "p": ["v", "b"]})", "v=<b>"),
                                      {R"({"n": "+=", "p": ["v", 1.5]})", "v+=<1.5>"},
                                      {R"({"n": "*=", "p": ["v"]})", "call *=<v>"},
                                      {R"({"fn": "f", "p": [true, 2]})", "call f<true><2>"},
                                      {R"({"n": "x", "p": [], "o": true})", "x"},
                                      {R"({"n": "x", "p": [], "o": "true"})", "call x"},
                                      {R"({"n": "x"})", ""}})
        EXPECT_EQ(Shape(SCode(Json::Parse(json))), shape);
    EXPECT_THAT(log.Take(), ElementsAre(HasSubstr("\"*=\" needs a variable and a value")));

    // Spaces go everywhere, even within quotes, so "red key" becomes redkey. In "a=b+=c" the split
    // is at +=, leaving c as the value. A text without a call or a value, or with its brackets the
    // wrong way round, comes back as it was.
    for (const auto& [text, shape] : {std::pair(" v+=5 ", "v+=<5>"),
                                      {"a=b+=c", "a=b+=<c>"},
                                      {"v=", "v="},
                                      {"v", "v"},
                                      {R"(f("red key", 2))", "call f<redkey><2>"},
                                      {"f()", "call f<>"},
                                      {")(", ")("}})
        EXPECT_EQ(Shape(SCode(std::string(text))), shape);
}

TEST_F(StoryState, LooksAreMergedAndSaved) {
    ZelCharacter look;
    const Json saved = R"({"n":"ann","l":"Left","b":"b1","be":"_x","f":"calm","h":"","c":"coat","pin":["a","b"]})"_json;
    ASSERT_TRUE(look.ParseJson(saved));
    EXPECT_EQ(look.ToJson().ToJson(), saved.ToJson());
    EXPECT_EQ(look.ToString(), "ann: < Left> [body:b1_x|face: calm|clothes: coat]");

    ZelCharacter change;
    // An empty text counts as given and is copied, so the name is wiped, while fields left
    // untouched in change keep the old value. A "0" for the body's ending clears it.
    change.name = "";
    change.hair = "tied";
    change.m_BodyExt = "0";
    look.CopyNotNull(change);
    // Pins are a set: "a" is already there, the empty one adds nothing and "c" joins, so taking
    // "a" away leaves b and c. The word "null" makes an entry for the hat without anything in it.
    for (const char* value : {"a", "", "c"}) look.SetPartValue("pin", value);
    for (const char* value : {"null", "null"}) look.SetPartValue("hat", value);
    look.UnSetPartValue("pin", "a");
    EXPECT_EQ(look.ToJson().ToJson(),
              R"({"n":"","l":"Left","b":"b1","be":"","f":"calm","h":"tied","c":"coat","pin":["b","c"],"hat":[]})");

    // The second argument names members to pass over, so the new name is not taken. The rest is
    // replaced, not merged: hair, clothes and pins are gone.
    EXPECT_TRUE(look.ParseJson(R"({"n": "bo", "l": "2"})"_json, {"n"}));
    EXPECT_EQ(look.ToString(), ": < Right>]");
    // An unknown side, a list in place of an object and broken JSON are all refused without
    // throwing.
    EXPECT_FALSE(look.ParseByStr(R"({"l": "left"})") || look.ParseByStr("[]") || look.ParseByStr("{"));
}

TEST_F(StoryState, ScenesStayInRange) {
    ZelSceneData scene, change;
    EXPECT_EQ(scene.ToJson().ToJson(), R"({"n":"","bgn":"","p":"0","s":"1","b":"0"})");
    ASSERT_TRUE(scene.ParseJson(R"({"bgn": "quay", "p": "0.4", "s": 2, "b": "5", "w": "rain"})"_json));
    // A blur of 60 is out of range and ends as 0, not as the 5 from before. The empty weather
    // takes the rain away, and with the effect there comes an "a" of 1.
    change.m_Blur = 60;
    change.weather = "";
    change.effect = "Sad";
    scene.CopyNotNull(&change);
    EXPECT_EQ(scene.ToJson().ToJson(), R"({"n":"","bgn":"quay","p":"0.4","s":"2","b":"0","e":"Sad","a":"1"})");
    EXPECT_FALSE(scene.ParseJson(R"({"p": "left"})"_json));
}

// The same call is given by names, in any order, and by places: kind, self, the other one,
// background, position. Both must yield the same phone, and each is written back in the form in
// which it came.
TEST_F(StoryState, APhoneIsRestoredByNamesOrElseByPlaces) {
    for (const char* parameters :
         {R"("tag": "bo", "stagePhoneP": "0.2", "bn": "quay", "self": "ann", "stagePhoneT": "Video")",
          R"("0": "Video", "1": "ann", "2": "bo", "3": "quay", "4": "0.2")"}) {
        const Json saved =
            Json::Parse(fmt::format(R"({{"es": "Phone", "paramArr": {{{}}}, "et": "Video"}})", parameters));
        ZelPhoneStage phone;
        ASSERT_TRUE(phone.ParseServerJson(saved));
        phone.ParseText();
        EXPECT_EQ(std::tuple(phone.selfCharacterName, phone.targetCharacterName, phone.sceneData->backgroundName,
                             phone.sceneData->position()),
                  std::tuple("ann", "bo", "quay", 0.2f));
        EXPECT_EQ(phone.ToJson(), saved);
    }
    EXPECT_ANY_THROW(ZelStage().ParseServerJson(R"({"es": "Attic"})"_json));
}

TEST_F(BookDefinition, PlacesAndLayers) {
    // Ann is listed twice and the first entry counts, or she would have no type. Types are
    // compared with their case, so "Tall" finds nothing and Bo's scale stays 0.
    ZelResourceManager::bookInfoObject = std::make_shared<BookInfoObject>(R"({
        "characters": [{"name": "ann", "type": "tall"}, {"name": "ann"}, {"name": "bo", "type": "Tall"}],
        "characterTypes": [{"name": "tall", "telPos": [0.25, 1]}],
        "characterModelList": [{"name": "ten", "characterName": "ann", "partValue": ["Part_Hair_10.png", "Part_Hair_20"]},
                               {"name": "one", "characterName": "ann", "partValue": ["Part_Hair_1.png", "Part_Hair_2"]}]})"_json);
    // "ten" is listed first so that a search for the mere beginning would find it for Part_Hair_1.
    // The whole name must match, with or without ".png" and the leading "Part_", and a bare
    // "Part_Hair_" matches none.
    for (const auto& [layer, bundle] :
         {std::pair("Part_Hair_1", "one"), {"Part_Hair_2", "one"}, {"Hair_10", "ten"}, {"Part_Hair_", ""}})
        EXPECT_EQ(ZelResourceManager::GetCharacterExtNameByPartValue("ann", layer), bundle);
    EXPECT_EQ(ZelResourceManager::GetCharacterDef("bo")->scale().x, 0);

    const CharacterDefRef ann = ZelResourceManager::GetCharacterDef("ann");
    ZelResourceManager::Exit();  // a widget may still hold her
    // Read after Exit on purpose: what Ann has from her type, the 0.25, must live as long as she
    // is held. The other two are defaults.
    EXPECT_EQ(std::tuple(ann->telPos().x, ann->pos().x, ann->selectModelPos().x), std::tuple(0.25f, 0.5f, 0.f));
    EXPECT_FALSE(ZelResourceManager::GetCharacterDef("ann"));
    EXPECT_THAT(log.Take(), ElementsAre("BookInfoObject is Null"));
}

TEST_F(BookDefinition, FontsAreFoundByNameFamilyOrIndex) {
    GameFontProfile fonts(R"({"fontDataList": [{"fontDisplayName": "Plain"}, {"fontDisplayName": "Book",
        "fontAsset": "serif", "listFontSettings": [{"fontSettingPos": "DefaultText", "fontSize": 40}]}]})"_json);
    // There are two fonts, so index 2 is past the end and gives the same as an empty name.
    EXPECT_EQ(fonts.GetDataByFontIndex(2), fonts.GetDataByFontName(""));
    EXPECT_EQ(fonts.fontDataList[0]->listFontSettings.size(), 14u);
    // The two lookups go by different names: the index by the display name, the data by the font
    // asset. So "serif" has no index, and "Book" finds no data.
    EXPECT_EQ(fonts.GetDataIndexByFontName("serif"), -1);
    // The font sets a size for DefaultText alone, and the places it does not mention, such as
    // ExampleText, take the 40 from there.
    EXPECT_EQ(fonts.GetDataByFontName("serif")->GetFontSettingByPos(FontSettingPos::ExampleText)->fontSize, 40);
    EXPECT_FALSE(fonts.GetDataByFontName("Book"));
}

}  // namespace
