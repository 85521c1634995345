#pragma once

// What the files of the session share, and nobody else needs.

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "core/Json.h"
#include "net/ENetProtocolId.h"
#include "net/Questions.h"
#include "story/player/GameLogic.h"

namespace session {

struct State {
    int load = 0;  // counts the loads, so that what is late can tell that its own is over

    std::optional<ENetProtocolId> awaitedEnd;

    // Messages that set a value. Until the server has answered one, each new connection is told it again.
    struct Told {
        std::string subject;
        ENetProtocolId id;
        core::Json body;
        QuestionRef question = nullptr;  // null where the server does not answer

        bool IsAnswered() const { return question && question->IsAnswered(); }
    };
    std::vector<Told> told;     // the last about each subject, the newest last
    std::optional<Told> place;  // to which the reader returns
    std::vector<Told> left;     // of books that were left before the server had answered

    std::string choicesOf;                      // the book that ZelGameJLogic::eventOptioneDict belongs to
    std::vector<core::Json> unansweredChoices;  // the oldest first
    std::vector<core::Json> doubtfulChoices;    // their connection was lost before their answer came
    QuestionRef payCheck;                       // whether the reader can pay
};
inline State state;

// The command of the waiting overlay that stands in for the loading screen.
constexpr const char* textModeWait = "showTextRead";

// --- Messages. Each body begins with the book.
core::Json BookBody();
core::Json ChapterBody();
void Send(ENetProtocolId id, const core::Json& body);  // the reader waits for the answer
void Tell(ENetProtocolId id, const core::Json& body);  // in the background
void Tell(State::Told& value);
void TellValue(const std::string& subject, ENetProtocolId id, const core::Json& body);
void TellAgain(std::vector<State::Told>& values);  // what has no answer yet

// --- Between the files
void LeaveSinceNothingCame();  // says so, and that the place is saved
bool LeftMeanwhile();          // ends a load that the reader has left
void RestoreChoices(const core::Json& optionList);
// A choice costs diamonds, so it is never repeated on a guess: the server is asked which ones it has.
bool AskAboutLostChoices();  // false when there are none
void SendLostChoices(NetProtocol& gameInfo);
void AwaitChoiceAnswer();
void SendPlaceAgain();
void RememberLeftBook();
void SendLeftBooksAgain();

// --- For the statistics
std::string ChapterTag();                                     // "book_3-2"
const std::map<std::string, std::string>& LoadStepNumbers();  // as the server knows the steps of a load
void ReportLoadTimes();
void ReportReadingTime();
void ReportChapterEnd();
void ReportBookEnd();

}  // namespace session
