#include "services/LastWords.h"

bool LastWords::IsOver(const std::string& about, const NetProtocol& reply) const {
    const auto last = words.find(about);
    return reply.question && last != words.end() && last->second != reply.question && !last->second->isOpen;
}

const core::Json& LastWords::Unanswered(const std::string& about) const {
    static const core::Json none;
    const auto last = words.find(about);
    return last != words.end() && last->second->isOpen ? last->second->body : none;
}
