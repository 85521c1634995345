/*
 * Shows a book outline on a two-sided card with its votes and passes votes, comments and retries
 * to BookLogic. Refresh reads the current book and its preview separately, because the book can be
 * known while the preview is still on its way; until then obj_waiting is shown. It runs after the
 * controller's update and again on each Book_Refresh_Preview event while the view is enabled.
 */
#include "screens/library/book/UIBookPreview.h"

#include "app/helpers/Extensions.h"
#include "resource/renewable/RenewableAsset.h"
#include "screens/library/book/BookScreens.h"
#include "services/books/BookLogic.h"
#include "ui/WaitAnew.h"
#include "ui/kel/KelCard.h"

void UIBookPreview::OnCreate() {
    UIBase::OnCreate();
    btn_love->onClick.Add({BookLogic::Instance, &BookLogic::RequestBookPreviewSubmit});
    btn_comment->onClick.Add(this, [] { BookLogic::Instance->RequestComment(CommentType::Preview); });
    btn_front->onClick.Add({card.Get(), &KelCard::ToFront});
    btn_back->onClick.Add({card.Get(), &KelCard::ToBack});
    btn_close->onClick.Add({this, &UIBookPreview::OnClickClose});
}

void UIBookPreview::OnEnable() {
    UIBase::OnEnable();
    EventManager::AddStaticHandler({this, &UIBookPreview::OnPreview}, {EEvent::Book_Refresh_Preview});
    // The card may have been turned over when it was last closed.
    card->Default();
}

void UIBookPreview::OnDisable() {
    UIBase::OnDisable();
    EventManager::DelStaticHandler(EEvent::Book_Refresh_Preview, {this, &UIBookPreview::OnPreview});
}

void UIBookPreview::Refresh() {
    const BookLogic& library = *BookLogic::Instance;
    const BookRef before = std::exchange(m_book, library.bookDetail ? library.bookDetail->simple : nullptr);
    if (m_book) {
        // The general icon is set only for a different book, so a refresh after a vote does not
        // flash it over the cover.
        if (m_book != before) img_book->Refresh(library.bookResources->GetSprite("icon"));
        img_book->CreateAsset(m_book->cover, m_book->ID);
        txt_frontTitle->SetLiteral(m_book->name);
        txt_backTitle->SetLiteral(m_book->name);
        txt_introduce->SetLiteral(m_book->description);
    }
    m_bookpreview = library.bookPreview;
    obj_waiting->SetActive(!m_bookpreview);
    txt_loveNumber->Owner().SetActive(m_bookpreview != nullptr);
    txt_loveNumber->SetText(Extensions::NumberToString(m_bookpreview ? m_bookpreview->poll : 0) + " Voted");
    txt_description->SetLiteral(m_bookpreview ? m_bookpreview->description : "");
    // Without a preview neither the button nor the voted mark shows; with one, vote decides which
    // of the two does.
    btn_love->Owner().SetActive(m_bookpreview && !m_bookpreview->vote);
    obj_voted->SetActive(m_bookpreview && m_bookpreview->vote);
}

void UIBookPreview::OnClickRetry() {
    BookLogic::Instance->RequestBookPreview(m_book);
    // The waiting sign starts over together with the new request.
    UI::WaitAnew(*obj_waiting);
}

void UIBookPreview::OnClickClose() { BookScreens::Close(UI::EUIPanel::UIBookPreview); }

void CtrlBookPreview::ShowAfterUpdate() {
    if (view) view->Refresh();
}

CLASS_MEMBERS(UIBookPreview, UIBase, m_book, m_bookpreview, Refresh, OnClickRetry)
CLASS_MEMBERS(CtrlBookPreview, UI::UICtrlBase, view)
