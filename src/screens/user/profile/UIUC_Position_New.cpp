/*
 * Shows regions in two lists, countries and the states of an opened country, and requests the
 * chosen one as the new position. GetCountriesData sorts the entries of a text resource into
 * countries, featured countries and states; Show then turns the countries into blocks, and a tap
 * on one may open its states the same way. Each list has its own vector of blocks, which the row
 * callbacks read by index, so blocks and row count must change together.
 */
#include "screens/user/profile/UIUC_Position_New.h"

#include "core/Log.h"
#include "engine/ui/LayoutGroup.h"
#include "net/account/ProfileLogic.h"
#include "resource/ResourceManager.h"
#include "ui/UIManager.h"

namespace {

// Names are compared exactly, and the last two hold a no-break space: an entry written with an
// ordinary space would not match.
constexpr std::string_view kFeaturedCountries[] = {
    "Australia", "France", "Germany", "Italy", "United\u00A0States", "United\u00A0Kingdom"};

// Empty when the text is missing or broken.
AreaList ReadAreas() {
    AreaList areas;
    const Resource::TextRef text = Resource::ResourceManager::LoadTextRes("const", "areaInfos");
    if (!text) return areas;
    try {
        const core::Json list = core::Json::Parse(text->text);
        for (const core::Json& each : list.Items())
            areas.push_back({each.GetInt("ID"), each.GetInt("parentID"), each.GetInt("grade"), each.GetText("name"),
                             each.GetText("group"), each.GetInt("childCount")});
    } catch (const std::exception& error) {
        core::Log::Error("The list of regions cannot be read: {}", error.what());
    }
    return areas;
}

}  // namespace

void UIUC_Position_New::OnCreate() {
    UIBase::OnCreate();
    brn_back->onClick.Add(this, &UIUC_Position_New::OnClickBack);
    brn_close->onClick.Add(this, [this] { OnClickClose(); });
    Connect(*parent);
    Connect(*secondParent);
    GetCountriesData();
}

// Clears the results first, since the loop appends and a second call would double each entry.
// Featured countries stand in list_countries too, and keep the order of the resource, not that of
// kFeaturedCountries.
void UIUC_Position_New::GetCountriesData() {
    list_areInfo = ReadAreas();
    list_countries.clear();
    list_otherInfo.clear();
    dic_states.clear();
    for (const AreaInfo& area : list_areInfo) {
        if (area.grade == AreaInfo::kState) dic_states[area.parentID].push_back(area);
        if (area.grade != AreaInfo::kCountry) continue;
        list_countries.push_back(area);
        if (std::ranges::count(kFeaturedCountries, area.name)) list_otherInfo.push_back(area);
    }
}

void UIUC_Position_New::Show() {
    UIBase::Show();
    OnClickBack();
    GetCountriesAreaData();
}

// --- The lists

VirtualRows& UIUC_Position_New::RowsOf(const engine::RectTransform& list) {
    auto* const rows = list.Owner().GetInParents<VirtualRows>();
    if (!rows) throw std::invalid_argument("\"" + list.Name() + "\" is no list of regions");
    return *rows;
}

// The callbacks keep a reference to the vector itself, not a copy, so later blocks are seen
// without connecting again. Kind 0 is the "None" row and kind 1 a group; make receives the same
// number and picks the prefab by it.
void UIUC_Position_New::Connect(engine::RectTransform& list) {
    VirtualRows& rows = RowsOf(list);
    const std::vector<Block>& blocks = BlocksOf(list);
    rows.kindOf = {this, [&blocks](int index) { return static_cast<int>(blocks.at(index).kind != Block::None); }};
    rows.make = {this, [this](int isGroup) { return (isGroup ? prefab_group : prefab_area).Create(); }};
    rows.fill = {this, [this, &blocks](engine::SceneObject& row, int index) { return Fill(row, blocks.at(index)); }};
}

float UIUC_Position_New::Fill(engine::SceneObject& row, const Block& block) {
    const auto listenTo = [this](auto& item) {
        item.Select = {this, &UIUC_Position_New::OnClickSelect};
        item.Forward = {this, &UIUC_Position_New::OnClickFoward};
    };
    if (auto* const none = row.Get<ItemArea>()) {
        listenTo(*none);
        none->Empty("None");
    } else if (auto* const group = row.Get<ItemAreaGroup>()) {
        listenTo(*group);
        group->Refresh(block.areas, block.kind == Block::Featured);
    }
    // The height returned below depends on the new content, so the layout is rebuilt before it is
    // measured.
    if (auto* const column = row.Get<engine::LayoutGroup>()) column->RebuildNow();
    return row.Transform().Height();
}

void UIUC_Position_New::Append(engine::RectTransform& list, std::vector<Block> blocks) {
    VirtualRows& rows = RowsOf(list);
    std::ranges::move(blocks, std::back_inserter(BlocksOf(list)));
    // The blocks are in place before the rows hear of them, because the callbacks use at() and
    // would throw for a missing index. Moving the elements out leaves the size of the source
    // vector as it was, so it still gives the right count.
    rows.Append(static_cast<int>(blocks.size()));
}

void UIUC_Position_New::ClearArea(engine::RectTransform& list) {
    // The reverse order of Append: the rows go first, while their blocks still exist.
    RowsOf(list).Reload(0);
    BlocksOf(list).clear();
}

void UIUC_Position_New::GetCountriesAreaData() {
    ClearArea(*parent);
    Append(*parent, {{Block::None, {}}});
    LoadOtherArea();
    LoadArea(list_countries, *parent);
}

void UIUC_Position_New::LoadOtherArea() {
    if (!list_otherInfo.empty()) Append(*parent, {{Block::Featured, list_otherInfo}});
}

void UIUC_Position_New::LoadArea(const AreaList& areas, engine::RectTransform& list) {
    std::vector<Block> blocks;
    for (const AreaInfo& area : areas) {
        // Compares with the last block only, so the areas must come ordered by group: groups A, A,
        // B give two blocks, but A, B, A give three. A block gets its first area at once, which
        // keeps back() valid.
        if (blocks.empty() || blocks.back().areas.back().group != area.group) blocks.push_back({Block::Letter, {}});
        blocks.back().areas.push_back(area);
    }
    Append(list, std::move(blocks));
}

void UIUC_Position_New::OpenSecond() {
    txt_SecondPosText->SetLiteral(selectName);
    second_Panel->SetActive(true);
    // A country without states has no entry here; the panel then opens with its title and the list
    // as it was left.
    if (const auto states = dic_states.find(selectId); states != dic_states.end()) {
        ClearArea(*secondParent);
        LoadArea(states->second, *secondParent);
    }
}

// --- Taps

void UIUC_Position_New::OnClickFoward(int id, const std::string& name) {
    selectId = id;
    selectName = name;
    key.push_back(id);
    OpenSecond();
}

void UIUC_Position_New::OnClickSelect(int, const std::string& name) {
    core::Log::Info("选择了某个区域：{}", name);
    // With "France" open, a tap on "Paris" gives "France-Paris"; with nothing open, a tap on
    // "Italy" gives "Italy". The request must precede OnClickClose, which empties selectName.
    selectName = selectName.empty() ? name : selectName + "-" + name;
    ProfileLogic::instance->Request(ChangeUserInfoType::Position, selectName);
    OnClickClose();
}

void UIUC_Position_New::OnClickBack() {
    second_Panel->SetActive(false);
    ClearArea(*secondParent);
    selectName.clear();
    if (!key.empty()) key.pop_back();
}

void UIUC_Position_New::OnClickClose() {
    OnClickBack();
    ClearArea(*parent);
    key.clear();
    UI::UIManager::instance->ClosePanel(UI::EUIPanel::UIViewEditPos);
}

CLASS_MEMBERS(UIUC_Position_New, UIBase, key, selectId, selectName, list_areInfo, list_otherInfo, list_countries,
              dic_states, GetCountriesData, GetCountriesAreaData, LoadOtherArea, LoadArea, ClearArea, OpenSecond,
              RefreshData, OnClickSelect, OnClickFoward, OnClickBack)
