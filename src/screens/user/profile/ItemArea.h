#pragma once

// The rows of the region picker.

#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"
#include "ui/lists/PrefabAndParent.h"

// An entry of the text "areaInfos", which tools/regions.py writes.
struct AreaInfo {
    STRUCT_TYPE(AreaInfo)
    enum Grade { kCountry = 2, kState = 3 };

    int ID = 0, parentID = 0, grade = 0;
    std::string name, group;  // `group`: the heading that it is listed under
    int childCount = 0;
};
using AreaList = std::vector<AreaInfo>;
using AreaAction = core::Delegate<void(int id, const std::string& name)>;

// The row chooses its region; its arrow leads to a country's states.
class ItemArea : public engine::Component {
    CLASS_TYPE(ItemArea)
    CLASS_FIELDS((engine::Ref<engine::SceneObject>, target), (engine::Ref<engine::Label>, txt_name),
                 (engine::Ref<engine::Button>, btn_select, btn_forward))

public:
    AreaAction Select, Forward;
    int areaID = 0;
    std::string areaName;

    void Refresh(const AreaInfo& area);
    void Empty(const std::string& name) { Refresh({.ID = -1, .name = name, .group = {}}); }  // no region at all
    void Terminal(bool terminal);                                                            // nothing lies below it
    void SetActive(bool active) { target->SetActive(active); }

    void OnClickSelect() { Select(areaID, std::string(areaName)); }
    void OnClickForward() { Forward(areaID, std::string(areaName)); }

protected:
    void OnCreate() override;
};

// The rows under one heading.
class ItemAreaGroup : public engine::Component {
    CLASS_TYPE(ItemAreaGroup)
    CLASS_FIELDS((engine::Ref<engine::SceneObject>, target), (UI::PrefabAndParent, prefab),
                 (engine::Ref<engine::RectTransform>, parent), (engine::Ref<engine::Label>, txt_group))

public:
    AreaAction Select, Forward;  // for its rows
    std::vector<engine::Ref<ItemArea>> list_area;

    void Refresh(const AreaList& areas, bool isOther);
    void SetActive(bool active) { target->SetActive(active); }
};
