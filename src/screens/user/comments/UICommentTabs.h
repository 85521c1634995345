#pragma once

// A screen with a list of comments behind each of its tabs.

#include "app/EventManager.h"
#include "screens/user/comments/CommentLists.h"
#include "ui/UIBase.h"
#include "ui/touch/ToggleGroupHelper.h"

class UICommentTabs : public UIBase {
    CLASS_TYPE(UICommentTabs)
    CLASS_FIELDS((engine::Ref<ToggleGroupHelper>, toggle), (std::vector<engine::Ref<UICommentContent>>, contents),
                 (engine::Ref<engine::Button>, btn_close))

public:
    void Refresh();  // all lists, also the hidden ones
    void Refresh(int, const EventArgs&) { Refresh(); }
    void Default();  // empties them
    void Hide() override;
    void Switch(int index);
    virtual void OnRequest(CommentColumn column) {}  // a list has come to its end

protected:
    void OnCreate() override;
};
