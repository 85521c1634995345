// The player's small rules. Whole chapters are read in reading/, by the real app.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "app/start/Services.h"
#include "app/time/VexTimer.h"
#include "core/Log.h"
#include "engine/Engine.h"
#include "engine/ui/Label.h"
#include "hotfix/ScriptManager.h"
#include "net/NetProtocolManager.h"
#include "script/Script.h"
#include "story/data/chapter/ChapterFile.h"
#include "story/data/chapter/ZelDataManager.h"
#include "story/data/chapter/ZelJDNode.h"
#include "story/data/fonts/GameFontProfile.h"
#include "story/player/OptionADLogic.h"
#include "story/player/ZelGameFontLogic.h"
#include "story/player/ZelGameJLogic.h"
#include "story/player/ZelGameScriptLogic.h"
#include "story/player/characters/ZelGameCharacterLogic.h"
#include "story/player/session/Session.h"

namespace {

// Ground for the tests: a clock moved by hand, an engine driven by Tick, and the services.
// GoogleTest builds a new fixture for every test, but the static state of the logic classes lies
// outside it, so a test that depends on a book or a variable sets it itself.
class Player : public testing::Test {
protected:
    // The members below are built before this body runs, so Init finds the clock, the engine and
    // the services in place.
    Player() { Quelba::ScriptManager::instance->Init(); }

    // Must stay above the engine: members are built in the order of their declaration, and the
    // engine's initializer takes this clock.
    std::shared_ptr<core::ManualClock> clock = std::make_shared<core::ManualClock>();
    engine::Engine engine{{.assetFolder = BINARY_DIR "/assets", .clock = clock}};
    Services services;
};

// A sub-chapter of 0 is dropped, so "3-0" and "3" are written alike. "x-1" fails to parse, yet the
// object must still give a text, "-1".
TEST_F(Player, ChapterNumbersAreReadAndWritten) {
    for (const auto& [text, combined] : {std::pair("3-2", "3-2"), {"3-0", "3"}, {"4", "4"}, {"x-1", "-1"}}) {
        ChapterNum chapter;
        EXPECT_EQ(chapter.Parse(text), text[0] != 'x');
        EXPECT_EQ(chapter.GetChapterCombineId(), combined);
    }
}

TEST_F(Player, TheServersTextsCannotLeadOutOfTheChapterFolder) {
    // The parts are lowercased, the dots of the version go, and underscores join the rest:
    // "1.2.10" becomes 1210 and "T16" becomes t16.
    EXPECT_EQ(GameLogic::GetSaveTempPath("Ab", 3, 0, "1.2.10", "T16"), "ab_3_0_1210_t16");
    // The time comes into the file's name as a text, so one with "../" in it would climb out of
    // the folder. Building the path has to throw instead.
    GameLogic::m_CurrentChapter.time = "/../../settings";
    EXPECT_ANY_THROW(GameLogic::CurrentChapterFile());
}

// Each row gives the value before, the statement and the text read afterwards. A quoted '10' still
// counts as a number (10 - 12 = -2), 5 / 2 keeps its fraction, and 0.1 * 3 is shown as 0.3 without
// binary noise. Where kinds do not fit, as a text plus 5 or a number set to b, the result is
// empty; true stays as it was, and null reads as the variable's own name.
TEST_F(Player, Assignments) {
    const struct {
        const char *first, *statement, *result;
    } cases[] = {{"10", "v+=5", "15"},   {"'10'", "v-=12", "-2"}, {"5", "v/=2", "2.5"},
                 {"0.1", "v*=3", "0.3"}, {"'a'", "v=b", "b"},     {"'a'", "v+=5", ""},
                 {"1", "v=b", ""},       {"null", "v=1", "v"},    {"true", "v=1", "true"}};
    for (const auto& each : cases) {
        // The table is made anew for every row, so that no result is carried into the next.
        Quelba::ScriptManager::instance->Execute(std::string("tab = { v = ") + each.first + " }");
        ZelGameScriptLogic::ExecuteSCode(SCode(std::string(each.statement)));
        EXPECT_EQ(ZelGameScriptLogic::GetVariousValue("v"), each.result) << each.first << ", " << each.statement;
    }
}

// A chapter may be anybody's, and scripts are the publisher's.
TEST_F(Player, AChapterCallsWhatTheScriptsOfItsBookMayCall) {
    // These go to "main", which a chapter must not reach. fix is tried by its name below, and
    // write by way of the variable held.
    Quelba::ScriptManager::instance->Execute(
        "function fix() { return 'hot-fix' } function exitChapter() { } "
        "write = io.writeAllString",
        "main");
    // shared is a function of an offered script and may be called. held stands beside it but
    // merely refers to write, and the list below expects it to be refused.
    Quelba::ScriptManager::script->LoadOffered("gameCommon", "function shared() { return 'shared' } held = write");
    // Book two is entered and left first, so that the refusal of other further down shows that a
    // book's functions do not outlast it.
    GameLogic::SetCurrentBookID("two");
    ZelGameScriptLogic::RunForBook("function other() { return 'other' }", "common");
    ZelGameScriptLogic::Exit();
    GameLogic::SetCurrentBookID("one");
    ZelGameScriptLogic::RunForBook("function own(a) { return 'own ' + a } class Own {} text = 'own'", "common");
    // Locals go in reverse order, so the log outlives guard, the object under which the listener
    // is registered.
    std::string log;
    core::Object guard;
    core::Log::onLine.Add(&guard, [&](core::LogKind, const std::string& line) { log += line + "\n"; });
    const auto called = [](const std::string& statement) {
        return ZelGameScriptLogic::ExecuteSCode(SCode(statement)).ToUtf8();
    };
    // The a in own(a) has no quotes and arrives as the text "a". The three results are "own a",
    // "shared" and "5", written here without a gap.
    EXPECT_EQ(called("own(a)") + called("shared()") + called("toString(5)"), "own ashared5");
    EXPECT_EQ(log, "");
    // The refused names are of several sorts: from main, from the book that was left, an alias,
    // built-in names, and from the book itself a class and a plain text. Being in the book's own
    // script is therefore not enough; the name must also stand for a function.
    for (const std::string name : {"fix", "other", "held", "pushSearch", "require", "importType", "import_type",
                                   "setPropertys", "Own", "text", "GameObject", "_G", "_SCRIPT", "io", "Function"}) {
        // Without this, a name logged in an earlier round could pass for the complaint of this
        // one.
        log.clear();
        EXPECT_EQ(called(name + "(a)"), "null");
        EXPECT_THAT(log, testing::HasSubstr("\"" + name + "\"")) << "a writer is told";
    }
}

// Exit calls the book's exitChapter without an argument, so a is null, and this, joined to a text,
// gives the function's name. keep is an offered function and carries the result to a global that
// can be read after the book has gone.
TEST_F(Player, ABookHearsThatItIsLeft) {
    Quelba::ScriptManager::script->LoadOffered("gameCommon", "function keep(value) { kept = value }");
    ZelGameScriptLogic::RunForBook("function exitChapter(a) { keep(toString(a) + ' ' + this) }", "common");
    ZelGameScriptLogic::Exit();
    EXPECT_EQ(Quelba::ScriptManager::script->GetGlobal("kept").ToUtf8(), "null exitChapter");
}

// An endless loop must be cut off, the condition counts as not met, and the log names both the
// function and its place.
TEST_F(Player, AConditionWithoutAnEndFails) {
    GameLogic::SetCurrentBookID("one");
    ZelGameScriptLogic::RunForBook("function isKind() {\n  while (true) { }\n}", "common");
    std::string log;
    core::Object guard;
    core::Log::onLine.Add(&guard, [&](core::LogKind, const std::string& line) { log += line + "\n"; });
    const SCode condition(std::string("isKind()"));
    EXPECT_FALSE(ZelGameScriptLogic::ExecFirstCode(&condition));
    EXPECT_THAT(log, testing::ContainsRegex("isKind.*books/one/common:[23]"));
}

TEST_F(Player, AConditionThatGivesNoTruthIsTold) {
    ZelGameScriptLogic::RunForBook("function one() { return 1 }  function no() { return false }", "common");
    std::string log;
    core::Object guard;
    core::Log::onLine.Add(&guard, [&](core::LogKind, const std::string& line) { log += line + "\n"; });
    // no() goes first, as a plain false must leave the log empty; one() then fills it. A 1 is not
    // taken for true, and the writer is told so.
    const SCode one(std::string("one()")), no(std::string("no()"));
    EXPECT_FALSE(ZelGameScriptLogic::ExecFirstCode(&no));
    EXPECT_EQ(log, "");
    EXPECT_FALSE(ZelGameScriptLogic::ExecFirstCode(&one));
    EXPECT_THAT(log, testing::HasSubstr("\"one\" returned 1, and only true counts"));
}

TEST_F(Player, AllThatANodeAsksSharesTheTimeOfOneCall) {
    // This loop uses up the time that scripts have until the next Tick. The script after it is
    // then not run at all, so its global stays null.
    ZelGameScriptLogic::RunForBook("while (true) { }", "common");
    ZelGameScriptLogic::RunForBook("never = 1", "chapter");
    EXPECT_TRUE(Quelba::ScriptManager::script->GetGlobal("never").IsNull());
    // A Tick gives scripts new time. The same is shown again below with two calls: stand() spends
    // it, go() gets null, and after another Tick go() answers.
    engine.Tick(1 / 60.f);
    ZelGameScriptLogic::RunForBook("function stand() { while (true) { } }  function go() { return 'on' }", "common");
    const SCode stand(std::string("stand()")), go(std::string("go()"));
    ZelGameScriptLogic::ExecuteSCode(stand);
    EXPECT_TRUE(ZelGameScriptLogic::ExecuteSCode(go).IsNull());
    engine.Tick(1 / 60.f);
    EXPECT_EQ(ZelGameScriptLogic::ExecuteSCode(go).ToUtf8(), "on");
}

TEST_F(Player, ABookThatHasFilledTheMemoryCanBeLeft) {
    Quelba::ScriptManager::script->LoadOffered("gameCommon", "function keep(value) { kept = value }");
    // The first way chains objects in a global of the book alone. The second also hands the chain
    // to the offered script, whose kept may go on holding it after the book is left.
    for (const char* const fill :
         {"while (true) { hold = { n = hold } }", "while (true) { held = { n = held } keep(held) }"}) {
        // The limit is what the heap holds now plus 8 MiB (8 << 20 = 8,388,608 bytes), so it does
        // not depend on how much the earlier steps have left behind.
        Quelba::Heap::SetLimit(Quelba::Heap::BytesHeld() + (8 << 20));
        ZelGameScriptLogic::RunForBook(std::string("function fill() { ") + fill + " }", "common");
        for (int i = 0; i < 12; ++i) ZelGameScriptLogic::ExecuteSCode(SCode(std::string("fill()")));
        // Leaving calls into the scripts while the heap may be full; that must not throw, or the
        // reader could not get out of the book.
        EXPECT_NO_THROW(ZelGameScriptLogic::Exit()) << fill;
    }
    // kept may still refer to the second chain. It has to let go before the next book can be
    // expected to have room.
    Quelba::ScriptManager::instance->Execute("kept = null");
    ZelGameScriptLogic::RunForBook("tab = { trust = 4 }", "common");
    EXPECT_EQ(ZelGameScriptLogic::GetVariousValue("trust"), "4") << "the next book has all it needs";
}

TEST_F(Player, OnlyNumbersAndTextsAreVariables) {
    // The list contains itself and also serves as a key of tab. Neither may upset a lookup: price
    // is a list and so reads as if it were unknown, giving back the name as it was asked for,
    // while trust is found beside it.
    ZelGameScriptLogic::RunForBook("var l = []  l.add(l)  tab = { price = l, trust = 4 }  tab[l] = 'key'", "common");
    EXPECT_EQ(ZelGameScriptLogic::GetVariousValue("price"), "price");
    EXPECT_EQ(ZelGameScriptLogic::GetDisplayName("PRICE"), "PRICE");
    EXPECT_EQ(ZelGameScriptLogic::GetVariousValue("trust", true), "4");
}

// The log's errors go to the crash service.
TEST_F(Player, WhatAWriterWroteIsNoErrorOfTheApps) {
    GameLogic::SetCurrentBookID("one");
    std::string log;
    core::Object guard;
    // The kind is written into the text as "error ", so that one string can be checked for both
    // the kind and the words.
    core::Log::onLine.Add(&guard, [&](core::LogKind kind, const std::string& line) {
        log += (kind == core::LogKind::Error ? "error " : "") + line;
    });
    ZelGameScriptLogic::RunForBook("plot = 'the butler'\nnobody.knows()", "common");
    EXPECT_THAT(log,
                testing::AllOf(testing::HasSubstr("books/one/common:2"), testing::Not(testing::HasSubstr("error ")),
                               testing::Not(testing::HasSubstr("butler"))));
}

TEST_F(Player, SavedValuesLieOverTheScriptsAndLeaveWithTheirBook) {
    // The saved value comes before the table that the script makes with trust = 0, and
    // SyncLocalScriptValue lays it over that one. Price has no saved value and keeps its 8; with
    // the second argument true it is found as "price" too.
    ZelGameScriptLogic::SetVarious("trust", "4");
    Quelba::ScriptManager::instance->Execute("tab = { trust = 0, Price = 8 }");
    ZelGameScriptLogic::SyncLocalScriptValue();
    EXPECT_EQ(ZelGameScriptLogic::GetVariousValue("trust"), "4");
    EXPECT_EQ(ZelGameScriptLogic::GetVariousValue("price", true), "8");

    // Syncing once more after leaving shows that the saved 4 is forgotten as well: the name comes
    // back in place of a value.
    ZelGameScriptLogic::Exit();
    ZelGameScriptLogic::SyncLocalScriptValue();
    EXPECT_EQ(ZelGameScriptLogic::GetVariousValue("trust"), "trust");
}

TEST_F(Player, WhatFunctionsHaveChangedIsToldAndComesBack) {
    ZelGameScriptLogic::Enter("", true);
    // The loops run 14 times, so both texts grow 2^14 = 16,384 times: quotes to 16,384 bytes and
    // diary, from 9 bytes, to 147,456. Quotation marks grow again when they are escaped in JSON,
    // which is why the size of the whole entry is checked.
    ZelGameScriptLogic::RunForBook(R"(
        tab.coins = 7  tab.trust = 1  tab.zeal = toInt(2.4)  tab.diary = "Dear me! "  tab.quotes = '"'
        for (var i = 1, 14) { tab.diary += tab.diary  tab.quotes += tab.quotes })",
                                   "chapter");
    // The place has quotation marks of its own, to show that it survives being written and read.
    const std::string place = R"(the "Swan")";
    const core::Json texts = core::Json::Object({{place, "Seven"}});
    ZelGameScriptLogic::TellChanged(place, texts);
    const core::Json told = openBook.journal->entries.back().body;
    EXPECT_LT(told.ToJson().size(), 256 * 1024);

    // Leaving drops the values, so what is read below can come from nowhere but the told text.
    ZelGameScriptLogic::Exit();
    ZelGameScriptLogic::RestoreChanged(told.GetText("varValue"));
    EXPECT_EQ(ZelGameScriptLogic::TextsToldAt(place), texts);
    ZelGameScriptLogic::SetVarious("coins", "15");  // which the server lists behind it, so it is newer
    ZelGameScriptLogic::Enter("", false);
    for (const auto& [name, now] : {std::pair("coins", "15"), {"trust", "1"}, {"zeal", "2"}})
        EXPECT_EQ(ZelGameScriptLogic::GetVariousValue(name), now);
    EXPECT_EQ(ZelGameScriptLogic::GetVariousValue("quotes").size(), 16384);
    // Five is the length of the word "diary": the value was left out, and a variable without a
    // value gives its name.
    EXPECT_EQ(ZelGameScriptLogic::GetVariousValue("diary").size(), 5) << "there was no room for it";
}

// In this older form "now" is one flat list in which names and values take turns, so six items
// make three variables. Numbers are read back as texts.
TEST_F(Player, WhatAnEarlierAppHasToldComesBack) {
    ZelGameScriptLogic::RestoreChanged(
        R"({"began": null, "now": ["coins", 7, "word", "wave", "days", 9], "place": ""})");
    ZelGameScriptLogic::Enter("", false);
    for (const auto& [name, now] : {std::pair("coins", "7"), {"word", "wave"}, {"days", "9"}})
        EXPECT_EQ(ZelGameScriptLogic::GetVariousValue(name), now);
}

// In the second round the function again ends with 'brave', the value told last time. But "unsure"
// was told in between, and a replay would stop there, so the change has to be told again and must
// be the last entry.
TEST_F(Player, WhatAFunctionMakesAgainIsToldBehindTheStatementBetween) {
    ZelGameScriptLogic::Enter("", true);
    for (const char* const place : {"1", "2"}) {
        ZelGameScriptLogic::UpdateVarious("mood", "unsure");
        ZelGameScriptLogic::RunForBook("tab.mood = 'brave'", "chapter");
        ZelGameScriptLogic::TellChanged(place, {});
        EXPECT_EQ(openBook.journal->entries.back().body.GetText("varName"), GameLogic::scriptValues) << place;
    }
}

// Until the reader has a name, the word comes back as asked. "Name" gives it as it was typed, and
// "NAME" raises letters beyond ASCII too, ë to Ë.
TEST_F(Player, TheReadersNameIsShoutedWhenAskedForInCapitals) {
    EXPECT_EQ(ZelGameScriptLogic::GetDisplayName("name"), "name");
    ZelGameCharacterLogic::displayName = "Zoë";
    EXPECT_EQ(ZelGameScriptLogic::GetDisplayName("Name"), "Zoë");
    EXPECT_EQ(ZelGameScriptLogic::GetDisplayName("NAME"), "ZOË");
}

// A character without a display name gives way to the variable; once she has one, it wins, found
// whatever the case of the letter. An empty variable is still a value, so bo gives "", while cy is
// known nowhere and gives its name.
TEST_F(Player, ACharactersNameComesBeforeAVariable) {
    Quelba::ScriptManager::instance->Execute("tab = { ann = 'variable', bo = '' }");
    ZelGameCharacterLogic::GetZelCharacter("Ann");
    EXPECT_EQ(ZelGameScriptLogic::GetDisplayName("ann"), "variable");
    ZelGameCharacterLogic::GetCharacterDataByName("Ann")->displayName = "Annie";
    EXPECT_EQ(ZelGameScriptLogic::GetDisplayName("ann"), "Annie");
    EXPECT_EQ(ZelGameScriptLogic::GetDisplayName("bo"), "");
    EXPECT_EQ(ZelGameScriptLogic::GetDisplayName("cy"), "cy");
}

TEST_F(Player, WhatWasBoughtInOneBookIsNotPaidInAnother) {
    GameLogic::SetCurrentBookID("one");
    session::RestoreChoices(core::Json::Parse(R"([{"rowNo": "7", "keyName": "p", "diamond": 12}])"));
    // A missing list must not be taken for an empty one: what was paid in the same book stays. In
    // another book the same row and key must find nothing.
    session::RestoreChoices({});  // a reply without the list
    EXPECT_EQ(GameLogic::GetBranchSelect("7", "p"), "12");
    GameLogic::SetCurrentBookID("two");
    session::RestoreChoices({});
    EXPECT_FALSE(GameLogic::GetBranchSelect("7", "p"));
}

// The value is set after the chapter has closed, and a second Close follows. Neither may lose it:
// the next Open lays it into the varList of the server's record, and it is still the journal's
// last entry.
TEST_F(Player, WhatIsSavedBetweenTwoChaptersCountsWithTheNext) {
    const auto at = [](const char* chapter) {
        return core::Json::Object({{"chapterId", chapter}, {"rowNo", GameLogic::startKey}});
    };
    GameLogic::SetCurrentBookID("one");
    session::Open(at("1"));
    session::Close();
    GameLogic::SendUpdateVariousStr("coins", 0, "3");
    session::Close();  // the next one begins to load
    EXPECT_EQ(session::Open(at("2"))["varList"][0].GetText("varValue"), "3");
    EXPECT_EQ(openBook.journal->entries.back().body.GetText("varName"), "coins");
}

// Four lines, without a stage or a server.
class Runner : public Player {
protected:
    // The local flags go first, so that the chapter is read without a server. Its second node has
    // an empty list and nothing to show, which the test of going back needs. EXPECT_TRUE is used
    // because ASSERT_ macros return and cannot stand in a constructor.
    Runner() {
        GameLogic::useLocalData = GameLogic::useLocalChapter = true;
        EXPECT_TRUE(ZelDataManager::ParseJson(R"({"info": {"start": "1"}, "content": [
            {"k": "1", "li": 1, "ne": "2", "t": "n", "n": {"m": "One"}},
            {"k": "2", "li": 2, "ne": "3", "t": "l", "l": []},
            {"k": "3", "li": 3, "ne": "4", "t": "n", "n": {"m": "Three"}},
            {"k": "4", "li": 4, "ne": "end", "t": "n", "n": {"m": "Four"}}]})"));
        ZelGameJLogic::runState = GameRunState::Playing;
        ZelGameJLogic::RunActionByKey("1");
    }
    // This runs before the fixture's members are destroyed, so the chapter goes while the engine
    // still stands. The flags are static and would otherwise reach the next test.
    ~Runner() override {
        ZelDataManager::Exit();
        GameLogic::useLocalData = GameLogic::useLocalChapter = false;
    }
    // Requests are carried out within a Tick, so a key read before it would be the old one.
    std::string KeyAfterAFrame() {
        engine.Tick(1 / 60.f);
        return ZelGameJLogic::currentNode->key;
    }

    std::string shown;
    // Below shown, which the listener writes to, so that it is destroyed first.
    core::Object guard;
};

// A tap and the automatic advance both ask to leave "3". Nothing moves before the Tick, and a
// second frame is run to show that the other request was not kept for later. The listener is added
// after "3" has run, so its key is not in shown.
TEST_F(Runner, TwoRequestsInOneFrameMoveTheStoryOnce) {
    ZelGameJLogic::RunActionByKey("3");
    ZelGameJLogic::onRead.Add(&guard, [this](ZelJDNode& node) { shown += node.key; });
    ZelGameJLogic::NextActionEv(0, {false});
    ZelGameJLogic::AutoNextAction();
    EXPECT_EQ(shown, "");
    KeyAfterAFrame();
    KeyAfterAFrame();
    EXPECT_EQ(shown, "4");
}

// At the first line there is nothing to go back to, and it stays. From "3" the way leads to "1",
// past "2", which showed nothing.
TEST_F(Runner, GoingBackLeadsToTheLineThatWasShownBefore) {
    ZelGameJLogic::FrontActionEv(0, {false});
    EXPECT_EQ(KeyAfterAFrame(), "1");
    ZelGameJLogic::RunActionByKey("2");
    ZelGameJLogic::RunActionByKey("3");
    ZelGameJLogic::FrontActionEv(0, {false});
    EXPECT_EQ(KeyAfterAFrame(), "1");
}

// Whatever a script gives, the stage gets no more than it can show.
TEST_F(Runner, TextsOfScriptsHaveTheLengthOfWrittenOnes) {
    // long() doubles 'é' 21 times, to 2,097,152 characters, or twice as many bytes in UTF-8.
    // list() gives a list that holds this text and itself, so it has no finite form as text.
    ZelGameScriptLogic::RunForBook(R"(
        function long() { var s = 'é'  for (var i = 1, 21) { s = s + s }  return s }
        function list() { var l = [long()]  l.add(l)  return l }
        tab = { long = long() })",
                                   "common");
    std::string log;
    core::Log::onLine.Add(&guard, [&](core::LogKind, const std::string& line) { log += line + "\n"; });
    const std::size_t most = 3 * ChapterFile::kLongestText;
    // The three ways a script's value gets into a line here: the result of a call, a variable, and
    // a result that is no text.
    for (const char* const statement :
         {R"({"fn": "long", "p": []})", R"({"n": "long", "p": [], "o": true})", R"({"fn": "list", "p": []})"}) {
        // The value is asked for four times in one message, so a limit on the value alone would
        // not do; the filled message has to keep to it.
        ZelJDNode node(core::Json::Parse(std::string(R"({"k": "5", "t": "n", "n": {"m": "{0}{0}{0}{0}!"}, "l": [)") +
                                         statement + "]}"));
        // The nodes of all rounds have the key "5". A text kept from the last round could
        // otherwise be shown in place of the new one.
        openBook.chapter.texts.clear();
        EXPECT_LT(ZelGameJLogic::GetMessage(node).size(), most) << statement;
    }
    EXPECT_LT(ZelGameScriptLogic::GetVariousValue("long").size(), most);
    // The complaint about a long value must not carry that value into the log.
    EXPECT_LT(log.size(), 2000) << log.substr(0, 2000);
    EXPECT_THAT(log, testing::HasSubstr("\"list\" returned no text"));
}

TEST_F(Runner, OptionsAreNoLongerThanAReaderCanSee) {
    core::Json keys = core::Json::Array(), content = core::Json::Array();
    // Keys 2 to 21 make 20 options of 10,000 characters, 200,000 together. Half of that may come
    // through, though none of them is too long by itself.
    for (int key = 2; key < 22; ++key) {
        const core::Json text = core::Json::Object({{"m", std::string(10'000, 'x')}});
        content.Add(core::Json::Object({{"k", std::to_string(key)}, {"li", key}, {"t", "bo"}, {"bo", text}}));
        keys.Add(std::to_string(key));
    }
    const core::Json choice = core::Json::Object({{"m", "Which?"}, {"bo", keys}});
    content.Add(core::Json::Object({{"k", "1"}, {"li", 1}, {"t", "b"}, {"b", choice}}));
    ASSERT_TRUE(ZelDataManager::ParseJson(
        core::Json::Object({{"info", core::Json::Object({{"start", "1"}})}, {"content", content}}).ToJson()));
    ZelGameJLogic::RunActionByKey("1");
    std::size_t together = 0;
    for (const auto& option : ZelGameJLogic::GetOptions(*ZelGameJLogic::currentNode))
        together += ZelGameJLogic::GetMessage(*option).size();
    EXPECT_EQ(together, 100'000);
}

// Reporting also ends the timer, so a second report would find nothing to count.
TEST_F(Player, TheTimeInABookIsReportedOnce) {
    VexTimer::Begin("readingBook");
    session::ReportReadingTime();
    EXPECT_FALSE(VexTimer::IsHas("readingBook"));
}

TEST_F(Player, VideosComeAgainAfterTheirInterval) {
    OptionADLogic& videos = *OptionADLogic::instance;
    // Far enough from zero that the time in milliseconds, about 2e12, does not fit in 32 bits.
    clock->Advance(2e9);
    NetProtocol reply;
    // Two units meet here: nextTimestamp is in milliseconds, so 60'000 is one minute ahead, while
    // intervalSeconds is in seconds.
    reply.data = core::Json::Object({{"open", true},
                                     {"viewTimes", 2},
                                     {"intervalSeconds", 3},
                                     {"nextTimestamp", OptionADLogic::GetTimeStamps() + 60'000}});
    videos.GetADVideoForOption(reply);
    EXPECT_EQ(videos.currentWaitTime, 3);

    // One turn is one second: the clock moves in the body and Breathe follows in the loop's step,
    // with a frame time of 1. Clock and frame time thus agree, whichever the wait is counted by.
    const auto pass = [&](int seconds) {
        for (engine.time.delta = 1; seconds-- > 0; videos.Breathe()) clock->Advance(1);
    };
    pass(59);
    EXPECT_FALSE(videos.CheckCouldShowAD());
    pass(1);
    // Two views are left. After either one the next has to wait 3 seconds, and viewTimes falls to
    // 1 and then to 0, after which no waiting helps.
    for (int left : {1, 0}) {
        EXPECT_TRUE(videos.CheckCouldShowAD());
        videos.PlayOver();
        EXPECT_FALSE(videos.CheckCouldShowAD());
        EXPECT_EQ(videos.viewTimes, left);
        pass(3);
    }
    EXPECT_FALSE(videos.CheckHaveVideoTime());
}

TEST_F(Player, APreviewOfTheFontCountsOnlyWhenItIsSaved) {
    using Fonts = ZelGameFontLogic;
    Fonts::Init();
    auto& label = engine::SceneObject::Create("Line").Add<engine::Label>();
    // Lays the current settings on the label anew and measures it, so a change of the settings can
    // be seen in the height.
    const auto lineHeight = [&label] {
        Fonts::SetFontsDataByPos(&label, FontSettingPos::MainDialogText);
        return label.LineHeight();
    };
    const float normal = lineHeight(), interval = Fonts::typeWriterCharInterval();

    Fonts::OpenChoiceFontPanel();
    Fonts::tempFontIndex = Fonts::tempLineSpaceIndex = Fonts::tempFontSpeedIndex = 1;
    // The preview has its own indices; a line shown in the meantime keeps the saved look.
    EXPECT_EQ(lineHeight(), normal);
    Fonts::SaveChoiceFontChange();
    // The server still names the first font, with 0 for the rest. What the reader has just saved
    // here must stand against it, and also after the next Init.
    Fonts::SetDataByServer(Fonts::GetFontDisplayNameByIndex(0), 0, 0);

    Fonts::Init();  // as at the next start
    EXPECT_LT(lineHeight(), normal);
    EXPECT_EQ(label.Family(), Fonts::GetFontDataByIndex(1)->fontAsset);
    EXPECT_FLOAT_EQ(Fonts::typeWriterCharInterval(), interval / Fonts::slowSpeed);
}

TEST_F(Player, ALineThatNamesItsFontByTheFamilyLeavesTheReadersChoice) {
    using Fonts = ZelGameFontLogic;
    // A line may name its font by the family, "EB Garamond", and the server by the display name,
    // "Garamond". Both lead to index 1, but the line's font is held in node_FontData, apart from
    // the reader's currentFontIndex.
    Fonts::ChangeFontsDataByNode("EB Garamond");
    EXPECT_EQ(Fonts::node_FontData, Fonts::GetFontDataByIndex(1));
    Fonts::SetDataByServer("Garamond", 0, 0);
    EXPECT_EQ(Fonts::currentFontIndex, 1);
}

// Read the signs in step with the books: "one" has its tip at once and not again, "two" and
// "three" have theirs, and with "four" the three are used up.
TEST_F(Player, TheFontTipComesOnceInEachOfTheFirstThreeBooks) {
    std::string tips;
    for (const char* book : {"one", "one", "two", "one", "three", "four"}) {
        GameLogic::SetCurrentBookID(book);
        tips += ZelGameFontLogic::isShowTips() ? '+' : '-';
    }
    EXPECT_EQ(tips, "+-+-+-");
}

TEST_F(Player, AnEndThatIsToldOnceMoreIsNotThatOfTheNextChapter) {
    // The end of chapter 11 is in the journal twice, once accepted and once not yet sent. The
    // server is already at the start of chapter 12, so laying the unsent end over its record would
    // close a chapter that has just begun. The value of trust is not tied to a chapter and must
    // still be added.
    session::Journal journal = session::Journal::FromJson(core::Json::Parse(
        R"({"book": "tale", "chapter": 1, "told": [
            {"id": 1005, "body": {"rowNo": "end", "chapterId": "11"}, "sent": true, "accepted": true},
            {"id": 1027, "body": {"varType": 0, "varName": "trust", "varValue": "3"}, "subject": "trust"},
            {"id": 1005, "body": {"rowNo": "end", "chapterId": "11"}}]})"));
    const core::Json next = core::Json::Parse(R"({"mainChptNo": 2, "chapterId": "12", "rowNo": "0"})");
    journal.ReadOn(next);
    const core::Json opened = journal.LaidOver(next);
    EXPECT_EQ(opened.GetText("rowNo"), "0");
    EXPECT_EQ(opened["varList"].Count(), 1U);
}

// The server's end of chapter 15 lies beyond what was told from here, the end of 13, so the
// journal offers no place of its own.
TEST_F(Player, AnotherDeviceThatHasReadToTheEndOfTheBookWins) {
    const session::Journal journal = session::Journal::FromJson(core::Json::Parse(
        R"({"book": "tale", "told": [{"id": 1005, "body": {"rowNo": "end", "chapterId": "13"}, "sent": true}]})"));
    EXPECT_FALSE(journal.PlaceOf(core::Json::Parse(R"({"mainChptNo": 5, "chapterId": "15", "rowNo": "end"})")));
}

// Else what was said there is forgotten, and the line would be made anew.
TEST_F(Player, APlaceThatIsToldOnceMoreIsStillKnownByWhoeverReturns) {
    session::Journal journal = session::Journal::FromJson(core::Json::Parse(
        R"({"book": "tale", "chapter": 1, "told": [
            {"id": 1027, "body": {"varType": 0, "varName": "trust", "varValue": "3"}, "subject": "trust"},
            {"id": 1005, "body": {"rowNo": "7", "chapterId": "11"}, "sent": true, "texts": {"7": "Said"}}]})"));
    core::Json there =
        core::Json::Parse(R"({"mainChptNo": 1, "chapterId": "11", "rowNo": "7", "updateTime": "08:00"})");
    journal.ReadOn(there);
    // Written and read again, as when the app is started anew. The server then names the same row
    // with a later time, and the journal must still know it, together with the text "Said".
    const session::Journal returned = session::Journal::FromJson(journal.ToJson());
    EXPECT_TRUE(returned.PlaceOf(there.Set("updateTime", "08:01")));
}

}  // namespace
