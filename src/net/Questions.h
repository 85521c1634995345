#pragma once

// What the server was asked, and which reply ends it. Every question ends exactly once.
//
// - Ask, for what may be asked twice: a question that lost its answer goes out again on the next connection.
// - AskOnce, for what gives or costs something: it goes out once, and its handler is called once in any case. Where no
//   answer comes, the reply has the code kLost, and words for the reader.
// - Tell, for a value that has to arrive: the reader notices nothing, and whoever tells it can see later IsAnswered.
// - Send, for what nobody waits for.
//
//     NetProtocolManager::AskOnce(ENetProtocolId::BookBuy, body);
//
//     void BookLogic::OnReceive_Buy(NetProtocol& reply) {
//         if (Refused(reply)) return AskForDetailAgain();    // also when no answer came
//         ...                                                // what was bought goes into the records
//         if (reply.isNews) return;                          // whoever asked has given up, and perhaps gone on
//         ...                                                // into the chapter
//     }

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
    int mid = 0;
    core::Json body;
    std::string reader;                          // who asked,
    std::chrono::steady_clock::time_point time;  // and when
    bool isOnce = false;                         // it was asked with AskOnce, or told
    bool isTold = false;                         // nobody waits, but it matters whether it arrived
    bool isOpen = true;                          // somebody waits for the answer
    bool isLost = false;                         // none came, so it may have been done or not
    bool isRepeated = false;             // the same was lost before: a refusal now may mean "done the first time"
    std::optional<HandleProtocol> then;  // takes the answer in place of the message's handler
    bool isRefused = false;              // the answer came, and accepts nothing

    bool isSent = false;  // there was a connection,
    bool isOut = false;   // and it is still the same
    std::optional<engine::Outstanding> outstanding;

    bool IsAnswered() const { return isSent && !isOpen && !isLost; }
    bool IsAccepted() const { return IsAnswered() && !isRefused; }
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
    // Of Ask, and not answered yet.
    bool IsAsked(int mid, const core::Json& body) const;

    // Ends the question that this reply answers, and tells the reply which one it was.
    void Answer(NetProtocol& reply);
    // No more answers come to what was asked so far.
    void OnDisconnected();
    // Those of AskOnce that have lost their answer since the last call. What was told ends without a word.
    std::vector<QuestionRef> TakeLost();
    // What is asked again on a new connection, in the order in which it was asked. Another reader's is forgotten.
    std::vector<QuestionRef> TakeUnanswered(const std::string& reader);

    bool Empty() const { return open.empty(); }

private:
    using Ref = std::shared_ptr<Question>;
    void End(const Ref& question);

    std::vector<Ref> open;  // in the order in which they were asked
    std::vector<Ref> lost;  // what may have been done or not
};
