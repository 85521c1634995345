/*
 * Offers a new version that can be skipped, or demands one that cannot. Whoever opens the panel
 * sets forceUpdate and downUrl on the controller, and ShowAfterUpdate passes them to the view,
 * which picks its buttons by them. Skipping lets the start go on, while both update buttons lead
 * to the store.
 */
#include "screens/start/UICheckVersion.h"

#include "app/helpers/Extensions.h"
#include "engine/Engine.h"
#include "net/account/LoginLogic.h"
#include "services/Links.h"
#include "ui/touch/ButtonAnim.h"

void UICheckVersion::OnCreate() {
    UIBase::OnCreate();
    const auto wire = [this](const engine::Ref<engine::Button>& button, void (UICheckVersion::*action)()) {
        Extensions::AddButtonAnim(*button, ButtonAnimType::Scale);
        button->onClick.Add({this, action});
    };
    wire(skipBtn, &UICheckVersion::OnSkipBtnClick);
    wire(updateBtn, &UICheckVersion::OnUpdateBtnClick);
    wire(sourceUpdateBtn, &UICheckVersion::OnSourceUpdateBtnClick);
}

void UICheckVersion::SetVersionState(bool forced, const std::string& url) {
    sourceUpdate = forced;
    downUrl = url;
    // The two sets of buttons exclude each other, so a forced update shows no way to skip.
    skipBtn->Owner().SetActive(!forced);
    updateBtn->Owner().SetActive(!forced);
    sourceUpdateBtn->Owner().SetActive(forced);
}

// The start goes on as it does for an app that is up to date.
void UICheckVersion::OnSkipBtnClick() {
    LoginLogic::instance->ContinuteGame();
    UI::UIManager::instance->ClosePanel(UI::EUIPanel::UICheckVersion);
}

void UICheckVersion::OpenStore() { Links::OpenStore(false, downUrl); }
void UICheckVersion::QuitGame() { engine::Engine::Get().Quit(); }

void CtrlCheckVersion::ShowAfterUpdate() {
    if (auto* view = core::As<UICheckVersion>(GetBaseUI())) view->SetVersionState(forceUpdate, downUrl);
}

// What is broken was downloaded, and only the update that follows can mend it.
void CtrlCheckVersion::OnLoadFailed() {
    // An optional update must not hold up the start: if its panel cannot load, the start goes on
    // as if it had been skipped.
    if (!forceUpdate) return LoginLogic::instance->ContinuteGame();
    UICtrlBase::OnLoadFailed();
    Links::OpenStore(false, downUrl);
}

CLASS_MEMBERS(UICheckVersion, UIBase, downUrl, sourceUpdate, SetVersionState, OnSkipBtnClick, OnUpdateBtnClick,
              OnSourceUpdateBtnClick, QuitGame)
CLASS_MEMBERS(CtrlCheckVersion, UI::UICtrlBase, downUrl, forceUpdate)
