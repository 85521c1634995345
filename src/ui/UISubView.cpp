#include "ui/UISubView.h"

#include "hotfix/ForScripts.h"
#include "ui/lists/PrefabAndParent.h"

namespace UI {

void UISubView::SetActive(bool active) {
    if (Owner().ActiveSelf() != active) Owner().SetActive(active);
    Default();
}

// For scripts, which name the class of the row.
static engine::Component* CreateRowAs(PrefabAndParent& list, const core::Type* type) {
    engine::SceneObject* const row = type ? list.Create() : nullptr;
    return row ? row->Get(*type) : nullptr;
}

CLASS_MEMBERS(UISubView, engine::Component, IgnoreRefresh, Init, Refresh, Default, PROPERTY(Show), SetActive)
CLASS_MEMBERS(PrefabAndParent, engine::Template,
              NAMED(Create, static_cast<engine::SceneObject* (PrefabAndParent::*)() const>(&PrefabAndParent::Create)),
              EXTENSION(Create, &CreateRowAs), SetAnchorPosition)

}  // namespace UI
