/*
 * Carries messages to and from the game server and decides who hears a reply. Send, Ask, AskOnce
 * and Tell end in Write, at once or, while a login is under way, through SendWhatWaits after it.
 * An incoming text passes Read and Take into a queue, which Breathe works off frame by frame:
 * Dispatch matches the reply with its question and the state of the login, and Hand picks the
 * handler. Questions given up come back through TellLost as replies with code kLost. Read leaves
 * `instance` alone; the rest shares it without a lock and needs one thread.
 */
#include "net/NetProtocolManager.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <stdexcept>
#include <utility>

#include "app/Config.h"
#include "app/EventManager.h"
#include "app/Platform.h"
#include "app/SystemLogic.h"
#include "app/texts/LanguageLogic.h"
#include "core/Log.h"
#include "core/Numbers.h"
#include "hotfix/ForScripts.h"
#include "net/ENetProtocolId.h"
#include "net/NetManager.h"
#include "net/account/LoginLogic.h"
#include "net/account/UserLogic.h"
#include "script/host/QuelbaDelegateFactory.h"

namespace {

// Seconds on a clock that is never set back, so `Told::until` stays comparable when the device's
// time changes.
double Now() { return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count(); }

// A frame has 16 ms; a burst of replies leaves half of it to everyone else and goes on in the next frame.
constexpr double kShareOfFrame = 0.008;
constexpr std::size_t kBurst = 64;  // fewer replies are always handled in one frame

bool Is(const std::string& mId, ENetProtocolId id) { return mId == std::to_string(MessageId(id)); }

// Only these may come for another account than the one that is signed in.
bool IsAboutAccounts(const std::string& mId) {
    using Id = ENetProtocolId;
    constexpr Id kMessages[] = {Id::ServerLoginError, Id::Login,          Id::LoginByThirdPlatform, Id::CheckVersion,
                                Id::NetErrorLogin,    Id::RetCommonError, Id::LoginByOtherDevice};
    return std::ranges::any_of(kMessages, [&](Id id) { return Is(mId, id); });
}

// What nobody has asked cannot be refused. But these messages the server sends by itself, and those that the app does
// not know are a script's.
bool IsStray(const NetProtocol& reply) {
    using enum ENetProtocolId;
    const auto id = static_cast<ENetProtocolId>(core::TryParseInteger<int>(reply.mId).value_or(0));
    return reply.code != 0 && reply.isNews && !reply.question && !core::EnumName(id).empty() &&
           std::ranges::count(std::array{UpdatePlayerBank, RetCommonError, LoginByOtherDevice}, id) == 0;
}

// A sign-in too: whose connection it is, its answer tells.
bool IsLogin(const std::string& mId) {
    using enum ENetProtocolId;
    return std::ranges::any_of(std::array{Login, NetErrorLogin, LoginByThirdPlatform},
                               [&](ENetProtocolId id) { return Is(mId, id); });
}

// The exception ends Parse; Read catches it, and the whole reply is dropped with a warning.
std::string Text(const core::Json& member) {
    if (member.IsNull()) throw std::invalid_argument("a member is null");
    return member.ToText();
}

}  // namespace

// `mId` has to be read first: Take looks at it even when this returns false because a later member
// is missing. `msg` may be absent, but a null one throws like the others.
bool NetProtocol::Parse(const core::Json& reply) {
    if (!reply.IsObject()) throw std::invalid_argument("it is no object");
    data = {};
    const core::Json* member = reply.Find("mId");
    if (!member) return false;
    mId = Text(*member);
    if (!(member = reply.Find("userId"))) return false;
    userId = Text(*member);
    if (!(member = reply.Find("code"))) return false;
    code = core::TryParseInteger<int>(Text(*member)).value_or(0);
    if ((member = reply.Find("msg"))) msg = Text(*member);
    data = reply["data"];
    return true;
}

// The fallback counts only when there is no `data` at all. Otherwise the result is whether the key
// is there, even with a null value.
bool NetProtocol::IsValue(const std::string& key, bool fallback) const {
    return data.IsNull() ? fallback : data.Find(key) != nullptr;
}
int NetProtocol::GetInt(const std::string& key, int fallback) const {
    const core::Json& value = data[key];
    return value.GetKind() == core::Json::Kind::Int ? value.ToInt() : fallback;
}
std::int64_t NetProtocol::GetLong(const std::string& key, std::int64_t fallback) const {
    const core::Json& value = data[key];
    return value.GetKind() == core::Json::Kind::Long ? value.ToLong() : fallback;
}
// With a fallback of 0, a 3 gives 3.0, while a 3.5 gives 0.
float NetProtocol::GetFloat(const std::string& key, float fallback) const {
    const core::Json& value = data[key];
    return value.GetKind() == core::Json::Kind::Int ? static_cast<float>(value.ToInt()) : fallback;
}
core::Json NetProtocol::GetJson(const std::string& key) const {
    const core::Json& value = data[key];
    return value.IsObject() || value.IsArray() ? value : core::Json();
}

void NetProtocolManager::Init() {
    Add(ENetProtocolId::RetCommonError, {instance, &NetProtocolManager::RetCommonError});
}

void NetProtocolManager::Add(const std::string& key, const HandleProtocol& handler) {
    instance->handleDict.try_emplace(key, handler);
}
// Leaves an entry in `removed` even if there was no handler; Hand reads it as a sign that scripts
// have taken over. try_emplace keeps the first one taken, so a second Remove, which takes out a
// script's handler, does not displace the app's own.
void NetProtocolManager::Remove(const std::string& key) {
    const auto taken = instance->handleDict.extract(key);
    instance->removed.try_emplace(key, taken ? taken.mapped() : HandleProtocol());
}

// The device's id goes before the text is cut; the other way round, an id across the cut could
// leave a part of itself in the log.
std::string NetProtocolManager::ForLog(const std::string& text) {
    constexpr std::size_t kLongest = 4000;
    const std::string shown = SystemLogic::instance->WithoutDeviceId(text);
    return shown.size() > kLongest ? shown.substr(0, kLongest) + " …" : shown;
}

void NetProtocolManager::Send(MessageId mid, const core::Json& body, bool isForceNet) {
    const std::string name = std::to_string(mid);
    if (IsLogin(name)) {
        // From here until the login is answered, other messages are held: Send turns them into
        // Tell, and Put files them without writing. The login itself must not wait, so it goes on
        // below.
        instance->login = Login::Awaited;
    } else if (instance->IsLoggingIn() && NetManager::NetIsOpen()) {
        Tell(mid, body);
        return;
    }
    if (NetManager::NetIsOpen()) {
        Told& told = instance->told[name];
        ++told.unanswered;  // a script may send first and listen second
        if (instance->handleDict.contains(name)) {
            // Only where a handler is registered does something wait for the answer. Breathe ends
            // this once `until` has passed, but keeps the count for a late reply.
            told.outstanding.emplace();
            told.until = Now() + Questions::kAttention.count();
        }
    }
    Write(name, body, isForceNet);
}

// The message is owed from now on, even if there is no connection to take it; only a reply with
// code 0 settles that in Dispatch.
void NetProtocolManager::Write(const std::string& name, const core::Json& body, bool isForceNet) {
    instance->owed.insert(name);
    const core::Json data = body.IsNull() ? core::Json::Object() : body;
    if (Config::printLog) {
        core::Json shown = data;
        for (const char* secret : {"thirdToken", "pushCode"}) shown.Remove(secret);
        core::Log::Info("<color=#00ff00>网络发送 Mid: {} 发送内容: {}</color>", name, ForLog(shown.ToJson()));
    }
    // One object serves all messages, so it is cleared first and turned into text before the next
    // Write can touch it.
    core::Json& envelope = instance->envelope;
    envelope.Clear();
    envelope.Set("platform", Platform::GetPlatFormPathIndex())
        .Set("mid", name)
        .Set("userId", UserLogic::instance->userData->userId())
        .Set("data", data);
    NetManager::Send(envelope.ToJson(), isForceNet);
}

QuestionRef NetProtocolManager::Ask(MessageId mid, const core::Json& body, const HandleProtocol& then) {
    return Put(Way::Ask, mid, body, then);
}
QuestionRef NetProtocolManager::AskOnce(MessageId mid, const core::Json& body, const HandleProtocol& then) {
    return Put(Way::AskOnce, mid, body, then);
}
// The reader must still be the one who asked, or the question would be repeated in the name of
// another account.
QuestionRef NetProtocolManager::AskAgainIfLost(const NetProtocol& reply) {
    const QuestionRef& lost = reply.question;
    const bool isLost = reply.code == NetProtocol::kLost && lost && lost->IsLost();
    return isLost && lost->reader == UserLogic::instance->userData->userId() ? AskAgain(*lost) : nullptr;
}
QuestionRef NetProtocolManager::AskAgain(const Question& lost) {
    // On the next connection, or on this one until the answer comes.
    const Way way = NetManager::NetIsOpen() ? Way::AskOnce : Way::Ask;
    // Each repeat doubles Patience: after `repeats` 2 comes 3, which waits 1 << 3 = 8 times as
    // long as the first. From 5 on it stays at 32 times.
    return Put(way, lost.mid, lost.body, lost.then.value_or(HandleProtocol()), lost.repeats + 1);
}
QuestionRef NetProtocolManager::Tell(MessageId mid, const core::Json& body) { return Put(Way::Tell, mid, body, {}); }

// Files a question and writes it unless it has to wait. Connected and logged in, it is out and
// sent. Connected during a login, it is out but not sent, and SendWhatWaits writes it. Without a
// connection it is neither, yet Write is still called, so that Ask and AskOnce force a new
// connection; Tell does not.
QuestionRef NetProtocolManager::Put(Way way, MessageId mid, const core::Json& body, const HandleProtocol& then,
                                    int repeats) {
    Question question;
    question.repeats = repeats;
    question.mid = mid;
    question.body = body;
    question.reader = UserLogic::instance->userData->userId();
    question.time = std::chrono::steady_clock::now();
    question.way = way;
    if (then) question.then = then;
    question.isOut = NetManager::NetIsOpen();
    question.isSent = question.isOut && !instance->IsLoggingIn();
    if (question.isOut) question.outstanding.emplace();
    // An equal Ask is still on its way: the caller shares that question, and nothing is written
    // twice.
    if (const QuestionRef same = instance->questions.FindOnItsWay(question)) return same;
    // Worked out here because the next line moves the question away.
    const bool isWaiting = question.isOut && !question.isSent;
    const QuestionRef asked = instance->questions.Add(std::move(question));
    if (!isWaiting) Write(std::to_string(mid), body, way != Way::Tell);
    return asked;
}

void NetProtocolManager::OnDisconnected() {
    // What has arrived before the end is heard before it, or the same would be asked again.
    for (std::size_t count = netProtocolList.size(); count > 0; --count) DispatchFirst();
    // These counts belong to the connection that has ended; kept, they would make a pushed message
    // on the next one look like an answer.
    told.clear();
    questions.OnDisconnected();
    // The next connection needs its own login before questions may go out. Before the first login
    // of a run, nothing is held.
    if (login != Login::None) login = Login::Awaited;
}

// Done comes first, so that new messages are no longer held. TakeWaiting marks what it returns as
// sent and gives up an Ask of another account.
void NetProtocolManager::SendWhatWaits() {
    login = Login::Done;
    for (const QuestionRef& each : questions.TakeWaiting(UserLogic::instance->userData->userId()))
        Write(std::to_string(each->mid), each->body, true);
}

// Runs beside the main thread, so it fills only its own Reading. No parse error leaves it as an
// exception; it becomes `error`, which Take logs.
std::shared_ptr<NetProtocolManager::Reading> NetProtocolManager::Read(std::string text) {
    auto reading = std::make_shared<Reading>();
    try {
        reading->complete = reading->reply.Parse(core::Json::Parse(text));
    } catch (const std::exception& error) {
        reading->error = error.what();
    }
    reading->text = std::move(text);
    return reading;
}

void NetProtocolManager::Take(const std::shared_ptr<Reading>& reading) {
    if (Config::printLog) core::Log::Info("<color=#aa1e50>接收消息: {} </color>", ForLog(reading->text));
    if (!reading->error.empty()) {
        core::Log::Warning("未能解析服务器回复信息: {}", ForLog(reading->text));
    } else if (!reading->complete) {
        // A failed login is recognised even without `userId` or `code`, as Parse has already
        // stored `mId`. It does not reach the queue or a handler.
        if (reading->reply.mId == std::to_string(MessageId(ENetProtocolId::ServerLoginError)))
            LoginLogic::instance->ForceCloseaAndTryConnect();
        core::Log::Warning("解析消息失败{}", ForLog(reading->text));
    } else {
        instance->netProtocolList.push_back(reading);
    }
}

void NetProtocolManager::AddMessage(const std::string& text) { Take(Read(text)); }

void NetProtocolManager::Breathe() {
    NetProtocolManager& self = *instance;
    if (self.netProtocolList.empty() && self.told.empty() && self.questions.Empty()) return;
    const double start = Now();
    // What a handler adds is for the next frame.
    const std::size_t count = self.netProtocolList.size();
    // With 200 replies queued, the first 64 are handled whatever they take; the 65th and later
    // ones only while less than 8 ms have passed.
    for (std::size_t done = 0; done < count && (done < kBurst || Now() - start < kShareOfFrame); ++done)
        self.DispatchFirst();
    for (auto& [name, told] : self.told)
        if (told.until < start) told.outstanding.reset();
    // Only with an empty queue: a reply still in it may be the answer to a question that would
    // otherwise be given up as lost.
    if (self.netProtocolList.empty())
        for (const QuestionRef& each : self.questions.TakeLost()) self.TellLost(each);
}

// Goes straight to Hand, past Dispatch, since nothing came from the server: `owed`, `told` and the
// login stay as they are. `isNews` stays false, because somebody does wait for this.
void NetProtocolManager::TellLost(const QuestionRef& question) {
    NetProtocol reply;
    reply.mId = std::to_string(question->mid);
    reply.userId = question->reader;
    reply.code = NetProtocol::kLost;
    reply.msg = LanguageLogic::GetText("Notice_AnswerLost").value_or("");
    reply.question = question;
    Hand(reply);
}

void NetProtocolManager::DispatchFirst() {
    // Taken off the queue before it is dispatched, as a handler may add replies; the local pointer
    // keeps this one alive meanwhile.
    const std::shared_ptr<Reading> reading = std::move(netProtocolList.front());
    netProtocolList.pop_front();
    Dispatch(reading->reply);
}

void NetProtocolManager::Dispatch(NetProtocol& protocol) {
    const std::string& reader = UserLogic::instance->userData->userId();
    // An empty id on either side lets the reply pass, as before a device's first login.
    if (!protocol.userId.empty() && !reader.empty() && protocol.userId != reader && !IsAboutAccounts(protocol.mId))
        return core::Log::Info("A reply to {} is for another account", protocol.mId);
    if (protocol.code == 0) owed.erase(protocol.mId);
    questions.Answer(protocol);
    // Whoever asked has already given up, so a late refusal is of no use. A late success goes on,
    // marked as news.
    if (protocol.question && protocol.isNews && protocol.code != 0) return;
    const bool isHeard = handleDict.contains(protocol.mId);
    // No question claimed it, but a plain Send may have. After two sends `unanswered` is 2: the
    // first reply leaves 1, the second removes the entry, and a third counts as news.
    if (const auto sent = told.find(protocol.mId); sent != told.end() && !protocol.question) {
        protocol.isNews = !isHeard;
        if (--sent->second.unanswered < 1) told.erase(sent);
    }
    // Where a script has taken out the app's handler, it gets the stray refusals as well.
    if (isHeard && !removed.contains(protocol.mId) && IsStray(protocol)) return;
    const bool isThrownOut = protocol.code == MessageId(ENetProtocolId::LoginByOtherDevice) &&
                             (!protocol.isNews || Is(protocol.mId, ENetProtocolId::LoginByOtherDevice));
    if (isThrownOut) login = Login::Awaited;
    // Whoever may not sign in stays who they are, and so is logged in all the same.
    const bool isSignIn = !isThrownOut && Is(protocol.mId, ENetProtocolId::LoginByThirdPlatform);
    const bool isLoggedIn = isSignIn || (protocol.code == 0 && IsLogin(protocol.mId));
    // Still counts as logging in, so what the handler below asks is held too, and goes out with
    // the user id that holds after it.
    if (isLoggedIn) login = Login::Answered;
    Hand(protocol);
    // Its handler may have begun another login.
    if (isLoggedIn && login == Login::Answered && NetManager::NetIsOpen()) SendWhatWaits();
}

// A script's replacement comes before the question's own `then`, and that before the registered
// handler. The app's side is kept as `own`, to fall back on.
void NetProtocolManager::Hand(NetProtocol& protocol) {
    const auto found = handleDict.find(protocol.mId);
    const auto replaced = removed.find(protocol.mId);
    const bool isReplaced = replaced != removed.end();
    const bool hasOwn = protocol.question && protocol.question->then;
    // Past this check `found` is valid wherever it is used below. A message taken out and not
    // replaced ends here, even if its question has a `then`.
    if ((!hasOwn || isReplaced) && found == handleDict.end()) {
        const std::string start = "消息号:[" + protocol.mId + "未注册处理 ";
        return core::Log::Warning("{}{}", start,
                                  protocol.code != 0 ? "回执有错误 !" + ForLog(protocol.msg) : "回执正确! ");
    }
    // Copies, for a handler may take itself out.
    const HandleProtocol own = hasOwn ? *protocol.question->then : isReplaced ? replaced->second : found->second;
    const HandleProtocol handler = isReplaced ? found->second : own;
    // A handler's exception stops here, or it would keep the rest of the queue from being handled
    // in this frame.
    const auto takes = [&](const HandleProtocol& taker) {
        try {
            taker(protocol);
            return true;
        } catch (const std::exception& error) {
            core::Log::Error("Error NetId:{},Error Msg{}", protocol.mId, error.what());
            return false;
        }
    };
    // As with a replaced method: where the script's fails, the app's own runs.
    if (!takes(handler) && isReplaced && own) takes(own);
}

void NetProtocolManager::RetCommonError(NetProtocol& protocol) {
    core::Log::Error("发送服务器格式有问题: {}", ForLog(protocol.msg));
}

namespace {
// A reply ends with its handler. A script may keep it for later, so it gets one of its own.
using ScriptHandler = core::Delegate<void(const std::shared_ptr<NetProtocol>& reply)>;
void AddKey(const std::string& key, const ScriptHandler& handler) {
    NetProtocolManager::Add(key, [handler](NetProtocol& protocol) {
        const auto reply = std::make_shared<NetProtocol>();
        reply->mId = protocol.mId;
        reply->userId = protocol.userId;
        reply->code = protocol.code;
        reply->msg = protocol.msg;
        reply->data = protocol.data;
        reply->question = protocol.question;
        reply->isNews = protocol.isNews;
        // Has to be declared before the call, so that it lives until the handler returns.
        const Quelba::QuelbaDelegateFactory::Listening listening(handler);
        handler(reply);
    });
}
// Both forms end in the number as text, the same key the app uses, so the first handler stays here
// too.
void AddNamed(ENetProtocolId mid, const ScriptHandler& handler) { AddKey(std::to_string(MessageId(mid)), handler); }
void AddNumber(int mid, const ScriptHandler& handler) { AddKey(std::to_string(mid), handler); }
}  // namespace

CLASS_MEMBERS(NetProtocol, core::Object, mId, userId, uuid, code, msg, data, GetString, GetBool, IsValue, GetInt,
              GetLong, GetFloat, GetJson, Parse)
// Scripts name a message by its value of ENetProtocolId or by its number.
CLASS_MEMBERS(NetProtocolManager, HotFix::ScriptBase, PROPERTY(instance), Init,
              RETYPED(Send, void(ENetProtocolId, const core::Json&, bool)),
              RETYPED(Send, void(int, const core::Json&, bool)), NAMED(Add, &AddNamed), NAMED(Add, &AddNumber),
              NAMED(Add, &AddKey), Remove, AddMessage, Breathe)
