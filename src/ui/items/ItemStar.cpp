/*
 * Shows a score counted in halves: 7 reads "3.5" and switches on the first seven of item_stars, so
 * each entry stands for half a star.
 */
#include "ui/items/ItemStar.h"

#include <fmt/core.h>

void ItemStar::Refresh(int score) {
    if (txt_score) txt_score->SetText(fmt::format("{:.1f}", static_cast<double>(score) * 0.5));
    for (std::size_t i = 0; i < item_stars.size(); ++i)
        if (item_stars[i]) item_stars[i]->SetActive(static_cast<int>(i) < score);
}

void ItemStar::SetActive(bool active) {
    engine::SceneObject& object = target ? *target : Owner();
    // An object that is already in the wanted state is not switched again.
    if (object.ActiveSelf() != active) object.SetActive(active);
}

CLASS_MEMBERS(ItemStar, engine::Component, target, Refresh, SetActive)
