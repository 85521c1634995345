#pragma once

// Plays the open chapter node by node. It knows nothing of pictures or layouts: it hands each node to the modules and
// to the stage, and then waits for a tap, for auto-play, or for the event Stage_NextAction.
//
// Whoever shows something that must not be tapped away says so:
//
//     ZelGameJLogic::animationPlaying = true;       // taps do nothing, auto-play waits
//     ZelGameJLogic::completed = false;             // the node waits for its pop-up
//     ...                                           // and in the end sets both back, and sends Stage_NextAction
//
// The next node runs at the end of the frame in which it was asked for, once, however many asked.

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "core/Ref.h"
#include "story/player/GameLogic.h"

class StageMono;
class ZelJDNode;
class ZelStage;

ENUM_TYPE(GameRunState, Null = 0, Playing = 1, Pause = 2, End = 3)

class ZelGameJLogic : public core::Object {
    CLASS_TYPE(ZelGameJLogic)

public:
    using Node = std::shared_ptr<ZelJDNode>;
    static inline ZelGameJLogic* instance = nullptr;

    ~ZelGameJLogic() override;

    // --- For the session
    static void Init();
    static void Run();  // from the reader's place on
    static void RunPre();
    static void Breathe();
    static void Reset(bool inGame);
    static void Exit();

    // The node of the reader's place. A key that no node has may be the number of a line: then the first from there on.
    static Node NodeToStartAt(const std::string& key);

    // --- Where the story stands
    static inline GameRunState runState = GameRunState::Null;
    static bool isPlaying();
    static inline Node& currentNode = openBook.chapter.currentNode;
    static inline bool &completed = openBook.chapter.completed, &animationPlaying = openBook.chapter.animationPlaying;
    static bool GetCompleted();  // the node has finished showing
    static int GetCurLine();
    static Node GetNextNode();  // null at the end

    // A line or a choice is shown, or an option was taken.
    static inline constinit core::Signal<ZelJDNode&> onRead{"ZelGameJLogic.onRead"};

    // --- Texts. The statements in a line run once, when it is shown, and those in options when their choice is; all
    // who ask afterwards get the same text.
    static std::string GetMessage(ZelJDNode& node);
    static std::string GetHistoryMessage(ZelJDNode& node) { return GetMessage(node); }
    static std::vector<Node> GetOptions(ZelJDNode& choice);  // whose preconditions hold
    static std::string SpeakerOf(const ZelJDNode& node);     // as chapters write the name; empty: nobody

    // --- Going on
    static void RunNextNode();
    static void RunFrontNode();  // the node that was shown before
    static void RunActionByKey(const std::string& key, bool isJump = false);
    static void RunActionByLine(int line);
    static void RunZelNode(const Node& node);
    static void FastForward();
    static void ExecCommand(ZelJDNode& node, bool& isAddKey);
    static void CheckAndDown(const Node& node);
    static void CheckSectionAndDown(const Node& node);

    static void OnClickNext(int event = 0, const EventArgs& args = {});
    static void NextActionEv(int event = 0, const EventArgs& args = {});  // [check = true, "forceNextFront"]
    static void FrontActionEv(int event = 0, const EventArgs& args = {});
    static void JumpActionEv(int event, const EventArgs& args);
    static void CurrentActionCompleted(int event = 0, const EventArgs& args = {});
    static void PauseEv(int event = 0, const EventArgs& args = {});
    static void ResumeEv(int event = 0, const EventArgs& args = {});
    static void Stage_End(int event = 0, const EventArgs& args = {});  // ["1"]: of the whole book
    static inline bool isNotTouchUI = false;

    // --- Auto-play
    static inline bool isAutoPlay = false;
    static inline float autoPlaySpeed = 1, &delayTime = openBook.chapter.delayTime;  // seconds
    static void SetAutoPlayAction(bool isStart, float autoPlaySpeed, bool isExec = true);
    static void AutoNextAction();
    static bool CheckCanIsNextExecNode();

    // --- The stage
    static inline core::Ref<StageMono> stageMono;
    static inline std::shared_ptr<ZelStage> stage;  // main or phone
    static void ParseServerToStage(const std::string& name, const core::Json& json);
    static void UpdateServerStage(ZelJDNode& node);
    static void UpdateCurrentStage(ZelJDNode& node);

    // --- Choices
    static inline std::map<std::string, std::shared_ptr<GameLogic::EventOption>> eventOptioneDict;  // by row
    static inline bool& isNextByVideo = openBook.chapter.isNextByVideo;  // a video has paid for the next option
    static inline bool& isFreeByActivity = openBook.isFreeByActivity;    // for a time, these chapters' choices are free
    static inline int &freeStartChapter = openBook.freeStartChapter, &freeEndChapter = openBook.freeEndChapter;

    // --- For developers
    static inline Node& debugTargetNode = openBook.chapter.debugTargetNode;
    static void DebugPlayAutoAction(const Node& target);
    static void DebugRunActionByLine(int line) { RunActionByLine(line); }
    static void DebugRunActionByKey(const std::string& key) { RunActionByKey(key); }

private:
    static void ExecCurrentNode();
    static void NoteShowing(const Node& node);
    static bool CommonRead(ZelJDNode& node, bool& isAddKey);  // true: the story goes on at once
    static void ExitZelNode();
    static bool StaysOnPhone();  // until the reader has tapped at a chat's last message
};
