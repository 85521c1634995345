/*
 * Fills one row of the cache tool with a book and keeps whether it is selected. A tap flips the
 * selection and then tells the owner through callBack.
 */
#include "screens/user/settings/ItemCache.h"

#include "app/helpers/FileUtils.h"
#include "resource/ResourceManager.h"

void ItemCache::OnCreate() { btn_select->onClick.Add(this, &ItemCache::OnClickSelect); }

// Zero is a real size; a negative one, such as kUnmeasured, shows as dots.
std::string ItemCache::SizeText(float size) { return size < 0 ? "…" : FileUtils::SizeFormat(size); }

void ItemCache::Init(const BookCache& book) {
    // The cover of the book that it showed before must not stand in for this one's.
    if (std::exchange(Key, book.bookId) != book.bookId)
        if (auto* const cover = img_icon->Owner().Get<engine::Image>()) cover->SetSpriteName("pictures/cover-default");
    img_icon->CreateAsset(book.icon, book.bookId);
    txt_name->SetLiteral(book.name);
    txt_time->SetText(book.time);
    txt_size->SetText(SizeText(book.size));
}

// Does not run callBack, so the owner can set many rows without being called for each.
void ItemCache::SetSelect(bool select) {
    Select = select;
    SetSelectActive(select);
}

void ItemCache::SetSelectActive(bool active) {
    if (obj_select) obj_select->SetActive(active);
}

void ItemCache::OnClickSelect() {
    SetSelect(!Select);
    callBack();
}

CLASS_MEMBERS(BookCache, void, bookId, name, icon, time, size)
CLASS_MEMBERS(ItemCache, engine::Component, callBack, Key, Select, Init, SetSelect, SetSelectActive, OnClickSelect)
