#include "services/LastWords.h"

#include "net/NetManager.h"

// While there is a connection, the loss of an answer is noticed; else the word waits for the next one.
void LastWords::Ask(const std::string& about, ENetProtocolId id, const core::Json& body) {
    words[about] = NetManager::NetIsOpen() ? NetProtocolManager::AskOnce(id, body) : NetProtocolManager::Ask(id, body);
}

bool LastWords::Repeat(const NetProtocol& reply) {
    if (reply.code != NetProtocol::kLost) return false;
    for (auto& [about, last] : words)
        if (last == reply.question) last = NetProtocolManager::AskAgain(*last);
    return true;
}

bool LastWords::IsOver(const std::string& about, const NetProtocol& reply) const {
    const auto last = words.find(about);
    return reply.question && last != words.end() && last->second != reply.question && !last->second->IsOpen();
}

const core::Json& LastWords::Unanswered(const std::string& about) const {
    static const core::Json none;
    const auto last = words.find(about);
    return last != words.end() && last->second->IsOpen() ? last->second->body : none;
}
