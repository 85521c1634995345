#pragma once

// Messages to and from the server.
//
//     NetProtocolManager::Add(ENetProtocolId::MailList, {this, &MailLogic::OnReceive_Mail});
//     NetProtocolManager::Ask(ENetProtocolId::MailList, core::Json::Object({{"page", 1}}));
//
// Questions.h tells when to Ask, to AskOnce, to Tell and to Send.

#include <deque>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <unordered_map>
#include <vector>

#include "core/Delegate.h"
#include "core/Json.h"
#include "engine/Engine.h"
#include "hotfix/ScriptBase.h"
#include "net/MessageId.h"
#include "net/Questions.h"

// One reply.
class NetProtocol : public core::Object {
    CLASS_TYPE(NetProtocol)

public:
    std::string mId, userId, uuid, msg;
    int code = 0;  // 0: it worked
    core::Json data;

    static constexpr int kLost = -1;       // the code where no answer came
    static constexpr int kTakenOut = 404;  // what was asked about is no longer there, and `msg` tells readers so
    QuestionRef question;                  // null when it answers none
    bool isNews = false;                   // nobody waits for it: pushed, doubled, or too late for whoever asked

    // False when a member is missing that every reply has. Throws when one of them is null.
    bool Parse(const core::Json& reply);

    // Members of `data`. These are strict: the default stands in for a value of another type. Json's own getters take a
    // number that was sent as a text, too.
    std::string GetString(const std::string& key) const { return data.GetText(key); }
    bool GetBool(const std::string& key, bool fallback) const { return data.GetBool(key, fallback); }
    bool IsValue(const std::string& key, bool fallback) const;
    int GetInt(const std::string& key, int fallback) const;
    std::int64_t GetLong(const std::string& key, std::int64_t fallback) const;  // only beyond 32 bits
    float GetFloat(const std::string& key, float fallback) const;               // only of whole numbers
    core::Json GetJson(const std::string& key) const;                           // only an object or an array
};

class NetProtocolManager : public HotFix::ScriptBase {
    CLASS_TYPE(NetProtocolManager)

public:
    static inline NetProtocolManager* instance = nullptr;

    static void Init();

    // With `isForceNet` and without a connection, the message is dropped and a new connection is tried.
    static void Send(MessageId mid, const core::Json& body = {}, bool isForceNet = false);
    // `then` takes the answer in place of the message's handler.
    static QuestionRef Ask(MessageId mid, const core::Json& body = {}, const HandleProtocol& then = {});
    static QuestionRef AskOnce(MessageId mid, const core::Json& body = {}, const HandleProtocol& then = {});
    // For what was asked once in order to learn of its loss, but may be asked twice: the question is out again. Null
    // when this reply is no such loss.
    static QuestionRef AskAgainIfLost(const NetProtocol& reply);
    static QuestionRef AskAgain(const Question& lost);  // also when nothing can have come of it
    static QuestionRef Tell(MessageId mid, const core::Json& body = {});
    static bool IsAsked(MessageId mid, const core::Json& body = {}) { return instance->questions.IsAsked(mid, body); }
    // The first handler of a message stays.
    static void Add(MessageId mid, const HandleProtocol& handler) { Add(std::to_string(mid), handler); }
    static void Add(const std::string& key, const HandleProtocol& handler);
    static void Remove(const std::string& key);
    // The server was asked, and has given no answer or only refusals.
    static bool IsOwed(MessageId mid) { return instance->owed.contains(std::to_string(mid)); }

    // Takes the text of a reply.
    static void AddMessage(const std::string& text);
    // Hands the replies that arrived since the last frame to their handlers. A burst is spread over several frames.
    static void Breathe();

    // --- For the connection. A text is read on the I/O thread, and what it was is taken on the main thread.
    struct Reading {
        std::string text;   // kept only for the log
        std::string error;  // why it is no reply
        bool complete = false;
        NetProtocol reply;
    };
    static std::shared_ptr<Reading> Read(std::string text);
    static void Take(const std::shared_ptr<Reading>& reading);
    void OnDisconnected();

    // The beginning of a text, without the device's id, which logs its reader in.
    static std::string ForLog(const std::string& text);

private:
    void RetCommonError(NetProtocol& protocol);
    bool IsLoggingIn() const { return login == Login::Awaited || login == Login::Answered; }
    static void Write(const std::string& name, const core::Json& body, bool isForceNet);
    using Way = Question::Way;
    static QuestionRef Put(Way way, MessageId mid, const core::Json& body, const HandleProtocol& then, int repeats = 0);
    void DispatchFirst();
    void Dispatch(NetProtocol& protocol);
    void SendWhatWaits();
    void Hand(NetProtocol& protocol);
    void TellLost(const QuestionRef& question);

    std::deque<std::shared_ptr<Reading>> netProtocolList;
    std::unordered_map<std::string, HandleProtocol> handleDict;
    std::map<std::string, HandleProtocol> removed;  // the app's own, by the message, where a script has taken it out
    std::set<std::string> owed;                     // messages that were sent, and not accepted since
    core::Json envelope = core::Json::Object();
    Questions questions;
    // Of the connection. Before the first login of a run, everything goes out at once.
    enum class Login { None, Awaited, Answered, Done } login = Login::None;
    struct Told {
        int unanswered = 0;
        std::optional<engine::Outstanding> outstanding;
        double until = 0;
    };
    std::map<std::string, Told> told;  // what was just sent, by its message: it may be answered all the same
};
