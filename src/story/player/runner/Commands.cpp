// Every module sees every command and acts on those that it knows. These are the runner's own.

#include <algorithm>

#include "core/Log.h"
#include "story/data/ZelConfig.h"
#include "story/data/chapter/ZelJDNode.h"
#include "story/player/ForWriters.h"
#include "story/player/characters/ZelGameCharacterLogic.h"
#include "story/player/runner/Runner.h"
#include "story/player/scene/ZelGameAudioLogic.h"
#include "story/player/scene/ZelGameSceneLogic.h"
#include "story/player/ui/ZelGameUILogic.h"
#include "story/stage/StageMain.h"
#include "story/stage/StageMono.h"

namespace {

// A jump runs its target inside the call of the jump itself, so a chain of them deepens the stack.
// Eight may nest, taking the count from 0 to 8; the ninth is put off to the end of the frame.
constexpr int kMostNestedJumps = 8;

void Jump(ZelJDNode& node) {
    const std::string key = node.cmd()->GetText("key");
    if (openBook.chapter.nestedJumps >= kMostNestedJumps) return runner::RunAtFrameEnd(key, true);
    // The destructor restores the count on whatever way the function is left. It writes back the
    // value from before the jump instead of subtracting one, so the count is right even if the
    // target's actions changed it.
    struct Nested {
        const int outer = openBook.chapter.nestedJumps++;
        ~Nested() { openBook.chapter.nestedJumps = outer; }
    } nested;
    ZelGameJLogic::RunActionByKey(key, true);
}

void ChooseDress(ZelJDNode& node) {
    const ZelCommandRef command = node.cmd();
    // A command with three parameters or fewer is logged and dropped before any state is touched,
    // so the runner is not left waiting for a choice that can't be shown.
    if (command->Count() <= 3)
        return core::Log::Error("配置character_dress_select指令错误: 书: {}章节: {}行号: {}{}",
                                GameLogic::currentBookId, GameLogic::m_CurrentChapter.GetChapterCombineId(), node.line,
                                ForWriters("\"character.dress.select\" lacks parameters"));
    // Both flags are set before CompleteCurrent is called: its callback clears animationPlaying,
    // and setting it afterwards would leave it on if the callback ran at once. The callback holds
    // the command by shared reference and does not need the node.
    ZelGameJLogic::completed = false;
    ZelGameJLogic::animationPlaying = true;
    ZelGameCharacterLogic::LoadCharacterExt(command->GetText("n"), 1);
    ZelGameJLogic::stageMono->main->CompleteCurrent(GameLogic::WhileOpen([command] {
        ZelGameJLogic::animationPlaying = false;
        ZelGameUILogic::ShowSelectMode(*command);
    }));
}

void SwitchStage(ZelJDNode& node) {
    // The node must have a stage, as it is dereferenced on the next line. The callers' art is
    // loaded before the stage is shown, and the server is told last.
    const ZelStageRef stage = ZelGameJLogic::stage = node.stage();
    runner::LoadCallers(*stage);
    ZelGameJLogic::stageMono->ShowStage(stage, true);
    ZelGameJLogic::UpdateServerStage(node);
}

// `run` is a plain function pointer, so a lambda in the table must not capture anything.
struct OwnCommand {
    std::string_view name;
    void (*run)(ZelJDNode& node);
};

// The search takes the first row with a matching name, so a second row for the same command would
// not run.
constexpr OwnCommand kOwnCommands[] = {
    {ZelConfig::game_complete, [](ZelJDNode&) { EventManager::SendEvent(EEvent::Stage_End); }},
    {ZelConfig::game_bookReadEnd, [](ZelJDNode&) { EventManager::SendEvent(EEvent::Stage_End, {"1"}); }},
    {ZelConfig::game_jumpKey, Jump},
    {ZelConfig::game_jumpChapter,
     [](ZelJDNode& node) {
         GameLogic::SendPreSelectChapter(node.cmd()->GetIntParam("gameJumpChapterCi"),
                                         node.cmd()->GetIntParam("gameJumpChapterSi"));
     }},
    {ZelConfig::game_endTag, [](ZelJDNode& node) { GameLogic::SendSaveBookTag(node.cmd()->GetText("n")); }},
    {ZelConfig::game_achievement, [](ZelJDNode& node) { GameLogic::SendAchievement(node.cmd()->GetText("n")); }},
    {ZelConfig::game_download, runner::DownloadSection},
    {ZelConfig::character_dress_select, ChooseDress},
    {ZelConfig::character_role,
     [](ZelJDNode& node) {
         ZelGameCharacterLogic::SetCharacterRole(node.cmd()->GetText("n"), node.cmd()->GetText("a"));
     }},
    {ZelConfig::stage_phone, SwitchStage},
    {ZelConfig::stage_main, SwitchStage},
};

}  // namespace

void runner::LoadCallers(const ZelStage& stage) {
    // The cast gives null for a stage that is not a phone, so SwitchStage can call this for the
    // main stage too.
    const auto* const phone = core::As<ZelPhoneStage>(&stage);
    if (!phone) return;
    ZelGameCharacterLogic::LoadCharacterExt(phone->selfCharacterName, 1);
    ZelGameCharacterLogic::LoadCharacterExt(phone->targetCharacterName, 1);
}

void ZelGameJLogic::ExecCommand(ZelJDNode& node, bool& isAddKey) {
    // Set before the check below, so the caller has a value even when the command is refused.
    isAddKey = StoryCommand::Of(node.command()).Is(StoryCommand::Place);
    if (node.cmd()->cmdModule() == ECmdModule::Null)
        return core::Log::Error("BookId: {}  ChapterId: {}CMD is Null!", GameLogic::currentBookId,
                                GameLogic::m_CurrentChapter.GetChapterCombineId());
    ZelGameAudioLogic::ExeCommand(node);
    ZelGameCharacterLogic::ExeCommand(node);
    ZelGameSceneLogic::ExeCommand(node);
    ZelGameUILogic::ExeCommand(node, isAddKey);

    // The runner's own commands run after the four modules have seen the node. A name that is not
    // in the table is no error, since a module may have handled it.
    const auto own = std::ranges::find(kOwnCommands, node.command(), &OwnCommand::name);
    if (own != std::end(kOwnCommands)) own->run(node);
}
