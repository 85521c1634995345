#pragma once

// What the files of the session share, and nobody else needs.

#include <map>
#include <string>
#include <vector>

#include "core/Json.h"
#include "net/MessageId.h"
#include "story/player/GameLogic.h"
#include "story/player/session/Journal.h"

namespace session {

// What outlives the open book.
struct State {
    int load = 0;           // counts the loads, so that what is late can tell that its own is over
    std::string choicesOf;  // the book that ZelGameJLogic::eventOptioneDict belongs to

    // The stories of this reader that the server has not accepted as a whole, and the open one. Then the file with
    // them, and what it holds.
    std::string reader;
    std::vector<JournalRef> journals;
    std::string file;
    core::Json kept;
    bool isFull = false;  // the disk, when it was last tried
    float sinceKept = 0;
};
inline State state;

// --- Messages. Each body begins with the book.
core::Json BookBody();
core::Json ChapterBody();
bool HasReader();                                      // else nothing is told
void Send(ENetProtocolId id, const core::Json& body);  // the reader waits for the answer
void Tell(Entry entry);                                // of the open book (session/Journal.h)
void TellValue(const std::string& subject, ENetProtocolId id, const core::Json& body);

// --- Between the files
void RestoreChoices(const core::Json& optionList);

// --- The stories of this reader. `gameInfo` is the server's answer to message 1006.
void TellOn();                                // in each frame
core::Json Open(const core::Json& gameInfo);  // with what the server has not accepted yet
void Close();
Entry* FindEntry(const QuestionRef& question);  // null when none was told with it
void HearWhereItStands(NetProtocol& gameInfo);
void HearWhichChapter(NetProtocol& detail);

// --- What the reader is told while they wait for the server
void AwaitAnswers();    // in each frame
void StopWaiting();     // they leave
void HearEndRefused();  // nothing more will come

// --- Boxes of the open book, and ways out of it
void ShowBox(const char* message, const GameLogic::Action& confirm, const GameLogic::Action& cancel = {},
             const std::vector<core::Any>& args = {});
void CloseBox();
void LeaveSaying(const char* message);
void LeaveSinceNothingCame();                    // says so, and whether the place is saved
void LeaveForCover();                            // of the book that was read
void LeaveTakenOut(const NetProtocol& refusal);  // the whole book is gone, and the server says so
void OpenAgain();                                // at the place that the server has
// Both say that the reader has read on elsewhere, or that the chapter of this place is no longer in the book.
void LeaveForOtherDevice(const core::Json& place);  // to the cover
void OpenWhereItStands(const core::Json& place);

// --- For the statistics
std::string ChapterTag();                                     // "book_3-2"
const std::map<std::string, std::string>& LoadStepNumbers();  // as the server knows the steps of a load
void ReportLoadTimes();
void ReportReadingTime();
void ReportChapterEnd();
void ReportBookEnd();

}  // namespace session
