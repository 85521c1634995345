#pragma once

// What a reader may change again before the server has answered, like the heart of a book or the vote on a comment. The
// last word counts, in whatever order the answers come, and also for a record that was sent without knowing it.
//
//     hearts.Ask(bookID, ENetProtocolId::BookCollect, body);    // the tap
//     if (hearts.Repeat(reply)) return;                         // in the handler
//     if (hearts.IsOver(bookID, reply)) return;

#include <map>
#include <string>

#include "net/NetProtocolManager.h"

class LastWords {
public:
    void Ask(const std::string& about, ENetProtocolId id, const core::Json& body);
    // True when this reply says that no answer came. The last word is said again then, each time more patiently.
    bool Repeat(const NetProtocol& reply);
    // A later word than the one that this reply answers is done already.
    bool IsOver(const std::string& about, const NetProtocol& reply) const;
    // What the server was asked last, while it has not answered; else null.
    const core::Json& Unanswered(const std::string& about) const;

private:
    std::map<std::string, QuestionRef> words;
};
