#pragma once

// What the files of the session share, and nobody else needs.

#include <map>
#include <string>
#include <vector>

#include "core/Json.h"
#include "net/ENetProtocolId.h"
#include "story/player/GameLogic.h"

namespace session {

// What outlives the open book.
struct State {
    int load = 0;             // counts the loads, so that what is late can tell that its own is over
    std::vector<Story> left;  // of which the server has not answered everything
    std::string choicesOf;    // the book that ZelGameJLogic::eventOptioneDict belongs to
};
inline State state;

// --- Messages. Each body begins with the book.
core::Json BookBody();
core::Json ChapterBody();
void Send(ENetProtocolId id, const core::Json& body);  // the reader waits for the answer
void Tell(ENetProtocolId id, const core::Json& body);  // in the background
void Tell(Told& value);
// Of the open book. Until the server has answered it, a new connection is told it again.
void TellValue(const std::string& subject, ENetProtocolId id, const core::Json& body);
void TellPlace(const core::Json& body);

// --- Between the files
void LeaveSinceNothingCame();  // says so, and that the place is saved
void RestoreChoices(const core::Json& optionList);
// A choice costs diamonds, so it is never repeated on a guess: the server tells which ones it has.
void SendLostChoices(const core::Json& saved);  // null when it has not said so
void AwaitChoiceAnswer();
void OnConnection(int event, const EventArgs& args);
void AskWhereItStands();
void OpenWhereItStands();  // and says that the reader has read on elsewhere
void RememberLeftBook();
// True when the server is only now told how far this device had come: then it has to be asked again.
bool SettleLeft(const NetProtocol& gameInfo);

// --- For the statistics
std::string ChapterTag();                                     // "book_3-2"
const std::map<std::string, std::string>& LoadStepNumbers();  // as the server knows the steps of a load
void ReportLoadTimes();
void ReportReadingTime();
void ReportChapterEnd();
void ReportBookEnd();

}  // namespace session
