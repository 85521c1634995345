#pragma once

// The menu of a row, which rises from the foot of its screen.

#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"
#include "ui/UISubView.h"

class Comment;

class UICommentWidget : public UI::UISubView {
    CLASS_TYPE(UICommentWidget)
    CLASS_FIELDS((std::vector<engine::Ref<engine::Label>>, texts), (std::vector<engine::Ref<engine::Button>>, buttons),
                 (std::vector<engine::Ref<engine::Image>>, icons), (engine::Ref<engine::Button>, background, cancel))

public:
    using Action = core::Delegate<void()>;
    bool close = true;  // with a choice

    void Init() override {}
    void Refresh() override {}
    void SetText(int index, const std::string& text);
    void AddListener(int index, const Action& action);  // in place of those before
    // A reader deletes what is their own, and reports what is not.
    void OfferRemoval(int index, bool own, const Action& remove, const Action& report);
    static bool IsOwn(const Comment& comment);
    void Close();

protected:
    void OnCreate() override;
};
