#pragma once
// The home screen: four tabs, and above them the ways to the quick menu and the activities, and the book advert. It is
// made anew after each book.

#include "engine/ui/Controls.h"
#include "ui/UICtrlBase.h"
#include "ui/UISubView.h"

class UIMain : public UIBase {
    CLASS_TYPE(UIMain)
    CLASS_FIELDS((std::vector<engine::Ref<engine::Toggle>>, menu), (std::vector<engine::Ref<UI::UISubView>>, view),
                 (engine::Ref<engine::Button>, btn_quick, btn_activity),
                 (engine::Ref<engine::SceneObject>, activity, bookAd, money))

public:
    enum Tab { kToday, kBooks, kExplore, kMe };

    static inline int Index = kBooks;  // the tab that it shows next
    int currentIndex = -1;

    bool Init() override;
    void Refresh();
    void SwitchView(int index);
    int GetCurrentIndex() const { return currentIndex; }
    void SetActiveActivity(bool active);

    void OpenBookAd();
    void HideBookAd();
    void ShakeBookAd();

    void RefreshUserData(int event, const EventArgs& args);
    void RefreshButtonActivity(int, const EventArgs&) { SetActiveActivity(true); }

protected:
    void OnCreate() override;
    void OnStart() override;

private:
    int WantedTab() const;
    void OnTab(int index);
    void OnClickActivity();
};

class CtrlMain : public UI::UICtrlBase {
    CLASS_TYPE(CtrlMain)

public:
    engine::Ref<UIMain> view;

    int GetCurrentIndex() const { return view ? view->currentIndex : -1; }
    void OpenBookAd();
    void HideBookAd();
    void ShakeBookAd();

    void OnCreated(core::Object* made) override { KeepView(view, made); }
    void ShowAfterUpdate() override;
};
