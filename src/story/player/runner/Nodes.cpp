// Which node comes next, and what running one means.

#include <fmt/core.h>

#include "app/helpers/Util.h"
#include "app/time/CoroutineManager.h"
#include "core/Log.h"
#include "core/Numbers.h"
#include "sdk/StatisticsSDK.h"
#include "services/ConditionLogic.h"
#include "story/data/StoryCommand.h"
#include "story/data/ZelConfig.h"
#include "story/data/chapter/ChapterFile.h"
#include "story/data/chapter/ZelDataManager.h"
#include "story/player/BookPlotLookBackLogic.h"
#include "story/player/ForWriters.h"
#include "story/player/TextReadLogic.h"
#include "story/player/ZelGameScriptLogic.h"
#include "story/player/characters/ZelGameCharacterLogic.h"
#include "story/player/runner/Runner.h"
#include "story/player/scene/ZelGameAudioLogic.h"
#include "story/player/scene/ZelGameSceneLogic.h"
#include "story/player/session/Session.h"
#include "story/player/ui/ZelGameUILogic.h"
#include "story/stage/StageMono.h"

namespace {

// A story may count in a loop without showing anything, but not for ever.
constexpr int kMostRounds = 1024, kMostRoundsUnchanged = 50;

// Counts the visits to one node since the reader last had something to do. If no variable changes
// in between, the 51st visit is a circle; if they change each time, the 1025th is.
bool RunsInCircle(const ZelJDNode& node) {
    runner::Chapter::Rounds& rounds = openBook.chapter.rounds[node.key];
    if (std::exchange(rounds.changes, ZelGameScriptLogic::changes) != ZelGameScriptLogic::changes) rounds.unchanged = 0;
    return ++rounds.all > kMostRounds || ++rounds.unchanged > kMostRoundsUnchanged;
}

// The reader has something to read or to do.
void ForgetRounds() {
    openBook.chapter.rounds.clear();
    openBook.chapter.passed = 0;
}

using Way = runner::Chapter::Way;

// Follows the story from a node to the first one whose precondition holds, going by elseNextKey
// past those that fail. An empty way means the end of the chapter; isCircle means that no end was
// found.
Way AskForWay(ZelJDNode& from) {
    std::string key = from.nextKey();
    std::size_t& together = openBook.chapter.passed;
    // A walk that repeats nothing passes each node at most once. With 3 nodes, the fourth round
    // can still meet the end key, but a fourth failed condition proves a circle.
    for (std::size_t passed = 0; passed <= ZelDataManager::data->jdataDict.size(); ++passed) {
        if (key.empty() || key == GameLogic::endKey) {
            core::Log::Info("{}{}", key.empty() ? "没有相关的ne" : "游戏结束", passed > 0 ? "111" : "");
            return {};
        }
        const ZelJDNodeRef node = ZelDataManager::GetJNodeByKey(key);
        const ReadAhead here(key);
        // A key without a node gives the same empty way as the end key.
        if (!node || ZelGameScriptLogic::ExecFirstCode(node->preCode().get())) return {node};
        key = node->elseNextKey();
        // Unlike passed, this count goes on from one call to the next until ForgetRounds clears
        // it.
        if (++together > ChapterFile::kMostNodes) break;  // a node among them may hold each time
    }
    return {nullptr, true};
}

// Conditions may take coins or throw dice, so the answer is kept: GetNextNode and RunNextNode must
// agree and ask only once. ExecCurrentNode drops it for the next node. The callers make sure that
// currentNode is set.
Way WayOn() {
    std::optional<Way>& way = openBook.chapter.way;
    if (!way) way = AskForWay(*ZelGameJLogic::currentNode);
    return *way;
}

bool LeavesPhone(const ZelJDNode& node) {
    const std::string command = node.command();
    const ZelStageRef stage = node.ownStage();
    return command == ZelConfig::game_complete || command == ZelConfig::game_bookReadEnd ||
           (stage && ZelGameJLogic::stageMono && !ZelGameJLogic::stageMono->IsUp(*stage));
}

// In text-only reading a choice does not hold the story.
bool WaitsForReader(const ZelJDNode& node) {
    return node.type() == ZelType::Narrative || node.type() == ZelType::CharactorDialog ||
           (node.type() == ZelType::Branch && !GameLogic::onlyTextRead);
}

bool MarksPlace(const ZelJDNode& node) {
    return WaitsForReader(node) || StoryCommand::Of(node.command()).Is(StoryCommand::Place);
}

// The place of a command is told when it has run. What the way on from it costs belongs to the next one.
struct Running {
    explicit Running(const ZelJDNode& node) { openBook.chapter.running = &node; }
    ~Running() { openBook.chapter.running = nullptr; }
};

bool AsksToType(const ZelJDNode& node) {
    const std::string command = node.command();
    return command == ZelConfig::open_ui_inputName || command == ZelConfig::open_ui_inputVar;
}

// Another way than a choice has led to it: the reader did not say that, and pays nothing for it.
bool IsPassed(const ZelJDNode& node) {
    // OpenOptions sets parentKey when a choice offers the option, and ComposeTexts clears it when
    // none did. This is therefore only right once NoteShowing has run for the node.
    return node.type() == ZelType::BrachOption && node.parentKey.empty() && !GameLogic::onlyTextRead;
}

void TakeOption(ZelJDNode& option) {
    if (IsPassed(option) && option.isPayDiamond())
        return core::Log::Warning("Nobody pays for an option that was not chosen{}",
                                  ForWriters("another way than a choice leads to this option"));
    const ZelJDNodeRef choice = option.parentKey.empty() ? nullptr : ZelDataManager::GetJNodeByKey(option.parentKey);
    const std::string question = choice ? ZelGameJLogic::GetMessage(*choice) : "";
    const std::string answer = ZelGameJLogic::GetMessage(option);
    const std::string digest =
        question.empty() || answer.empty() ? "" : Common::Util::GetMD5WithString(question + answer);

    // Read and cleared in one go, so that one video pays for one option only.
    const bool byVideo = std::exchange(ZelGameJLogic::isNextByVideo, false);
    // A price that does not parse as an integer counts as 0.
    const int price =
        byVideo ? 0 : core::TryParseInteger<int>(ZelGameScriptLogic::GetVariousValue(option.payDiamond())).value_or(0);
    // Scripts know the two counters this way round.
    ConditionLogic::Instance->ChangeCondition(
        price >= 1 ? ConditionEnum::ChoiceFreeOption : ConditionEnum::ChoicePayOption, {});
    GameLogic::SendBranchSelect(option.key, "p", {}, price, byVideo, digest);
}

}  // namespace

// --- The way on

ZelJDNodeRef ZelGameJLogic::GetNextNode() { return currentNode ? WayOn().next : nullptr; }

// The one way forward from the current node. It does nothing while a next node is already asked
// for or files are being fetched, so repeated calls in one frame run only one node.
void ZelGameJLogic::RunNextNode() {
    const Node node = currentNode;
    if (!node || openBook.chapter.asked || openBook.chapter.fetching) return;
    const bool stands = GameLogic::Stands() || openBook.chapter.running == node.get();
    // A request made while the story stands, or while the node's own command still runs, is noted
    // for ExecCurrentNode to take up. For a node that waits for the reader it is dropped.
    if (stands && !WaitsForReader(*node)) openBook.chapter.askedInPause = true;
    if (stands || !isPlaying()) return;
    const Way way = WayOn();
    if (way.next) return runner::RunAtFrameEnd(way.next->key, false);
    if (way.isCircle) return GameLogic::AbandonChapter("the preconditions behind node " + node->key + " form a circle");
    if (StaysOnPhone()) return;
    core::Log::Info("阅读完成本章节!!");
    EventManager::SendEvent(EEvent::Stage_End);
}

// Nothing that leaving the phone would change has happened by then, and the way on is known.
bool ZelGameJLogic::StaysOnPhone() {
    // True tells the caller to stop: a message on the phone has not been read yet. NoteShowing
    // clears isUnread at the next node that waits for the reader.
    if (!openBook.chapter.isUnread) return false;
    ExitZelNode();  // which may have covered the message
    if (stageMono) stageMono->phone->nextIsExit = true;
    return true;
}

// Runs the node later, by key. If another node has run by then, turn has moved on, say from 7 to
// 8, and the request lapses.
void runner::RunAtFrameEnd(const std::string& key, bool isJump) {
    openBook.chapter.asked = true;
    const auto run = [=, askedAt = turn] {
        if (askedAt != turn) return;
        // A key without a node never reaches RunZelNode, which would clear this too. Left set, it
        // would make RunNextNode refuse from then on.
        openBook.chapter.asked = false;
        ZelGameJLogic::RunActionByKey(key, isJump);
    };
    // The reader may have opened a panel in this very frame.
    CoroutineManager::NextFrameExec([run] { GameLogic::WhenInView(run); });
}

void ZelGameJLogic::RunFrontNode() {
    // After lines A and B and a command C, lastShown is B and shownBefore is A. From C this goes
    // back to B, from B to A.
    const Node before =
        currentNode == openBook.chapter.lastShown ? openBook.chapter.shownBefore : openBook.chapter.lastShown;
    if (isPlaying() && before) RunZelNode(before);
}

void ZelGameJLogic::RunActionByKey(const std::string& key, bool isJump) {
    if (const Node node = ZelDataManager::GetJNodeByKey(key))
        RunZelNode(node);
    else if (isJump)
        core::Log::Error("使用跳转Key功能异常，检查是否有对应的Key值!{}",
                         ForWriters("there is no node \"" + key + "\" to jump to"));
}

void ZelGameJLogic::RunActionByLine(int line) { RunZelNode(ZelDataManager::GetJNodeByLine(line)); }

// --- One node

void ZelGameJLogic::RunZelNode(const Node& next) {
    const Node node = next;  // the caller's may change
    if (!node) return;
    node->ParseJson();
    if (LeavesPhone(*node) && StaysOnPhone()) {
        // The node is not run now but kept as the way on, so the next RunNextNode comes to it
        // without asking any condition again.
        openBook.chapter.way = Way{node};
        return;
    }
    // From here on, requests made for earlier nodes are void, and an ExecCurrentNode further up
    // the stack can tell that it was overtaken.
    ++runner::turn;
    openBook.chapter.asked = openBook.chapter.askedInPause = openBook.chapter.fetching = false;
    if (RunsInCircle(*node)) return GameLogic::AbandonChapter("it comes back to node " + node->key + " for ever");
    // Needs currentNode to be still the node that is left, as does the look-back entry below.
    ExitZelNode();
    if (currentNode && !IsPassed(*currentNode)) BookPlotLookBackLogic::Instance->SaveBookNode(*currentNode);
    // What was typed is not asked for again.
    if (currentNode && AsksToType(*currentNode) && !MarksPlace(*node)) GameLogic::AddStoryKey(*node);
    // The node is then started by CheckAndDown when its files are there; until that happens
    // currentNode stays the earlier one.
    if (runner::FetchFor(node)) return;
    currentNode = node;
    ExecCurrentNode();
    if (node->line % 5 == 0 && GameLogic::m_CurrentChapter.chapterIndex <= 3)
        StatisticsSDK::Instance->Trigger("readSign", {fmt::format("{}_{}", session::ChapterTag(), node->line)});
}

// Closes what the current node had opened. StaysOnPhone calls it as well, so it can run twice for
// the same node.
void ZelGameJLogic::ExitZelNode() {
    if (!currentNode) return;
    if (currentNode->type() == ZelType::Branch && stageMono) stageMono->ExitSelectMono({});
    const std::string command = currentNode->command();
    if (command == ZelConfig::character_dress_select) ZelGameUILogic::HideUI(UI::EUIPanel::UISelectModel);
    if (command == ZelConfig::open_ui_phoneSocial) {
        ZelGameUILogic::HideUI(UI::EUIPanel::UIPhoneSocial);
        EventManager::SendEvent(EEvent::Stage_Resume);
    }
}

void ZelGameJLogic::NoteShowing(const Node& node) {
    // Taken before the node is shown, so its own line is not among the rows.
    openBook.chapter.chat = LeavesPhone(*node) ? core::Json() : runner::ChatNow();
    // Settles parentKey too, on which IsPassed below relies.
    runner::ComposeTexts(*node);
    if (WaitsForReader(*node)) {
        ForgetRounds();
        openBook.chapter.isUnread = false;
        openBook.chapter.delayTime = 0;  // auto-play has counted on while the reader chose
        openBook.chapter.shownBefore = std::exchange(openBook.chapter.lastShown, node);
    }
    if (WaitsForReader(*node) || (node->type() == ZelType::BrachOption && !IsPassed(*node))) onRead(*node);
}

// Shows or carries out the current node and then decides whether the story goes on by itself. Node
// and turn are copied first, because a command may run another node before it returns.
void ZelGameJLogic::ExecCurrentNode() {
    const Node node = currentNode;
    const unsigned turn = runner::turn;
    // The way kept so far led from the node before, or to this one.
    openBook.chapter.way.reset();
    core::Log::Info("ExecCurrentNode : {}", node->key);
    NoteShowing(node);
    if (node->type() == ZelType::Comment) {
        core::Log::Info("该行是注释，不执行!!");
        return RunNextNode();
    }

    bool isAddKey = false, goesOn = false;
    if (GameLogic::onlyTextRead) {
        ZelGameUILogic::Run(*node);
        TextReadLogic::TextRead(*node, isAddKey);
    } else {
        ZelGameSceneLogic::Run(*node);
        ZelGameAudioLogic::Run(*node);
        ZelGameCharacterLogic::Run(*node);
        ZelGameUILogic::Run(*node);
        goesOn = CommonRead(*node, isAddKey);
    }
    if (turn != runner::turn) return;  // it has jumped, or ended the chapter
    if (!completed) ForgetRounds();
    if (isAddKey) {
        GameLogic::currentKey = node->key;
        GameLogic::AddStoryKey(*node);
    }
    // When goesOn is true the flag is not read; RunZelNode clears it with the next node.
    if (goesOn || std::exchange(openBook.chapter.askedInPause, false)) RunNextNode();
}

// Returns whether the story goes on without the reader, and sets isAddKey when the node is to be
// saved as their place.
bool ZelGameJLogic::CommonRead(ZelJDNode& node, bool& isAddKey) {
    if (!stageMono) {
        core::Log::Error("没有找到使用的场景!!");
        return node.instant;
    }
    switch (node.type()) {
        case ZelType::Narrative:
        case ZelType::CharactorDialog:
        case ZelType::Branch:
            stageMono->RunNode(node);
            isAddKey = true;
            return false;
        case ZelType::BrachOption:
            TakeOption(node);
            return true;
        case ZelType::Command: {
            // Gone again when the case returns, so the RunNextNode at the end of ExecCurrentNode
            // no longer finds the command running.
            const Running running(node);
            ExecCommand(node, isAddKey);
            return node.instant && completed;  // a letter is instant as it is written, and holds the story all the same
        }
        case ZelType::Logic:
            ZelGameScriptLogic::ExecCurrentNodeScript(node);
            return true;
        default:
            return false;
    }
}
