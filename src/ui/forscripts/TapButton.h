#pragma once

// A row of buttons of which one is chosen; that one cannot be pressed.

#include "engine/ui/Controls.h"

class TapButton : public engine::Component {
    CLASS_TYPE(TapButton)
    CLASS_FIELDS((engine::Ref<engine::SceneObject>, root), (std::vector<engine::Ref<engine::Button>>, ButtonList))

public:
    engine::Ref<engine::Button> mOldButton, mNewButton;
    std::vector<core::Any> onFinished;  // free for subclasses and scripts

    // `invoke` also does what a tap on it does.
    void SetSelectMenuByStr(const std::string& name, bool invoke);
    void SetSelectMenuByIndex(int index, bool invoke);
    virtual void OnClick(engine::SceneObject* object);
    virtual void ShowSelectUI() {}
    virtual void HideSelectUI() {}

protected:
    void OnCreate() override;

private:
    void Select(engine::Button* chosen, bool invoke);
};
