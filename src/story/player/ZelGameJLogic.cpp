/*
 * Leads the reader through an open chapter and answers taps, auto-play and stage events. Run
 * clears what the last chapter left, finds the reader's node, and hands it either to the plain
 * text view or, once stage, scene, sound and interface stand, to RunZelNode. Breathe then turns
 * touches and elapsed time into requests to go on. A tap, or an event that asks for the check,
 * moves the story only when GetCompleted holds, and otherwise fast-forwards the node on show. What
 * belongs to one chapter lives in openBook.chapter; runState, stage and the auto-play settings lie
 * outside it and are reset separately.
 */
#include "story/player/ZelGameJLogic.h"

#include "app/time/CoroutineManager.h"
#include "core/Log.h"
#include "core/Numbers.h"
#include "engine/Engine.h"
#include "engine/input/Pointers.h"
#include "net/account/LoginLogic.h"
#include "story/data/chapter/ZelDataManager.h"
#include "story/data/download/ZelGameDownLogic.h"
#include "story/player/TextReadLogic.h"
#include "story/player/ZelGameScriptLogic.h"
#include "story/player/characters/ZelGameCharacterLogic.h"
#include "story/player/runner/Runner.h"
#include "story/player/scene/ZelGameAudioLogic.h"
#include "story/player/scene/ZelGameSceneLogic.h"
#include "story/player/session/Journal.h"
#include "story/player/ui/ZelGameUILogic.h"
#include "story/stage/StageMono.h"
#include "ui/UIManager.h"

namespace {

// The header's currentNode, completed, delayTime and others are references into openBook.chapter.
// Assigning a fresh chapter in place therefore resets them together and leaves the references
// valid. A value of turn noted before this no longer matches the current one.
void ForgetChapter() {
    ++runner::turn;
    openBook.chapter = {};
    TextReadLogic::Init();
}

// What Stage_NextAction and Stage_FrontAction have in common.
void MoveStory(const EventArgs& args, void (*move)()) {
    // With no arguments the check is on, so an unfinished node is fast-forwarded and the move
    // needs another request. A first argument of false moves at once.
    const bool check = args.empty() || args[0].Get<bool>(true);
    const bool forced = args.size() > 1 && args[1].ToText() == "forceNextFront";
    const GameRunState before = ZelGameJLogic::runState;
    // A forced move lifts a pause only for its own length: Pause, Playing, move, Pause. If the
    // move ended the chapter, runState is End by then and must stay so, hence the test for Playing
    // before the old state is put back.
    if (forced) ZelGameJLogic::ResumeEv();
    !check || ZelGameJLogic::GetCompleted() ? move() : ZelGameJLogic::FastForward();
    if (forced && ZelGameJLogic::runState == GameRunState::Playing) ZelGameJLogic::runState = before;
}

}  // namespace

ZelJDNodeRef ZelGameJLogic::NodeToStartAt(const std::string& key) {
    const ZelChapterData& chapter = *ZelDataManager::data;
    if (key == GameLogic::endKey) return nullptr;
    if (auto node = key == GameLogic::startKey ? chapter.startJNode : ZelDataManager::GetJNodeByKey(key)) return node;
    const std::optional<int> line = core::TryParseInteger<int>(key);
    ZelJDNodeRef first;
    for (const auto& [_, node] : chapter.jdataDict) {
        const bool fits = line && (node->line == *line || (node->line > *line && node->line < chapter.maxLine));
        // The scan relies on no order by line in jdataDict: it goes through all of it and keeps
        // the smallest line that fits.
        if (fits && (!first || node->line < first->line)) first = node;
    }
    return first;
}

// --- The life of a chapter

ZelGameJLogic::~ZelGameJLogic() {
    // The two members cleared below are static and lie outside openBook.chapter, so Exit does not
    // reach them.
    Exit();
    eventOptioneDict.clear();
    isAutoPlay = false;
}

// Has to run before the first Stage_ event is sent. Even the tap that Breathe detects comes back
// to this class as an event.
void ZelGameJLogic::Init() {
    EventManager::AddStaticHandlerOnce(&FrontActionEv, {EEvent::Stage_FrontAction});
    EventManager::AddStaticHandlerOnce(&NextActionEv, {EEvent::Stage_NextAction});
    EventManager::AddStaticHandlerOnce(&CurrentActionCompleted, {EEvent::Stage_CurActionCompleted});
    EventManager::AddStaticHandlerOnce(&JumpActionEv, {EEvent::Stage_JumpKeyAction});
    EventManager::AddStaticHandlerOnce(&OnClickNext, {EEvent::Stage_OnClick});
    EventManager::AddStaticHandlerOnce(&PauseEv, {EEvent::Stage_Pause});
    EventManager::AddStaticHandlerOnce(&ResumeEv, {EEvent::Stage_Resume});
    EventManager::AddStaticHandlerOnce(&Stage_End, {EEvent::Stage_End});
    stageMono = nullptr;
}

void runner::RunScripts() {
    const bool begins = GameLogic::currentKey == GameLogic::startKey;
    ZelGameScriptLogic::Enter(ZelDataManager::data->chapterInfo->loadScriptFile, begins);
}

// The counter tells that something ran or changed, but not what. So if it moved, the book's
// scripts are ended and loaded again instead of being repaired. KeepChanged comes first, while
// nothing that ask does is in the variables yet.
void runner::AskWithoutTrace(const GameLogic::Action& ask) {
    ZelGameScriptLogic::KeepChanged();
    const unsigned changes = ZelGameScriptLogic::changes;
    ask();
    if (ZelGameScriptLogic::changes == changes) return;
    ZelGameScriptLogic::EndScripts();
    RunScripts();
}

void ZelGameJLogic::RunPre() {
    runner::RunScripts();
    ZelGameUILogic::RunPre();
    ZelGameCharacterLogic::RunPre();
    ZelGameSceneLogic::RunPre();
    ZelGameAudioLogic::RunPre();
}

void ZelGameJLogic::Run() {
    ForgetChapter();
    runState = GameRunState::Playing;
    ZelGameDownLogic::needDownloadList.clear();
    // From one chapter straight into the next the stage stays up, and only scripts and scene are
    // prepared. Any other start drops the stage and sends every module through RunPre.
    if (GameLogic::inGameNextChapter) {
        runner::RunScripts();
        ZelGameSceneLogic::BeginNextChapter();
    } else {
        stageMono = nullptr;
        RunPre();
    }

    const Node node = NodeToStartAt(GameLogic::currentKey);
    // No node at the start key means a chapter that cannot be played. At another key it is treated
    // as the end, and Stage_End is sent a frame later, not from inside Run.
    if (!node && GameLogic::currentKey == GameLogic::startKey) return GameLogic::AbandonChapter("it has no first node");
    if (!node)
        return CoroutineManager::NextFrameExec(
            GameLogic::WhileOpen([] { EventManager::SendEvent(EEvent::Stage_End); }));
    node->ParseJson();
    openBook.chapter.returning = openBook.journal->HasShown(node->key);

    // The text view needs neither stage nor scene nor sound, so this path returns before they are
    // set up and does not pass through RunZelNode.
    if (GameLogic::onlyTextRead) {
        currentNode = node;
        TextReadLogic::Start();
        NoteShowing(node);
        TextReadLogic::SetFrontNode(node);
        TextReadLogic::SyncTextItem(true);
        return ZelGameUILogic::Run(*node);
    }
    // The chapter before may have been opened at its very end, and has put up nothing.
    if (!stageMono || stageMono->curStage == EStage::Null) {
        UpdateCurrentStage(*node);
        ZelGameSceneLogic::UpdateCurrentScene();
        ZelGameAudioLogic::UpdateCurrentAudio();
        ZelGameUILogic::UpdateCurrentUI();
    }
    RunZelNode(node);
}

// Waiting requests are dropped before the node is left, so that none is carried out behind the
// end. A first argument other than "0" reports the end of the book and leaves the reader's place
// alone. Otherwise the place becomes endKey, is sent with 100, and the chapter is reported as
// completed.
void ZelGameJLogic::Stage_End(int, const EventArgs& args) {
    if (GameLogic::state != GameState::Run) return;
    ++runner::turn;
    openBook.chapter.asked = openBook.chapter.askedInPause = false;
    ExitZelNode();
    runState = GameRunState::End;
    CurrentActionCompleted();
    ZelGameUILogic::HideOnClickUI();
    if (!args.empty() && args[0].ToText() != "0") return GameLogic::SendBookReadEnd();
    GameLogic::currentKey = GameLogic::endKey;
    GameLogic::SendCurrentProcess(GameLogic::endKey, 100);
    GameLogic::SendCompletedChapter();
}

// Unlike Exit, this leaves runState and stage as they are.
void ZelGameJLogic::Reset(bool) { ForgetChapter(); }

void ZelGameJLogic::Exit() {
    ForgetChapter();
    runState = GameRunState::Null;
    stage = nullptr;
}

// --- Where the story stands

bool ZelGameJLogic::GetCompleted() {
    // A choice waits for an answer, unless no option's condition holds: then a tap goes on.
    const bool asks = currentNode && currentNode->type() == ZelType::Branch && !GetOptions(*currentNode).empty();
    if (!completed || asks) return false;
    if (GameLogic::onlyTextRead) return TextReadLogic::GetCompleted();
    return ZelGameSceneLogic::completed() && stageMono && stageMono->GetCompleted();
}

// While another device has the account, nothing of what is read would be kept.
bool ZelGameJLogic::isPlaying() {
    const LoginLogic* const login = LoginLogic::instance;
    return runState == GameRunState::Playing && !(login && login->isPause);
}

// Before a node is on show the reader's place answers instead; 0 means that neither has a node.
int ZelGameJLogic::GetCurLine() {
    const Node node = currentNode ? currentNode : ZelDataManager::GetJNodeByKey(GameLogic::currentKey);
    return node ? node->line : 0;
}

// --- The reader, and the modules

void ZelGameJLogic::Breathe() {
    const bool stands = GameLogic::Stands();
    // A request made while the story stood waits in askedInPause. The order of the two tests keeps
    // it there until the story stands no more, and the exchange lets it run once.
    if (!stands && std::exchange(openBook.chapter.askedInPause, false)) RunNextNode();
    if (GameLogic::onlyTextRead) return;
    if (stands) delayTime = 0;  // a line that was covered has its whole time again
    ZelGameScriptLogic::Breathe();
    if (isAutoPlay && completed && !animationPlaying && !stands) {
        delayTime += engine::Engine::Get().time.delta;
        // autoPlaySpeed is an interval, so a greater value is slower. It is subtracted, not
        // replaced by zero, to carry the overshoot over: with an interval of 1, a delayTime of
        // 1.02 leaves 0.02.
        if (delayTime >= autoPlaySpeed) {
            // Read or not. A long line gets an interval for each of its pages.
            const bool isPage = isPlaying() && stageMono && stageMono->HidesWords();
            isPage ? FastForward() : AutoNextAction();
            delayTime -= autoPlaySpeed;
        }
    }
    // A touch that begins on a button or a panel never moves the story.
    const engine::Pointers& pointers = *engine::Engine::Get().pointers;
    // The press is read before the release, so a touch that begins and ends within one frame still
    // counts. The exchange allows one click for each press.
    if (pointers.PressedNow()) isNotTouchUI = !pointers.OverUi();
    if (pointers.ReleasedNow() && std::exchange(isNotTouchUI, false)) EventManager::SendEvent(EEvent::Stage_OnClick);
}

void ZelGameJLogic::OnClickNext(int, const EventArgs&) {
    // Comes before the tests, so even a tap without further effect gives auto-play its whole
    // interval again.
    delayTime = 0;
    if (!isPlaying()) return;
    // The tap that turns a social page away was not meant for the message below it.
    const UI::UIManager* const ui = UI::UIManager::instance;
    openBook.chapter.isUnread &= ui && ui->IsOpen(UI::EUIPanel::UIPhoneSocial);
    if (animationPlaying) return;
    // A tap on a line that is still appearing only hurries it; the next tap, once it has finished,
    // moves on.
    GetCompleted() ? RunNextNode() : FastForward();
}

// A node that waits for its pop-up has completed set to false, and so cannot be hurried past it.
void ZelGameJLogic::FastForward() {
    if (!completed || !currentNode) return;
    if (GameLogic::onlyTextRead) return TextReadLogic::FastForward();
    if (stageMono) stageMono->FastForward();
}

void ZelGameJLogic::NextActionEv(int, const EventArgs& args) { MoveStory(args, RunNextNode); }
void ZelGameJLogic::FrontActionEv(int, const EventArgs& args) { MoveStory(args, RunFrontNode); }

void ZelGameJLogic::JumpActionEv(int, const EventArgs& args) {
    RunActionByKey(args.empty() ? "" : args[0].ToText(), true);
}

void ZelGameJLogic::CurrentActionCompleted(int, const EventArgs&) {
    if (!currentNode) return;
    completed = true;
    if (stageMono) stageMono->CompleteCurrent({});
}

// Only what plays is paused, and goes on afterwards: behind an end nothing is read.
void ZelGameJLogic::PauseEv(int, const EventArgs&) {
    if (runState == GameRunState::Playing) runState = GameRunState::Pause;
}

void ZelGameJLogic::ResumeEv(int, const EventArgs&) {
    if (runState == GameRunState::Pause) runState = GameRunState::Playing;
}

// --- Auto-play

void ZelGameJLogic::SetAutoPlayAction(bool isStart, float speed, bool) {
    isAutoPlay = isStart;
    if (isStart) autoPlaySpeed = speed;
}

void ZelGameJLogic::DebugPlayAutoAction(const Node& target) {
    isAutoPlay = true;
    debugTargetNode = target;
}

void ZelGameJLogic::AutoNextAction() {
    // Compared before anything moves, so auto-play stops with the target still on show.
    if (debugTargetNode && debugTargetNode == currentNode) {
        isAutoPlay = false;
        debugTargetNode = nullptr;
    } else if (CheckCanIsNextExecNode()) {
        openBook.chapter.isUnread = false;
        RunNextNode();
    } else {
        core::Log::Warning("此节点，无法自动继续执行");
    }
}

// Without auto-play there is nothing to hold back. With it, choices and options wait for the
// reader, commands and logic go on only if instant, and other types go on once they are completed.
bool ZelGameJLogic::CheckCanIsNextExecNode() {
    if (!isAutoPlay) return true;
    if (!isPlaying() || !completed || animationPlaying || !currentNode) return false;
    if (openBook.chapter.isUnread && openBook.chapter.way) return true;  // only the reader is waited for
    const ZelType type = currentNode->type();
    if (type == ZelType::Command || type == ZelType::Logic) return currentNode->instant;
    return type != ZelType::Branch && type != ZelType::BrachOption;
}

// --- The stage

void ZelGameJLogic::ParseServerToStage(const std::string&, const core::Json& json) {
    // Data without "es" counts as a main stage, and a word other than Main or Phone gives a plain
    // ZelStage. If parsing leaves eStage at Null, the present stage is kept.
    const std::string kind = json.Find("es") ? json.GetText("es") : "Main";
    const ZelStageRef saved = kind == "Main"    ? std::make_shared<ZelMainStage>()
                              : kind == "Phone" ? std::make_shared<ZelPhoneStage>()
                                                : std::make_shared<ZelStage>();
    saved->ParseServerJson(json);
    saved->ParseText();
    if (saved->eStage != EStage::Null) stage = saved;
}

void ZelGameJLogic::UpdateServerStage(ZelJDNode&) {
    if (stage) GameLogic::SendUpdateVariousJson("stage", GameLogic::EVariourType::Stage, stage->ToJson());
}

void ZelGameJLogic::UpdateCurrentStage(ZelJDNode& node) {
    if (GameLogic::onlyTextRead || !stageMono) return;
    // A call that the reader left has the place that the story had come to, not the one with which it began.
    if (auto* const call = core::As<ZelPhoneStage>(stage.get()); call && ZelGameSceneLogic::GetSceneDataByName("BGTel"))
        call->sceneData = nullptr;
    // A stage restored from the server or kept from earlier nodes wins over the node's own. The
    // main stage is the last resort, so stage is not null below.
    if (!stage) stage = node.ownStage();
    if (!stage) stage = std::make_shared<ZelMainStage>();
    runner::LoadCallers(*stage);
    stageMono->ShowStage(stage, false);
    stageMono->SyncInfo(node);
    runner::RefillPhone(node);
}

// Members that are references into openBook are listed with ALIAS, those with storage of their own
// by their bare names.
CLASS_MEMBERS(ZelGameJLogic, core::Object, PROPERTY(instance), Init, Run, RunPre, Breathe, Reset, Exit, runState,
              PROPERTY(isPlaying), ALIAS(currentNode), ALIAS(completed), ALIAS(animationPlaying), GetCompleted,
              GetCurLine, GetNextNode, GetMessage, GetHistoryMessage, GetOptions, RunNextNode, RunFrontNode,
              RunActionByKey, RunActionByLine, RunZelNode, FastForward, ExecCommand, CheckAndDown, CheckSectionAndDown,
              OnClickNext, NextActionEv, FrontActionEv, JumpActionEv, CurrentActionCompleted, PauseEv, ResumeEv,
              Stage_End, isNotTouchUI, isAutoPlay, autoPlaySpeed, ALIAS(delayTime), SetAutoPlayAction, AutoNextAction,
              CheckCanIsNextExecNode, stageMono, stage, ParseServerToStage, UpdateServerStage, UpdateCurrentStage,
              eventOptioneDict, ALIAS(isNextByVideo), ALIAS(isFreeByActivity), ALIAS(freeStartChapter),
              ALIAS(freeEndChapter), ALIAS(debugTargetNode), DebugPlayAutoAction, DebugRunActionByLine,
              DebugRunActionByKey)
