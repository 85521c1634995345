#pragma once

// What the views have in common that show the records of a service.

#include <algorithm>
#include <initializer_list>
#include <vector>

#include "app/EventManager.h"
#include "ui/lists/PrefabAndParent.h"

namespace ServiceViews {

// From now on `refresh` runs on that event, whenever the view is shown.
template <class Refresh>
void WhileShown(engine::Component& view, EEvent event, Refresh refresh) {
    const auto handler = [&view, refresh](int, const EventArgs&) {
        if (view.ActiveAndEnabled()) refresh();
    };
    EventManager::AddStaticHandler({&view, handler}, {event});
}

// A row for each record, filled by `fill(row, record)`. Rows are made when they are first needed, and hidden when they
// are left over.
template <class Row, class Records, class Fill>
void ShowRows(const UI::PrefabAndParent& maker, std::vector<engine::Ref<Row>>& rows, const Records& records,
              Fill fill) {
    std::erase(rows, nullptr);
    std::size_t used = 0;
    for (const auto& record : records) {
        if (!record) continue;
        Row& row = maker.At(rows, used++);
        row.Owner().SetActive(true);
        fill(row, record);
    }
    maker.HideFrom(rows, used);
}

// Of these objects or components, only the one at that place is shown.
template <class Part>
void ShowOnly(const std::vector<engine::Ref<Part>>& parts, auto place) {
    for (int i = 0; i < std::ssize(parts); ++i)
        if (parts[i]) parts[i]->SetActive(i == static_cast<int>(place));
}
// The same for what stands for "not yet", "ready" and "done".
void ShowOnly(std::initializer_list<engine::SceneObject*> objects, auto place) {
    ShowOnly(std::vector<engine::Ref<engine::SceneObject>>(objects.begin(), objects.end()), place);
}

}  // namespace ServiceViews
