#pragma once
// The rows of books: those of the home screen, the reader's history, and those of an article. The class says what a row
// does, its layout how it looks: several looks share a class.

#include "services/books/records/Bookcase.h"
#include "ui/items/ItemBook.h"
#include "ui/items/ItemPoint.h"
#include "ui/lists/InfiniteLoopScroll.h"
#include "ui/lists/PrefabAndParent.h"

class ItemBookGroup : public engine::Component {
    CLASS_TYPE(ItemBookGroup)
    CLASS_FIELDS((UI::PrefabAndParent, pap_item), (engine::Ref<engine::Label>, txt_title))

public:
    int number = 10;         // so many books at most
    bool permanent = false;  // it is shown also without any
    BookcaseType type = BookcaseType::Normal;
    BookcaseRef bookcase;
    std::string label;  // its name, for "More"
    BookList books;
    std::vector<engine::Ref<ItemBook>> items;

    virtual void Init(BookcaseType kind) { type = kind; }
    virtual void Refresh(const BookcaseRef& shown) = 0;
    // What the statistics are told of a tap, before the book's id.
    virtual std::string Trigger(const std::string& key) const;
    virtual void SetActive(bool active) { Owner().SetActive(active); }

protected:
    void Take(const BookcaseRef& shown);  // its books and its title
    // The first `most` of them. Returns how many those are.
    std::size_t ShowBooks(const BookList& list, const std::string& trigger, int most);
    virtual void Prepare(ItemBook& item, bool made) {}  // before it gets its book
};

// Books that are given as a list.
class ItemBookGroupSample1 : public ItemBookGroup {
    CLASS_TYPE(ItemBookGroupSample1)

public:
    void Refresh(const BookcaseRef&) override {}
    void ShowBookListByBookInfoData(const BookList& list);
};

// One book at a time.
class ItemBookGroupSingle : public ItemBookGroup {
    CLASS_TYPE(ItemBookGroupSingle)
    CLASS_FIELDS((UI::PrefabAndParent, pap_point), (engine::Ref<InfiniteLoopScroll>, scroll))

public:
    ItemPoint::Points points;

    void Refresh(const BookcaseRef& shown) override;
};

// The first books of a bookcase, and "More", which leads to all of them.
class ItemBookGroupDefault : public ItemBookGroup {
    CLASS_TYPE(ItemBookGroupDefault)
    CLASS_FIELDS((engine::Ref<engine::Button>, btn_more))

public:
    void Refresh(const BookcaseRef& shown) override;
    void OnClickMore();

protected:
    void OnCreate() override;
    virtual void Fill() { ShowBooks(books, Trigger(label), number); }
    virtual BookList AllBooks() const { return books; }
};

class ItemBookGroupMatrix2x2 : public ItemBookGroupDefault {
    CLASS_TYPE(ItemBookGroupMatrix2x2)
};

// Empty places follow its books.
class ItemBookGroupHistory : public ItemBookGroupDefault {
    CLASS_TYPE(ItemBookGroupHistory)
    CLASS_FIELDS((std::vector<engine::Ref<engine::SceneObject>>, defaultIcons))

protected:
    void Fill() override { FillWithPlaces({}); }
    void FillWithPlaces(const std::string& trigger);
};

class ItemBookGroupCollect : public ItemBookGroupHistory {
    CLASS_TYPE(ItemBookGroupCollect)

protected:
    void Fill() override { FillWithPlaces("my_"); }
};

// The style of the bookcase says how its covers are cut.
class ItemBookGroupHorizontalAD : public ItemBookGroupDefault {
    CLASS_TYPE(ItemBookGroupHorizontalAD)

public:
    std::vector<engine::SpriteRef> textures;  // the masks for HorizontalA to HorizontalD

protected:
    void Prepare(ItemBook& item, bool made) override;
};

// Its books bear the server's headings, "New%This week|Top": one after the other, through all rows of this kind.
class ItemBookGroupHorizontalE : public ItemBookGroupDefault {
    CLASS_TYPE(ItemBookGroupHorizontalE)

public:
    static inline int Index = 0;  // of the next heading
    std::vector<std::string> titles;

protected:
    void Fill() override;
    void Prepare(ItemBook& item, bool made) override;
};

// Books that are free for a while. Each leaves when its time is over.
class ItemBookGroupTimeLimit : public ItemBookGroupDefault {
    CLASS_TYPE(ItemBookGroupTimeLimit)

public:
    using ItemBookGroupDefault::Refresh;
    void Refresh() { Refresh(bookcase); }

protected:
    void Fill() override;
    BookList AllBooks() const override { return FreeNow(books); }
    void Prepare(ItemBook& item, bool made) override;
};
