#pragma once

// The chapter was rewritten since the reader began it: start the new version, or finish the old one?

#include "engine/ui/Controls.h"
#include "ui/UICtrlBase.h"

class UIConfirmChapterVersion : public UIBase {
    CLASS_TYPE(UIConfirmChapterVersion)
    CLASS_FIELDS((engine::Ref<engine::Button>, resteBtn, continueBtn, closeBtn))

public:
    void ResetChapterReasonCheckVersion();
    void ContinuePlayOldChapter();
    void CloseUI();

protected:
    void OnCreate() override;
};

class CtrlConfirmChapterVersion : public UI::UICtrlBase {
    CLASS_TYPE(CtrlConfirmChapterVersion)

public:
    engine::Ref<UIConfirmChapterVersion> ui;

    void OnCreated(core::Object* view) override { KeepView(ui, view); }
};
