/*
 * Shows the target while RedDotLogic reports its key or its list as on. It asks again on creation,
 * on start, on Refresh_Reddot and when its keys change.
 */
#include "ui/items/UIRedDot.h"

#include "services/RedDotLogic.h"

void UIRedDot::OnCreate() {
    EventManager::AddStaticHandler({this, &UIRedDot::OnChange}, {EEvent::Refresh_Reddot});
    RefreshRedDot();
}

void UIRedDot::RefreshRedDot() {
    const RedDotLogic* const dots = RedDotLogic::Instance;
    // Without a RedDotLogic the badge is off.
    active = dots && (dots->Get({key}) || dots->Get(list));
    SetActive(active);
}

void UIRedDot::UpdeteRedDotKey(const std::vector<RedKey>& keys) {
    // One key goes to key, several go to list; the other is emptied, or old keys could still light
    // the badge.
    key = keys.size() == 1 ? keys.front() : RedKey::None;
    list = keys.size() > 1 ? keys : std::vector<RedKey>();
    RefreshRedDot();
}

void UIRedDot::SetActive(bool on) {
    if (target) target->SetActive(on);
}

CLASS_MEMBERS(UIRedDot, engine::Component, target, key, list, active, RefreshRedDot, UpdeteRedDotKey, SetActive)
