/*
 * The common behaviour of panel views. Most of the virtual methods first offer the call to a
 * script, and the C++ part of Init, Show, Hide and Toggle runs only when ScriptCall returns false.
 * Showing and hiding go through SetActive, which notes the time of opening and may leave an
 * afterimage on closing; an event with the view's name then tells the rest of the app.
 */
#include "ui/UIBase.h"

#include <algorithm>

#include "app/EventManager.h"
#include "engine/Engine.h"
#include "ui/effects/Afterimage.h"
#include "ui/effects/EffectHelper.h"

std::string UIBase::scriptLocalPath() const { return "Assets/AssetRes/text/hotfix/ui/" + scriptName + ".txt"; }

bool UIBase::Init() {
    if (!ScriptCall("Init")) Reset();
    return true;
}

void UIBase::Show() {
    if (ScriptCall("Show")) return;
    SetActive(true);
    if (Owner().Destroyed()) return;  // by a component of its own that came to life
    DisplaySort();
    EventManager::SendEvent(EEvent::UI_ShowAfterUpdate, {Name()});
}

void UIBase::Hide() {
    if (ScriptCall("Hide")) return;
    SetActive(false);
    EventManager::SendEvent(EEvent::UI_HideAfter, {Name()});
}

void UIBase::Toggle() {
    if (ScriptCall("Toggle")) return;
    Owner().Active() ? Hide() : Show();
}

void UIBase::Reset() { ScriptCall("Reset"); }
void UIBase::ShowData(const std::vector<core::Any>&) { ScriptCall("ShowData"); }
void UIBase::OnClick(engine::SceneObject*) { ScriptCall("OnClick"); }
void UIBase::OnValueChanged(engine::SceneObject*) { ScriptCall("OnValueChanged"); }

// A script gets two chances here: at OnClickDelegate, and, if it does not take that, at OnClick,
// unless a subclass overrides it.
void UIBase::OnClickDelegate(engine::SceneObject* object) {
    if (!ScriptCall("OnClickDelegate")) OnClick(object);
}

void UIBase::SetActive(bool active) {
    // Showing a view that is already on must not restart shownAt, and hiding one that is off must
    // not leave an afterimage.
    if (Owner().ActiveSelf() == active) return;
    if (active)
        shownAt = engine::Engine::Get().time.app;
    else
        FadeOut();
    engine::Engine::Get().pointers->Changed(Owner());
    Owner().SetActive(active);
}

void UIBase::FadeOut() {
    constexpr double kSeen = 0.05;  // seconds; what closes sooner has hardly begun to open
    // Opened at 10.00 and closed at 10.03, a view leaves nothing; closed at 10.20, it leaves an
    // afterimage if fadesOut is set.
    if (fadesOut && engine::Engine::Get().time.app - shownAt > kSeen) LeaveAfterimage(Owner());
}

void UIBase::DisplaySort() {
    engine::SceneObject* const layer = Owner().Parent();
    if (!layer) return;
    // Being last before a stable sort puts this view above its equals. With order 0 beside views
    // of 0 and 5, the row becomes 0, 5, this one, and is sorted to 0, this one, 5.
    Owner().SetAsLastSibling();
    std::vector<std::pair<int, engine::SceneObject*>> views;
    for (const auto& child : layer->Children())
        if (const UIBase* view = child->Get<UIBase>()) views.emplace_back(view->order, child.get());
    const auto lower = [](const auto& a, const auto& b) { return a.first < b.first; };
    if (std::is_sorted(views.begin(), views.end(), lower)) return;
    std::stable_sort(views.begin(), views.end(), lower);
    for (std::size_t i = 0; i < views.size(); ++i) views[i].second->SetSiblingIndex(static_cast<int>(i));
}

void UIBase::SetParent(engine::SceneObject* parent) {
    if (parent == Owner().Parent()) return;
    Owner().SetParent(parent, true);
    // The effects are refreshed after the move, when the view already hangs under its new parent.
    for (EffectHelper* effect : Owner().GetAll<EffectHelper>()) effect->Refresh();
}

CLASS_MEMBERS(UIBase, HotFix::ScriptComponentBase, panelType, showType, animationContent, order, fadesOut, Init, Remove,
              Show, UpdateUI, Hide, Toggle, Reset, ShowData, OnClick, OnValueChanged, OnSelectTap, ShowSelectUI,
              HideSelectUI, OnClickClose, SetActive, DisplaySort, OnClickDelegate, SetParent)
