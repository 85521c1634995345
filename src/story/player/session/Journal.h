#pragma once

// The reader's place and the values that hold there are one.
//
// What a story tells the server lies here as one list, in the order in which it happened: value, value, place, value.
// The server lays values aside until a place follows that it accepts, and forgets them when it is asked where the story
// stands. So whoever opens the book again, with whatever device, runs the nodes behind the place once more, and
// `trust += 1` counts once.
//
// A story tells itself, whether its book is open or was left:
//
// - When the server accepts a place, everything up to it goes from the list, and the place becomes its first entry.
// - A refusal and a lost answer accept nothing. After either, and on each new connection, the server first says where
//   the story stands, and forgets what it had laid aside; then everything behind that place is told again. It is asked
//   until it says so. A place from another device wins.
// - An answer is lost with its connection, or when none has come for as long as any question has patience.
// - A place waits for the answers to the values in front of it, so no other device opens it without them. When they are
//   refused for a minute it goes without them, and at the end of a chapter, where the reader waits, after 6 seconds.
//   A server that answers no values has them all the same, and is not waited for again.
// - What fails again and again is tried more and more rarely. Nothing is given up for it.
// - Behind a choice nothing is told until the choice is accepted, because it may cost something.
// - A choice that the server never got is told again, and one that it has refused is not: it is offered again.
// - Of a book that was left, only the part up to its last place counts.
//
// The list also lies in a file of the reader's, so it outlives the app (session/Journals.cpp).

#include <string>
#include <string_view>
#include <vector>

#include "core/Json.h"
#include "net/ENetProtocolId.h"
#include "net/Questions.h"

namespace session {

// What has become of an entry.
enum class Telling {
    Untold,   // or the server has forgotten it since
    Awaited,  // it was told, and the answer is on its way
    Missing,  // the answer did not come, so the server may have it or not
    Accepted,
    Refused,
};

struct Entry {
    ENetProtocolId id = ENetProtocolId::UpdateCurProcess;
    core::Json body;
    std::string subject = {};        // of a value: a newer one about the same replaces it
    bool isSent = false;             // at least once, so the server may have it
    QuestionRef question = nullptr;  // with which it was told; its answer counts more than `telling`
    Telling telling = Telling::Untold;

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
    bool IsAt(std::string_view key) const { return IsPlace() && body.GetText("rowNo") == key; }

    bool Is(Telling one) const { return GetTelling() == one; }
    Telling GetTelling() const;
    void Send();
    void Settle(Telling known);  // the server has said so by other words, or the reader was told so
};

class Journal {
public:
    std::string book;
    std::vector<Entry> entries;
    bool isOpen = false;  // on the stage
    // The chat above the last place, with its key. Made anew, it would have the values of today.
    core::Json chat = {};

    // --- What the story does
    void Add(Entry entry);
    void RefuseOpenPurchase();  // the reader gives it up; what cost nothing stays chosen
    void TakeEnd();             // of the chapter, which the server has confirmed
    void Leave();
    // The reader wants to begin anew, so nothing is told. When the server has refused that, or may have, it goes on.
    void GiveUp() { isGivenUp = mayBeAnew = true; }
    void TakeUp(bool isRefused);
    bool IsGivenUp() const { return isGivenUp; }

    // --- In each frame
    void TellOn();
    void LoseConnection();
    void AskSoon() { nextQuestion = 0; }  // something has changed, so it may work now
    void AskAgain();                      // where the story stands
    // The chapter is gone, or the whole book. The server is asked where its reader goes on.
    void HearTakenOut(const QuestionRef& answered);

    // --- Where it stands
    const Entry* Place() const;                   // the last one, where the reader is; null before the book is open
    core::Json LeftPlace() const;                 // the body of its message, when the story cannot go on there
    Entry* Find(const QuestionRef& question);     // null when it asked something else
    bool HasShown(const std::string& key) const;  // this is the place, and its statements have run
    bool AwaitsChoice() const;                    // its answer, that is
    bool AwaitsEnd() const;
    bool IsWaitedFor() const { return isOpen && (AwaitsChoice() || AwaitsEnd()); }  // the reader cannot read on
    bool IsAccepted() const;                                                        // as a whole

    // --- Where the server has it. `gameInfo` is its answer to message 1006.
    bool Asks(const QuestionRef& answered) const { return answered && question == answered && !isGivenUp; }
    void AskWhichChapter();                                  // when it refuses to say where
    bool IsRefusedOften() const { return refusals > 2; }     // so it never will
    const Entry* PlaceOf(const core::Json& gameInfo) const;  // null when that is not from this device
    void ReadOn(const core::Json& gameInfo);                 // null: it has not said where
    core::Json LaidOver(core::Json gameInfo) const;          // with what it has not accepted yet

    core::Json ToJson() const;
    static Journal FromJson(const core::Json& json);

private:
    void GiveUpAnswers();
    bool IsAsked() const { return question && question->IsOpen() && !question->isPassed; }
    bool Misses() const;
    bool MayEnd() const;
    bool IsFollowing(const core::Json& gameInfo) const;
    void AskWhereItStands();
    void ForgetAccepted();
    void Shorten();
    void CutBehindPlace();
    void CutAtRefusedChoice();

    int nextChapter = 0;  // its id, when the story has named it
    std::string version;  // of the chapter's text, in which the keys are
    bool isGivenUp = false, mayBeAnew = false;
    bool isUnsure = false;  // until the server has said where the story stands
    std::string takenOut;   // the chapter of which the server said so, by its id: only there the story could go on
    QuestionRef question;   // about the place
    int questions = 0;      // since all was accepted, and on this connection
    int refusals = 0;       // how often in a row it was not answered

    // In app time. The first since all was accepted, or 0; the next one not before.
    double firstQuestion = 0, nextQuestion = 0;
    double lastChange = 0;          // of the following
    std::ptrdiff_t awaited = 0;     // so many answers have not come
    bool isSilentOnValues = false;  // the server may never answer them, and be well
};

}  // namespace session
