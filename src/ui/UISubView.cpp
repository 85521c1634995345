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

// The template itself is a part of the layout's file. A script that looks into it, or fills it, gets a row of its own
// that is switched off.
static engine::SceneObject* HiddenRow(PrefabAndParent& list) { return list.Make(false); }

CLASS_MEMBERS(UISubView, engine::Component, IgnoreRefresh, Init, Refresh, Default, PROPERTY(Show), SetActive)
CLASS_MEMBERS(PrefabAndParent, engine::Template,
              NAMED(Create, static_cast<engine::SceneObject* (PrefabAndParent::*)() const>(&PrefabAndParent::Create)),
              EXTENSION(Create, &CreateRowAs), EXTENSION_PROPERTY(prefab, &HiddenRow), SetAnchorPosition)

}  // namespace UI
