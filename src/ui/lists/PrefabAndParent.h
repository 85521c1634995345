#pragma once

// A template of a layout and where its copies go: how screens make the rows of their lists.
//
//     CLASS_FIELDS((PrefabAndParent, prefab))                      // the view
//     <ItemProp name="prefab" template="true">…</ItemProp>         // its layout
//     ItemProp* row = prefab.Create<ItemProp>();

#include "engine/layout/Layout.h"

namespace UI {

struct PrefabAndParent : engine::Template {
    STRUCT_TYPE(PrefabAndParent)

    engine::SceneObject* Create() const { return Make(); }
    template <class T>
    T* Create() const {
        return &Make<T>();
    }
    void SetAnchorPosition(engine::Vec2 position) const {
        if (parent) parent->Transform().SetAnchoredPosition(position);
    }
};

}  // namespace UI
