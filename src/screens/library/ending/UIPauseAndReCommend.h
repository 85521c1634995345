#pragma once

// "Leave this story?", and above it another book when there is one to offer.

#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"
#include "ui/popups/UIMessageBox.h"

class BookInformation;
class CtrlPauseAndReCommend;
class ItemLabel;
class ItemStar;

class UIPauseAndReCommend : public UIBase {
    CLASS_TYPE(UIPauseAndReCommend)
    CLASS_FIELDS((engine::Ref<engine::Button>, noBtn, yesBtn, noBtn2, yesBtn2, recommendBGBtn, recommendPlayBtn),
                 (engine::Ref<engine::SceneObject>, recommendPanel, pausePanel),
                 (engine::Ref<engine::Image>, recommendImage),
                 (engine::Ref<engine::Label>, bookTitle, titleText, contentText, tipsText),
                 (engine::Ref<ItemStar>, itemStar), (engine::Ref<ItemLabel>, itemLabel1, itemLabel2))

public:
    static inline int s_ShowCount = 0;  // today, before this one
    std::vector<std::string> tipsList;  // one of them stands above the book
    core::Ref<CtrlPauseAndReCommend> ctrl;
    UI::MessageInfomation m_Infomation;

    bool Init() override;
    void Show() override;
    void UpdateUI() override;
    void OnClickNoButton();
    void OnClickYesButton();
    void OnClickRecommend();

protected:
    void OnFrame(float dt) override;

private:
    void RevealBook(const BookInformation& book, bool shown);

    float waited = 0;  // seconds, for the picture
};

class CtrlPauseAndReCommend : public UI::UICtrlBase {
    CLASS_TYPE(CtrlPauseAndReCommend)

public:
    std::string awardBookId;  // that is offered; may be empty
    engine::Ref<UIPauseAndReCommend> ui;

    void OnCreated(core::Object* view) override;
    void ShowBeforeUpdate() override;
};
