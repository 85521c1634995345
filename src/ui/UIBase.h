#pragma once

// The view of a panel: the component on the root of its layout. It shows and reports taps; what it shows comes from its
// controller (UICtrlBase.h).
//
//     class UIMail : public UIBase {
//         CLASS_TYPE(UIMail)
//         CLASS_FIELDS((Ref<Label>, txt_title), (Ref<Button>, btn_close))     // filled by the layout UIMail.xml
//     public:
//         void Refresh(const MailInformation& mail);
//         void OnClickClose() override;
//     };

#include <vector>

#include "engine/scene/SceneObject.h"
#include "hotfix/ScriptComponentBase.h"
#include "ui/EUIPanel.h"

class UIBase : public HotFix::ScriptComponentBase {
    CLASS_TYPE(UIBase)

public:
    // --- Set by the layout: panel.layer="Top" showType="JellyElasticity"
    UI::PanelType panelType = UI::PanelType::Base;  // the layer on which it lies
    UI::UIShowType showType = UI::UIShowType::Null;
    engine::Ref<engine::RectTransform> animationContent;  // what show types 4 to 6 move; the child "Content" if not set
    int order = 0;                                        // among the views of one layer
    bool fadesOut = false;                                // what was seen of it fades when it is closed

    std::string scriptLocalPath() const override;

    // Once, when the view was made and before it is shown for the first time.
    virtual bool Init();
    virtual void Remove() {}
    // Both tell the controller, at once, and may run again for a view that is shown already.
    virtual void Show();
    virtual void Hide();
    virtual void UpdateUI() {}
    virtual void Toggle();
    virtual void Reset();
    virtual void ShowData(const std::vector<core::Any>& args);
    virtual void OnClick(engine::SceneObject* object);
    virtual void OnValueChanged(engine::SceneObject* object);
    virtual void OnSelectTap(engine::SceneObject* now, engine::SceneObject* before) {}
    virtual void ShowSelectUI(engine::SceneObject* object) {}
    virtual void HideSelectUI(engine::SceneObject* object) {}
    // What the close button does.
    virtual void OnClickClose() {}

    void SetActive(bool active);
    void FadeOut();  // before it is switched off or destroyed
    void OnClickDelegate(engine::SceneObject* object);
    // Puts the views of this layer into their order, this one above its equals.
    void DisplaySort();
    void SetParent(engine::SceneObject* parent);

private:
    double shownAt = 0;  // app time
};
