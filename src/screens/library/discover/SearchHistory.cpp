/*
 * Shows search words as chips in rows, and ranked books as entries. SearchHistory::Refresh fills
 * the chips, has them placed in the rows and then lets Layout count the used rows, set the height
 * and report it through onValueChanged. The button flips active and repeats the placing and Layout
 * with the childs of the last Refresh. A tapped chip passes its text to onSearch, while a ranked
 * entry asks BookLogic for its book.
 */
#include "screens/library/discover/SearchHistory.h"

#include <algorithm>
#include <cmath>

#include "services/books/BookLogic.h"
#include "ui/lists/UILayoutUtils.h"

namespace {
constexpr float kChipGap = 20;
}

void ItemSearch::Refresh(const std::string& text, int minWidth, int maxWidth) {
    content = text;
    txt_value->SetLiteral(text);
    SetActive(true);
    if (!layout) return;
    // With space 40 and limits 100 and 380, a text of 130.2 gives 131 + 40 = 171 and is centred;
    // one of 30 gives 70 and is raised to 100; one of 360 gives 400, is held at 380 and aligned
    // left.
    const float width = std::ceil(txt_value->PreferredWidth()) + space, most = static_cast<float>(maxWidth);
    txt_value->SetAlign(width < most ? engine::TextAlign::Center : engine::TextAlign::Left);
    (target ? *target : Transform())
        .SetSize(engine::Axis::Horizontal, std::max(static_cast<float>(minWidth), std::min(width, most)));
}

void ItemSearch::OnClick() {
    // The handler gets a copy, since it may lead to a Refresh of this very chip, which overwrites
    // content.
    if (!content.empty()) onSearch(std::string(content));
}

void ItemSearchPro::Refresh(const std::shared_ptr<BookRankInformation>& entry) {
    if (!entry) return;
    m_data = entry;
    Refresh(entry->name, kLeastWidth, kMostWidth);
    txt_number->SetText(std::to_string(entry->number));
    sign_up->SetActive(entry->status == Trend::Up);
    sign_down->SetActive(entry->status == Trend::Down);
    sign_hot->SetActive(entry->isHot);
    sign_new->SetActive(entry->isNew);
}

void ItemSearchPro::OnClick() {
    if (m_data) BookLogic::Instance->RequestBookDetail(m_data->ID, false);
}

// --- SearchHistory

void SearchHistory::OnCreate() {
    if (button) button->onClick.Add(this, &SearchHistory::OnClick);
}

void SearchHistory::Init(bool expanded) {
    active = expanded;
    SetActive(expanded);
}

void SearchHistory::SetActive(bool expanded) {
    // Even places are on while the list is expanded, odd ones while it is collapsed.
    for (std::size_t i = 0; i < states.size(); ++i)
        if (states[i]) states[i]->SetActive((i % 2 == 1) != expanded);
}

void SearchHistory::Refresh(const std::vector<std::string>& texts) {
    childs.clear();
    for (const std::string& text : texts) {
        ItemSearch& chip = prefab.At(items, childs.size());
        chip.onSearch = onSearch;
        chip.Refresh(text, ItemSearch::kLeastWidth, ItemSearch::kMostWidth);
        childs.push_back(chip.Transform());
    }
    prefab.HideFrom(items, texts.size());
    if (empty) empty->SetActive(texts.empty());
    end ? LayoutTail() : UILayoutUtils::Horizontal(parents, childs, kChipGap);
    Layout();
}

void SearchHistory::OnClick() {
    Init(!active);
    LayoutTail();
    Layout();
}

void SearchHistory::LayoutTail() {
    if (!end || !button) return;
    if (active)
        UILayoutUtils::HorizontalToEnd(parents, childs, button->Transform(), kChipGap);
    else
        UILayoutUtils::HorizontalToBreak(parents, childs, button->Transform(), 1, kChipGap);
}

void SearchHistory::Layout() {
    // Counts by the children and not by the rows' own state, because a collapsed list has switched
    // rows off further down although they hold chips.
    int rows = static_cast<int>(std::ranges::count_if(parents, [](const auto& row) {
        return std::ranges::any_of(row->Owner().Children(), &engine::SceneObject::ActiveSelf);
    }));
    if (!active) rows = std::min(rows, hold);
    if (empty) rows = std::max(rows, 1);  // the room for what it says then
    for (int i = 0; i < std::ssize(parents); ++i) parents[i]->Owner().SetActive(i < rows || active);
    // With min 20, CellSize 60 and CellSpace 10, five used rows take 20 + 300 + 40 = 360 when
    // expanded; collapsed with hold 2 they take 20 + 120 + 10 = 150. The max keeps zero rows from
    // subtracting a gap.
    height = min + CellSize * static_cast<float>(rows) + CellSpace * static_cast<float>(std::max(0, rows - 1));
    Box().SetSize(engine::Axis::Vertical, height);
    onValueChanged();
}

CLASS_MEMBERS(ItemSearch, ItemBase, layout, target, space, content, onSearch, Refresh, OnClick)
CLASS_MEMBERS(ItemSearchPro, ItemSearch, m_data, OVERLOAD(Refresh, void(const std::shared_ptr<BookRankInformation>&)))
CLASS_MEMBERS(SearchHistory, engine::Component, CellSize, CellSpace, min, target, hold, end, active, height, items,
              childs, onValueChanged, onSearch, Init, Refresh, OnClick, SetActive, Reset, Layout, LayoutTail,
              SetPosition, PROPERTY(Height))
