#pragma once

// Where a reader enters a code, and is shown what it gave.

#include "engine/ui/InputField.h"
#include "services/SingleRequest.h"
#include "ui/UIBase.h"

class NetProtocol;

class UIConversionCode : public UIBase {
    CLASS_TYPE(UIConversionCode)
    CLASS_FIELDS((engine::Ref<engine::Button>, btn_Paste, btn_Send, btn_Bg, btn_close, btn_twintter, btn_instagram,
                  btn_facebook),
                 (engine::Ref<engine::InputField>, inputField_Code))

public:
    void Show() override;
    void Hide() override;
    void OnClickClose() override;

    void OnClickSend();
    // Needs no view: that may be gone when the reply comes.
    static void RetConversionCodeState(NetProtocol& protocol);

    // --- The button that pastes, which a long press on the field brings up
    void ShowParse(bool show) { btn_Paste->Owner().SetActive(show); }
    void OnLongPress(engine::SceneObject*) { ShowParse(true); }
    void OnCodeInputValueChage(const std::string&) { ShowParse(false); }
    void OnCodeInputEnd(const std::string&) {}
    void OnClickPaste();

    // --- Where new codes appear
    void OnClickFacebook();
    void OnClickInstagram();
    void OnClickTwintter();

protected:
    void OnCreate() override;

private:
    SingleRequest request;
};
