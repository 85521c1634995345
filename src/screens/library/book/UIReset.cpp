/*
 * Lets the reader start the current chapter or the whole book again. Both buttons go through
 * Confirm, which settles the price, checks the tickets and asks in a message box; the request to
 * BookLogic is made only by the delegate handed to that box. The book is read from BookLogic's
 * bookDetail each time, and Refresh runs on enabling and on Book_Refresh_Detail.
 */
#include "screens/library/book/UIReset.h"

#include "app/helpers/Extensions.h"
#include "app/texts/LanguageLogic.h"
#include "screens/library/book/BookScreens.h"
#include "services/books/BookLogic.h"
#include "ui/UIManager.h"
#include "ui/popups/UIMessageBox.h"
#include "ui/touch/ButtonAnim.h"

void UIReset::OnCreate() {
    UIBase::OnCreate();
    btn_reset->onClick.Add({this, &UIReset::OnClickReset});
    btn_resetChapter->onClick.Add({this, &UIReset::OnClickResetChapter});
    btn_close->onClick.Add({this, &UIReset::OnClickClose});
    for (const auto& button : {btn_reset, btn_resetChapter}) Extensions::AddButtonAnim(*button, ButtonAnimType::Scale);
    EventManager::AddStaticHandler({this, &UIReset::Refresh}, {EEvent::Book_Refresh_Detail});
}

void UIReset::OnEnable() {
    UIBase::OnEnable();
    Refresh();
}

bool UIReset::Read() const {
    const BookDetailRef& detail = BookLogic::Instance->bookDetail;
    return detail && detail->resetChapterCost > 0;
}

void UIReset::Refresh(int, const EventArgs&) {
    const BookDetailRef& detail = BookLogic::Instance->bookDetail;
    // Without a detail the panel keeps the number and the cost mark it had.
    if (!detail) return;
    txt_chapter->SetText(std::to_string(detail->chapterNo));
    obj_cost->SetActive(Read());
}

void UIReset::Confirm(const char* question, int price, core::Delegate<void()> reset) {
    // A chapter cost of 0 makes the whole book free as well: with resetChapterCost 0 and
    // resetBookCost 30 the price becomes 0, so there is no ticket check and no cost text.
    if (!Read()) price = 0;
    if (price > 0 && !BookScreens::CheckTickets(price)) return;
    const std::string cost =
        price > 0 ? LanguageLogic::GetTextParams("Message_TakesTickets", {price}).value_or("") : "";
    UI::UIManager& ui = *UI::UIManager::instance;
    ui.MessageBox(question, std::move(reset), nullptr, 1, {cost});
    if (price > 0) ui.GetController<UI::CtrlMessageBox>()->SetPriced();
}

void UIReset::OnClickReset() {
    const BookDetailRef& detail = BookLogic::Instance->bookDetail;
    if (!detail) return;
    // This delegate closes the panel before it sends the request; the chapter's delegate sends its
    // request and nothing else.
    Confirm("Message_ResetBook", detail->resetBookCost, [] {
        UI::UIManager::instance->ClosePanel(UI::EUIPanel::UIReset);
        BookLogic::Instance->RequestResetBook();
    });
}

void UIReset::OnClickResetChapter() {
    BookLogic* const library = BookLogic::Instance;
    if (!library->bookDetail) return;
    Confirm("Message_ResetChapter", library->bookDetail->resetChapterCost, {library, &BookLogic::RequestResetChapter});
}

void UIReset::OnClickClose() { BookScreens::Close(UI::EUIPanel::UIReset); }

CLASS_MEMBERS(UIReset, UIBase, PROPERTY(Read), Refresh, OnClickReset, OnClickResetChapter)
