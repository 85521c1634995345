// Which answer belongs to which question, and what becomes of those without one.

#include "hotfix/ScriptManager.h"
#include "net/ENetProtocolId.h"
#include "net/NetFixture.h"
#include "net/NetManager.h"
#include "net/NetProtocolManager.h"
#include "net/account/UserLogic.h"
#include "script/host/Conversion.h"
#include "ui/UIManager.h"

namespace {

using core::Json;
using testing::ElementsAre;

// The server is told of messages by number. In the commands below this one is 1085, and kSignIn is
// 1067.
constexpr auto kProgress = ENetProtocolId::BookProgress;
constexpr auto kSignIn = ENetProtocolId::ActivitySignIn;

class QuestionTest : public AppTest {
protected:
    QuestionTest() { StartAndLogIn(); }

    // Makes a handler that adds one line to replies for each call: the name, the code, then news
    // if nobody was waiting any more and repeated if the question is marked so. A question that is
    // given up comes here too, with -1 and a text, so "claim -1 repeated" is a repeated claim that
    // ended without an answer.
    HandleProtocol Hear(const std::string& name) {
        return {&heard, [this, name](NetProtocol& reply) {
                    std::string line = name + " " + std::to_string(reply.code);
                    if (reply.isNews) line += " news";
                    if (reply.question && reply.question->isRepeated) line += " repeated";
                    replies.push_back(line);
                    EXPECT_EQ(reply.code == NetProtocol::kLost, !reply.msg.empty());
                }};
    }
    bool WaitFor(std::size_t count) {
        return Wait([&] { return replies.size() >= count; });
    }

    // All that was sent before has been read.
    bool WaitForServer() {
        // Relies on messages being read in the order in which they are sent, so this also waits
        // for those that the server swallows.
        bool isAnswered = false;
        const auto hear = [&](NetProtocol&) { isAnswered = true; };
        NetProtocolManager::Ask(ENetProtocolId::BookCommentDynamicList, Json::Object({{"currentPage", 1}}), hear);
        return Wait([&] { return isAnswered; });
    }

    core::Handled heard;
    std::vector<std::string> replies;
};

// Questions and answers, one word each:
//     a      AskOnce about the book a        a?     Ask about it
//     =      an answer that says nothing     =a     one that repeats the book
//     other  another message is asked, and answered
//     late   whoever waits for an answer has waited too long
TEST_F(QuestionTest, AReplyEndsTheQuestionThatItFits) {
    // In heard, a name is the question that an answer was given to, name:news is one that had been
    // given up before, and news alone fits no question. In "a late b = =" the first answer still
    // goes to a and the second to b. With other in between, the server has gone past a, so b is
    // served first.
    const struct {
        const char *story, *heard;
    } cases[] = {
        {"a b =a =b", "a b"},
        {"a b =b =a", "b a"},  // the answers were swapped
        {"a b =b =b", "b a"},  // a contradiction is no refusal
        {"a b = = =", "a b news"},
        {"a late b = =", "a:news b"},        // what was given up keeps its place,
        {"a late other b = =", "b a:news"},  // unless the server has passed it over
        {"a late a = =", "a a:news"},        // who has asked again has waited long enough
        {"a late b a = = =", "a:news b a"},
        {"a late a late a = = =", "a a:news a:news"},
        {"a? a? = =", "a news"},  // the second was not written
        {"a? b? a? = = =", "a:news b a"},
        {"a? other a? = =", "a a:news"},
        {"a? late a? = =", "a a:news"},
    };
    for (const auto& each : cases) {
        Questions questions;
        std::string heard;
        const auto ask = [&](MessageId mid, const std::string& book, bool isOnce) {
            Question question;
            question.mid = mid;
            question.body = Json::Object({{"bookId", book}});
            question.time = std::chrono::steady_clock::now();
            question.way = isOnce ? Question::Way::AskOnce : Question::Way::Ask;
            question.isSent = question.isOut = true;
            // A question like one that is on its way is not added. So "a? a? = =" holds a single
            // question, and the second answer is news.
            if (!questions.FindOnItsWay(question)) questions.Add(question);
        };
        const auto answer = [&](MessageId mid, const std::string& book) {
            NetProtocol reply;
            reply.mId = std::to_string(mid);
            if (!book.empty()) reply.data = Json::Object({{"bookId", book}});
            questions.Answer(reply);
            return (reply.question ? reply.question->body.GetText("bookId") + (reply.isNews ? ":" : "") : "") +
                   (reply.isNews ? "news" : "");
        };
        std::istringstream words(each.story);
        for (std::string word; words >> word;) {
            if (word == "late") {
                // With no patience left, TakeLost gives up whatever waits at this moment.
                // Questions that the story asks afterwards stay open until another late.
                Questions::patience = Questions::patience.zero();
                questions.TakeLost();
            } else if (word == "other") {
                ask(kSignIn, "", true);
                answer(kSignIn, "");
            } else if (word[0] == '=') {
                heard += (heard.empty() ? "" : " ") + answer(kProgress, word.substr(1));
            } else {
                ask(kProgress, word.substr(0, 1), !word.ends_with('?'));
            }
        }
        // Patience is static and would otherwise stay at zero for the next story.
        Questions::patience = std::chrono::seconds(10);
        EXPECT_EQ(heard, each.heard) << each.story;
    }
}

TEST_F(QuestionTest, WhatTheAppRepeatsByItselfWaitsLongerEachTime) {
    Questions::patience = std::chrono::milliseconds(100);
    server->Tell("swallow 1067 0");
    Question lost;
    lost.mid = MessageId(kSignIn);
    lost.then = Hear("repeated");
    lost.repeats = 6;
    // The seventh repeat is asked first and the new question second, and neither is answered. The
    // new one ends after its 100 milliseconds; if a repeat waited no longer than that, its line
    // would come first.
    EXPECT_EQ(NetProtocolManager::AskAgain(lost)->repeats, 7);
    NetProtocolManager::AskOnce(kSignIn, Json::Object({{"new", true}}), Hear("new"));
    ASSERT_TRUE(WaitFor(1));
    EXPECT_THAT(replies, ElementsAre("new -1"));
}

TEST_F(QuestionTest, WhatIsAskedOnceEndsOnceWhateverBecomesOfItsAnswer) {
    // Given up at once; an answer that is swapped comes behind the next one, and so as late as this test wants.
    Questions::patience = Questions::patience.zero();
    server->Tell("lose 1067\nswap 1067");
    // The first answer is lost and the second held back, and both claims end with -1 at once. The
    // answer to WaitForServer lets the second one out, which arrives as news for a claim that has
    // ended. The fourth line belongs to a claim that is asked with patience again.
    for (const std::size_t ended : {1, 2}) {
        NetProtocolManager::AskOnce(kSignIn, {}, Hear("claim"));
        ASSERT_TRUE(WaitFor(ended));
    }
    ASSERT_TRUE(WaitForServer());
    ASSERT_TRUE(WaitFor(3));
    Questions::patience = std::chrono::seconds(10);
    NetProtocolManager::AskOnce(kSignIn, {}, Hear("claim"));
    ASSERT_TRUE(WaitFor(4));
    EXPECT_THAT(replies, ElementsAre("claim -1", "claim -1 repeated", "claim 0 news", "claim 0"));

    replies.clear();
    Questions::patience = Questions::patience.zero();
    server->Tell("refuse 1067 500\nswap 1067");
    // The asker has its -1 before the refusal is let out. The first round below releases it, the
    // second shows that it has been read, and still there may be only one line.
    NetProtocolManager::AskOnce(kSignIn, {}, Hear("refused"));
    ASSERT_TRUE(WaitFor(1));
    Questions::patience = std::chrono::seconds(10);
    for (int answer = 0; answer < 2; ++answer) ASSERT_TRUE(WaitForServer());  // the refusal comes between them
    EXPECT_THAT(replies, ElementsAre("refused -1")) << "nobody waits for a late refusal";

    replies.clear();
    // Both messages are read but unanswered when the connection drops. AskOnce is not sent again,
    // as the server may have acted on it, and ends with -1. Ask goes out anew on the next
    // connection and is answered there.
    server->Tell("swallow 1067\nswallow 1085");
    NetProtocolManager::AskOnce(kSignIn, {}, Hear("once"));
    NetProtocolManager::Ask(kProgress, Json::Object({{"bookId", "lantern-quarter"}}), Hear("again"));
    NetProtocolManager::Ask(ENetProtocolId::BookCommentDynamicList, Json::Object({{"currentPage", 1}}), Hear("last"));
    ASSERT_TRUE(WaitFor(1)) << "the server has read the two before it";
    replies.clear();
    server->Tell("drop");
    ASSERT_TRUE(WaitFor(2));
    EXPECT_THAT(replies, ElementsAre("once -1", "again 0 repeated"));

    replies.clear();
    server->Tell("stop");
    ASSERT_TRUE(Wait([] { return !NetManager::NetIsOpen(); }));
    // Without a connection the question ends in the next frame and does not wait out the ten
    // seconds.
    NetProtocolManager::AskOnce(kSignIn, {}, Hear("offline"));
    Tick();
    EXPECT_THAT(replies, ElementsAre("offline -1 repeated"));
}

TEST_F(QuestionTest, TwoWhoAskTheSameAreBothAnswered) {
    // Copies of one handler count as the same asker, who gets one reply for two equal questions.
    // Another handler gets its own.
    const HandleProtocol list = Hear("list");
    for (const HandleProtocol& each : {list, list, Hear("search")})
        NetProtocolManager::Ask(ENetProtocolId::BookCommentDynamicList, Json::Object({{"currentPage", 1}}), each);
    ASSERT_TRUE(WaitFor(2));
    EXPECT_THAT(replies, ElementsAre("list 0", "search 0"));
}

TEST_F(QuestionTest, WhoeverTellsAValueCanSeeWhetherItArrived) {
    const auto tell = [] { return NetProtocolManager::Tell(kProgress, Json::Object({{"bookId", "lantern-quarter"}})); };
    // Tell takes no handler, so the returned reference is the way to follow the value. It closes
    // with or without an answer, hence the second check.
    QuestionRef value = tell();
    ASSERT_TRUE(Wait([&] { return !value->IsOpen(); }));
    EXPECT_TRUE(value->IsAnswered());

    server->Tell("lose 1067\nlose 1085");
    // Two references, because the listener below replaces value while lost stays with this
    // attempt. After a drop a told value is not sent again: it closes unanswered, and the listener
    // tells it anew.
    const QuestionRef lost = value = tell();
    NetProtocolManager::Ask(kSignIn, {}, Hear("question"));
    ASSERT_TRUE(Wait([] { return Received(1067) > 0 && Received(1085) > 1; }));
    EventManager::AddStaticHandler({&heard, [&](int, const EventArgs&) { value = tell(); }},
                                   {EEvent::Net_ReConnect_Success});
    server->Tell("heal\ndrop");
    ASSERT_TRUE(Wait([&] { return !lost->IsOpen(); }));
    EXPECT_FALSE(lost->IsAnswered());
    EXPECT_TRUE(Wait([&] { return value->IsAnswered(); }));
}

TEST_F(QuestionTest, ALoginGoesFirstAndTheRestInTheOrderInWhichItWasAsked) {
    const auto change = [&](const char* name) {
        NetProtocolManager::Ask(ENetProtocolId::ChangeUserInfo, Json::Object({{"nickName", name}}), Hear(name));
    };
    // A is swallowed and so still open when the connection drops. The delayed login leaves time to
    // ask the others before the app is logged in again.
    server->Tell("swallow 1008\ndelay 1061 0.2");
    change("A");
    ASSERT_TRUE(WaitForServer());
    // The server's list is emptied first, so A is in it only because it was sent a second time.
    server->Tell("forget\ndrop");
    ASSERT_TRUE(Wait([] { return Received(1061) > 0; }));
    change("B");
    NetProtocolManager::Send(ENetProtocolId::SetEvaluateInfo);
    change("C");
    ASSERT_TRUE(WaitFor(3));
    std::vector<std::string> order;
    const Json list = server->Tell("received");
    for (const Json& each : list.Items())
        if (each.GetText("mid") != "1105") order.push_back(each.GetText("mid") + each["data"].GetText("nickName"));
    EXPECT_THAT(order, ElementsAre("1061", "1008A", "1008B", "1033", "1008C"));
}

TEST_F(QuestionTest, WhatNobodyHasAskedCannotBeRefused) {
    ASSERT_TRUE(Wait([] { return engine::Outstanding::Count() == 0; }));
    std::vector<std::string> opened;
    UI::UIManager::instance->onOpening.Add(&heard, [&](const std::string& panel) { opened.push_back(panel); });
    const auto push = [&](std::int64_t message, int code) {
        NetProtocolManager::AddMessage(
            fmt::format(R"({{"mId":{},"userId":"","code":{},"msg":"No.","data":{{}}}})", message, code));
        Tick();
        EXPECT_THAT(std::exchange(opened, {}), ElementsAre()) << message << " " << code;
    };
    for (const core::EnumMember& each : core::TypeOf<ENetProtocolId>().EnumMembers())
        for (const int code : {404, 500}) push(each.value, code);

    constexpr int kThrownOut = 9001;
    constexpr auto kNeverAnswered = ENetProtocolId::SetEvaluateInfo;
    NetProtocolManager::Send(kNeverAnswered);
    // Elsewhere this code means a login on another device. On an ordinary message it must not
    // count, not even on one that was sent and is still without an answer.
    for (const ENetProtocolId each : {kProgress, kNeverAnswered}) push(MessageId(each), kThrownOut);
    EXPECT_TRUE(WaitForServer()) << "nobody was thrown out";
}

// The app has no handler for this message, and the server does not know it.
TEST_F(QuestionTest, AScriptThatSendsFirstAndListensSecondHearsTheRefusalOnce) {
    // Send and Add run in one go, before a frame can handle the answer, so the listener is in
    // time. heard is set without var and read by the Execute at the end. The 404 answers Send,
    // while the 500 belongs to no question and must not be added.
    Quelba::ScriptManager::instance->Execute(R"(
        var net = importType("NetProtocolManager")
        heard = ""
        net.Send(1041, null, true)
        net.Add(1041, (answer) => { heard = heard + answer.code + " " })
    )");
    ASSERT_TRUE(WaitForServer());
    NetProtocolManager::AddMessage(R"({"mId":1041,"userId":"","code":500})");  // which nobody has asked
    Tick();
    EXPECT_EQ(Quelba::ScriptManager::instance->Execute("return heard").ToString()->ToUtf8(), "404 ");
}

TEST_F(QuestionTest, AScriptCanHandOnThatNobodyWaitsForAnAnswer) {
    // The script's handler takes the place of the app's and keeps the reply itself, which ToAny
    // gives back as a shared pointer.
    Quelba::ScriptManager::instance->Execute(R"(
        var net = importType("NetProtocolManager")
        net.Remove("1067")
        net.Add("1067", (answer) => { kept = answer })
    )");
    NetProtocolManager::AddMessage(R"({"mId":1067,"userId":"","code":0})");
    Tick();
    const core::Any kept = Quelba::ToAny(Quelba::ScriptManager::instance->Execute("return kept"));
    EXPECT_TRUE(kept.Get<std::shared_ptr<NetProtocol>>()->isNews);
}

TEST_F(QuestionTest, AnAnswerThatComesWithTheEndOfItsConnectionCounts) {
    server->Tell("swallow 1067");
    NetProtocolManager::AskOnce(kSignIn, {}, Hear("a"));
    // The answer is only queued when the connection ends. It has to be handled before open
    // questions are given up, or the line would be "a -1".
    NetProtocolManager::AddMessage(R"({"mId":1067,"userId":"","code":0})");
    NetProtocolManager::instance->OnDisconnected();
    Tick();
    EXPECT_THAT(replies, ElementsAre("a 0"));
}

TEST_F(QuestionTest, WhoAskedIsGoneOrAnotherReader) {
    {
        // asker ends with this block, before the answer is handled, and its handler must not be
        // called after that.
        core::Handled asker;
        NetProtocolManager::AskOnce(kSignIn, {}, {&asker, [](NetProtocol&) { FAIL() << "nobody listens"; }});
    }
    NetProtocolManager::AskOnce(kSignIn, {}, Hear("scripted"));
    // With the app's handler replaced, the new one gets the answers to both questions, although
    // the second was asked with a handler of its own.
    NetProtocolManager::Remove(std::to_string(MessageId(kSignIn)));
    NetProtocolManager::Add(kSignIn, Hear("script"));
    ASSERT_TRUE(WaitFor(2));
    EXPECT_THAT(replies, ElementsAre("script 0", "script 0")) << "a script that takes a message has all its replies";

    // The first is meant for another reader and is dropped; an empty userId is let through. So two
    // messages add one line.
    NetProtocolManager::AddMessage(R"({"mId":1067,"userId":"another","code":0})");
    NetProtocolManager::AddMessage(R"({"mId":1067,"userId":"","code":0})");
    Tick();
    EXPECT_EQ(replies.size(), 3u);
    EXPECT_EQ(replies.back(), "script 0 news");
}

}  // namespace
