/*
 * Pairs the card with a controller that keeps the book for it. Replace stores the book, and
 * ShowAfterUpdate hands it to Refresh, which leaves the card as it was if the book is null.
 */
#pragma once

// The card of a book that is announced and cannot be read yet.

#include "engine/ui/Controls.h"
#include "resource/renewable/RenewableAsset.h"
#include "services/books/records/BookInformation.h"
#include "ui/UICtrlBase.h"
#include "ui/items/ItemLabel.h"

class UIBookCommingSoon : public UIBase {
    CLASS_TYPE(UIBookCommingSoon)
    CLASS_FIELDS((engine::Ref<engine::RectTransform>, rect), (engine::Ref<RenewableAsset>, sample, detail),
                 (engine::Ref<engine::Label>, txt_name, txt_description),
                 (std::vector<engine::Ref<ItemLabel>>, item_labels), (engine::Ref<engine::Button>, btn_close))

public:
    void Refresh(const BookRef& book);
    void RefreshLabel(const std::vector<std::string>& categories);
    void OnCompleted();  // the cover is there: the small picture over it goes
    void OnClickClose() override;

protected:
    void OnCreate() override;

private:
    void ShowCover(const BookInformation& book);
    // The sprite detail had on creation; it covers the previous book's pictures while new ones
    // load, and stays unset if detail has no Image.
    engine::SpriteRef standIn;
};

class CtrlBookCommingSoon : public UI::UICtrlBase {
    CLASS_TYPE(CtrlBookCommingSoon)

public:
    engine::Ref<UIBookCommingSoon> view;
    BookRef book;

    // Only stores the book: the card changes with the next ShowAfterUpdate.
    void Replace(const BookRef& other) { book = other; }
    void OnCreated(core::Object* made) override { KeepView(view, made); }
    void ShowAfterUpdate() override;
};
