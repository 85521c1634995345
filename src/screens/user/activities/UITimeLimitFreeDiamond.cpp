/*
 * Lists the books whose limited offer is open and sizes the panel to fit them. The books come from
 * BookLogic, through the controller when the panel is shown and through Book_Refresh_Library later
 * on; both ways end in Refresh, which filters them and fills the rows. Closing destroys the rows
 * before the panel is removed.
 */
#include "screens/user/activities/UITimeLimitFreeDiamond.h"

#include "app/audio/AudioHelper.h"
#include "app/audio/AudioManager.h"
#include "screens/user/ServiceViews.h"
#include "services/activities/ActivityLogic.h"
#include "services/books/BookLogic.h"
#include "ui/UIManager.h"
#include "ui/items/ItemBookTimeLimit.h"

void UITimeLimitFreeDiamond::OnCreate() {
    UIBase::OnCreate();
    btn_close->onClick.Add(this, &UITimeLimitFreeDiamond::OnClickClose);
    ServiceViews::WhileShown(*this, EEvent::Book_Refresh_Library, [this] {
        // No list counts as an empty one here, whereas the controller leaves the view untouched in
        // that case.
        books = BookLogic::Instance->bookTimeLimit().value_or(BookList());
        Refresh();
    });
}

void UITimeLimitFreeDiamond::Init(const BookList& given) {
    content->SetAnchoredPosition({});
    books = given;
    Refresh();
}

void UITimeLimitFreeDiamond::Refresh() {
    constexpr float kRow = 296, kGap = 20, kMostRows = 2.4f;  // the cut row tells that there is more
    // The filter works on a copy, so books stays complete and the next Refresh judges it afresh.
    BookList open = books;
    std::erase_if(open, [](const BookRef& book) { return !book || !book->bookExtra || !book->bookExtra->Open(); });
    ServiceViews::ShowRows(prefab, items, open, [this](ItemBookTimeLimit& row, const BookRef& book) {
        row.callback = {this, &UITimeLimitFreeDiamond::Refresh};
        row.Refresh(book);
    });
    empty->SetActive(open.empty());
    // One book gives 1 * 316 - 20 = 296, three give 2.4 * 316 - 20 = 738.4. An empty list keeps
    // the height of one row.
    room->height = std::clamp(static_cast<float>(open.size()), 1.f, kMostRows) * (kRow + kGap) - kGap;
    engine::LayoutGroup::MarkDirty(room->Owner());
}

void UITimeLimitFreeDiamond::Release() {
    // The exchange empties items first, so it never holds rows that are already destroyed.
    for (const auto& row : std::exchange(items, {}))
        if (row) row->Owner().Destroy();
}

void UITimeLimitFreeDiamond::OnClickClose() {
    Release();
    AudioManager::PlaySound(AudioHelper::GetSound(Sound::Cancel));
    UI::UIManager::instance->RemovePanel(UI::EUIPanel::UITimeLimitFreeDiamond);
    ActivityLogic::Instance->PopupAfter(UI::EUIPanel::UITimeLimitFreeDiamond);
}

void CtrlTimeLimitFreeDiamond::ShowAfterUpdate() {
    if (const auto books = BookLogic::Instance->bookTimeLimit(); view && books) view->Init(*books);
}

CLASS_MEMBERS(UITimeLimitFreeDiamond, UIBase, books, items, OVERLOAD(Init, void(const BookList&)), Refresh, Release)
CLASS_MEMBERS(CtrlTimeLimitFreeDiamond, UI::UICtrlBase, view)
