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
    std::string choicesOf;    // the book that ZelGameJLogic::eventOptioneDict belongs to
    std::vector<Story> left;  // books that are not open, of which the server has not accepted all

    // The reader's file with these and the open one, and what it holds
    std::string file, kept;
    float sinceKept = 0;
};
inline State state;

// --- Messages. Each body begins with the book.
core::Json BookBody();
core::Json ChapterBody();
bool HasReader();                                      // else nothing is told
void Send(ENetProtocolId id, const core::Json& body);  // the reader waits for the answer
void Tell(Told entry);                                 // of the open book (session/Journal.h)
void TellValue(const std::string& subject, ENetProtocolId id, const core::Json& body);
void TellOn();
void TellRefused();  // what the server has refused since the last call; or an end that waits for its answers

// --- Between the files
void AskSinceNothingCame(const char* message, const GameLogic::Action& confirm, const GameLogic::Action& cancel);
void CloseQuestion();          // which AskSinceNothingCame has asked: an answer came after all
void LeaveSinceNothingCame();  // says so, and that the place is saved
void LeaveForCover();          // of the book that was read
void RestoreChoices(const core::Json& optionList);
void AwaitChoiceAnswer();

// --- A new connection
void OnConnection(int event, const EventArgs& args);
void AskWhereItStands();
void OpenWhereItStands();  // and says that the reader has read on elsewhere

// --- Books that were left
void OnLogin(int event, const EventArgs& args);
void Keep();      // in the reader's file, with the open one
void KeepLeft();  // the same, from time to time
void RememberLeftBook();
void ForgetLeft(const std::string& book);
void AskAbout(const std::string& book);
void AskAboutLeft();
void TellOnLeft();
// True when the server is only now told how far this device had come: then it has to be asked again.
bool SettleLeft(const NetProtocol& gameInfo);
Story OpenedStory(const NetProtocol& gameInfo);

// --- For the statistics
std::string ChapterTag();                                     // "book_3-2"
const std::map<std::string, std::string>& LoadStepNumbers();  // as the server knows the steps of a load
void ReportLoadTimes();
void ReportReadingTime();
void ReportChapterEnd();
void ReportBookEnd();

}  // namespace session
