#pragma once

// What the server was asked, and which reply ends it. Every question ends exactly once.
//
// - Ask, for what may be asked twice: a question that lost its answer goes out again on the next connection.
// - AskOnce, for what gives or costs something: it goes out once, and its handler is called once in any case. Where no
//   answer comes, the reply has the code kLost, and words for the reader.
// - Tell, for a value that has to arrive: the reader notices nothing, and whoever tells it can see its `outcome` later.
// - Send, for what nobody waits for.
//
//     NetProtocolManager::AskOnce(ENetProtocolId::BookBuy, body);
//
//     void BookLogic::OnReceive_Buy(NetProtocol& reply) {
//         if (TellIfRefused(reply)) return AskForDetailAgain();  // also when no answer came
//         ...                                                    // what was bought goes into the records
//         if (reply.isNews) return;                              // whoever asked has given up, and perhaps gone on
//         ...                                                    // into the chapter
//     }
//
// Three rules make a late answer mean what was asked:
//
// - A new connection begins with the login. What is asked before its answer waits, with all that an older connection
//   left unanswered; then everything goes out in the order in which it was asked. A sign-in changes whose connection it
//   is, so it is a login like the others, and what the reader before had asked ends with it.
// - The server answers in that order, too. So a reply ends the first question of its message that it does not
//   contradict, also one that was given up: then it is news, and never taken for the answer to the next question. Ask
//   writes nothing while the same is still on its way.
// - A refusal says only that nothing was done now. After a lost answer (`isRepeated`) the same may have been done
//   before, so whoever is refused asks the server what is true, and shows that. One for which nobody waits is not
//   handed on.

#include <chrono>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "core/Delegate.h"
#include "core/Json.h"
#include "engine/Engine.h"

class NetProtocol;
using HandleProtocol = core::Delegate<void(NetProtocol& protocol)>;

struct Question {
    enum class Way { Ask, AskOnce, Tell };
    enum class Outcome {
        Open,      // the answer is awaited
        Accepted,  // perhaps by an answer that came late
        Refused,   // so nothing was done now
        Lost,      // no answer came, so it may have been done or not
        Unsent,    // it never went out, so nothing was done
    };

    int mid = 0;
    core::Json body;
    Way way = Way::Ask;
    std::string reader;                          // who asked,
    std::chrono::steady_clock::time_point time;  // and when
    std::optional<HandleProtocol> then;          // takes the answer in place of the message's handler
    bool isRepeated = false;                     // the same was lost before, and may have been done then
    int repeats = 0;                             // by the app itself: each waits twice as long as the one before
    Outcome outcome = Outcome::Open;

    bool isOut = false;     // there was a connection, and it is still the same;
    bool isSent = false;    // the question has gone out, which it does not before the login,
    bool isPassed = false;  // and a later one was answered before it
    std::optional<engine::Outstanding> outstanding;

    std::chrono::duration<double> Patience() const;
    bool CanBeAnswered() const { return isSent && isOut; }
    bool IsOpen() const { return outcome == Outcome::Open; }
    bool IsLost() const { return outcome == Outcome::Lost; }
    bool IsAnswered() const { return outcome == Outcome::Accepted || outcome == Outcome::Refused; }
    bool IsLike(const Question& other) const {
        return mid == other.mid && reader == other.reader && body == other.body;
    }
};
using QuestionRef = std::shared_ptr<const Question>;

class Questions {
public:
    // With one that is asked once. The overlay in front of the reader has one second more.
    static inline std::chrono::duration<double> patience{9};
    // App time waits so long for an answer that may not come.
    static constexpr std::chrono::duration<double> kAttention{2};

    // One answer is awaited for two equal ones of Ask with the same handler.
    QuestionRef Add(Question question);
    // The one whose answer will be this one's too, so that it need not be asked. Else null.
    QuestionRef FindOnItsWay(const Question& question) const;
    // Of Ask, and not answered yet.
    bool IsAsked(int mid, const core::Json& body) const;

    // Ends the question that this reply answers, and tells the reply which one it was.
    void Answer(NetProtocol& reply);
    // No more answers come to what was asked so far.
    void OnDisconnected();
    // Those of AskOnce that have lost their answer since the last call. What was told ends without a word.
    std::vector<QuestionRef> TakeLost();
    // What goes out after a login, in the order in which it was asked. Another reader's is forgotten.
    std::vector<QuestionRef> TakeWaiting(const std::string& reader);

    bool Empty() const;

private:
    using Ref = std::shared_ptr<Question>;

    // In the order in which they were asked. Those that were given up stay while their answer can come, and as long as
    // nobody knows whether they were done.
    std::vector<Ref> row;
};
