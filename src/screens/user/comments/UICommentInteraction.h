/*
 * A thin shell around one UICommentContent: the list raises requests and picks, the screen
 * forwards them, and each refresh, from enabling or from an event, ends in the list's own.
 */
#pragma once

// Who answered or liked what the reader wrote.

#include "app/EventManager.h"
#include "screens/user/comments/CommentLists.h"
#include "ui/UIBase.h"

class UICommentInteraction : public UIBase {
    CLASS_TYPE(UICommentInteraction)
    CLASS_FIELDS((engine::Ref<UICommentContent>, content), (engine::Ref<engine::Button>, btn_close))

public:
    void Refresh() { content->Refresh(); }
    void Refresh(int, const EventArgs&) { Refresh(); }
    void OnRequest(CommentColumn column);
    void OnAdditional(const CommentRef& comment);
    void OnClickClose() override;

protected:
    void OnCreate() override;
    void OnEnable() override;
};
