#pragma once

// The end of a book, or of as much of it as is out: thanks, a book to read next, and the way to a comment.

#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"
#include "ui/UICtrlBase.h"

class CtrlBookCompleted;
class ItemLabel;

ENUM_TYPE(ECompletedType, MaxChapter = 0, BookEnd = 1)

class UIBookCompleted : public UIBase {
    CLASS_TYPE(UIBookCompleted)
    CLASS_FIELDS((engine::Ref<engine::Button>, btnBack, btnRecommit),
                 (engine::Ref<engine::Label>, textBookCompleted, textTitle),
                 (engine::Ref<engine::RectTransform>, awardBookPanel, bookCompletedPanel),
                 (engine::Ref<ItemLabel>, textCategories1, textCategories2), (engine::Ref<engine::Image>, imageCover))

public:
    core::Ref<CtrlBookCompleted> ctrl;

    bool Init() override;
    void UpdateUI() override;
    void ShowBookInfo();
    void OnClickBack();
    void OnClickReadAwardBook();
    void OnClickRecommit();

private:
    void SlideCoverIn();
};

class CtrlBookCompleted : public UI::UICtrlBase {
    CLASS_TYPE(CtrlBookCompleted)

public:
    ECompletedType completedType = ECompletedType::MaxChapter;
    bool isHasAchievement = false;
    std::string bookId;  // to be read next; may be empty
    engine::Ref<UIBookCompleted> ui;

    void OnCreated(core::Object* view) override;
    void ShowBeforeUpdate() override;
};
