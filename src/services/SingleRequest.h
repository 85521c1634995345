#pragma once

// A request that gives or costs something goes out once, however often the reader taps while its answer is on the way.
// The answer, or the word that none came, ends it before its handler is called.
//
//     claim.Send(ENetProtocolId::MailAward, body);      // the tap

#include "net/NetProtocolManager.h"

class SingleRequest {
public:
    // False when nothing went out. `then` takes the answer in place of the message's handler.
    bool Send(ENetProtocolId id, const core::Json& body = {}, const HandleProtocol& then = {});
    void Await(QuestionRef other) { question = std::move(other); }
    // For what is given only once, however often it is claimed. When this reply says that no answer came, the question
    // goes out again, and is waited for.
    bool Repeat(const NetProtocol& reply);
    bool Waiting() const { return question && question->IsOpen(); }
    // For scripts, which may lock a request and free it.
    void SetWaiting(bool waiting);

private:
    QuestionRef question;
};
