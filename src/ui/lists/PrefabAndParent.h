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
    // For a list that keeps its rows: the row of a place, which is made when it is first needed.
    template <class T>
    T& At(std::vector<engine::Ref<T>>& rows, std::size_t place) const {
        while (rows.size() <= place) rows.push_back(Create<T>());
        return *rows[place];
    }
    template <class T>
    static void HideFrom(const std::vector<engine::Ref<T>>& rows, std::size_t place) {
        for (; place < rows.size(); ++place) rows[place]->Owner().SetActive(false);
    }
    void SetAnchorPosition(engine::Vec2 position) const {
        if (parent) parent->Transform().SetAnchoredPosition(position);
    }
};

}  // namespace UI
