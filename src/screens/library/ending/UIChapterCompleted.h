#pragma once

// The end of a chapter: on to the next one, which may cost book tickets, or back to the books.

#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"
#include "ui/UICtrlBase.h"

class CtrlChapterCompleted;
class UIAchievementTips;

class UIChapterCompleted : public UIBase {
    CLASS_TYPE(UIChapterCompleted)
    CLASS_FIELDS((engine::Ref<engine::Label>, txt_description, textBookTicketNum, textNextChapter),
                 (engine::Ref<engine::SceneObject>, obj_favorite, obj_achievement, obj_saved),
                 (engine::Ref<engine::Button>, btn_favorite, btnBack, btnContinue, btn_achievement),
                 (engine::Ref<engine::RectTransform>, bookTicketPanel, remainTimePanel),
                 (engine::Ref<UIAchievementTips>, achievementTips))

public:
    core::Ref<CtrlChapterCompleted> ctrl;
    int m_NeedBuyBookTicketNum = 0;  // what going on costs

    bool Init() override;
    void UpdateUI() override;
    void OnClickContinue();
    void OnClickBack();
    void OnClickAchievement();
    void OnClickFavorite();

private:
    void ShowFavorite(int event = 0, const EventArgs& args = {});
};

class CtrlChapterCompleted : public UI::UICtrlBase {
    CLASS_TYPE(CtrlChapterCompleted)

public:
    bool isHasAchievement = false, isNextChapter = false;
    // --- The next chapter
    int bookTicketNum = 0;                // its price
    int bookDayPassTicketRemainTime = 0;  // seconds for which a day ticket opens it
    bool purchased = false;
    int nextChapterId = 0;
    engine::Ref<UIChapterCompleted> ui;

    CtrlChapterCompleted();
    void OnCreated(core::Object* view) override;
    void ShowBeforeUpdate() override;
    void BuyDayPassTicketSuccess(int event, const EventArgs& args);

private:
    void TakeDetail(int event, const EventArgs& args);
};

// Says in which chapters of the open book the choices cost nothing.
class UIChapterFree : public engine::Component {
    CLASS_TYPE(UIChapterFree)
    CLASS_FIELDS((engine::Ref<engine::Label>, chapterText))

protected:
    void OnEnable() override;
};
