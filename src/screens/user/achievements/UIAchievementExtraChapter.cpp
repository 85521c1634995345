/*
 * Fills the tab of extra chapters and the popup for a single one. The tab makes a row for each
 * chapter and gives it the popup's Refresh as callback, so a press on a row opens the popup with
 * that row's chapter. A press also requests the award when one is waiting.
 */
#include "screens/user/achievements/UIAchievementExtraChapter.h"

#include <fmt/core.h>

#include "screens/user/ServiceViews.h"
#include "services/books/BookLogic.h"

void ItemExtraChapter::Refresh(const ExtraChapterRef& shown) {
    chapter = shown;
    if (!chapter) return;
    progress = chapter->progress;
    txt_content->SetLiteral(chapter->description);
    // Progress runs from 0 to 1, so 0.5 is written as "50%"; the format drops needless zeros.
    txt_progress->SetText(fmt::format("{:g}%", progress * 100));
    slider_progress->SetValue(progress);
}

void ItemExtraChapter::OnClickChapter() {
    if (!chapter) return;
    if (chapter->status == TaskStatus::Available) BookLogic::Instance->RequestAchievementAward(chapter->ID);
    // Runs whatever the status is, so a locked chapter opens the popup too.
    callBack(chapter);
}

void ExtraChapterPopup::OnCreate() {
    btn_read->onClick.Add(this, &ExtraChapterPopup::OnClickRead);
    btn_reset->onClick.Add(this, &ExtraChapterPopup::OnClickReset);
    btn_close->onClick.Add(this, &ExtraChapterPopup::OnClickClose);
}

void ExtraChapterPopup::Refresh(ExtraChapterRef chapter) {
    if (!chapter) return;
    txt_chapterName->SetLiteral(chapter->title);
    // Progress decides between reading and complete, status between locked and open: half read and
    // available shows the read button and the chapter.
    btn_read->Owner().SetActive(chapter->progress < 1);
    btn_complete->Owner().SetActive(chapter->progress >= 1);
    view_lock->SetActive(chapter->status == TaskStatus::Undone);
    view_chapter->SetActive(chapter->status != TaskStatus::Undone);
    SetActive(true);
}

void ExtraChapterPopup::OnClickRead() { BookLogic::DisplayNotice("Notice_NoExtraChapters"); }

const std::vector<ExtraChapterRef>& UIAchievementExtraChapter::list() const {
    return BookLogic::Instance->bookAchievement->chapter;
}

void UIAchievementExtraChapter::Refresh() {
    ServiceViews::ShowRows(pap_item, items, list(), [this](ItemExtraChapter& row, const ExtraChapterRef& chapter) {
        // Set on every refresh, because rows are made only when needed and a new one has no
        // callback yet.
        row.callBack = {popup.Get(), &ExtraChapterPopup::Refresh};
        row.Refresh(chapter);
    });
}

CLASS_MEMBERS(ItemExtraChapter, engine::Component, callBack, chapter, progress, Refresh, OnClickChapter)
CLASS_MEMBERS(ExtraChapterPopup, engine::Component, Refresh, SetActive, OnClickRead, OnClickReset, OnClickClose)
CLASS_MEMBERS(UIAchievementExtraChapter, UI::UISubView, items, PROPERTY(list))
