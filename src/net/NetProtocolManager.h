#pragma once

// Messages to and from the server.
//
//     NetProtocolManager::Add(ENetProtocolId::MailList, {this, &MailLogic::OnReceive_List});
//     NetProtocolManager::Send(ENetProtocolId::MailList, core::Json::Object({{"page", 1}}));

#include <string>

#include "core/Delegate.h"
#include "core/Json.h"
#include "hotfix/ScriptBase.h"
#include "net/ENetProtocolId.h"

// One reply.
class NetProtocol : public core::Object {
    CLASS_TYPE(NetProtocol)

public:
    std::string mId, userId, msg;
    int code = 0;  // 0: it worked
    core::Json data;
};
using HandleProtocol = core::Delegate<void(NetProtocol& protocol)>;

class NetProtocolManager : public HotFix::ScriptBase {
    CLASS_TYPE(NetProtocolManager)

public:
    static inline NetProtocolManager* instance = nullptr;

    // With `isForceNet` and without a connection, the message is dropped and a new connection is tried.
    static void Send(MessageId mid, const core::Json& body = {}, bool isForceNet = false) {}
    // The first handler of a message stays.
    static void Add(MessageId mid, const HandleProtocol& handler) {}
    // Hands the replies that arrived since the last frame to their handlers.
    static void Breathe() {}
};
