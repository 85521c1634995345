/*
 * Declares the component behind the preview's screen: its controls, the handlers for its events
 * and the few calls that others make on it. OnCreate registers the handlers, OnStart hands the
 * picture nodes to their logics, and from then on events lead to ShowUI and CharacterUpdate.
 */
#pragma once

// The one screen of the art preview. It keeps nothing: what it shows is read from the preview's logics.

#include "app/EventManager.h"
#include "preview/art/PreviewMenus.h"

class GamePreView : public engine::Component {
    // These are used without a test, so each has to be assigned in the scene.
    CLASS_TYPE(GamePreView)
    CLASS_FIELDS((engine::Ref<CharacterNameListPanel>, characterNameListPanel),
                 (engine::Ref<SceneNameListPanel>, sceneNameListPanel),
                 (engine::Ref<BookNameListPanel>, bookNameListPanel),
                 (engine::Ref<CharacterPreViewSelectMenuPanel>, characterSelectMenuPanel),
                 (engine::Ref<engine::Button>, characterNameBtn, sceneNameBtn, bookNameBtn, readBookBtn,
                  reloadCharacterBtn, reloadSceneBtn, reDownloadBookBtn),
                 (engine::Ref<engine::Label>, characterNameText, bookNameText, sceneNameText, hintText),
                 (engine::Ref<engine::Slider>, scenePosSlider))

public:
    // Set in OnCreate. ViewCharacterLogic tests it too, since it can draw before there is a
    // screen.
    static inline engine::Ref<GamePreView> instance;

    void ShowUI();
    // Renews the texts of the part menus only; the picture is drawn by ViewCharacterLogic.
    void CharacterUpdate() { characterSelectMenuPanel->UpdateUI(); }
    void Hide() { Owner().SetActive(false); }

    static void SelectBookEvent(int event, const EventArgs& args);
    static void SelectCharacterEvent(int event, const EventArgs& args);
    static void SelectSceneEvent(int event, const EventArgs& args);
    static void RefreshBookLoadedCompled(int event, const EventArgs& args);

protected:
    void OnCreate() override;
    void OnStart() override;
    void OnResize() override;

private:
    void Toggle(NameListPanel& list);
    void ReloadCharacter();
};
