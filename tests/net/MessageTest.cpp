// Replies, balances and the reader's profile, without a connection.

#include <set>

#include "app/Config.h"
#include "app/SystemLogic.h"
#include "core/Log.h"
#include "engine/Engine.h"
#include "hotfix/ScriptManager.h"
#include "net/NetFixture.h"
#include "net/NetManager.h"
#include "net/NetProtocolManager.h"
#include "net/account/LoginLogic.h"
#include "net/account/PlayerLogic.h"
#include "net/account/UserLogic.h"

namespace {

using testing::HasSubstr;

// Feeds frames and replies to the message layer by hand. Only the tests that call StartAndLogIn
// talk to the server over the socket.
class MessageTest : public AppTest {
protected:
    struct Heard : core::Handled {
        std::vector<std::string> replies;
        // The reply is noted before the throw, so a failing handler still leaves a trace of having
        // been called.
        void Hear(NetProtocol& reply) {
            replies.push_back(reply.mId + " " + std::to_string(reply.code) + reply.data.ToJson());
            if (reply.msg == "fail") throw std::runtime_error("it went wrong");
        }
    } heard;
    // What came of a frame: what its handler heard, else the log.
    std::string Give(const std::string& text) {
        // Collects from here to the end of the call, so the text returned holds only what this
        // frame caused to be logged.
        const LogLines lines;
        heard.replies.clear();
        NetProtocolManager::AddMessage(text);
        EXPECT_TRUE(heard.replies.empty()) << "replies wait for the frame";
        // Handles everything queued so far, also frames that a test added before calling Give; the
        // last reply heard is the one returned.
        NetProtocolManager::Breathe();
        return heard.replies.empty() ? lines.text : heard.replies.back();
    }
};

TEST_F(MessageTest, FramesReachTheirHandlerOrTheLog) {
    NetProtocolManager::Add(77, {&heard, &Heard::Hear});
    NetProtocolManager::Add(77, [](NetProtocol&) { FAIL() << "the first handler stays"; });
    // An outcome that begins with 77 is what Hear noted: id, code and data as JSON, where missing
    // data prints as null. The others are parts of log lines. A code may be a number or text, and
    // text that is no number counts as 0, but a frame without any code is refused.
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

    // This frame only waits in the queue. Give then adds a second one and handles both in one go,
    // so the second is reached after the first handler has thrown.
    NetProtocolManager::AddMessage(R"({"mId":"77","userId":"7","code":1,"msg":"fail"})");
    EXPECT_EQ(Give(R"({"mId":"77","userId":"7","code":2})"), "77 2null");
    EXPECT_EQ(heard.replies.size(), 2u) << "a handler that fails stops nobody else";
}

TEST_F(MessageTest, StrictGettersWantTheirType) {
    NetProtocol reply;
    EXPECT_EQ(reply.GetString("s"), "");
    EXPECT_TRUE(reply.IsValue("s", true));
    reply.data = core::Json::Parse(R"({"n":"3","b":"true","t":5,"large":5000000000,"half":0.5,"list":[]})");
    // The value 3 is text here, so the fallback of -1 comes back instead of a conversion.
    EXPECT_EQ(reply.GetInt("n", -1), -1);
    EXPECT_FALSE(reply.GetBool("b", false));
    // GetLong does not take a small whole number: 5 gives the fallback, while 5,000,000,000, which
    // no 32-bit integer holds, is returned.
    EXPECT_EQ(reply.GetLong("t", 0), 0);
    EXPECT_EQ(reply.GetLong("large", 0), 5'000'000'000);
    // GetFloat is the other way round from what one expects: 0.5 gives the fallback of 2, and the
    // whole number 5 is taken.
    EXPECT_EQ(reply.GetFloat("half", 2), 2);
    EXPECT_EQ(reply.GetFloat("t", 2), 5);
    EXPECT_TRUE(reply.GetJson("list").IsArray());
    EXPECT_TRUE(reply.GetJson("t").IsNull());
}

TEST_F(MessageTest, ScriptsSendMessagesAndReadReplies) {
    StartAndLogIn();
    // The script's tables pass through JSON text to become the app's own Json values. The result
    // joins the first row's text with the row count, hence the 1 at its end.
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
    // Message 1109 was sent after 1123, so once it has arrived the earlier one can be read without
    // a wait of its own.
    ASSERT_TRUE(Wait([] { return Received(1109) > 0; }));
    EXPECT_EQ(server->Tell("received 1123")[0]["data"].GetInt("cmntId"), 5);
}

TEST_F(MessageTest, LogsShowNoSecrets) {
    const LogLines lines;
    core::Log::printLines = Config::printLog = true;
    StartAndLogIn();
    LoginLogic::instance->LoginInByToken(1, "Robin", "7", "", "a secret token");
    Wait([&] { return Received(1004) > 0; });
    core::Log::printLines = Config::printLog = false;
    // Shows that messages were logged at all; without it the two checks below would also pass on
    // an empty log.
    EXPECT_THAT(lines.text, HasSubstr("1001"));
    EXPECT_THAT(lines.text, testing::Not(HasSubstr(SystemLogic::instance->deviceId())));
    EXPECT_THAT(lines.text, testing::Not(HasSubstr("a secret token")));

    const std::string device = SystemLogic::instance->deviceId();
    // The id starts after 3988 characters, so its first 12 end at 4000. If a cut there came before
    // the hiding, the whole id would no longer be found and its beginning would stay readable.
    EXPECT_THAT(NetProtocolManager::ForLog(std::string(3988, ' ') + device),
                testing::Not(HasSubstr(device.substr(0, 12))))
        << "also where a long text is cut";
}

TEST_F(MessageTest, BalancesAreTheServersLastWord) {
    Bank& bank = *PlayerLogic::playerData->bank;
    bank.UpdateCurrency(core::Json::Parse(R"({"paidDiamond":5,"freeDiamond":3,"freeTicket":1,"paidTicket":"4"})"));
    // Paid and free are added: 5 + 3 = 8 diamonds, and 1 + 4 = 5 coupons, where the 4 arrives as
    // text.
    EXPECT_EQ(bank.diamond(), 8);
    EXPECT_TRUE(bank.DiamondEnough(8));
    EXPECT_FALSE(bank.DiamondEnough(9));
    EXPECT_EQ(bank.bookcoupons(), 5);
    EXPECT_EQ(bank.recoverTime(), 0);
    const auto soon = std::chrono::floor<std::chrono::milliseconds>(clock->now).time_since_epoch().count() + 60'000;
    bank.UpdateCurrency(core::Json::Object({{"paidDiamond", 2}, {"freeDiamond", 3}, {"ticketRecoveryEndTime", soon}}));
    // The new sum is 2 + 3 = 5, and 5 - 8 = -3. The tickets are missing from this update and drop
    // to 0 instead of keeping the earlier 5.
    EXPECT_EQ(bank.diamondVariation(), -3);
    EXPECT_EQ(bank.bookcoupons(), 0);
    EXPECT_NEAR(bank.recoverTime(), 60, 0.1);
}

TEST_F(MessageTest, TheReaderIsAskedForARatingNowAndThen) {
    PlayerLogic& player = *PlayerLogic::instance;
    const auto asked = [&] { return engine.settings.GetInt("CurrentTipEvaluateTimes"); };
    // With 2 here the first check only counts and the second one asks.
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
    // The interval must be exceeded: exactly 172,800 seconds do not count yet, one more does.
    clock->Advance(1);
    player.CheckNeedShowEvaluate();
    EXPECT_EQ(asked(), 2);
    clock->Advance(9 * 86400);
    player.CheckNeedShowEvaluate();
    EXPECT_EQ(asked(), 2) << "twice is all";
}

TEST_F(MessageTest, TheProfileShowsWhatTheAccountMayHave) {
    const PlayerData& player = *PlayerLogic::playerData;
    const auto fill = [&](int platform) {
        UserLogic::instance->userData->platformId = static_cast<std::uint16_t>(platform);
        NetProtocol reply;
        reply.userId = "7";
        reply.data = core::Json::Parse(
            R"({"nickName":"Robin","locationName":"Bergen","avatarUrl":"w1","favouriteCnt":"3","commentCnt":2})");
        UserLogic::instance->SetLoginUserData(reply);
        return fmt::format("{} {} {} {} {}", player.name(), player.position(), player.imgUrl(), player.collectCount(),
                           player.commentCount());
    };
    EXPECT_EQ(fill(0), "UID7 None -1 0 2");
    EXPECT_EQ(fill(1), "Robin Bergen w1 0 2");
    fill(1);
    // Three fills give two events: the first and the second change the place, the third repeats
    // Bergen.
    EXPECT_EQ(Count(EEvent::RefreshUserPositon), 2) << "the same place again is no news";
}

TEST_F(MessageTest, ALoginThatIsFasterThanTheHeadsStillGetsItsHead) {
    PlayerLogic& player = *PlayerLogic::instance;
    // The picture is chosen before the atlas is loaded, so the sprite can only be set once the
    // atlas arrives.
    PlayerLogic::playerData->SetImgUrl("-1");
    player.LoadHeadAtlas();
    ASSERT_TRUE(Wait([&] { return player.headAtlas != nullptr; }));
    EXPECT_TRUE(player.headSprite);
}

TEST_F(MessageTest, TheFirstStepsAreLoggedOverHttp) {
    NetManager::SendStaticLoadMain(ELoadMainProcess::LoadAwardIconAtlas, true);
    clock->Advance(1.5);
    NetManager::SendStaticLoadMain(ELoadMainProcess::LoadAwardIconAtlas, false, "a&b=#1");
    // A set, because each poll reads the whole list again and would otherwise add the same records
    // twice. It also sorts them, which is why the end comes before the start below.
    std::set<std::string> records;
    Wait([&] {
        const core::Json all = server->Tell("events");
        for (const core::Json& each : all.Items())
            if (each.GetText("logId") == "LoadAwardIconAtlas")
                records.insert(each.GetText("txt1") + " " + each.GetText("segDuration") + " " + each.GetText("txt2"));
        return records.size() == 2;
    });
    EXPECT_THAT(records, testing::ElementsAre("end 1.5 a&b=#1", "start  "));
}

TEST_F(MessageTest, LaterStepsAreLoggedOverTheSocket) {
    StartAndLogIn();
    NetManager::SendStaticLoadMain(ELoadMainProcess::GetRedDot, false);  // ends it, if it runs
    // An end without a beginning must not be sent.
    NetManager::SendStaticLoadMain(ELoadMainProcess::GetRedDot, false, "never began");
    NetManager::SendStaticLoadBook(ELoadBookProcess::ReceiveServerInfo, true);
    clock->Advance(2.5);
    NetManager::SendStaticLoadBook(ELoadBookProcess::StartGame, false);
    core::Json log, last;
    ASSERT_TRUE(Wait([&] {
        log = server->Tell("received 1105");
        for (const core::Json& each : log.Items())
            if (each["data"].GetText("logId") == "LoadBook_17") last = each["data"];
        return !last.IsNull();
    }));
    // The start and the end name different steps of the same load, and the 2.5 seconds between
    // them are reported as 2500 milliseconds.
    EXPECT_EQ(last.GetInt("num2"), 2500);
    // This log already holds the later LoadBook_17 record, so the stray end, had it been sent,
    // would be in it too.
    EXPECT_THAT(log.ToJson(), testing::Not(HasSubstr("never began")));
}

}  // namespace
