/*
 * Draws the deeds held by BookLogic as rows and turns a tap on a claimable one into an award
 * request. The tab first sorts the service's own list, then fills the rows, and each row fills its
 * reward cells. A claim travels back from the row through callBack to the tab and on to BookLogic.
 */
#include "screens/user/achievements/UIAchievementOther.h"

#include "app/helpers/Extensions.h"
#include "screens/user/ServiceViews.h"
#include "services/books/BookLogic.h"
#include "ui/touch/ButtonAnim.h"

void ItemAchievement::OnCreate() {
    // Of the three state buttons only this one is wired, so an undone or completed deed cannot be
    // claimed by a tap.
    btn_get->onClick.Add(this, &ItemAchievement::OnClick);
    Extensions::AddButtonAnim(*btn_get, ButtonAnimType::Scale);
}

void ItemAchievement::Refresh(const DeedRef& shown) {
    achievement = shown;
    if (!achievement) return;
    txt_content->SetLiteral(achievement->description);
    const auto rewards = RewardInformation::CurrencyToList(achievement->diamond, achievement->bookcoupons);
    ServiceViews::ShowRows(prefab, items, rewards, [this](ItemPropAchievement& cell, const ItemRef& reward) {
        cell.Refresh(*reward);
        cell.UpdateStatus(static_cast<int>(achievement->status));
    });
    // The status picks the object by its place in the list, so this order must follow TaskStatus.
    ServiceViews::ShowOnly({&btn_undone->Owner(), &btn_get->Owner(), &btn_completed->Owner()}, achievement->status);
    SetActive(true);
}

void ItemAchievement::OnClick() {
    if (achievement) callBack(achievement->ID);
}

const std::vector<DeedRef>& UIAchievementOther::list() const {
    return BookLogic::Instance->bookAchievement->achievement;
}

void UIAchievementOther::Refresh() {
    BookAchievement& reached = *BookLogic::Instance->bookAchievement;
    // Nulls go first, because the sort key below dereferences each deed.
    std::erase(reached.achievement, nullptr);
    std::ranges::stable_sort(reached.achievement, {}, [](const DeedRef& deed) {
        // False sorts before true, which puts claimable deeds on top; the rest go by status, then
        // ID. Available 5, undone 3 and received 1 come out in that order.
        return std::tuple(deed->status != TaskStatus::Available, deed->status, deed->ID);
    });
    ServiceViews::ShowRows(pap_item, items, list(), [this](ItemAchievement& row, const DeedRef& deed) {
        row.callBack = {this, &UIAchievementOther::OnClickAchievement};
        row.Refresh(deed);
    });
    // An empty list counts as having no deeds only once the record is known; until then nothing is
    // claimed about it.
    empty->SetActive(reached.known && list().empty());
    if (clip) clip->Compute();
}

void UIAchievementOther::OnClickAchievement(int ID) { BookLogic::Instance->RequestAchievementAward(ID); }

CLASS_MEMBERS(ItemAchievement, ItemBase, callBack, achievement, items, Refresh, OnClick)
CLASS_MEMBERS(UIAchievementOther, UI::UISubView, items, PROPERTY(list), OnClickAchievement)
