/*
 * Stores the reader's answer as 1 or 0 and closes the panel: both answer buttons go through
 * Answer, which ends in OnClickClose. The close button calls OnClickClose alone, so it leaves the
 * setting as it was.
 */
#include "screens/user/legal/UIUserServerAgreePanel.h"

#include "app/helpers/Extensions.h"
#include "engine/Engine.h"
#include "screens/library/book/BookScreens.h"
#include "ui/touch/ButtonAnim.h"

void UIUserServerAgreePanel::OnCreate() {
    UIBase::OnCreate();
    btn_agree->onClick.Add({this, &UIUserServerAgreePanel::OnClickAgree});
    btn_disAgree->onClick.Add({this, &UIUserServerAgreePanel::OnClickDisAgree});
    // btn_close is left out, so it gets no scale animation.
    for (const auto& button : {btn_agree, btn_disAgree}) Extensions::AddButtonAnim(*button, ButtonAnimType::Scale);
    btn_close->onClick.Add({this, &UIUserServerAgreePanel::OnClickClose});
}

void UIUserServerAgreePanel::Answer(bool agrees) {
    engine::Engine::Get().settings.SetInt("agreeServer", agrees ? 1 : 0);
    OnClickClose();
}

void UIUserServerAgreePanel::OnClickClose() { BookScreens::Close(UI::EUIPanel::UIUserServerAgreePanel); }

CLASS_MEMBERS(UIUserServerAgreePanel, UIBase, OnClickAgree, OnClickDisAgree)
