#pragma once

// The end of a chapter: on to the next one, which may cost book tickets, or back to the books.

#include "app/time/Countdown.h"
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

protected:
    void OnFrame(float dt) override;

private:
    void ShowFavorite(int event = 0, const EventArgs& args = {});
};

class CtrlChapterCompleted : public UI::UICtrlBase {
    CLASS_TYPE(CtrlChapterCompleted)

public:
    bool isHasAchievement = false, isNextChapter = false;
    // --- The next chapter
    int bookTicketNum = 0;                  // its price
    Countdown bookDayPassTicketRemainTime;  // for which a day ticket opens it
    bool purchased = false;
    int nextChapterId = 0;
    int PriceNow() const { return purchased || bookDayPassTicketRemainTime > 0 ? 0 : bookTicketNum; }
    engine::Ref<UIChapterCompleted> ui;

    CtrlChapterCompleted();
    void OnCreated(core::Object* view) override;
    void ShowBeforeUpdate() override;
    void BuyDayPassTicketSuccess(int event, const EventArgs& args);

private:
    void TakeDetail(int event, const EventArgs& args);
    int TicketSeconds() const { return static_cast<int>(bookDayPassTicketRemainTime); }
    void SetTicketSeconds(int seconds) { bookDayPassTicketRemainTime = static_cast<float>(seconds); }
};

// Says in which chapters of the open book the choices cost nothing.
class UIChapterFree : public engine::Component {
    CLASS_TYPE(UIChapterFree)
    CLASS_FIELDS((engine::Ref<engine::Label>, chapterText))

protected:
    void OnEnable() override;
};
