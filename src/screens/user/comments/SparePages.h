#pragma once

// Two empty pages that only scripts open: the app itself shows favourites as a list of books, and likes among the
// interactions.

#include "engine/ui/Controls.h"
#include "ui/UICtrlBase.h"
#include "ui/lists/PrefabAndParent.h"

class UISparePage : public UIBase {
    CLASS_TYPE(UISparePage)
    CLASS_FIELDS((UI::PrefabAndParent, prefab), (engine::Ref<engine::Button>, backBtn))

public:
    void Refresh() {}

protected:
    void OnCreate() override;
};

class UIUserCollect : public UISparePage {
    CLASS_TYPE(UIUserCollect)

public:
    void OnClickClose() override;
};

class UIUserGiveLike : public UISparePage {
    CLASS_TYPE(UIUserGiveLike)

public:
    void OnClickClose() override;
};

class CtrlUserCollect : public UI::UICtrlBase {
    CLASS_TYPE(CtrlUserCollect)

public:
    engine::Ref<UIUserCollect> view;
    void OnCreated(core::Object* view) override { KeepView(this->view, view); }
};

class CtrlUserGiveLike : public UI::UICtrlBase {
    CLASS_TYPE(CtrlUserGiveLike)

public:
    engine::Ref<UIUserGiveLike> view;
    void OnCreated(core::Object* view) override { KeepView(this->view, view); }
};
