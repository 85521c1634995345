// Replies, balances and the reader's profile, without a connection.

#include "app/Config.h"
#include "app/SystemLogic.h"
#include "core/Log.h"
#include "engine/Engine.h"
#include "hotfix/ScriptManager.h"
#include "net/LoginLogic.h"
#include "net/NetFixture.h"
#include "net/NetManager.h"
#include "net/NetProtocolManager.h"
#include "net/PlayerLogic.h"
#include "net/UserLogic.h"

namespace {

using testing::HasSubstr;

struct Lines : core::Handled {
    Lines() {
        core::Log::onLine.Add(this, [this](core::LogKind, const std::string& line) { text += line + "\n"; });
    }
    std::string text;
};

class MessageTest : public AppTest {
protected:
    struct Heard : core::Handled {
        std::vector<std::string> replies;
        void Hear(NetProtocol& reply) {
            replies.push_back(reply.mId + " " + std::to_string(reply.code) + reply.data.ToJson());
            if (reply.msg == "fail") throw std::runtime_error("it went wrong");
        }
    } heard;
    // What came of a frame: what its handler heard, else the log.
    std::string Give(const std::string& text) {
        const Lines lines;
        heard.replies.clear();
        NetProtocolManager::AddMessage(text);
        EXPECT_TRUE(heard.replies.empty()) << "replies wait for the frame";
        NetProtocolManager::Breathe();
        return heard.replies.empty() ? lines.text : heard.replies.back();
    }
};

TEST_F(MessageTest, FramesReachTheirHandlerOrTheLog) {
    NetProtocolManager::Add(77, {&heard, &Heard::Hear});
    NetProtocolManager::Add(77, [](NetProtocol&) { FAIL() << "the first handler stays"; });
    const struct {
        const char *frame, *outcome;
    } cases[] = {
        {R"({"mId":77,"userId":"7","code":"0"})", "77 0null"},
        {R"({"mId":"77","userId":"7","code":"x","data":[1]})", "77 0[1]"},
        {R"({"mId":"77","userId":"7","code":-3,"data":{"a":1}})", R"(77 -3{"a":1})"},
        {R"({"mId":"77","userId":"7"})", "解析消息失败"},
        {R"({"mId":"77","userId":"7","code":0,"msg":null})", "未能解析服务器回复信息: "},
        {"[]", "未能解析服务器回复信息: []"},
        {"{", "未能解析服务器回复信息: {"},
        {R"({"mId":"78","userId":"7","code":0})", "消息号:[78未注册处理 回执正确! "},
    };
    for (const auto& each : cases) EXPECT_THAT(Give(each.frame), HasSubstr(each.outcome)) << each.frame;

    NetProtocolManager::AddMessage(R"({"mId":"77","userId":"7","code":1,"msg":"fail"})");
    EXPECT_EQ(Give(R"({"mId":"77","userId":"7","code":2})"), "77 2null");
    EXPECT_EQ(heard.replies.size(), 2u) << "a handler that fails stops nobody else";
}

TEST_F(MessageTest, StrictGettersWantTheirType) {
    NetProtocol reply;
    EXPECT_EQ(reply.GetString("s"), "");
    EXPECT_TRUE(reply.IsValue("s", true));
    reply.data = core::Json::Parse(R"({"n":"3","b":"true","t":5,"large":5000000000,"half":0.5,"list":[]})");
    EXPECT_EQ(reply.GetInt("n", -1), -1);
    EXPECT_FALSE(reply.GetBool("b", false));
    EXPECT_EQ(reply.GetLong("t", 0), 0);
    EXPECT_EQ(reply.GetLong("large", 0), 5'000'000'000);
    EXPECT_EQ(reply.GetFloat("half", 2), 2);
    EXPECT_EQ(reply.GetFloat("t", 2), 5);
    EXPECT_TRUE(reply.GetJson("list").IsArray());
    EXPECT_TRUE(reply.GetJson("t").IsNull());
}

TEST_F(MessageTest, ScriptsSendMessagesAndReadReplies) {
    StartAndLogIn();
    const Quelba::ScriptValue text = Quelba::ScriptManager::instance->Execute(R"(
        var net = importType("NetProtocolManager")
        function record(value) { return importType("Json").Parse(json.encode(value)) }
        net.Send(importType("ENetProtocolId").BookCommentInformation, record({ cmntId : 5 }), true)
        net.Send(1109, null, true)
        var reply = importType("NetProtocol")()
        reply.data = record({ rows : [ { text : "Seven corners." } ] })
        return reply.GetJson("rows")[0].text + reply.data.rows.Count
    )");
    EXPECT_EQ(text.ToString()->ToUtf8(), "Seven corners.1");
    ASSERT_TRUE(Wait([] { return Received(1109) > 0; }));
    EXPECT_EQ(server->Tell("received 1123")[0]["data"].GetInt("cmntId"), 5);
}

TEST_F(MessageTest, LogsShowNoSecrets) {
    const Lines lines;
    core::Log::printLines = Config::printLog = true;
    StartAndLogIn();
    LoginLogic::instance->LoginInByToken(1, "Robin", "7", "", "a secret token");
    Wait([&] { return Received(1004) > 0; });
    core::Log::printLines = Config::printLog = false;
    EXPECT_THAT(lines.text, HasSubstr("1001"));
    EXPECT_THAT(lines.text, testing::Not(HasSubstr(SystemLogic::instance->deviceId())));
    EXPECT_THAT(lines.text, testing::Not(HasSubstr("a secret token")));
}

TEST_F(MessageTest, BalancesAreTheServersLastWord) {
    Bank& bank = *PlayerLogic::playerData->bank;
    bank.UpdateCurrency(core::Json::Parse(R"({"paidDiamond":5,"freeDiamond":3,"freeTicket":1,"paidTicket":"4"})"));
    EXPECT_EQ(bank.diamond(), 8);
    EXPECT_TRUE(bank.DiamondEnough(8));
    EXPECT_FALSE(bank.DiamondEnough(9));
    EXPECT_EQ(bank.bookcoupons(), 5);
    EXPECT_EQ(bank.recoverTime(), 0);
    const auto soon = std::chrono::floor<std::chrono::milliseconds>(clock->now).time_since_epoch().count() + 60'000;
    bank.UpdateCurrency(core::Json::Object({{"paidDiamond", 2}, {"freeDiamond", 3}, {"ticketRecoveryEndTime", soon}}));
    EXPECT_EQ(bank.diamondVariation(), -3);
    EXPECT_EQ(bank.bookcoupons(), 0);
    EXPECT_NEAR(bank.recoverTime(), 60, 0.1);
}

TEST_F(MessageTest, TheReaderIsAskedForARatingNowAndThen) {
    PlayerLogic& player = *PlayerLogic::instance;
    const auto asked = [&] { return engine.settings.GetInt("CurrentTipEvaluateTimes"); };
    player.readChapterCount = 2;
    player.showEvaluateCount = 2;
    player.evaluateIntervaldays = 2;
    player.CheckNeedShowEvaluate();
    EXPECT_EQ(asked(), 0);
    player.CheckNeedShowEvaluate();
    EXPECT_EQ(asked(), 1);
    clock->Advance(2 * 86400);
    player.CheckNeedShowEvaluate();
    EXPECT_EQ(asked(), 1) << "two days are not enough";
    clock->Advance(1);
    player.CheckNeedShowEvaluate();
    EXPECT_EQ(asked(), 2);
    clock->Advance(9 * 86400);
    player.CheckNeedShowEvaluate();
    EXPECT_EQ(asked(), 2) << "twice is all";
}

TEST_F(MessageTest, TheEventLogTellsHowLongAStepTook) {
    using enum ELoadMainProcess;
    Start();
    ASSERT_TRUE(Wait([] { return NetManager::NetIsOpen(); }));
    server->Tell("forget");
    NetManager::SendStaticLoadMain(GetBookShelf, false);  // never began
    NetManager::SendStaticLoadMain(UserLogin, true);
    clock->Advance(1.5);
    NetManager::SendStaticLoadMain(UserLogin, false, "a&b=#1");
    core::Json events;
    ASSERT_TRUE(Wait([&] {
        events = core::Json::Array();
        const core::Json all = server->Tell("events");
        for (const core::Json& each : all.Items())
            if (each.GetText("logId") == "UserLogin") events.Add(each);
        return events.Count() >= 2;
    }));
    const core::Json& end = events[events[0].GetText("txt1") == "end" ? 0 : 1];
    EXPECT_EQ(end.GetText("txt2"), "a&b=#1");
    EXPECT_EQ(end.GetText("segDuration"), "1.5");
    const core::Json log = server->Tell("received 1105");
    for (const core::Json& each : log.Items()) EXPECT_NE(each["data"].GetText("logId"), "GetBookShelf");
}

}  // namespace
