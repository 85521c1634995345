/*
 * Fills region rows and passes their taps on: a group hands its Select and Forward to its rows,
 * which call them with the region's ID and name.
 */
#include "screens/user/profile/ItemArea.h"

void ItemArea::OnCreate() {
    btn_select->onClick.Add(this, &ItemArea::OnClickSelect);
    btn_forward->onClick.Add(this, &ItemArea::OnClickForward);
}

void ItemArea::Refresh(const AreaInfo& area) {
    SetActive(true);
    areaID = area.ID;
    areaName = area.name;
    txt_name->SetLiteral(area.name);
    // A region without children gets no arrow.
    Terminal(area.childCount == 0);
}

void ItemArea::Terminal(bool terminal) {
    btn_select->Owner().SetActive(true);
    btn_forward->Owner().SetActive(!terminal);
}

void ItemAreaGroup::Refresh(const AreaList& areas, bool isOther) {
    txt_group->SetLiteral(isOther ? "Other" : areas.empty() ? "" : areas.front().group);
    for (std::size_t i = 0; i < areas.size(); ++i) {
        ItemArea& row = prefab.At(list_area, i);
        row.Select = Select;
        row.Forward = Forward;
        row.Refresh(areas[i]);
        // The line separates a row from the one above, so the first has none.
        if (engine::SceneObject* const line = row.Owner().Child("line")) line->SetActive(i > 0);
    }
    // Rows of a longer list stay behind: after five areas, three leave rows 3 and 4 to hide.
    prefab.HideFrom(list_area, areas.size());
    SetActive(true);
}

CLASS_MEMBERS(AreaInfo, void, ID, parentID, grade, name, group, childCount)
CLASS_MEMBERS(ItemArea, engine::Component, Select, Forward, areaID, areaName, Refresh, Empty, Terminal, SetActive,
              OnClickSelect, OnClickForward)
CLASS_MEMBERS(ItemAreaGroup, engine::Component, Select, Forward, list_area, Refresh, SetActive)
