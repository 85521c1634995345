/*
 * Holds one question at a time and refuses another while that one is open.
 */
#include "services/SingleRequest.h"

bool SingleRequest::Send(ENetProtocolId id, const core::Json& body, const HandleProtocol& then) {
    if (Waiting()) return false;
    question = NetProtocolManager::AskOnce(id, body, then);
    return question->isOut;
}

bool SingleRequest::Repeat(const NetProtocol& reply) {
    const QuestionRef again = NetProtocolManager::AskAgainIfLost(reply);
    // The repeated question replaces the lost one, so Waiting() covers its answer too.
    if (again) question = again;
    return again != nullptr;
}

void SingleRequest::SetWaiting(bool waiting) { question = waiting ? std::make_shared<Question>() : nullptr; }
