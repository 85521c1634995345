// Which answer belongs to which question, and what becomes of those without one.

#include "net/NetFixture.h"
#include "net/NetManager.h"
#include "net/NetProtocolManager.h"
#include "net/account/UserLogic.h"

namespace {

using core::Json;
using testing::ElementsAre;

constexpr auto kProgress = ENetProtocolId::BookProgress;
constexpr auto kSignIn = ENetProtocolId::ActivitySignIn;

class QuestionTest : public AppTest {
protected:
    QuestionTest() { StartAndLogIn(); }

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

    core::Handled heard;
    std::vector<std::string> replies;
};

TEST_F(QuestionTest, AReplyEndsTheQuestionThatItFits) {
    const struct {
        std::vector<const char*> answers;
        std::vector<std::string> ended;
    } cases[] = {
        {{R"({"bookId":"a"})", R"({"bookId":"b"})"}, {"a", "b"}},
        {{R"({"bookId":"B"})", R"({"bookId":"a"})"}, {"b", "a"}},  // the answers were swapped
        {{R"({"bookId":"b"})", R"({"bookId":"b"})"}, {"b", "a"}},  // a contradiction is no refusal
        {{"{}", "null", "{}"}, {"a", "b", "news"}},
    };
    for (const auto& each : cases) {
        Questions questions;
        for (const char* book : {"a", "b"}) {
            Question question;
            question.mid = MessageId(kProgress);
            question.body = Json::Object({{"bookId", book}});
            questions.Add(question);
        }
        std::vector<std::string> ended;
        for (const char* answer : each.answers) {
            NetProtocol reply;
            reply.mId = std::to_string(MessageId(kProgress));
            reply.data = Json::Parse(answer);
            questions.Answer(reply);
            ended.push_back(reply.isNews ? "news" : reply.question->body.GetText("bookId"));
        }
        EXPECT_EQ(ended, each.ended) << each.answers[0];
    }
}

TEST_F(QuestionTest, WhatIsAskedOnceEndsOnceWhateverBecomesOfItsAnswer) {
    Questions::patience = std::chrono::milliseconds(200);
    server->Tell("lose 1067");
    NetProtocolManager::AskOnce(kSignIn, {}, Hear("claim"));
    ASSERT_TRUE(WaitFor(1));
    server->Tell("delay 1067 0.5");
    NetProtocolManager::AskOnce(kSignIn, {}, Hear("claim"));
    ASSERT_TRUE(WaitFor(3));
    Questions::patience = std::chrono::seconds(10);
    NetProtocolManager::AskOnce(kSignIn, {}, Hear("claim"));
    ASSERT_TRUE(WaitFor(4));
    EXPECT_THAT(replies, ElementsAre("claim -1", "claim -1 repeated", "claim 0 news", "claim 0 repeated"));

    replies.clear();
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
    NetProtocolManager::AskOnce(kSignIn, {}, Hear("offline"));
    Tick();
    EXPECT_THAT(replies, ElementsAre("offline -1 repeated"));
}

TEST_F(QuestionTest, TwoWhoAskTheSameAreBothAnswered) {
    const HandleProtocol list = Hear("list");
    for (const HandleProtocol& each : {list, list, Hear("search")})
        NetProtocolManager::Ask(ENetProtocolId::BookCommentDynamicList, Json::Object({{"currentPage", 1}}), each);
    ASSERT_TRUE(WaitFor(2));
    EXPECT_THAT(replies, ElementsAre("list 0", "search 0"));
}

TEST_F(QuestionTest, WhoeverTellsAValueCanSeeWhetherItArrived) {
    const auto tell = [] { return NetProtocolManager::Tell(kProgress, Json::Object({{"bookId", "lantern-quarter"}})); };
    QuestionRef value = tell();
    ASSERT_TRUE(Wait([&] { return !value->isOpen; }));
    EXPECT_TRUE(value->IsAnswered());

    server->Tell("lose 1067\nlose 1085");
    const QuestionRef lost = value = tell();
    NetProtocolManager::Ask(kSignIn, {}, Hear("question"));
    ASSERT_TRUE(Wait([] { return Received(1067) > 0 && Received(1085) > 1; }));
    EventManager::AddStaticHandler({&heard, [&](int, const EventArgs&) { value = tell(); }},
                                   {EEvent::Net_ReConnect_Success});
    server->Tell("heal\ndrop");
    ASSERT_TRUE(Wait([&] { return !lost->isOpen; }));
    EXPECT_FALSE(lost->IsAnswered());
    ASSERT_TRUE(WaitFor(1));
    EXPECT_TRUE(value->IsAnswered()) << "the answers know of what was told";
}

TEST_F(QuestionTest, WhoAskedIsGoneOrAnotherReader) {
    {
        core::Handled asker;
        NetProtocolManager::AskOnce(kSignIn, {}, {&asker, [](NetProtocol&) { FAIL() << "nobody listens"; }});
    }
    NetProtocolManager::AskOnce(kSignIn, {}, Hear("scripted"));
    NetProtocolManager::Remove(std::to_string(MessageId(kSignIn)));
    NetProtocolManager::Add(kSignIn, Hear("script"));
    ASSERT_TRUE(WaitFor(2));
    EXPECT_THAT(replies, ElementsAre("script 0", "script 0")) << "a script that takes a message has all its replies";

    NetProtocolManager::AddMessage(R"({"mId":1067,"userId":"another","code":0})");
    NetProtocolManager::AddMessage(R"({"mId":1067,"userId":"","code":0})");
    Tick();
    EXPECT_EQ(replies.size(), 3u);
    EXPECT_EQ(replies.back(), "script 0 news");
}

}  // namespace
