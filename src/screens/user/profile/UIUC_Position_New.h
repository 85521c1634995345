#pragma once

// The region picker: countries, and above them the states of the one that was opened. Of each list only the blocks in
// view exist.

#include <map>

#include "screens/user/profile/ItemArea.h"
#include "ui/UIBase.h"
#include "ui/lists/VirtualRows.h"

class UIUC_Position_New : public UIBase {
    CLASS_TYPE(UIUC_Position_New)
    CLASS_FIELDS((UI::PrefabAndParent, prefab_area, prefab_group), (engine::Ref<engine::SceneObject>, second_Panel),
                 (engine::Ref<engine::Label>, txt_SecondPosText),
                 (engine::Ref<engine::RectTransform>, secondParent, parent),  // each is the content of a VirtualRows
                 (engine::Ref<engine::Button>, brn_back, brn_close), (engine::Ref<VirtualRows>, layout))

public:
    std::vector<int> key;  // ids of what was opened
    int selectId = 0;
    std::string selectName;                                 // the country whose states are open; empty: none
    AreaList list_areInfo, list_otherInfo, list_countries;  // all entries, the featured countries, all countries
    std::map<int, AreaList> dic_states;                     // by their country's id

    void GetCountriesData();
    void Show() override;

    // --- These add to a list
    void GetCountriesAreaData();
    void LoadOtherArea();
    void LoadArea(const AreaList& areas, engine::RectTransform& list);  // a block for each run of one heading
    void ClearArea(engine::RectTransform& list);

    void OpenSecond();
    void RefreshData() { RowsOf(*secondParent).Refill(); }

    void OnClickSelect(int id, const std::string& name);
    void OnClickFoward(int id, const std::string& name);
    void OnClickBack();
    void OnClickClose() override;

protected:
    void OnCreate() override;

private:
    struct Block {
        enum Kind { None, Featured, Letter } kind;
        AreaList areas;
    };
    static VirtualRows& RowsOf(const engine::RectTransform& list);
    std::vector<Block>& BlocksOf(const engine::RectTransform& list) { return &list == parent.Get() ? first : second; }
    void Connect(engine::RectTransform& list);
    void Append(engine::RectTransform& list, std::vector<Block> blocks);
    float Fill(engine::SceneObject& row, const Block& block);

    std::vector<Block> first, second;
};
