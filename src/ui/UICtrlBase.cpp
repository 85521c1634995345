/*
 * Takes a panel from a request to a visible view. Open records what is wanted and loads the layout
 * if there is no view yet; CreateNewObject builds the view switched off, OnCreated initialises it,
 * and LoadCompleted puts the first showing off through NextFrameExec. From then on
 * UpdateShowHideState brings the view into line with m_IsLogicShow, the wish, while m_IsShow
 * records the result. Since a view may vanish during nearly any call, the steps hold it by Ref and
 * look again after each one.
 */
#include "ui/UICtrlBase.h"

#include "app/time/CoroutineManager.h"
#include "core/Log.h"
#include "engine/layout/Layout.h"
#include "resource/ResourceManager.h"
#include "ui/UIAnimationManager.h"
#include "ui/UIManager.h"

namespace UI {

void UICtrlBase::SetName(const std::string& panel) { name = abName = resName = panel; }

void UICtrlBase::Open(UIShowType showType, PanelType layer) {
    m_IsLogicShow = true;
    m_PanelType = layer;
    m_ShowType = showType;
    ++openings;
    // Init has already taken the view's own show type, and a second Open with Null before the
    // first showing would wipe it out. Once the panel has been shown, an Open with Null shows it
    // without an animation.
    if (showsSoon && logicUI && showType == UIShowType::Null)
        m_ShowType = logicUI->showType;  // still its first showing
    if (!isLoaded())
        LoadUI();
    else if (Check())
        UpdateShowHideState();
}

void UICtrlBase::LoadUI() {
    // An Open during loading starts no second load; the wish, layer and show type that it recorded
    // are read when the view is made.
    if (loadState == EState::Loading) return;
    loadState = EState::Loading;
    Resource::ResourceManager::LoadUIRes(abName, resName, true, {this, &UICtrlBase::OnLayoutLoaded});
}

void UICtrlBase::OnLayoutLoaded(std::shared_ptr<const engine::LayoutFile> layout) {
    if (loadState != EState::Loading) return;  // RemoveUI came between
    if (layout) return CreateNewObject(std::move(layout));
    core::Log::Error("The panel {} cannot be shown: its layout is missing or broken.", name);
    loadState = EState::Null;  // the next open tries again
    OnLoadFailed();
}

void UICtrlBase::OnLoadFailed() {
    // A notice about a broken notice panel would need that very panel, so this case ends with the
    // log entry.
    if (m_IsLogicShow && name != NameOf(EUIPanel::UINotice))
        UIManager::instance->OpenPanel_Notice("Notice_PanelBroken", NoticeType::Fade);
}

void UICtrlBase::CreateNewObject(std::shared_ptr<const engine::LayoutFile> layout) {
    if (!layout) throw std::invalid_argument("a panel is made from a layout");
    // The layer given to Open wins, then the layout's attribute, then Base if the attribute names
    // no known layer. Window is left for a layout that names Null itself.
    if (m_PanelType == PanelType::Null)
        m_PanelType = core::EnumFromName<PanelType>(layout->Attribute("layer")).value_or(PanelType::Base);
    if (m_PanelType == PanelType::Null) m_PanelType = PanelType::Window;
    m_Parent = UIManager::instance->GetParent(m_PanelType);

    loadState = EState::Null;  // should the making fail, the next open tries again
    // Switched off, so that its components come to life when it is first shown.
    engine::SceneObject& object = layout->Make(m_Parent.Get(), false);
    name = object.name;
    loadState = EState::Loaded;
    UIBase* const view = object.Get<UIBase>();
    if (view) view->panelType = m_PanelType;
    OnCreated(view);
    // No view was found, or its Init removed the panel: nothing would refer to the object any
    // more.
    if (!logicUI) object.Destroy();
}

void UICtrlBase::OnCreated(core::Object* view) {
    logicUI = core::As<UIBase>(view);
    if (!logicUI) return core::Log::Warning("UICtrlBase OnCreated as UIBase!! ({})", name);
    // The view's Init may call RemoveUI, which clears logicUI, so the check after it needs a Ref
    // of its own.
    const engine::Ref<UIBase> made = logicUI;
    made->Init();
    if (!made) return;  // it removed its own panel
    loadState = EState::Init;
    // Held events reach their handlers after the view's Init, and before the controller's.
    created.Replay();
    Init();
    LoadCompleted();
}

void UICtrlBase::Init() {
    if (m_ShowType == UIShowType::Null && logicUI) m_ShowType = logicUI->showType;
}

void UICtrlBase::LoadCompleted() {
    // The exchange lets one showing be scheduled at a time: a second call before it has run finds
    // true and returns.
    if (!Check() || std::exchange(showsSoon, true)) return;
    CoroutineManager::NextFrameExec([self = core::Ref<UICtrlBase>(this)] {
        if (!self) return;
        self->showsSoon = false;
        self->UpdateShowHideState();
    });
}

// isLoaded is asked again because CheckCondition may itself remove the panel.
bool UICtrlBase::Check() { return isLoaded() && (!m_IsCheckCondition || (CheckCondition() && isLoaded())); }

// Whatever is called here may close, open or remove this very panel.
void UICtrlBase::UpdateShowHideState() {
    const engine::Ref<UIBase> view = logicUI;
    // While the first showing is pending, calls to Show and Hide change the wish alone; the
    // scheduled call reads whichever came last.
    if (!view || showsSoon) return;
    if (!m_IsLogicShow) {
        m_IsShow = false;
        view->Hide();
        return;
    }
    ShowBeforeUpdate();
    // If ShowBeforeUpdate closed the panel, a nested call has already hidden the view, and going
    // on would show it again. The same holds after the view's Show.
    if (!view || !m_IsLogicShow) return;
    view->Show();
    if (!view || !m_IsLogicShow) return;
    m_IsShow = true;
    if (m_ShowType != UIShowType::Null)
        UIAnimationManager::ShowUIAction(view.Get(), m_ShowType, {this, &UICtrlBase::ShowActionCompleted});
}

void UICtrlBase::ShowActionCompleted() {
    const engine::Ref<UIBase> view = logicUI;
    if (!view) return;
    // The panel may have been closed while it was moving. Then this skips the preparation and
    // hides the view; otherwise it shows it a second time, now at rest.
    if (m_IsLogicShow) ShowBeforeUpdate();
    if (!view) return;
    m_IsShow = m_IsLogicShow;
    m_IsShow ? view->Show() : view->Hide();
}

bool UICtrlBase::Show() {
    m_IsLogicShow = true;
    UpdateShowHideState();
    return true;
}

bool UICtrlBase::Hide() {
    m_IsLogicShow = false;
    UpdateShowHideState();
    return true;
}

void UICtrlBase::Remove() {
    m_IsLogicShow = false;
    // Without a view the load is not called off: the view is still made, and stays hidden unless
    // the panel is opened again before that.
    if (!logicUI) return;
    m_IsShow = false;
    RemoveUI();
}

void UICtrlBase::RemoveUI() {
    // logicUI is emptied first, so code that runs during the destruction finds no view. The
    // afterimage has to be taken while the object still exists.
    if (const engine::Ref<UIBase> view = std::exchange(logicUI, nullptr)) {
        view->FadeOut();
        view->Owner().Destroy();
    }
    // Null also makes OnLayoutLoaded drop a layout that is still on its way.
    loadState = EState::Null;
}

void UICtrlBase::SetOrder(int order) {
    m_Order = order;
    if (logicUI) logicUI->DisplaySort();
}

void UICtrlBase::SetParent(engine::SceneObject* parent) {
    if (!logicUI) return;
    m_Parent = parent;
    logicUI->SetParent(parent);
}

// --- Events that need the view

void UICtrlBase::Agent::Receive(bool ready, int event, const EventArgs& args) {
    const auto found = handlers.find(event);
    if (found == handlers.end()) return;
    if (!ready) {
        hold.emplace_back(event, args);
        return;
    }
    // A copy, because a handler may register another one for the same event, and the growing
    // vector would invalidate the loop.
    const std::vector<GlobalEventHandler> list = found->second;
    for (const GlobalEventHandler& handler : list) handler(event, args);
}

void UICtrlBase::Agent::Replay() {
    // The held events are taken out before the first is handled, so one that is held meanwhile
    // goes into a fresh list and not into the one being walked.
    for (const auto& [event, args] : std::exchange(hold, {})) Receive(true, event, args);
}

void UICtrlBase::RegEventAgent_CheckCreated(int event, const GlobalEventHandler& handler) {
    std::vector<GlobalEventHandler>& list = created.handlers[event];
    // The event manager gets one entry per event, with the first handler; Receive passes the event
    // on to the whole list. An entry for every handler would run the list several times.
    if (list.empty()) EventManager::AddStaticHandler({this, &UICtrlBase::OnEventCreated}, {event});
    list.push_back(handler);
}

void UICtrlBase::RegEventAgent_CheckOriginal(int event, const GlobalEventHandler& handler) {
    std::vector<GlobalEventHandler>& list = original.handlers[event];
    if (list.empty()) EventManager::AddStaticHandler({this, &UICtrlBase::OnEventOrignal}, {event});
    list.push_back(handler);
}

void UICtrlBase::OnEventCreated(int event, const EventArgs& args) { created.Receive(bool(logicUI), event, args); }
void UICtrlBase::OnEventOrignal(int event, const EventArgs& args) { original.Receive(bool(originalUI), event, args); }

// False answers a request when there is no second view and none is under way, and marks one as
// under way. Until that mark is cleared, further requests get true, even before the view is there.
bool UICtrlBase::ReqOriginal(const core::Any&) {
    if (originalUI || m_IsOriginaling) return true;
    m_IsOriginaling = true;
    return false;
}

void UICtrlBase::OnOriginal(UIBase* view) {
    originalUI = view;
    original.Replay();
}

CLASS_MEMBERS(UICtrlBase, HotFix::ScriptBase, name, abName, resName, UIMode, m_Parent, m_IsShow, m_IsLogicShow, logicUI,
              originalUI, m_PanelType, m_ShowType, loadState, m_IsOriginaling, m_IsCheckCondition, m_Order,
              PROPERTY(isLoaded), OnCreated, Init, LoadCompleted, RemoveUI, GetBaseUI, Check, SetShow, Open,
              ShowActionCompleted, Show, Hide, UpdateShowHideState, CheckCondition, Remove, IsShow, ReqOriginal,
              ShowBeforeUpdate, ShowAfterUpdate, HideAfter, HideBefore, OnOriginal, SetName, LoadUI, SetParent,
              SetOrder, SetShowType, RegEventAgent_CheckCreated, RegEventAgent_CheckOriginal, OnEventCreated,
              OnEventOrignal, CreateNewObject)

}  // namespace UI
