#include "ui/UISubView.h"

#include "ui/lists/PrefabAndParent.h"

namespace UI {

void UISubView::SetActive(bool active) {
    if (Owner().ActiveSelf() != active) Owner().SetActive(active);
    Default();
}

CLASS_MEMBERS(UISubView, engine::Component, IgnoreRefresh, Init, Refresh, Default, PROPERTY(Show), SetActive)
CLASS_MEMBERS(PrefabAndParent, engine::Template,
              NAMED(Create, static_cast<engine::SceneObject* (PrefabAndParent::*)() const>(&PrefabAndParent::Create)),
              SetAnchorPosition)

}  // namespace UI
