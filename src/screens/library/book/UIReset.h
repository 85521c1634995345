#pragma once

// Offers to begin the current chapter anew, or the whole book.

#include "app/EventManager.h"
#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"
#include "ui/UIBase.h"

class UIReset : public UIBase {
    CLASS_TYPE(UIReset)
    CLASS_FIELDS((engine::Ref<engine::Label>, txt_chapter), (engine::Ref<engine::SceneObject>, obj_cost),
                 (engine::Ref<engine::Button>, btn_reset, btn_resetChapter, btn_close))

public:
    bool Read() const;  // resets have a price; the chapter's says so for both
    void Refresh(int event = 0, const EventArgs& args = {});
    void OnClickReset();
    void OnClickResetChapter();
    void OnClickClose() override;

protected:
    void OnCreate() override;
    void OnEnable() override;

private:
    void Confirm(const char* question, int price, core::Delegate<void()> reset);
};
