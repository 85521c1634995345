#pragma once

// The first thing a reader sees: how far the start has come, tips to read meanwhile, and a word when the network stands
// still. It lives in the start-up scene, below all panels, until the home screen is there.

#include "app/EventManager.h"
#include "engine/layout/Layout.h"
#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"

class UIInitDownLoad : public engine::Component {
    CLASS_TYPE(UIInitDownLoad)
    CLASS_FIELDS((engine::Ref<engine::Image>, tube), (engine::Ref<engine::Slider>, tubeSlider),
                 (engine::Ref<engine::Label>, text, TipText),
                 (engine::Ref<engine::SceneObject>, netTipObj, choiceServer), (engine::Template, server))

public:
    // Without a usable layout it is a bare one: the start, which this screen leads, must go on.
    static UIInitDownLoad& Make(engine::SceneObject& parent);
    void Show();
    void Hide();

    // --- The bar: up to `changeValue` while the version is checked, from there on with the download
    bool versionIsCheckOk = false, resDownOver = false;
    float prepareValue = 0, changeValue = 0, newValue = 0;
    float loadpre = 0, tempProcess = 0, loadingTempTime = 0;
    void RepareProgressValue();
    void ShowProgress(float value);

    // --- The network: looks every ten seconds whether anything has arrived
    bool isReady = false, showNetTip = false;
    bool m_IsWaitClick = false;  // for scripts; nobody is asked here
    float tipTime = 1, loadingTempSizeChange = 0, m_CurrentProcess = 0;
    void CheckNetState();
    // Says why the start does not go on, for as long as the server is silent.
    void SayWhy(float dt);

    // --- Tips, each once before any comes again
    std::vector<std::string> tips;
    std::string message;
    void RandomShowTips();

    // --- Developers choose a server at the first start
    int serverIndex = 1;
    void InitServerChoice();
    void OnChoiceServerChange(int option);
    void OnChocieSereverSure();

protected:
    void OnCreate() override;
    void OnFrame(float dt) override;

private:
    void Connect();
    void TryAgain();
    void CloseBox();
    void OpenMissingHome(float dt);
    engine::Routine ShowTips();
    void HideEvent(int event, const EventArgs& args);
    void TipMsgGetOk(int event, const EventArgs& args);
    void VersionIsAlready(int event, const EventArgs& args);
    engine::RoutineId tipRoutine = 0;
    float silence = 0;   // seconds in which the server was waited for and no box said why
    float homeless = 0;  // seconds in which there were shelves, and no screen for them
};
