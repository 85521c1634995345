#pragma once

// The reader's place and the values that hold there are one.
//
// What the story tells the server lies here as one list, in the order in which it happened: value, value, place, value.
// The server lays values aside until a place follows that it accepts, and forgets them when it is asked where the story
// stands. So whoever opens the book again, with whatever device, runs the nodes behind the place once more, and
// `trust += 1` counts once.
//
// - When the server accepts a place, everything up to it goes from the list, and the place becomes its first entry.
// - A refusal and a lost answer accept nothing. After either the server first says where the story stands, and forgets
//   what it had laid aside; then the entry is told again, and all that lies behind it, too.
// - Behind a choice nothing is told until the choice is accepted, because it may cost something.
// - A choice that the server never got is told again, and one that it has refused is not: it is offered again.
// - Of a book that was left, only the part up to its last place counts.
//
// The list also lies in a file of the reader's, so it outlives the app (session/LeftBooks.cpp).

#include <string>
#include <vector>

#include "core/Json.h"
#include "net/ENetProtocolId.h"
#include "net/Questions.h"

namespace session {

struct Told {
    ENetProtocolId id = ENetProtocolId::UpdateCurProcess;
    core::Json body;
    std::string subject = {};        // of a value: a newer one about the same replaces it
    bool isSent = false;             // at least once, so the server may have it
    QuestionRef question = nullptr;  // while the server still knows that it was told
    int refusals = 0;

    // Of a place: whether its node was on the stage, and what was said there, by key, when its own statements have
    // since changed the variables that it names.
    bool isShown = true;
    core::Json texts = {};
    // When it was accepted, in the server's words: another device may come to the same node later.
    std::string time = {};

    bool IsPlace() const { return id == ENetProtocolId::UpdateCurProcess; }
    bool IsChoice() const { return id == ENetProtocolId::SaveBranchOption; }
    bool IsEnd() const { return id == ENetProtocolId::ChapterCompleted || id == ENetProtocolId::BookReadEnd; }
    bool IsValue() const { return !IsPlace() && !IsChoice() && !IsEnd(); }

    bool IsAccepted() const { return question && question->IsAccepted(); }
    bool IsRefused() const { return question && question->isRefused; }
    bool IsOnItsWay() const { return question && question->isOpen && question->isOut; }
    void Send();
    // The server has said so by other words, or the reader was told so.
    void Accept() { End(false); }
    void Refuse() { End(true); }

private:
    void End(bool isRefused);
};

class Story {
public:
    std::string book;
    std::vector<Told> told;
    bool isUnsure = false;  // until the server has said where the story stands; nothing is told meanwhile

    void Add(Told entry);
    void TellOn();  // what the server has not accepted, and is not on its way
    // The end of a chapter waits for the answers to the values in front of it: what is refused could not be told again.
    void TellEnd();

    const Told* Place() const;                    // the last one, where the reader is; null before the book is open
    Told* Find(const QuestionRef& question);      // null when it asked something else
    bool HasShown(const std::string& key) const;  // this is the place, and its statements have run
    bool AwaitsChoice() const;                    // its answer, that is
    bool AwaitsEnd() const;
    bool IsAccepted();  // as a whole
    // True when something was refused since the last call, and has to be told again at once: the server may have
    // accepted a place without a value in front of it, which another device would miss.
    bool TakeRefusals();

    // Where the server has the story. Null when that is not from this device.
    const Told* PlaceOf(const core::Json& gameInfo) const;
    // On being asked where the story stands, the server has forgotten what it had laid aside.
    void BeginAgain(const core::Json& gameInfo);  // null: it has not said where

    void CutBehindPlace();
    void CutAtRefusedChoice();
    void RefuseOpenChoice();  // the reader gives it up

    core::Json ToJson() const;
    static Story FromJson(const core::Json& json);

private:
    void ForgetAccepted();
};

}  // namespace session
