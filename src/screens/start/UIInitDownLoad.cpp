/*
 * Leads the start from the version check through the download until a home screen or a story takes
 * over, with progress, tips and network trouble shown meanwhile. Show subscribes to the version
 * result and connects, at once or after a server choice; the result starts the download, and the
 * end of that is passed on as Res_IsReady. OnFrame runs beside these events and works from the
 * flags they set and from ResourceManager::process. isReady holds back the network checks until
 * connecting has begun.
 */
#include "screens/start/UIInitDownLoad.h"

#include <fmt/core.h>

#include <algorithm>

#include "app/Config.h"
#include "app/ConfigLogic.h"
#include "app/SystemLogic.h"
#include "app/time/VexTimer.h"
#include "engine/Engine.h"
#include "engine/io/Assets.h"
#include "net/NetManager.h"
#include "net/account/LoginLogic.h"
#include "resource/ResourceManager.h"
#include "resource/renewable/RenewableResource.h"
#include "screens/start/Tips.h"
#include "services/books/BookLogic.h"
#include "story/player/GameLogic.h"
#include "ui/InFront.h"
#include "ui/UIManager.h"
#include "ui/popups/UIMessageBox.h"

using Resource::ResourceManager;

UIInitDownLoad& UIInitDownLoad::Make(engine::SceneObject& parent) {
    if (const auto layout = engine::Assets::Get().GetShippedLayout("UIInitDownLoad")) {
        engine::SceneObject& object = layout->Make(&parent);
        if (auto* const screen = object.Get<UIInitDownLoad>()) return *screen;
        // A layout without this component cannot lead the start, so its object is removed before
        // the bare one is built.
        object.Destroy();
    }
    // The names match the fields of the class. choiceServer has no OKBtn here, so InitServerChoice
    // goes on without asking.
    constexpr std::string_view kBare = R"(
        <UIInitDownLoad name="UIInitDownLoad" unbound="server">
            <Image name="tubeSlider" with="Slider" interactable="false" color="night-0"/>
            <Image name="tube" fill="Horizontal" fillAmount="0" left="98" right="98" bottom="168" height="16"/>
            <Image name="missing" width="320" height="320"/>
            <Label name="text" color="cream" align="Center" left="98" right="98" bottom="198" height="52"/>
            <Label name="TipText" color="haze" align="Center" left="98" right="98" bottom="22" height="126"/>
            <Object name="netTipObj" active="false"/>
            <Object name="choiceServer" active="false"/>
        </UIInitDownLoad>)";
    engine::SceneObject& bare = engine::LayoutFile::Parse(kBare, "UIInitDownLoad")->Make(&parent);
    bare.Child("missing")->Get<engine::Image>()->SetSprite(engine::Assets::Get().Placeholder());
    return *bare.Get<UIInitDownLoad>();
}

void UIInitDownLoad::OnCreate() {
    // The share of the bar that belongs to the version check, drawn anew for each screen; the
    // download gets the rest.
    changeValue = static_cast<float>(engine::Engine::Get().random.Between(0.3, 0.5));
    EventManager::AddStaticHandler({this, &UIInitDownLoad::HideEvent}, {EEvent::Res_UpdateXmlComplete});
    EventManager::AddStaticHandler({this, &UIInitDownLoad::TipMsgGetOk}, {EEvent::TipMsgGetOk});
}

void UIInitDownLoad::Show() {
    NetManager::SendStaticLoadMain(ELoadMainProcess::ShowDownloadUI, true);
    NetManager::SendStaticLoadMain(ELoadMainProcess::ShowDownloadUI, false);
    // Subscribed before Connect, so that the answer cannot come before there is a listener.
    EventManager::AddStaticHandler({this, &UIInitDownLoad::VersionIsAlready}, {EEvent::Version_CheckOk});
    text->SetText("Check Version!");
    if (Config::choiceServer) return InitServerChoice();
    Connect();
}

void UIInitDownLoad::Connect() {
    using enum SystemLogic::Keeping;
    // No server is contacted until the device id is stored. On failure the box calls Connect
    // again, so the start waits here until saving works.
    const SystemLogic::Keeping kept = SystemLogic::instance->KeepDeviceId();
    isReady = kept == Done;
    if (!isReady) {
        const char* const why = kept == NoRoom ? "Message_NoRoom" : "Message_CannotSave";
        return UI::UIManager::instance->OpenPanel_MessageBox(why, "", {this, &UIInitDownLoad::Connect}, nullptr, 0);
    }
    VexTimer::Begin("start1");
    VexTimer::Begin("start2");
    NetManager::ChoiceServerAddress();
}

void UIInitDownLoad::Hide() {
    // 0 stands for no running routine.
    Stop(std::exchange(tipRoutine, 0));
    CloseBox();
    Owner().SetActive(false);
}

void UIInitDownLoad::VersionIsAlready(int, const EventArgs&) {
    using Key = ConfigLogic::InformationKey;
    ConfigLogic::Instance->RequestInformation({Key::SPECIALPHONE, Key::INITDOWNLINE});
    LoginLogic::instance->checkVersionOk = true;
    text->SetText("Start Download Resources!");
    versionIsCheckOk = true;
    RenewableResource::Init();
    // With local resources there is nothing to fetch, so readiness is announced at once and no
    // download begins.
    if (Config::USE_LOCAL_RESOURCE) {
        EventManager::SendEvent(EEvent::Res_IsReady);
        text->SetText("Download Completed!");
        return;
    }
    Owner().SetActive(true);
    ResourceManager::StartDonwload();
}

void UIInitDownLoad::HideEvent(int, const EventArgs&) {
    // In spite of the name nothing is hidden here. The flag ends the stall checks, and the event
    // lets the rest of the start go on.
    resDownOver = true;
    CloseBox();  // that the list did not come
    EventManager::SendEvent(EEvent::Res_IsReady);
}

void UIInitDownLoad::OnFrame(float dt) {
    if (GameLogic::GetInGameOrLoadGame()) return Hide();  // a first book was chosen before the home screen was there
    CheckNetState();
    SayWhy(dt);
    RepareProgressValue();
    OpenMissingHome(dt);
}

// A hot-fix may have come in between, or have taken the place of what opens it.
void UIInitDownLoad::OpenMissingHome(float dt) {
    constexpr float kUsual = 3;  // seconds, also on a slow device
    // Books on the shelf but no screen in front must last three seconds without a break; one frame
    // with a screen sets the count back to 0. After an attempt the count starts over, so the next
    // comes three seconds later at the earliest.
    const bool isMissing = !BookLogic::Instance->bookShelf().empty() && UI::InFront().empty();
    homeless = isMissing ? homeless + dt : 0;
    if (homeless < kUsual) return;
    homeless = 0;
    UI::UIManager::instance->OpenPanel(UI::EUIPanel::UIMain, UI::PanelType::Bottom);
}

// --- The bar

void UIInitDownLoad::RepareProgressValue() {
    const float dt = engine::Engine::Get().time.delta;
    if (!versionIsCheckOk) {
        // At this pace the whole bar would take twenty seconds: with changeValue at 0.4 it creeps
        // for about eight and then waits there for the version.
        if (prepareValue < changeValue) prepareValue += dt / 20;
        ShowProgress(prepareValue);
        return;
    }
    constexpr float kStep = 0.05f;  // seconds between two changes
    loadingTempTime += dt;
    // Never backwards; while no size is known, the share is no number and changes nothing.
    if (ResourceManager::process >= tempProcess) loadpre = tempProcess = std::min(ResourceManager::process, 1.f);
    if (loadingTempTime < kStep) return;
    // Subtracting the step instead of setting 0 keeps the remainder, so the pace does not depend
    // on the frame length.
    loadingTempTime -= kStep;
    ResourceManager::UpdateProcess();
    // The download is squeezed into what the version check left over: with changeValue at 0.4,
    // half a download gives 0.4 + 0.5 * 0.6 = 0.7, shown as 70.00%.
    newValue = changeValue + loadpre * (1 - changeValue);
    ShowProgress(newValue);
}

void UIInitDownLoad::ShowProgress(float value) {
    value = std::min(value, 1.f);
    text->SetText(fmt::format("{:.2f}%", static_cast<double>(value) * 100));
    tubeSlider->SetValue(value);
    tube->SetFillAmount(value);
}

// --- The network

namespace {
constexpr float kPatience = 10;  // seconds
}

void UIInitDownLoad::CheckNetState() {
    const LoginLogic& login = *LoginLogic::instance;
    // A tip still on screen is counted down to its end even after the download is over. A refused
    // entry or a failed version check stops everything here, as retrying would not help.
    if (!isReady || (resDownOver && !showNetTip) || login.notAllowEnter ||
        (login.isCheckVersionOver && !login.checkVersionOk))
        return;
    const float dt = engine::Engine::Get().time.delta;
    loadingTempSizeChange += dt;
    if (loadingTempSizeChange >= kPatience) {
        loadingTempSizeChange -= kPatience;
        // The same value as ten seconds ago means that nothing has arrived, unless it is 1 and all
        // is done. m_CurrentProcess begins at 0, so a download still at 0 on the first look counts
        // as stalled, too.
        if (ResourceManager::process == m_CurrentProcess && ResourceManager::process != 1) {
            showNetTip = true;
            netTipObj->SetActive(true);
            ResourceManager::TryDownLoadCurrent();
        }
        m_CurrentProcess = ResourceManager::process;
    }
    if (!showNetTip) return;
    // The tip stays for one second; tipTime is then refilled for the next stall.
    tipTime -= dt;
    if (tipTime > 0) return;
    netTipObj->SetActive(false);
    tipTime = 1;
    showNetTip = false;
}

void UIInitDownLoad::SayWhy(float dt) {
    const LoginLogic& login = *LoginLogic::instance;
    UI::UIManager& ui = *UI::UIManager::instance;
    // The version, the list of what is new, and behind the downloads the login and the shelf.
    const bool waits = !login.isCheckVersionOver ? isReady
                       : !login.isResourcesReady ? versionIsCheckOk && !ResourceManager::downloadXmlCompleted
                                                 : UI::InFront().empty();
    if (!waits) {
        silence = 0;
        CloseBox();
    } else if (!ui.IsOpen(UI::EUIPanel::UIMessageBox) && (silence += dt) >= kPatience) {
        silence = 0;
        ui.OpenPanel_MessageBox("Message_NetErrorCheckPermission", "", {this, &UIInitDownLoad::TryAgain}, nullptr, 0);
    }
}

void UIInitDownLoad::CloseBox() {
    // Only the box that leads to TryAgain is closed. SayWhy calls this in each frame without
    // waiting, and would otherwise take away the box with which Connect reports that the device id
    // was not saved.
    if (UI::CtrlMessageBox::Asks({this, &UIInitDownLoad::TryAgain}))
        UI::UIManager::instance->ClosePanel(UI::EUIPanel::UIMessageBox);
}

// All goes on trying by itself, only not at once.
void UIInitDownLoad::TryAgain() {
    LoginLogic& login = *LoginLogic::instance;
    // The furthest stage is tested first, since the earlier flags stay set. If the network is open
    // but the version is still unknown, nothing matches and the press only closes the box.
    if (login.isResourcesReady && NetManager::NetIsOpen())
        login.LoginUser();  // which asks for the shelf, too
    else if (login.isResourcesReady)
        NetManager::WantConnection(true);
    else if (versionIsCheckOk)
        ResourceManager::StartDonwload();
    else if (!NetManager::NetIsOpen())
        NetManager::ChoiceServerAddress();
}

// --- Tips

void UIInitDownLoad::TipMsgGetOk(int, const EventArgs&) {
    if (!Owner().Active()) return;
    // Without this a second event would leave two routines changing the tip by turns.
    Stop(tipRoutine);
    tipRoutine = Run(ShowTips());
}

engine::Routine UIInitDownLoad::ShowTips() {
    co_await engine::Seconds{0.1};
    while (true) {
        RandomShowTips();
        co_await engine::Seconds{5};
    }
}

void UIInitDownLoad::RandomShowTips() {
    // The list is fetched again only when used up: three tips last fifteen seconds, and a changed
    // setting shows after that. The last tip of one round may also be the first of the next.
    // Without tips the old message stays.
    if (tips.empty()) tips = Tips::OfServer();
    if (!tips.empty()) message = Tips::Draw(tips);
    TipText->SetText(message);
}

// --- The server

namespace {
constexpr const char *kChosen = "IsChoiceServer", *kServer = "ChoiceServer";
}

void UIInitDownLoad::InitServerChoice() {
    // Keeps CheckNetState and SayWhy quiet while the choice is open; Connect sets it again.
    isReady = false;
    core::Settings& settings = engine::Engine::Get().settings;
    // A choice made at an earlier start is taken over without asking.
    if (settings.GetInt(kChosen) != 0) {
        serverIndex = settings.GetInt(kServer);
        return OnChocieSereverSure();
    }
    const engine::SceneObject* const ok = choiceServer->FindDeep("OKBtn");
    if (!ok || !server.file) return OnChocieSereverSure();  // this layout offers no choice
    // The first entry is the developers' own network.
    for (std::size_t i = 1; i < Config::serverInfoList.size(); ++i) {
        engine::SceneObject* option = server.Make();
        option->FindDeep("Label")->Get<engine::Label>()->SetLiteral(Config::serverInfoList.begin()[i].first);
        auto* toggle = option->Get<engine::Toggle>();
        // The first option shown is entry 1, which is also the default of serverIndex, so
        // confirming without a touch takes what is marked.
        toggle->SetOnSilently(i == 1);
        toggle->onChange.Add(this, [this, i](bool on) {
            // Options count from 0 without the skipped entry, and OnChoiceServerChange adds the 1
            // back: entry 2 is passed as 1 and stored as 2. The toggle that goes off is ignored.
            if (on) OnChoiceServerChange(static_cast<int>(i) - 1);
        });
    }
    // The start lies below all panels, so the choice moves to the top layer. It is then no longer
    // a child of this screen and has to be destroyed separately once confirmed.
    if (engine::SceneObject* top = UI::UIManager::instance->GetParent(UI::PanelType::Top)) choiceServer->SetParent(top);
    choiceServer->SetActive(true);
    ok->Get<engine::Button>()->onClick.Add(this, [this] { OnChocieSereverSure(); });
}

void UIInitDownLoad::OnChoiceServerChange(int option) { serverIndex = option + 1; }

void UIInitDownLoad::OnChocieSereverSure() {
    core::Settings& settings = engine::Engine::Get().settings;
    // The index must be in place before UpdateConfig and Connect, which follow from it.
    Config::connectServerIndex = serverIndex;
    settings.SetInt(kServer, serverIndex);
    settings.SetInt(kChosen, 1);
    Config::UpdateConfig();
    Connect();
    const engine::SceneObject* around = Owner().Parent();
    if (engine::SceneObject* label = around ? around->FindDeep("ServerText") : nullptr) {
        // A negative index becomes a huge one by this cast, so the single test below also catches
        // it and leaves the name empty.
        const auto index = static_cast<std::size_t>(Config::connectServerIndex);
        const std::string name =
            index < Config::serverInfoList.size() ? Config::serverInfoList.begin()[index].second.name : "";
        label->Get<engine::Label>()->SetLiteral(name + " " + SystemLogic::instance->appVersion());
        label->SetActive(true);
    }
    if (choiceServer) choiceServer->Destroy();
}

CLASS_MEMBERS(UIInitDownLoad, engine::Component, Show, Hide, versionIsCheckOk, resDownOver, prepareValue, changeValue,
              newValue, loadpre, tempProcess, isReady, showNetTip, m_IsWaitClick, tipTime, tips, message, serverIndex,
              RandomShowTips, loadingTempTime, loadingTempSizeChange, m_CurrentProcess, RepareProgressValue,
              CheckNetState, InitServerChoice, OnChoiceServerChange, OnChocieSereverSure, HideEvent, TipMsgGetOk,
              VersionIsAlready)
