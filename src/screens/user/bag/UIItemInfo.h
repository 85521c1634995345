#pragma once

// An item of the bag: what it is, what it holds, and how many of them to use.

#include "engine/ui/InputField.h"
#include "services/items/ItemData.h"
#include "ui/UICtrlBase.h"
#include "ui/touch/ButtonExtension.h"

class UIItemInfo : public UIBase {
    CLASS_TYPE(UIItemInfo)
    CLASS_FIELDS((engine::Ref<engine::Image>, img_icon), (engine::Ref<engine::Label>, nameText, countText, introText),
                 (engine::Ref<engine::InputField>, valueInput), (engine::Ref<ButtonExtension>, addBtn, subtractBtn),
                 (engine::Ref<engine::Button>, useBtn, closeBtn),
                 (engine::Ref<engine::SceneObject>, giftObj, obj_use),  // the first child of giftObj is copied
                 (engine::Ref<engine::RectTransform>, content))

public:
    std::vector<ItemRef> itemDatas;
    bool showGiftImg = false;
    float useHight = 700, noUseHight = 520;

    void Refresh(const std::vector<ItemRef>& group);
    void OnClickUse();
    void OnClickClose() override;

    // --- The amount
    int limitCount = 0, currentCount = 1;
    float pressTime = 0;   // since the last step of a long press
    int changeCount = 10;  // such a step
    void OnClickAdd() { SetAmount(currentCount + std::int64_t{1}); }
    void OnClickSubtract() { SetAmount(currentCount - std::int64_t{1}); }
    void OnAddBtnPress() { PressChangeValue(true); }
    void OnSubtractBtnPress() { PressChangeValue(false); }
    void PressChangeValue(bool isAdd);
    void OnEndEdit(const std::string& text);

protected:
    void OnCreate() override;

private:
    void SetAmount(std::int64_t amount);
    void ShowGifts(const std::vector<ItemRef>& gifts);
};

class CtrlItemInfo : public UI::UICtrlBase {
    CLASS_TYPE(CtrlItemInfo)

public:
    engine::Ref<UIItemInfo> view;
    std::vector<ItemRef> itemDatas;

    void OnCreated(core::Object* view) override { KeepView(this->view, view); }
    void ShowBeforeUpdate() override;
};
