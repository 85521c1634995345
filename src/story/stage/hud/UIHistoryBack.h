/*
 * Declares the kinds of row in the look-back list, the screen that holds them and the controller
 * that feeds the screen. The screen knows rows only as ItemDialog and fills them through the
 * virtual ShowData, so a new kind needs a class with that override and a template at the matching
 * place in prefabList.
 */
#pragma once

// What the reader has seen of this chapter, the newest at the foot.

#include <memory>
#include <vector>

#include "engine/layout/Layout.h"
#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"
#include "ui/UICtrlBase.h"
#include "ui/lists/VirtualRows.h"

class BookLookBackData;

// A row. It takes the height that its entry needs.
class ItemDialog : public engine::Component {
    CLASS_TYPE(ItemDialog)

public:
    // Does nothing here, so a plain ItemDialog stays as its template made it. The overrides finish
    // with FitTo, since the screen reads the row's height straight after this call.
    virtual void ShowData(const BookLookBackData& data) {}

protected:
    // As high as this text with the room that the layout leaves above and below it.
    void FitTo(engine::Label& text, float least = 0);
};

class ItemHistoryBackNarrative : public ItemDialog {
    CLASS_TYPE(ItemHistoryBackNarrative)
    CLASS_FIELDS((engine::Ref<engine::Label>, txt_dialog))

public:
    void ShowData(const BookLookBackData& data) override;
};

class ItemHistoryBackCharacterDialog : public ItemDialog {
    CLASS_TYPE(ItemHistoryBackCharacterDialog)
    CLASS_FIELDS((engine::Ref<engine::Label>, txt_name, txt_dialog))

public:
    void ShowData(const BookLookBackData& data) override;

protected:
    // Takes the name and the side from data but the words from text, so that ItemHistoryBackBranch
    // can pass its message with a colour tag and a colon around it.
    void ShowLine(const BookLookBackData& data, const std::string& text);
};

class ItemHistoryBackBranch : public ItemHistoryBackCharacterDialog {
    CLASS_TYPE(ItemHistoryBackBranch)

public:
    void ShowData(const BookLookBackData& data) override;
};

// Holds the paid and the free look of an option in one row; isPay switches one on and the other
// off.
class ItemHistoryBackBrachOptionText : public ItemDialog {
    CLASS_TYPE(ItemHistoryBackBrachOptionText)
    CLASS_FIELDS((engine::Ref<engine::SceneObject>, payObj, freeObj), (engine::Ref<engine::Label>, txt_pay, txt_free))

public:
    void ShowData(const BookLookBackData& data) override;
};

class ItemHistoryBackBrachOptionImage : public ItemDialog {
    CLASS_TYPE(ItemHistoryBackBrachOptionImage)
    CLASS_FIELDS((engine::Ref<engine::SceneObject>, payObj), (engine::Ref<engine::Label>, txt_dialog),
                 (engine::Ref<engine::Image>, imageOpiton))

public:
    void ShowData(const BookLookBackData& data) override;
};

class UIHistoryBack : public UIBase {
    CLASS_TYPE(UIHistoryBack)
    CLASS_FIELDS((engine::Ref<VirtualRows>, scroll), (engine::Ref<engine::SceneObject>, parent, txt_empty),
                 (std::vector<engine::Template>, prefabList),  // in the order of LookBackType
                 (engine::Ref<engine::Button>, btn_close))

public:
    using Entries = std::vector<std::shared_ptr<BookLookBackData>>;

    bool Init() override;
    void OnClickClose() override;
    void Refresh(const Entries& list);
    void Adapt();  // shows the newest
    void onSkipToBottomShow() {}

private:
    // An index out of range throws, a negative one too, since it turns into a huge unsigned
    // number. The reference lasts only until Refresh replaces the entries.
    const BookLookBackData& Entry(int index) const { return *entries.at(static_cast<std::size_t>(index)); }
    Entries entries;
};

namespace UI {

class CtrlHistoryBack : public UICtrlBase {
    CLASS_TYPE(CtrlHistoryBack)

public:
    // Empty until OnCreated has run, which is why both update methods test it.
    engine::Ref<UIHistoryBack> view;

    void OnCreated(core::Object* made) override { KeepView(view, made); }
    void ShowBeforeUpdate() override;
    void ShowAfterUpdate() override;
};

}  // namespace UI
