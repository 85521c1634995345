/*
 * Passes the story runner's calls to the stage that is up, main or phone, and exchanges one for
 * the other. ShowStage hides the old stage and puts up the new one from the callback of that
 * hiding, so `curStage` and `shown` change only after the old stage has left. While curStage is
 * Null, forwarded calls do nothing and GetCompleted answers true. Init must come first: it
 * prepares both stages and leaves neither up.
 */
#include "story/stage/StageMono.h"

#include "story/data/chapter/ZelJDNode.h"
#include "story/data/state/ZelStage.h"
#include "story/player/ZelGameFontLogic.h"
#include "story/player/ZelGameJLogic.h"
#include "story/stage/characters/OviCharacter.h"
#include "ui/UIManager.h"
#include "ui/effects/Afterimage.h"

namespace {

// The stage is as high as its design on every screen; the app's other screens are as wide.
void FitScreenToStage(bool toStage) {
    UI::UIManager* const ui = UI::UIManager::instance;
    if (!ui) return;
    ui->ChangeCanvasMatch(toStage);
    // The offset gets the opposite flag, so it applies while the canvas is not matched to the
    // stage.
    if (engine::SceneObject* base = ui->GetParent(UI::PanelType::Base)) ui->ChnageOffset(&base->Transform(), !toStage);
}

}  // namespace

void StageMono::Init() {
    const GlobalEventHandler match{this, &StageMono::ChangeUIMatchToHeight};
    // Taken off before it is added, so that repeated calls of Init leave one handler and not
    // several.
    EventManager::DelStaticHandler(EEvent::Change_UIMatchToHeight, match);
    EventManager::AddStaticHandler(match, {EEvent::Change_UIMatchToHeight});
    main->Init();
    phone->Init();
    main->Hide({});
    phone->Hide({});
    curStage = EStage::Null;
}

// The app's other screens get their own fit back.
void StageMono::OnDestroy() { FitScreenToStage(false); }

void StageMono::ChangeUIMatchToHeight(int, const EventArgs&) {
    hasScreen = true;
    FitScreenToStage(true);
}

// A window may be made wider, and a phone unfolded or turned.
void StageMono::OnResize() {
    if (hasScreen) FitScreenToStage(true);
}

StageBase* StageMono::StageOf(EStage kind) const {
    if (kind == EStage::Main) return main.Get();
    return kind == EStage::Phone ? phone.Get() : nullptr;
}

void StageMono::ShowStage(const std::shared_ptr<ZelStage>& nodeStage, bool execNext) {
    // A missing stage, or a kind for which StageOf has no object, changes nothing, so PutUp can
    // use StageOf without a check.
    if (!nodeStage || !StageOf(nodeStage->eStage)) return;
    if (IsUp(*nodeStage)) return GoOn(execNext);
    StageBase* const before = StageOf(curStage);
    if (!before) return PutUp(nodeStage, execNext);
    // Set until the old stage is gone, so that a tap in between does nothing.
    ZelGameJLogic::animationPlaying = true;
    if (curStage == EStage::Phone) LeaveAfterimage(phone->Owner());
    // Relies on the stage's own Hide to run the callback; one that did not would leave the flag
    // set and the new stage never shown.
    before->Hide({this, [this, nodeStage, execNext] {
                      ZelGameJLogic::animationPlaying = false;
                      PutUp(nodeStage, execNext);
                  }});
}

void StageMono::PutUp(const std::shared_ptr<ZelStage>& stage, bool execNext) {
    // Show gets a bare pointer, so the stage's data is held here for as long as it is up.
    shown = stage;
    StageOf(stage->eStage)->Show(stage.get());
    // Set before GoOn, which reads it to tell whether the phone is there.
    curStage = stage->eStage;
    Show();
    GoOn(execNext);
}

// The main stage is put up by a command that does not wait.
void StageMono::GoOn(bool execNext) {
    if (curStage != EStage::Phone || !execNext) return;
    ZelGameJLogic::animationPlaying = false;
    EventManager::SendEvent(EEvent::Stage_NextAction, {false});
}

bool StageMono::IsUp(const ZelStage& stage) const {
    const auto *const asked = core::As<ZelPhoneStage>(&stage), *const call = core::As<ZelPhoneStage>(shown.get());
    // The kind alone decides, except between two phone stages, which must also be the same one; a
    // different one makes the phone leave and come back.
    return stage.eStage == curStage && (!asked || !call || call->IsSame(*asked));
}

void StageMono::BeginNextChapter() {
    if (curStage == EStage::Phone) phone->Clear();
}

// --- Of the stage that is up

void StageMono::RunNode(ZelJDNode& node) {
    // The font data changes first, because the main stage takes up its fonts while it plays the
    // node.
    ZelGameFontLogic::ChangeFontsDataByNode(node.font());
    if (StageBase* stage = StageOf(curStage)) stage->RunNode(node);
}

bool StageMono::GetCompleted() {
    StageBase* const stage = StageOf(curStage);
    // With no stage up there is nothing to wait for.
    return !stage || stage->GetCompleted();
}

bool StageMono::HidesWords() const {
    const StageBase* const stage = StageOf(curStage);
    return stage && stage->HidesWords();
}

void StageMono::CompleteCurrent(Callback callback) {
    // With no stage up the callback is dropped, not run.
    if (StageBase* stage = StageOf(curStage)) stage->CompleteCurrent(std::move(callback));
}

void StageMono::FastForward() {
    if (StageBase* stage = StageOf(curStage)) stage->FastForward();
}

void StageMono::ExitSelectMono(Callback callback) {
    if (curStage == EStage::Main) return main->ExitSelectMono(std::move(callback));
    if (curStage == EStage::Phone) phone->ExitSelectMono(std::move(callback));
}

void StageMono::SyncInfo(ZelJDNode& node) {
    if (curStage == EStage::Phone) phone->SyncInfo(node);
}

std::vector<std::string> StageMono::GetCurrentCharacter() {
    if (curStage == EStage::Phone) return phone->GetCurrentCharacter();
    // Asked only when somebody speaks, so that narration gives an empty list and not a list with
    // an empty name.
    if (curStage == EStage::Main && main->currentCharacter) return {main->GetCurrentCharacter()};
    return {};
}

void StageMono::RemoveCharacterObject(const std::string& name) {
    if (curStage == EStage::Main) main->RemoveCharacterByName(name);
}

void StageMono::ChangeFrameColor() {
    // Both are told, whichever is up, so the hidden stage already has the new colour when it is
    // shown.
    if (main) main->ChangeFrameColor();
    if (phone) phone->ChangeFrameColor();
}

CLASS_MEMBERS(StageMono, engine::Component, curStage, Init, ShowStage, Show, Hide, Remove, RunNode, GetCompleted,
              CompleteCurrent, FastForward, ExitSelectMono, SyncInfo, GetCurrentCharacter, RemoveCharacterObject,
              ChangeFrameColor, ChangeUIMatchToHeight)
