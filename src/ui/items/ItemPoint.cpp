/*
 * Shows one point for each page and marks the current one by size and colour. Show numbers the
 * points and hides those left over, but does not mark one, so Select has to follow it.
 */
#include "ui/items/ItemPoint.h"

void ItemPoint::OnCreate() {
    // What the layout has set is kept; only empty references fall back to its own object.
    if (!self) self = &Owner();
    if (!rect) rect = &Transform();
    if (button) button->onClick.Add(this, &ItemPoint::OnClick);
}

void ItemPoint::Refresh(int selected) {
    (rect ? *rect : Transform()).SetSize(index == selected ? sizeSelect : sizeDefault);
    if (point) point->SetColor(index == selected ? colorSelect : colorDefault);
}

void ItemPoint::Show(Points& points, const UI::PrefabAndParent& prefab, std::size_t pages) {
    for (std::size_t page = 0; page < pages; ++page) {
        ItemPoint& each = prefab.At(points, page);
        each.Init(static_cast<int>(page));
        each.SetActive(true);
    }
    prefab.HideFrom(points, pages);
}

// A page that no point has, such as -1, leaves them all in their default look.
void ItemPoint::Select(const Points& points, int page) {
    for (const auto& each : points) each->Refresh(page);
}

CLASS_MEMBERS(ItemPoint, engine::Component, self, rect, point, button, sizeDefault, sizeSelect, colorDefault,
              colorSelect, callBack, index, Init, Refresh, SetActive, OnClick)
