#pragma once

// The options of a branch point. A list knows which there are, the default, the countdown, and how a pick reaches the
// runner; what an option costs is the matter of its button (OviBranchOptionWidget.h).

#include <memory>
#include <vector>

#include "core/Delegate.h"
#include "engine/ui/Label.h"

class OviBranchOptionWidget;
class ZelJDNode;

class SelectBranchMono : public engine::Component {
    CLASS_TYPE(SelectBranchMono)

public:
    using Callback = core::Delegate<void()>;

    // Both stand outside the list's own object, whose children are its buttons.
    engine::Ref<OviBranchOptionWidget> itemModel;
    engine::Ref<engine::SceneObject> countEffect;

    std::vector<std::shared_ptr<ZelJDNode>> options;  // those whose condition holds
    int defaultSelectIndex = -1;                      // counts from 1
    int m_PayDiamond = 0;
    float stayTime = 0;  // counted while an option has a price
    bool isNeedLogTime = false;
    Callback endCallAction;

    virtual void Init();
    // scale -1 mirrors the buttons, for a speaker on the right.
    virtual void ShowNodeBranchSelect(ZelJDNode& node, float scale);
    virtual void Show();
    virtual void Hide(Callback action);
    virtual void ClearOptions();
    virtual OviBranchOptionWidget* CreateItem(engine::SceneObject& parent, bool isImage);
    virtual void ShowPayDiamond(engine::SceneObject& parent, int diamond);

    // --- A pick; indexes count from 0
    virtual void OnClickSelectIndex(int index);  // presses that button
    virtual void ClickAtOnce(int index);         // it was taken: nothing else can be any more
    virtual void ExecSelectIndex(int index);     // the story goes on with it
    bool AwaitsAnswer() const;                   // one of its buttons waits for the server's leave to be bought

    // --- The countdown, which presses the default
    virtual void ShowEffectExecute(float time, int index);
    virtual void CountTimeFinish();
    void StopCountTimeFinish();

    virtual void RefreshUIFrame() {}
    virtual void ChangeFrameColor() {}
    virtual void ReplaceFont() {}

protected:
    void OnFrame(float dt) override;
    virtual void TakeButtonsAway(int picked);
    std::vector<engine::Ref<OviBranchOptionWidget>> m_BranchOptions;  // the buttons in use

private:
    void StopCountdown();
    void Report(int index);

    bool wasOnline = true;  // in the last frame of the countdown
};

// Buttons with texts, below a frame.
class TextSelectBranchMono : public SelectBranchMono {
    CLASS_TYPE(TextSelectBranchMono)

public:
    void ShowNodeBranchSelect(ZelJDNode& node, float scale) override;
    void Hide(Callback action) override;
    void HideComplate();
    void ClickAtOnce(int index) override;
    void ChangeFrameColor() override;
    void ReplaceFont() override;

private:
    void Arrange();
};

// Two to four pictures, below their question.
class ImageSelectBranchMono : public SelectBranchMono {
    CLASS_TYPE(ImageSelectBranchMono)

public:
    engine::Ref<engine::SceneObject> item2, item3, item4;  // each with its places "1", "2" …
    engine::Ref<engine::Label> descriptionText;

    static bool HasPlacesFor(std::size_t count) { return count >= 2 && count <= 4; }
    void Init() override;
    void ShowNodeBranchSelect(ZelJDNode& node, float scale) override;
    void Hide(Callback action) override;
    void ReplaceFont() override;

protected:
    void TakeButtonsAway(int picked) override;

private:
    bool wasPicked = false;
    engine::RoutineId leaving = 0;
};
