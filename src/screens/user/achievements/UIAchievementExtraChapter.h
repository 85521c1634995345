/*
 * Declares a tab that keeps its row components in items, and a box for a single chapter. A row
 * holds a shared reference to its chapter and hands one out through callBack, whose signature is
 * that of the box's Refresh, so the two can be joined without the tab in between. The box is shown
 * and hidden through its target object, and the tab's Default hides it.
 */
#pragma once

// The tab of extra chapters, and the box of one of them.

#include "services/books/records/BookAchievement.h"
#include "ui/UISubView.h"
#include "ui/effects/NumberText.h"
#include "ui/lists/PrefabAndParent.h"

using ExtraChapterRef = std::shared_ptr<ExtraChapterInfomation>;

class ItemExtraChapter : public engine::Component {
    CLASS_TYPE(ItemExtraChapter)
    CLASS_FIELDS((engine::Ref<engine::Label>, txt_content, txt_progress), (engine::Ref<SliderHelper>, slider_progress),
                 (engine::Ref<engine::Button>, btn_chapter))

public:
    core::Delegate<void(ExtraChapterRef)> callBack;
    ExtraChapterRef chapter;
    float progress = 0;

    void Refresh(const ExtraChapterRef& chapter);
    void OnClickChapter();

protected:
    // Hooked once at creation: in Refresh the handler would be added again each time the row is
    // given a chapter.
    void OnCreate() override { btn_chapter->onClick.Add(this, &ItemExtraChapter::OnClickChapter); }
};

class ExtraChapterPopup : public engine::Component {
    CLASS_TYPE(ExtraChapterPopup)
    CLASS_FIELDS((engine::Ref<engine::SceneObject>, target, view_chapter, view_lock),
                 (engine::Ref<engine::Label>, txt_chapterName),
                 (engine::Ref<engine::Button>, btn_read, btn_complete, btn_reset, btn_close))

public:
    void Refresh(ExtraChapterRef chapter);
    void SetActive(bool active) { target->SetActive(active); }
    // No message loads an extra chapter, so both say that it cannot be read.
    void OnClickRead();
    // Ends like a tap on read, so a change to OnClickRead changes both buttons.
    void OnClickReset() { OnClickRead(); }
    void OnClickClose() { SetActive(false); }

protected:
    void OnCreate() override;
};

class UIAchievementExtraChapter : public UI::UISubView {
    CLASS_TYPE(UIAchievementExtraChapter)
    CLASS_FIELDS((UI::PrefabAndParent, pap_item), (engine::Ref<ExtraChapterPopup>, popup))

public:
    std::vector<engine::Ref<ItemExtraChapter>> items;
    const std::vector<ExtraChapterRef>& list() const;

    void Init() override {}
    void Refresh() override;
    void Default() override { popup->SetActive(false); }
};
