#pragma once

// The nodes of the running chapter by line, over the stage. It follows the runner, and sends it to any line.

#include <string>
#include <vector>

#include "engine/layout/Layout.h"
#include "engine/ui/Controls.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Label.h"
#include "hotfix/ScriptComponentBase.h"
#include "story/data/chapter/ZelJDNode.h"
#include "ui/lists/VirtualRows.h"

class ItemLine : public engine::Component {
    CLASS_TYPE(ItemLine)
    CLASS_FIELDS((engine::Ref<engine::Label>, txt_key, txt_line), (engine::Ref<engine::Image>, background),
                 (engine::Ref<engine::Button>, button))

public:
    int key = -1;  // the line of its node

    void Refresh(int key, const std::string& line, int current);
    void SetActive(bool active) { Owner().SetActive(active); }
    void OnClick();
};

class UIDebuger : public HotFix::ScriptComponentBase {
    CLASS_TYPE(UIDebuger)
    CLASS_FIELDS((engine::Ref<engine::RectTransform>, content), (engine::Ref<engine::SceneObject>, view_widget),
                 (engine::Template, row), (engine::Ref<VirtualRows>, scroll), (engine::Ref<engine::Label>, txt_line),
                 (engine::Ref<engine::InputField>, input_search, input_index),
                 (engine::Ref<engine::Slider>, slider_resizeWidth, slider_resizeHeight),
                 (engine::Ref<engine::Button>, btn_widget, btn_jump, btn_front, btn_next, btn_search, btn_close))

public:
    float uiwidth = 0, uiheight = 0;           // of `content`, as its layout has it
    float width = 1, height = 1;               // the shares of them that were chosen
    bool staus = false;                        // `view_widget` is shown
    std::vector<engine::Ref<ItemLine>> items;  // as many as are in view at once
    std::string search;
    int specify = 0;  // the line that was typed
    int currentLine = 0, preLine = -1;

    void SetActive(bool active) { Owner().SetActive(active); }
    void Refresh();
    void FixedPosition();  // scrolls to the current line

    // What a row says of a node, and what the search looks at.
    static std::string TextOf(ZelJDNode& node);

protected:
    void OnCreate() override;
    void OnEnable() override;
    void OnStart() override;
    void OnFrame(float) override;

private:
    bool TakeChapter();  // true when it is another one than before
    int CurrentIndex() const;
    void StepBack();  // to the nearest line or choice: what stands between would only lead here again
    void StepForward();
    void SearchForward();
    void Resize(engine::Axis axis, float share);

    std::vector<ZelJDNodeRef> nodes;
};
