#pragma once

// A book in a list; a tap opens it. Its layout says which parts it has: the blocks `tile` and `banner` are two.

#include "engine/ui/Controls.h"
#include "resource/renewable/RenewableAsset.h"
#include "ui/items/ItemLabel.h"
#include "ui/items/ItemStar.h"

class BookInformation;

ENUM_TYPE(BookDisplayType, Book = 0, Cover = 1, Banner = 2, Square = 3)

class ItemBook : public ItemBase {
    CLASS_TYPE(ItemBook)
    CLASS_FIELDS((engine::Ref<RenewableAsset>, picture), (engine::Ref<engine::Label>, txt_title, txt_description),
                 (engine::Ref<engine::SceneObject>, obj_dayTicket), (engine::Ref<engine::Button>, button),
                 (engine::Ref<ItemStar>, star), (std::vector<engine::Ref<ItemLabel>>, item_labels))

public:
    BookDisplayType display = BookDisplayType::Book;  // which of its pictures
    std::string trigger;                              // with the book's id, what a tap tells the statistics
    bool enter = false;                               // a tap leads into the story, and not to its cover
    bool variety = false;  // until its picture is there it shows the library's stand-in, and not that of its layout
    ItemLabel::Categories labels;
    std::shared_ptr<BookInformation> book;

    // Without a book it hides. An empty trigger leaves the one before.
    virtual void Refresh(const std::shared_ptr<BookInformation>& book, const std::string& trigger = {});
    void RefreshStar();
    void RefreshLabel();
    void OnClickBook();

protected:
    void OnCreate() override;

private:
    void RefreshPicture();

    std::optional<engine::SpriteRef> standIn;  // of its layout
};
