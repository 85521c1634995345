#pragma once

// Messages to and from the server.
//
//     NetProtocolManager::Add(ENetProtocolId::MailList, {this, &MailLogic::OnReceive_List});
//     NetProtocolManager::Send(ENetProtocolId::MailList, core::Json::Object({{"page", 1}}), true);

#include <deque>
#include <map>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "core/Delegate.h"
#include "core/Json.h"
#include "engine/Engine.h"
#include "hotfix/ScriptBase.h"
#include "net/ENetProtocolId.h"

// One reply.
class NetProtocol : public core::Object {
    CLASS_TYPE(NetProtocol)

public:
    std::string mId, userId, uuid, msg;
    int code = 0;  // 0: it worked
    core::Json data;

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
using HandleProtocol = core::Delegate<void(NetProtocol& protocol)>;

class NetProtocolManager : public HotFix::ScriptBase {
    CLASS_TYPE(NetProtocolManager)

public:
    static inline NetProtocolManager* instance = nullptr;

    static void Init();

    // With `isForceNet` and without a connection, the message is dropped and a new connection is tried.
    static void Send(MessageId mid, const core::Json& body = {}, bool isForceNet = false);
    // For what may be sent twice, and would be missed: what a lost connection took with it goes out again on the next.
    static void Ask(MessageId mid, const core::Json& body = {});
    static bool IsAsked(MessageId mid, const core::Json& body = {});  // and not answered yet
    // The first handler of a message stays.
    static void Add(MessageId mid, const HandleProtocol& handler) { Add(std::to_string(mid), handler); }
    static void Add(const std::string& key, const HandleProtocol& handler);
    static void Remove(const std::string& key);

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
    // Nobody waits any longer for what was asked.
    void Forget() { awaited.clear(); }

    // The beginning of a text, without the device's id, which logs its reader in.
    static std::string ForLog(const std::string& text);

private:
    void RetCommonError(NetProtocol& protocol);
    void AskAgain();
    void Dispatch(NetProtocol& protocol);

    std::deque<std::shared_ptr<Reading>> netProtocolList;
    std::unordered_map<std::string, HandleProtocol> handleDict;
    core::Json envelope = core::Json::Object();
    struct Awaited {
        engine::Outstanding outstanding;
        double until;
    };
    std::map<std::string, Awaited> awaited;  // requests under way by their message
    struct Question {
        int mid;
        core::Json body;
        std::string reader;
        bool operator==(const Question&) const = default;
    };
    std::vector<Question> unanswered;  // what Ask has sent, in that order
};
