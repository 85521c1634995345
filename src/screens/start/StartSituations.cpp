/*
 * Maps names to functions that bring one state of the start onto the screen. Those that need the
 * start screen look it up in the scene by name and do nothing if it is not there.
 */
#include "screens/start/UICheckVersion.h"
#include "screens/start/UIInitDownLoad.h"
#include "ui/Situations.h"

namespace UI {

namespace {

UIInitDownLoad* StartScreen() {
    engine::SceneObject* const object = engine::SceneObject::Find("UIInitDownLoad");
    return object ? object->Get<UIInitDownLoad>() : nullptr;
}

// The start stands still from here on. It lies below all panels, and the home screen has put it away.
void ShowStart(const std::string& tip) {
    UIInitDownLoad* const start = StartScreen();
    if (!start) return;
    UIManager::instance->CloseAllPanel();
    start->Owner().SetActive(true);
    // This ends the tips routine, which would soon put another tip over this one.
    start->StopAll();
    // Once disabled, the screen no longer runs OnFrame, which would overwrite the fixed 67.50%.
    start->SetEnabled(false);
    start->ShowProgress(0.675f);
    start->TipText->SetText(tip);
    start->netTipObj->SetActive(true);
}

void ShowUpdate(bool forced) {
    UIManager::instance->Open<CtrlCheckVersion>([&](CtrlCheckVersion& panel) {
        panel.forceUpdate = forced;
        panel.downUrl = "https://vorelle.example/app";
    });
}

void ShowServerChoice() {
    // The choice is destroyed once a server has been confirmed, so it may be gone.
    if (UIInitDownLoad* start = StartScreen(); start && start->choiceServer) start->InitServerChoice();
}

const Situations kStartSituations = {
    {"start", [] { ShowStart("A choice you do not take is not lost. Start the chapter again and see."); }},
    {"update", [] { ShowUpdate(false); }},
    {"forced-update", [] { ShowUpdate(true); }},
    {"login", [] { UIManager::instance->OpenPanel(EUIPanel::UILogin); }},
    {"server-choice", ShowServerChoice, Situation::DrivenOnly},
};

}  // namespace

}  // namespace UI
