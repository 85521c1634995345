#pragma once

// The message box: a title, a text, and one or two buttons. UIManager::OpenPanel_MessageBox and MessageBox open it.

#include <deque>

#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"
#include "ui/UIManager.h"

namespace UI {

struct MessageInfomation {
    STRUCT_TYPE(MessageInfomation)

    int messageType = 0;  // which buttons: one that confirms, or cancel and confirm
    std::string title, message;
    std::string ok = "OK", cancel = "Cancel";

    // From the text of the key, "title|message|ok|cancel"; what is missing there stays as it is. A text that says that
    // the reader's place is saved has a second one, with "NotKept" behind its key, for while it is not.
    void Parse(const std::string& key, const std::vector<core::Any>& args = {});
};

class UIMessageBox : public UIBase {
    CLASS_TYPE(UIMessageBox)
    CLASS_FIELDS((std::vector<engine::Ref<engine::SceneObject>>, view), (engine::Ref<engine::RectTransform>, content),
                 (engine::Ref<engine::Label>, txt_title, txt_content),
                 (std::vector<engine::Ref<engine::Label>>, txt_confirm, txt_cancel),
                 (std::vector<engine::Ref<engine::Button>>, btn_confirm, btn_cancel))

public:
    Callback callback_confirm, callback_cancel;

    void ShowMessageBox(const MessageInfomation& info, Callback confirm, Callback cancel);
    void OnClickConfirm();
    void OnClickCancel();
    void OnClickClose() override;

protected:
    void OnCreate() override;

private:
    void FitTexts();
};

class CtrlMessageBox : public UICtrlBase {
    CLASS_TYPE(CtrlMessageBox)

public:
    engine::Ref<UIMessageBox> ui;
    MessageInfomation infomation;
    Callback okAction, cancelAction;

    void Register(const std::string& key, const std::string& message, int type, Callback confirm, Callback cancel);
    void RegisterByKey(const std::string& key, int type, Callback confirm, Callback cancel,
                       const std::vector<core::Any>& args);
    // Of the question that was just asked: to confirm it costs something, so a hasty tap does not.
    void SetPriced();
    // Of the question that was just asked: the app cannot go on without its answer. Boxes that come meanwhile wait.
    void SetVital(bool vital) { isVital = vital; }
    bool IsVital() const { return isVital && m_IsLogicShow; }
    // Whether the box is open that does this when it is confirmed.
    static bool Asks(const Callback& confirm);
    // True when it waits, and is opened later.
    bool Defers(Callback open);
    void ForgetDeferred() { deferred.clear(); }

    void OnCreated(core::Object* view) override { KeepView(ui, view); }
    void ShowAfterUpdate() override;
    void HideAfter() override;

private:
    bool isPriced = false, isVital = false;
    std::deque<Callback> deferred;
};

}  // namespace UI
