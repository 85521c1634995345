/*
 * Keeps one controller for each panel name and passes requests to open, hide or remove a panel on
 * to it, whether they come as calls, as events or from scripts. Init has to run first: it
 * subscribes the events, fills the table of controllers and then builds the canvas layers under
 * the scene's root. Many methods offer their work to a script first and end there when ScriptCall
 * returns true. Pop-ups give their controller its data and then open like other panels, through
 * OpenUIPanel.
 */
#include "ui/UIManager.h"

#include <functional>
#include <stdexcept>
#include <utility>

#include "app/SystemLogic.h"
#include "app/texts/LanguageLogic.h"
#include "app/time/CoroutineManager.h"
#include "core/Log.h"
#include "engine/Engine.h"
#include "engine/ui/Canvas.h"
#include "hotfix/ForScripts.h"
#include "screens/library/home/UIMain.h"
#include "screens/user/legal/CtrlUserAgreementAndPrivacyPolicy.h"
#include "script/host/TypeManager.h"
#include "services/items/LostGift.h"
#include "services/items/RewardInformation.h"
#include "ui/Panels.h"
#include "ui/popups/UIMessageBox.h"
#include "ui/popups/UINotice.h"
#include "ui/popups/UIReward.h"
#include "ui/popups/UIRewardWithEffect.h"
#include "ui/popups/UIWaitting.h"

namespace UI {

namespace {
// Width to height of the design, 996 x 2160; wider screens keep its height.
constexpr float kDesignRatio = 0.4611111f;

// The app itself loads no layout ahead.
void InitPreLoad(UIManager& ui) { ui.ScriptCall("InitPreLoad"); }
}  // namespace

UIManager::UIManager() { scriptName = "UI.UIManager"; }

void UIManager::Init() {
    // A script that takes InitB replaces the whole start: no events are subscribed, and no
    // controllers or layers are made here.
    if (ScriptCall("InitB")) return;
    EventManager::AddStaticHandlerOnce({this, &UIManager::Show}, {EEvent::UI_Show});
    EventManager::AddStaticHandlerOnce({this, &UIManager::Remove}, {EEvent::UI_Remove});
    EventManager::AddStaticHandlerOnce({this, &UIManager::Hide}, {EEvent::UI_Hide});
    EventManager::AddStaticHandlerOnce({this, &UIManager::Show_Ctrl}, {EEvent::UI_ShowAfterUpdate});
    EventManager::AddStaticHandlerOnce({this, &UIManager::Hide_Ctrl}, {EEvent::UI_HideAfter});
    EventManager::AddStaticHandlerOnce({this, &UIManager::OnReceiveMessageBox}, {EEvent::MessageBox});
    EventManager::AddStaticHandlerOnce({this, &UIManager::OnReceiveNotice}, {EEvent::Notice});
    InitUICtrl();
    Init_UIRoot();
    // Comes after the controllers and the layers, so that a script which loads panels ahead can
    // already look them up.
    InitPreLoad(*this);
    ScriptCall("InitE");
}

void UIManager::Breathe() { ScriptBreathe(); }

void UIManager::InitUICtrl() {
    if (ScriptCall("InitUICtrlB")) return;
    PanelTable table;
    AddPanels(table);
    // Each row makes a new object, so the check in SetController for a controller used twice has
    // nothing to object to. Running this again removes the panels of the earlier controllers and
    // puts new ones in their place.
    for (const PanelTable::Row& row : table.rows) SetController(NameOf(row.panel), row.make());
    ScriptCall("InitUICtrlE");
}

// Gives a panel name its controller, which must not be null. A controller that is registered
// already is refused, even under the same name: replacing it by itself would first call Remove on
// the object that is meant to stay.
void UIManager::SetController(const std::string& panel, std::shared_ptr<UICtrlBase> controller) {
    for (const auto& [name, other] : m_panel)
        if (other == controller) throw std::invalid_argument("this controller is in use already");
    // References into a std::map survive insertions, so this one still holds when Remove leads to
    // other panels being registered.
    std::shared_ptr<UICtrlBase>& place = m_panel[panel];
    if (place) {
        // The old view goes before the name gets its new controller. The empty lambda holds a
        // share of the old controller until the frame ends, so a method of it that is still
        // running can finish.
        place->Remove();
        // A script may replace the very controller that is at work.
        engine::Engine::Get().AtFrameEnd([old = place] {});
    }
    place = std::move(controller);
    HotFix::BindIfRegistered(*place);
}

void UIManager::Init_UIRoot() {
    SystemLogic& device = *SystemLogic::instance;
    core::Log::Info("设备名称:{}", device.deviceName());
    core::Log::Info("设备型号:{}", device.currentDeviceModel());
    engine::SceneObject* const found = engine::SceneObject::Find("UIRoot/2DUI");
    if (!found) return core::Log::Error("There is no UIRoot/2DUI in the scene for the panels.");
    // Set before the check for a canvas, so the size queries further down have a root even when no
    // layers are made.
    root = found->Transform();
    if (!found->Get<engine::Canvas>()) return core::Log::Error("Can't Find Canvas, Please Add 'Canvas' in Hierarchy!");
    // Starts at 1, so the type with value 0 gets no layer of its own; GetParent sends it to Base.
    for (int i = 1; i < static_cast<int>(PanelType::Count); ++i) {
        const std::string name(core::EnumName(static_cast<PanelType>(i)));
        engine::SceneObject& layer = engine::SceneObject::Create(name, found);
        // Anchored to both corners with no difference in size, a layer keeps the size of the root
        // when that changes.
        layer.Transform().SetAnchors({0, 0}, {1, 1});
        layer.Transform().SetSizeDelta({0, 0});
        auto& canvas = layer.Add<engine::Canvas>();
        canvas.ownOrder = true;
        // Orders go up in tens: the layer of type 3 gets 30 and that of type 4 gets 40, which
        // leaves 31 to 39 for canvases that must lie between them.
        canvas.SetOrder(10 * i);
        m_Parent[name] = layer;
    }
}

// --- Panels

void UIManager::OpenUIPanel(const std::string& panel, UIShowType showType, PanelType layer) {
    // Sent before the controller is looked up, so a listener can still register one for this name
    // and spare it the plain one.
    onOpening(panel);
    if (!GetController(panel)) SetController(panel, std::make_unique<UICtrlBase>());
    UICtrlBase& controller = *GetController(panel);
    controller.SetName(panel);
    controller.Open(showType, layer);
}

// Open comes here when the typed lookup gave null: either the name has no controller, or it has
// one of another class, which a script may have put there. The text tells the two apart, and the
// panel opens all the same.
void UIManager::WarnUnfilled(EUIPanel panel, const core::Type& wanted) const {
    const UICtrlBase* const controller = GetController(panel);
    core::Log::Warning(
        "The panel {} opens without what the app gave it to show: only a {} can take it, and its "
        "controller is {}.",
        NameOf(panel), wanted.fullName, controller ? controller->GetType().fullName : "missing");
}

UICtrlBase* UIManager::GetController(const std::string& panel) const {
    // Uses find, as operator[] would add an empty entry for an unknown name, and the loops over
    // m_panel call into the controllers they meet.
    const auto found = m_panel.find(panel);
    return found == m_panel.end() ? nullptr : found->second.get();
}

void UIManager::HidePanel(const std::string& panel) {
    UICtrlBase* const controller = GetController(panel);
    if (!controller) return;
    controller->SetShow(false);
    // A view that isn't loaded can't be hidden, but SetShow has already withdrawn the wish to show
    // it. No onClosed is sent here; ClosePanel adds that.
    if (controller->isLoaded()) controller->Hide();
}

// Sends onClosed even when the panel has no controller or was hidden before, so listeners can't
// count open panels by it.
void UIManager::ClosePanel(EUIPanel panel) {
    HidePanel(NameOf(panel));
    onClosed();
}

// Compares the number of openings before and after the callback. With 3 before and 4 after, the
// callback has opened the panel again, and closing it now would take the new content away; with 3
// and 3 it closes.
void UIManager::CallThenClose(EUIPanel panel, const Callback& callback) {
    const UICtrlBase* const controller = GetController(panel);
    const int before = controller ? controller->Openings() : 0;
    core::Signal<> answer{"the answer to a pop-up"};  // logs a failure
    answer.Add(callback);
    answer();
    // The pointer is compared with the registered one before it is used again, because the
    // callback may have replaced the controller. In that case the panel is closed through the new
    // one.
    if (controller && controller == GetController(panel) && controller->Openings() != before) return;
    ClosePanel(panel);
}

void UIManager::RemovePanel(EUIPanel panel) {
    if (UICtrlBase* controller = GetController(panel)) controller->Remove();
    onClosed();
}

void UIManager::CloseAllPanel() {
    // Walks a copy, since Remove and the listeners of onClosed may register controllers and so
    // change m_panel during the loop. The copied pointers also keep each controller alive through
    // its own Remove.
    for (const auto panels = m_panel; const auto& [panel, controller] : panels) {
        if (panel == NameOf(EUIPanel::UIMessageBox) || panel == NameOf(EUIPanel::UILoadingBook)) continue;
        controller->Remove();
        onClosed();
    }
}

void UIManager::SetPanelOrder(EUIPanel panel, int order) {
    if (UICtrlBase* controller = GetController(panel)) controller->SetOrder(order);
}

bool UIManager::IsOpen(EUIPanel panel) const {
    const UICtrlBase* const controller = GetController(panel);
    // Every load state but Null counts, so a panel whose layout is still on its way is open
    // already. ShowGift depends on this, or a second gift would overwrite the first while that
    // loads.
    return controller && controller->m_IsLogicShow && controller->loadState != UICtrlBase::EState::Null;
}

bool UIManager::IsSinglePanel(const std::string& panel) const {
    UICtrlBase* const controller = GetController(panel);
    // A panel that is unknown or not shown itself gives false. The loop then looks at all layers
    // alike, so a message box or a waiting overlay on top also makes the answer false.
    if (!controller || !controller->IsShow()) return false;
    for (const auto& [name, other] : m_panel)
        if (other.get() != controller && other && other->IsShow()) return false;
    return true;
}

void UIManager::OpenPanel_Main(int index) {
    // The exchange reads the flag and clears it in one step, so the layers are fitted only when
    // the home screen is first asked for. By then Init must have made them.
    if (std::exchange(onlyOnce, false)) ChangeScreenIsStrange();
    // Set before the script is asked and before the panel opens, so both find the wanted tab.
    UIMain::Index = index;
    if (!ScriptCall("OpenPanel_Main")) OpenPanel(EUIPanel::UIMain, PanelType::Bottom);
}

engine::SceneObject* UIManager::GetParent(PanelType layer) const {
    auto found = m_Parent.find(std::string(core::EnumName(layer)));
    // A type without a layer goes to Base. The result is null when there is no Base either, as
    // before Init_UIRoot has run.
    if (found == m_Parent.end()) found = m_Parent.find("Base");
    return found == m_Parent.end() ? nullptr : found->second.Get();
}

// --- Pop-ups

static void OpenBox(const std::function<void(CtrlMessageBox&)>& fill) {
    UIManager& ui = *UIManager::instance;
    CtrlMessageBox* const box = ui.GetController<CtrlMessageBox>();
    // Defers gets a call that starts this function over, with its own copy of fill, as that may
    // run long after the caller has returned. When it accepts, nothing opens now. Without a
    // fitting controller, Open still runs and logs the warning.
    if (!box || !box->Defers([=] { OpenBox(fill); })) ui.Open<CtrlMessageBox>(PanelType::Top, fill);
}

void UIManager::OpenPanel_MessageBox(const std::string& key, const std::string& message, Callback confirm,
                                     Callback cancel, int type) {
    if (ScriptCall("OpenPanel_MessageBox")) return;
    // Captures copies, because a deferred box is filled later, when the arguments of this call are
    // gone.
    OpenBox([=](CtrlMessageBox& box) { box.Register(key, message, type, confirm, cancel); });
}

void UIManager::MessageBox(const std::string& key, Callback confirm, Callback cancel, int type,
                           const std::vector<core::Any>& args) {
    // Asks under the same name as OpenPanel_MessageBox, so a script that takes one kind of box
    // takes both.
    if (ScriptCall("OpenPanel_MessageBox")) return;
    OpenBox([=](CtrlMessageBox& box) { box.RegisterByKey(key, type, confirm, cancel, args); });
}

void UIManager::OpenPanel_Notice(const std::string& content, NoticeType type, float time,
                                 const std::vector<core::Any>& args) {
    if (ScriptCall("OpenPanel_Notice") || content.empty()) return;
    // References will do here, unlike for the message box, since Open calls the lambda before it
    // returns.
    Open<CtrlNotice>(PanelType::Top, [&](CtrlNotice& notice) {
        notice.type = type;
        notice.content = content;
        notice.time = time;
        notice.obj = args;
        notice.useConfig = time == 0;
    });
}

void UIManager::OpenWaitting(EUIPanel panel, const std::string& textKey, bool autoClose, std::optional<float> waitTime,
                             const std::string& command) {
    if (auto* overlay = GetController<CtrlWaitting>(panel)) {
        // An unknown key leaves the overlay without text instead of keeping the one from its last
        // opening.
        overlay->content = LanguageLogic::GetTextParams(textKey, {}).value_or("");
        overlay->autoClose = autoClose;
        // Without a time given, the controller keeps the one it has. That is the case for an
        // overlay with a command.
        if (waitTime) overlay->waitTime = *waitTime;
        // Written each time, with an empty command for the plain overlays, so that the command of
        // an earlier opening doesn't linger.
        overlay->commond = command;
    }
    OpenPanel(panel, PanelType::Top);
}

void UIManager::OpenPanel_Waitting(const std::string& textKey, bool autoClose, float waitTime) {
    OpenWaitting(EUIPanel::UIWaitting, textKey, autoClose, waitTime, "");
}
void UIManager::OpenPanel_WaittingWhite(const std::string& textKey, bool autoClose, float waitTime) {
    OpenWaitting(EUIPanel::UIWaittingWhite, textKey, autoClose, waitTime, "");
}
void UIManager::OpenPanel_WaittingWithCommond(const std::string& command, const std::string& textKey) {
    OpenWaitting(EUIPanel::UIWaitting, textKey, false, std::nullopt, command);
}
void UIManager::ClosePanel_Waitting(const std::string& command) {
    if (auto* overlay = GetController<CtrlWaitting>()) overlay->CloseByCommond(command);
}
void UIManager::ClosePanel_WaittingWhite(const std::string& command) {
    if (auto* overlay = GetController<CtrlWaittingWhite>()) overlay->CloseByCommond(command);
}

// A gift that comes while another is shown waits until the reader has closed that.
template <class Controller>
static void ShowGift(const UIManager::Reward& reward, const Callback& action) {
    // Asks IsOpen by the panel that PanelTable::Add noted for this class, so the class must have
    // been added to the table.
    const auto isFree = [] { return !UIManager::instance->IsOpen(PanelTable::panelOf<Controller>); };
    const auto show = [=] { ShowGift<Controller>(reward, action); };
    // Of three gifts that come together the first is shown and two wait. When it is closed, one of
    // them opens; the other runs this function from the top, finds the panel taken again and goes
    // on waiting. Both lambdas own what they need, as the caller's arguments are gone by then.
    if (!isFree()) return void(CoroutineManager::StartCoroutine(isFree, show));
    UIManager::instance->Open<Controller>([&](Controller& panel) {
        panel.reward = reward;
        panel.action = action;
    });
}

void UIManager::OpenPanel_Reward(const Reward& reward, Callback action) {
    if (ScriptCall("OpenPanel_Reward")) return;
    // Noted on arrival, even when the gift has to wait its turn. A null reward isn't noted but
    // still goes on to the panel.
    if (reward) NoteSeenGift(*reward);
    ShowGift<CtrlReward>(reward, action);
}

void UIManager::OpenPanel_RewardWithEffect(const Reward& reward, Callback action) {
    // Shares its script name with OpenPanel_Reward, so a script that takes that one takes this one
    // too.
    if (ScriptCall("OpenPanel_Reward")) return;
    if (reward) NoteSeenGift(*reward);
    ShowGift<CtrlRewardWithEffect>(reward, action);
}

void UIManager::OpenPanel_UserAgreementAndPrivacyPolicy(const std::string& title, const std::string& key) {
    Open<CtrlUserAgreementAndPrivacyPolicy>([&](CtrlUserAgreementAndPrivacyPolicy& text) {
        text.title = title;
        text.key = key;
    });
}
void UIManager::OpenPanel_UserAgreeServer(const std::string& title, const std::string& key) {
    OpenPanel_UserAgreementAndPrivacyPolicy(title, key);
}

// --- The screen

engine::Vec2 UIManager::AutoFitSize() const {
    const engine::Vec2 pixels = engine::Engine::Get().ScreenPixels();
    const int width = static_cast<int>(pixels.x), height = static_cast<int>(pixels.y);
    // A screen of 1536 x 2048 has a ratio of 0.75, above the design's, so the height stays and the
    // width becomes 1536 * 2160 / 2048 = 1620. One of 1080 x 2400 has 0.45, so the width stays and
    // the height becomes 2213; the integer division drops the fraction.
    if (pixels.x / pixels.y > kDesignRatio) return {static_cast<float>(width * 2160 / height), 2160};
    return {996, static_cast<float>(height * 996 / width)};
}

// Until Init_UIRoot has found the root, the screen's pixels stand in for its units, and the ratio
// below is 1.
engine::Vec2 UIManager::Resolution() const { return root ? root->Size() : engine::Engine::Get().ScreenPixels(); }
float UIManager::ScreenRatio() const { return root ? root->LocalScale().x : 1; }

float UIManager::UISuitRatio() const {
    if (!root) return 1;
    const float ratio = root->Width() / root->Height();
    // Stays at 1 up to 0.48 and then falls with the width: 0.6 gives 1 - 0.12 * 1.8 = 0.784. Above
    // 0.75 it is fixed at 0.56.
    if (ratio < 0.48f) return 1;
    return ratio > 0.75f ? 0.56f : 1 - (ratio - 0.48f) * 1.8f;
}

bool UIManager::currentMathTypeIsWidth() const {
    const auto* scaler = root ? root->Owner().GetInParents<engine::CanvasScaler>() : nullptr;
    // Without a scaler the answer is width, the same as for the match of 0 that ChangeCanvasMatch
    // sets by default.
    return !scaler || scaler->Match() == 0;
}

void UIManager::ChangeCanvasMatch(bool forceToHeight) {
    auto* const scaler = root ? root->Owner().GetInParents<engine::CanvasScaler>() : nullptr;
    const engine::Vec2 pixels = engine::Engine::Get().ScreenPixels();
    if (!scaler) return;
    // Height decides only when it is asked for and the screen is wider than the design: 1536 x
    // 2048 then gets 1, while 1080 x 2400 gets 0 either way.
    scaler->SetMatch(forceToHeight && pixels.x / pixels.y > kDesignRatio ? 1.f : 0.f);
    // The root is surely set here, as the scaler was found through it.
    FillScreen(*root, forceToHeight);  // also on a phone, whose window may be made wider
}

void UIManager::FillScreen(engine::RectTransform& root, bool all) {
    // With both anchors at 0.5 the size delta is the width itself, here that of the design; with
    // anchors at 0 and 1 a delta of 0 means the full width. The height is full in both cases.
    root.SetAnchors({all ? 0 : 0.5f, 0}, {all ? 1 : 0.5f, 1});
    root.SetSizeDelta({all ? 0 : engine::CanvasScaler().design.x, 0});
}

// Short screens have no notch: what the design leaves free at the top and the foot goes beyond their edges.
void UIManager::ChnageOffset(engine::RectTransform* rect, bool showOffset) {
    if (!rect) return;
    const bool beyond = showOffset && !SystemLogic::instance->GetIsStrange();
    // For a rectangle stretched over its parent, 60 moves the top edge out by that much and -30
    // the bottom edge, so a height of 2160 becomes 2250. Both calls also set x to 0, which suits
    // rectangles that span the parent's width, as the layers do.
    rect->SetOffsetMax({0, beyond ? 60.f : 0.f});
    rect->SetOffsetMin({0, beyond ? -30.f : 0.f});
}

void UIManager::ChangeScreenIsStrange() {
    for (auto& [name, layer] : m_Parent)
        if (layer) ChnageOffset(&layer->Transform(), true);
}

// --- Events

namespace {

std::string PanelIn(const EventArgs& args) {
    const std::string* panel = args.empty() ? nullptr : args[0].As<std::string>();
    // A first argument of another type than string ends here as well as a missing one.
    if (!panel) throw std::invalid_argument("the event names no panel");
    return *panel;
}

// By name or number; Null when the event has no such argument.
template <class E>
E EnumIn(const EventArgs& args, std::size_t index) {
    if (index >= args.size() || !args[index]) return E::Null;
    const std::string text = args[index].ToText();
    // The name is tried before the number, so the name of a value and its number as text both lead
    // to the same value. Text that is neither throws.
    if (const std::optional<E> named = core::EnumFromName<E>(text)) return *named;
    int number = 0;
    if (core::TypeOf<int>().FromText(&number, text)) return static_cast<E>(number);
    throw std::invalid_argument("\"" + text + "\" is no " + std::string(core::TypeOf<E>().name));
}

// A script's function will do.
Callback CallbackIn(const EventArgs& args, std::size_t index) {
    // A missing callback is left empty, so an event may bring just a key and a message.
    if (index >= args.size()) return {};
    return Quelba::TypeManager::ConversionOf(core::TypeOf<Callback>())
        .Converted(Quelba::FromAny(args[index]))
        .Get<Callback>();
}

}  // namespace

void UIManager::Show(int, const EventArgs& args) {
    // Unlike the handlers below, which ignore a name without a controller, this goes through
    // OpenUIPanel and so makes a plain one for it.
    OpenUIPanel(PanelIn(args), EnumIn<UIShowType>(args, 1), EnumIn<PanelType>(args, 2));
}
void UIManager::Remove(int, const EventArgs& args) {
    if (ScriptCall("Remove")) return;
    // Goes straight to the controller, so no onClosed is sent, unlike with RemovePanel.
    if (UICtrlBase* controller = GetController(PanelIn(args))) controller->Remove();
}
void UIManager::Hide(int, const EventArgs& args) {
    if (ScriptCall("Hide")) return;
    if (UICtrlBase* controller = GetController(PanelIn(args))) controller->Hide();
}
void UIManager::Show_Ctrl(int, const EventArgs& args) {
    if (ScriptCall("Show_Ctrl")) return;
    if (UICtrlBase* controller = GetController(PanelIn(args))) controller->ShowAfterUpdate();
}
void UIManager::Hide_Ctrl(int, const EventArgs& args) {
    if (ScriptCall("Hide_Ctrl")) return;
    if (UICtrlBase* controller = GetController(PanelIn(args))) controller->HideAfter();
}

void UIManager::OnReceiveMessageBox(int, const EventArgs& args) {
    // The arguments are key, message, confirm, cancel and type, in this order. Texts that are left
    // out become empty, and the type stays 0.
    const auto text = [&](std::size_t index) { return index < args.size() ? args[index].ToText() : std::string(); };
    int type = 0;
    if (args.size() > 4 && args[4]) {
        const core::Type& given = *args[4].GetType();
        // Checked before the value is read as an integer, so text or a fraction throws instead.
        if (given.kind != core::Kind::Integer && given.kind != core::Kind::Char)
            throw std::invalid_argument("the type of a message box is a number");
        type = static_cast<int>(given.ReadInteger(args[4].Data()));
    }
    OpenPanel_MessageBox(text(0), text(1), CallbackIn(args, 2), CallbackIn(args, 3), type);
}

void UIManager::OnReceiveNotice(int, const EventArgs& args) {
    // An event without arguments gives an empty text, for which OpenPanel_Notice opens nothing.
    // The time stays 0, so the notice lasts as long as usual.
    OpenPanel_Notice(args.empty() ? std::string() : args[0].ToText(), NoticeType::Fade);
}

using ByName = UICtrlBase* (UIManager::*)(const std::string&) const;
using ByPanel = UICtrlBase* (UIManager::*)(EUIPanel) const;
namespace {
// Does for a type known only at run time what the GetController and GetPanel templates do: an
// object of another class becomes null.
core::Object* OnlyAs(const core::Type* type, core::Object* object) {
    return type && object && object->GetType().DerivesFrom(*type) ? object : nullptr;
}
core::Object* ControllerAs(UIManager& ui, const core::Type* type, const std::string& panel) {
    return OnlyAs(type, ui.GetController(panel));
}
core::Object* PanelAs(UIManager& ui, const core::Type* type, const std::string& panel) {
    return OnlyAs(type, ui.GetPanel<UIBase>(panel));
}

// A controller that a script has made, and may hold for as long as it likes.
void TakeController(UIManager& ui, const std::string& panel, const std::shared_ptr<core::Object>& made) {
    auto* const controller = core::As<UICtrlBase>(made.get());
    if (!controller) throw std::invalid_argument("a panel needs a controller");
    // This pair shares ownership with the script's object but points to its controller part, so
    // the object lives as long as either the script or m_panel holds it.
    ui.SetController(panel, {made, controller});
}
}  // namespace

// UIManager::m_panel for scripts, which can put a controller in the place of another and take none away.
class ControllerTable : public core::Object {
    CLASS_TYPE(ControllerTable)

public:
    std::vector<std::string> Keys;  // when it was asked for

    // Counts the names taken down when the table was asked for, while Get and ContainsKey look at
    // the manager as it is now. A controller added since is found but not counted.
    int Count() const { return static_cast<int>(Keys.size()); }
    bool ContainsKey(const std::string& panel) const { return Get(panel) != nullptr; }
    UICtrlBase* Get(const std::string& panel) const { return UIManager::instance->GetController(panel); }
    void Set(const std::string& panel, const std::shared_ptr<core::Object>& made) {
        TakeController(*UIManager::instance, panel, made);
    }
};
// Add is the same function as set_Item, so adding a name that is taken replaces its controller
// instead of failing.
CLASS_MEMBERS(ControllerTable, core::Object, READ_ONLY(Keys), PROPERTY(Count), ContainsKey, NAMED(get_Item, &Self::Get),
              NAMED(set_Item, &Self::Set), NAMED(Add, &Self::Set))

template <auto panels>
static std::shared_ptr<ControllerTable> ControllersOf(UIManager& ui) {
    const auto table = std::make_shared<ControllerTable>();
    // The member comes in as a template argument because m_panel is private and can't be named
    // here. The names are in sorted order, as the map keeps them.
    for (const auto& [name, controller] : ui.*panels) table->Keys.push_back(name);
    return table;
}

// Overloads are registered one by one with their signatures. Scripts can't call C++ templates, so
// ControllerAs and PanelAs stand in for the typed lookups and take the type as an argument.
CLASS_MEMBERS(UIManager, HotFix::ScriptBase, PROPERTY(instance), Init, Breathe, OpenUIPanel,
              OVERLOAD(OpenPanel, void(const std::string&)), OVERLOAD(OpenPanel, void(EUIPanel)),
              OVERLOAD(OpenPanel, void(const std::string&, PanelType)), OVERLOAD(OpenPanel, void(EUIPanel, PanelType)),
              HidePanel, ClosePanel, RemovePanel, CloseAllPanel, SetPanelOrder, IsSinglePanel, OpenPanel_Main,
              NAMED(GetController, static_cast<ByName>(&UIManager::GetController)),
              NAMED(GetController, static_cast<ByPanel>(&UIManager::GetController)), GetParent, OpenPanel_MessageBox,
              MessageBox, OpenPanel_Notice, OpenPanel_Waitting, OpenPanel_WaittingWhite, OpenPanel_WaittingWithCommond,
              ClosePanel_Waitting, ClosePanel_WaittingWhite, OpenPanel_Reward, OpenPanel_RewardWithEffect,
              OpenPanel_UserAgreementAndPrivacyPolicy, OpenPanel_UserAgreeServer, PROPERTY(UI2DRoot),
              PROPERTY(AutoFitSize), PROPERTY(Resolution), PROPERTY(ScreenRatio), PROPERTY(UISuitRatio),
              PROPERTY(currentMathTypeIsWidth), ChangeCanvasMatch, ChnageOffset, ChangeScreenIsStrange,
              EXTENSION(GetController, &ControllerAs), EXTENSION(GetPanel, &PanelAs), READ_ONLY(m_Parent),
              EXTENSION_PROPERTY(m_panel, &ControllersOf<&Self::m_panel>), EXTENSION(SetController, &TakeController),
              Show, Remove, Hide, Show_Ctrl, Hide_Ctrl, OnReceiveMessageBox, OnReceiveNotice, InitUICtrl, Init_UIRoot,
              EXTENSION(InitPreLoad, &InitPreLoad))

}  // namespace UI
