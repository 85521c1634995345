#pragma once

// What the files of the session share, and nobody else needs.

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "core/Json.h"
#include "net/ENetProtocolId.h"
#include "story/player/GameLogic.h"

namespace session {

struct State {
    int load = 0;  // counts the loads, so that what is late can tell that its own is over

    bool awaitsGameInfo = false;
    int gameInfoAsked = 0;  // questions on this connection that have no answer yet
    std::optional<ENetProtocolId> awaitedEnd;

    // Messages that set a value and have no answer to speak of: the last about each subject, the newest last.
    struct Told {
        std::string subject;
        ENetProtocolId id;
        core::Json body;
    };
    std::vector<Told> told;
    core::Json place;          // the last message that told it
    int unansweredPlaces = 0;  // on this connection; the answer to one shows that all before it has arrived

    // What was told of a book that was left before the server had confirmed its place.
    struct LeftBook {
        std::string reader;
        std::vector<Told> told;
    } left;

    std::string choicesOf;                      // the book that ZelGameJLogic::eventOptioneDict belongs to
    std::vector<core::Json> unansweredChoices;  // the oldest first
    std::vector<core::Json> doubtfulChoices;    // their connection was lost before their answer came
    int payChecks = 0;                          // counts the questions about a price
};
inline State state;

// The command of the waiting overlay that stands in for the loading screen.
constexpr const char* textModeWait = "showTextRead";

// --- Messages. Each body begins with the book.
core::Json BookBody();
core::Json ChapterBody();
void Ask(ENetProtocolId id, const core::Json& body);  // the reader waits for the answer
void Tell(ENetProtocolId id, const core::Json& body);
// The same, and once more when a lost connection is back.
void TellValue(const std::string& subject, ENetProtocolId id, const core::Json& body);

// --- Between the files
void LeaveSinceNothingCame();  // says so, and that the place is saved
bool LeftMeanwhile();          // ends a load that the reader has left
void RestoreChoices(const core::Json& optionList);
// A choice costs diamonds, so it is never repeated on a guess: the server is asked which ones it has.
bool AskAboutLostChoices();  // false when there are none
void SendLostChoices(const NetProtocol& gameInfo);
void AwaitChoiceAnswer();
void GiveUpPayCheck();
void TellPlace(const core::Json& place);
void SendPlaceAgain();
void RememberLeftBook();
void SendLeftBookAgain();

// --- For the statistics
std::string ChapterTag();                                     // "book_3-2"
const std::map<std::string, std::string>& LoadStepNumbers();  // as the server knows the steps of a load
void ReportLoadTimes();
void ReportReadingTime();
void ReportChapterEnd();
void ReportBookEnd();

}  // namespace session
