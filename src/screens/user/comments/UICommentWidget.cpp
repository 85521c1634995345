/*
 * Runs a menu whose entries are addressed by index in parallel lists of labels, buttons and icons.
 * The screen that owns it sets texts and actions before it is shown; an index without a control is
 * passed over.
 */
#include "screens/user/comments/UICommentWidget.h"

#include "app/helpers/Extensions.h"
#include "net/account/UserLogic.h"
#include "services/comments/Comment.h"
#include "ui/effects/Afterimage.h"

void UICommentWidget::OnCreate() {
    for (const auto& button : {background, cancel})
        if (button) button->onClick.Add({this, &UICommentWidget::Close});
}

void UICommentWidget::SetText(int index, const std::string& text) {
    if (const auto label = Extensions::GetValueByIndex(texts, index)) label->SetText(text);
}

void UICommentWidget::AddListener(int index, const Action& action) {
    const auto button = Extensions::GetValueByIndex(buttons, index);
    if (!button) return;
    // The menu serves one row after another; without this, a click would also run the actions set
    // for earlier rows.
    button->onClick.ClearCode();
    button->onClick.Add(this, [this, action] {
        action();
        // `close` is read after the action has run, so an action can still decide whether the menu
        // stays.
        if (close) Close();
    });
}

void UICommentWidget::OfferRemoval(int index, bool own, const Action& remove, const Action& report) {
    SetText(index, own ? "Delete" : "Report");
    if (const auto icon = Extensions::GetValueByIndex(icons, index))
        icon->SetSpriteName(own ? "icons/delete" : "icons/report");
    AddListener(index, own ? remove : report);
}

void UICommentWidget::Close() {
    LeaveAfterimage(Owner());
    SetActive(false);
}

bool UICommentWidget::IsOwn(const Comment& comment) {
    return comment.userID == UserLogic::instance->userData->userId();
}

CLASS_MEMBERS(UICommentWidget, UI::UISubView, close, SetText, AddListener, Close)
