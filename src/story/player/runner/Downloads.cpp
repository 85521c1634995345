// The story waits for files that the look-ahead has not brought yet.

#include <fmt/core.h>

#include <cmath>

#include "app/time/CoroutineManager.h"
#include "app/time/VexTimer.h"
#include "sdk/StatisticsSDK.h"
#include "story/data/chapter/ZelDataManager.h"
#include "story/data/download/ZelGameDownLogic.h"
#include "story/player/runner/Runner.h"
#include "story/player/session/Session.h"
#include "story/player/ui/ZelGameUILogic.h"
#include "story/stage/StageMain.h"
#include "story/stage/StageMono.h"
#include "ui/UIManager.h"

namespace {

constexpr const char* kFetchWatch = "loadingame";

// Lasts until EndFetching: the stopwatch, the loading panel and the paused stage all belong
// together. While fetching is true, RunNextNode returns at once.
void BeginFetching() {
    openBook.chapter.fetching = true;
    VexTimer::Begin(kFetchWatch);
    ZelGameUILogic::ShowUI(UI::EUIPanel::UIGameLoading);
    EventManager::SendEvent(EEvent::Stage_Pause);
}

void EndFetching() {
    ZelGameDownLogic::needDownloadList.clear();
    openBook.chapter.fetching = false;
    EventManager::SendEvent(EEvent::Stage_Resume);
    ZelGameUILogic::RemoveUI(UI::EUIPanel::UIGameLoading);
    // Seconds are rounded up, so 1200 ms is told as "2". A time of 0 or less is not told.
    if (const double milliseconds = VexTimer::End(kFetchWatch); milliseconds > 0)
        StatisticsSDK::Instance->Trigger("loadingame_" + session::ChapterTag(),
                                         {fmt::format("{:.0f}", std::ceil(milliseconds / 1000))});
    VexTimer::Remove(kFetchWatch);
}

void OfferRetry(GameLogic::Action again) {
    UI::UIManager::instance->MessageBox("Message_DownloadErrorWarning", GameLogic::WhileOpen(std::move(again)),
                                        GameLogic::WhileOpen([] { GameLogic::ExitGame(); }), 1);
}

}  // namespace

// --- Before a node

bool runner::FetchFor(const ZelJDNodeRef& node) {
    if (GameLogic::useLocalData || GameLogic::onlyTextRead) return false;
    ZelGameDownLogic::CheckUseRes(*node);
    if (ZelGameDownLogic::needDownloadList.empty()) return false;
    BeginFetching();
    ZelGameJLogic::CheckAndDown(node);
    return true;
}

// Runs the node once its files are there. Each download is followed by a fresh check, and if that
// fails, the reader's retry comes back here.
void ZelGameJLogic::CheckAndDown(const Node& node) {
    if (!node) return;
    // RunZelNode returned before it set currentNode, so its last steps are made up for here.
    const auto run = [node] {
        EndFetching();
        currentNode = node;
        ExecCurrentNode();
    };
    // An empty list gets a second chance from the base files. If it is still empty, there is
    // nothing to load and the node runs at once.
    if (ZelGameDownLogic::needDownloadList.empty()) ZelGameDownLogic::AddMissingBaseRes(*node);
    if (ZelGameDownLogic::needDownloadList.empty()) return run();
    // Handing the list over leaves it empty before the callback checks again.
    GameLogic::InGameDownByDownList(std::exchange(ZelGameDownLogic::needDownloadList, {}), [=] {
        if (ZelGameDownLogic::CheckUseRes(*node)) return run();
        OfferRetry([node] { CheckAndDown(node); });
    });
}

// --- At "game.down"

void runner::DownloadSection(ZelJDNode& node) {
    ZelGameJLogic::animationPlaying = true;
    ZelGameDownLogic::BeginSection();
    if (GameLogic::useLocalData || GameLogic::onlyTextRead || !ZelGameDownLogic::CheckSectionUseRes(node)) {
        return CoroutineManager::NextFrameExec(GameLogic::WhileOpen([] {
            ZelGameJLogic::animationPlaying = false;
            EventManager::SendEvent(EEvent::Stage_NextAction, {false});
        }));
    }
    GameLogic::currentKey = node.key;  // the batch begins at this key
    // The closure may outlive the reference it was given, so it keeps the key and looks the node
    // up again.
    ZelGameJLogic::stageMono->main->CompleteCurrent(GameLogic::WhileOpen([key = node.key] {
        ZelGameJLogic::animationPlaying = false;
        BeginFetching();
        ZelGameJLogic::CheckSectionAndDown(ZelDataManager::GetJNodeByKey(key));
    }));
}

void ZelGameJLogic::CheckSectionAndDown(const Node& node) {
    if (!node) return;
    GameLogic::InGameStartDownJson([node] {
        // True means here that files are still lacking, the opposite of CheckUseRes, where true
        // lets the node run.
        if (ZelGameDownLogic::CheckSectionUseRes(*node)) return OfferRetry([node] { CheckSectionAndDown(node); });
        // Must come before the event, since RunNextNode refuses while fetching is set.
        EndFetching();
        EventManager::SendEvent(EEvent::Stage_NextAction, {false});
    });
}
