/*
 * Shows rows of paired names and marks what is struck out. UIEliminate::Refresh splits three
 * lists, works out a status for each row and hands it to the row's item, which switches its marks
 * and names. The pop-up is opened last, when all rows are up to date.
 */
#include "story/stage/props/games/UIEliminate.h"

#include <algorithm>

#include "app/helpers/Extensions.h"
#include "story/player/ZelGameScriptLogic.h"

namespace {

// A finished row stays Done whatever is chosen. Only a single number from 10 up means one name: 13
// gives (13 - 10) / 2 = 1, the second row, and is odd, so the right name. Otherwise the numbers
// are rows.
EliminateStatus StatusOfRow(int row, const std::vector<int>& done, const std::vector<int>& chosen) {
    constexpr int kFirstName = 10;
    if (Extensions::GetValueByIndex(done, row) == 1) return EliminateStatus::Done;
    if (chosen.size() != 1 || chosen[0] < kFirstName)
        return std::ranges::count(chosen, row) ? EliminateStatus::Eliminate : EliminateStatus::Idle;
    if ((chosen[0] - kFirstName) / 2 != row) return EliminateStatus::Idle;
    return chosen[0] % 2 == 0 ? EliminateStatus::EliminateLeft : EliminateStatus::EliminateRight;
}

}  // namespace

void ItemEliminate::People::Refresh(const std::string& value) {
    text->SetText(value.empty() ? defaultName : value);
    Owner().SetActive(!text->Text().empty());
}

void ItemEliminate::Refresh(int row, EliminateStatus status, const std::string& names) {
    index = row;
    // Idle is 0 and has no mark, so mark i belongs to status i + 1.
    for (std::size_t i = 0; i < animations.size(); ++i)
        if (animations[i]) animations[i]->SetActive(static_cast<int>(i) + 1 == static_cast<int>(status));
    const std::vector<std::string> pair = Extensions::ToStringList(names, '|');
    const auto take = [&](int side, std::string& kept) -> const std::string& {
        const std::string name = Extensions::GetValueByIndex(pair, side);
        // An empty side leaves `kept` alone, so a name given once survives later calls without
        // names.
        if (!name.empty()) kept = name == "name" ? ZelGameScriptLogic::GetDisplayName(name) : name;
        return kept;
    };
    left->Refresh(take(0, _left));
    right->Refresh(take(1, _right));
}

void UIEliminate::Refresh(const std::string& old, const std::string& now, const std::string& path) {
    const std::vector<int> done = Extensions::ToNumberList(old), chosen = Extensions::ToNumberList(now);
    const std::vector<std::string> names = Extensions::ToStringList(path, ',');
    int row = 0;
    for (const auto& item : items) {
        item->Refresh(row, StatusOfRow(row, done, chosen), Extensions::GetValueByIndex(names, row));
        ++row;
    }
    // Open takes a copy and stores it back, so the callback from Init is kept.
    Open(m_Action);
}

CLASS_MEMBERS(ItemEliminate::People, engine::Component, NAMED(name, &Self::defaultName), Refresh)
CLASS_MEMBERS(EliminatePeople, ItemEliminate::People)
CLASS_MEMBERS(ItemEliminate, engine::Component, index, _left, _right, Refresh)
CLASS_MEMBERS(UIEliminate, StoryPopUp, NAMED(callback, &UIEliminate::m_Action), OVERLOAD(Init, void(Callback)), Refresh,
              OnClickClose)
