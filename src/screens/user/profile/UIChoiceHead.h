#pragma once

// The reader picks one of the app's faces. Going back keeps the choice.

#include "engine/ui/Controls.h"
#include "ui/UIBase.h"
#include "ui/lists/PrefabAndParent.h"

class UIChoiceHead : public UIBase {
    CLASS_TYPE(UIChoiceHead)
    CLASS_FIELDS((engine::Ref<engine::Image>, img_head), (engine::Ref<engine::Button>, btn_back, btn_rest),
                 (engine::Ref<engine::Toggle>, womanToggle, manToggle),
                 (engine::Ref<engine::RectTransform>, headParent),
                 (UI::PrefabAndParent, headItem))  // a picture and a button; its first child marks it as chosen

public:
    engine::SpriteRef oldSprite;  // the head that the reader came with
    std::vector<engine::SpriteRef> womanSpritesList, manSpritesList;
    int womanCount = 0, manCount = 0;
    std::string currentChoice;
    int choiceIndex = 0, lastIndex = -1;  // the face that was tapped, and the one with the mark

    bool Init() override;
    void LoadSprite();
    void Refresh();
    void LoadHeadBySex(int index);  // 0: women, 1: men

    void OnWomanToggleClick(bool on);
    void OnManToggleClick(bool on);
    void OnChoiceHead();
    void OnClick_Rest();
    void OnClickClose() override;

protected:
    void OnStart() override;

private:
    void AddFace();
    void MarkChoice();

    std::vector<engine::Ref<engine::Image>> faces;
};
