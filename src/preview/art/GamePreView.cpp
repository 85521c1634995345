/*
 * Connects the buttons, the slider and the events of the art preview with the logics that hold its
 * state, and writes the chosen names on the screen. Choosing a character, for example, goes from
 * the list to its logic, which stores it and sends an event; the handler here then shows the names
 * and has the art loaded again. The handlers are static and reach the screen through `instance`,
 * which OnCreate sets.
 */
#include "preview/art/GamePreView.h"

#include <algorithm>

#include "preview/art/ViewCharacterLogic.h"
#include "preview/art/ViewDownloadLogic.h"
#include "preview/art/ViewGameLogic.h"
#include "preview/art/ViewSceneLogic.h"
#include "story/data/book/ZelResourceManager.h"
#include "story/player/GameLogic.h"
#include "ui/UIManager.h"

void GamePreView::OnCreate() {
    instance = this;
    bookNameBtn->onClick.Add(this, [this] { Toggle(*bookNameListPanel); });
    characterNameBtn->onClick.Add(this, [this] { Toggle(*characterNameListPanel); });
    sceneNameBtn->onClick.Add(this, [this] { Toggle(*sceneNameListPanel); });
    readBookBtn->onClick.Add(&ViewGameLogic::LoadBook);
    reloadCharacterBtn->onClick.Add(this, &GamePreView::ReloadCharacter);
    reloadSceneBtn->onClick.Add(&ViewSceneLogic::ReDownload);
    reDownloadBookBtn->onClick.Add([] { ViewDownloadLogic::DownloadBookInfo(); });
    // There is no scene node before OnStart has handed one over, nor when the screen has no scene
    // panel.
    scenePosSlider->onChange.Add([](float value) {
        if (ViewSceneLogic::sceneNode) ViewSceneLogic::sceneNode->MoveBg(value);
    });

    // Registered without an owner, so an event may arrive when there is no screen; each of the
    // four tests `instance` first.
    EventManager::AddStaticHandler(&SelectBookEvent, {EEvent::PreView_SelectBook});
    EventManager::AddStaticHandler(&SelectCharacterEvent, {EEvent::PreView_SelectCharacter});
    EventManager::AddStaticHandler(&SelectSceneEvent, {EEvent::PreView_SelectScene});
    EventManager::AddStaticHandler(&RefreshBookLoadedCompled, {EEvent::Res_BookLoaded});
}

// As high as its design on every screen, like the stage.
void GamePreView::OnResize() { UI::UIManager::instance->ChangeCanvasMatch(true); }

void GamePreView::OnStart() {
    // The canvas is matched before the nodes are handed over, because handing over the character
    // already draws it.
    OnResize();
    if (const engine::SceneObject* panel = Owner().Child("CharacterPanel"))
        ViewCharacterLogic::SetCharacterNode(panel->Get<CharacterNode>());
    if (const engine::SceneObject* panel = Owner().Child("ScenePanel"))
        ViewSceneLogic::SetSceneNode(panel->Get<SceneNode>());
    ShowUI();
}

void GamePreView::ShowUI() {
    bookNameText->SetLiteral(GameLogic::currentBookId);
    characterNameText->SetLiteral(ViewCharacterLogic::currentCharName());
    sceneNameText->SetLiteral(ViewSceneLogic::currentSceneName());
    // Without a loaded book nobody can tell whether the names belong to it, so the hint stays as
    // it was.
    if (!ZelResourceManager::bookInfoObject) return;
    // The names may be remembered from another book, which leaves nothing to look at.
    const std::vector<std::string> scenes = ViewSceneLogic::sceneNameList();
    hintText->SetLiteral("Choose a character or a background.");
    // Shown only when neither name leads to a picture: one known background is enough to hide it,
    // even if the character has no art.
    hintText->Owner().SetActive(!std::ranges::count(scenes, ViewSceneLogic::currentSceneName()) &&
                                ZelResourceManager::GetArtPath(ViewCharacterLogic::currentCharName()).empty());
}

// The lists share one place.
void GamePreView::Toggle(NameListPanel& list) {
    // Read before the loop, which hides this list too. Read after it, a second click would open
    // the list again instead of closing it.
    const bool show = !list.Owner().ActiveSelf();
    for (NameListPanel* each : Owner().GetAll<NameListPanel>()) each->Owner().SetActive(false);
    list.Owner().SetActive(show);
}

void GamePreView::ReloadCharacter() {
    ViewCharacterLogic::ReLoad();
    // Shows the values that are known now. If the art has to be fetched first, RefreshCharacter
    // updates the menus again later.
    CharacterUpdate();
}

void GamePreView::SelectBookEvent(int, const EventArgs&) {
    if (instance) instance->ShowUI();
}

void GamePreView::SelectCharacterEvent(int, const EventArgs&) {
    if (!instance) return;
    instance->ShowUI();
    instance->ReloadCharacter();
}

void GamePreView::SelectSceneEvent(int, const EventArgs&) {
    if (!instance) return;
    instance->ShowUI();
    ViewSceneLogic::ReLoad();
}

void GamePreView::RefreshBookLoadedCompled(int, const EventArgs&) {
    if (!instance) return;
    // The book list is left out, as it refreshes itself whenever it is enabled.
    instance->characterNameListPanel->RefreshList();
    instance->sceneNameListPanel->RefreshList();
    instance->ShowUI();
}

CLASS_MEMBERS(GamePreView, engine::Component, PROPERTY(instance), ShowUI, CharacterUpdate, Hide, SelectBookEvent,
              SelectCharacterEvent, SelectSceneEvent, RefreshBookLoadedCompled)
