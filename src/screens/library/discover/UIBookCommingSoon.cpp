#include "screens/library/discover/UIBookCommingSoon.h"

#include "services/books/BookLogic.h"
#include "ui/UIManager.h"
#include "ui/effects/UIFadeIn.h"

void UIBookCommingSoon::OnCreate() {
    UIBase::OnCreate();
    btn_close->onClick.Add(this, &UIBookCommingSoon::OnClickClose);
    // Taken on creation, since ShowCover later replaces the picture that detail shows.
    if (const auto* const image = detail->Owner().Get<engine::Image>()) standIn = image->GetSprite();
}

void UIBookCommingSoon::Refresh(const BookRef& book) {
    if (!book) return;
    ShowCover(*book);
    txt_name->SetLiteral(book->name);
    txt_description->SetLiteral(book->description);
    RefreshLabel(book->categories);
    // The width stays; a description 149 high gives a card of 600, one of 150 gives 620.
    rect->Grow({rect->Width(), txt_description->PreferredHeight() < 150 ? 600.f : 620.f});
}

void UIBookCommingSoon::ShowCover(const BookInformation& book) {
    const bool onDevice = detail->Exist(book.cover, book.ID);
    // The small picture, which the list has just shown, stands in also for the moment in which a file is decoded.
    for (const auto& view : {sample, detail}) view->Refresh(standIn);
    // For an earlier book OnCompleted may have faded sample and switched it off, so its fade and
    // its active state are both set anew.
    sample->Owner().GetOrAdd<UIFadeIn>().Default();
    sample->SetActive(!onDevice);
    (onDevice ? detail : sample)->CreateAsset(book.icon, book.ID);
    if (onDevice) return detail->CreateAssetImmediate(book.cover, book.ID, BookConfig::ResourceCover);
    detail->CreateAsset(book.cover, book.ID, 0, {this, &UIBookCommingSoon::OnCompleted});
}

void UIBookCommingSoon::RefreshLabel(const std::vector<std::string>& categories) {
    ItemLabel::SetLabels(item_labels, BookLogic::Instance->GetCategories(categories), true);
}

void UIBookCommingSoon::OnCompleted() {
    // Sample is switched off by the fade's callback and not right here, or the fade could not be
    // seen.
    sample->Owner().GetOrAdd<UIFadeIn>().Fade({this, [this] { sample->SetActive(false); }});
}

void UIBookCommingSoon::OnClickClose() { UI::UIManager::instance->ClosePanel(UI::EUIPanel::UIBookCommingSoon); }

void CtrlBookCommingSoon::ShowAfterUpdate() {
    if (view) view->Refresh(book);
}

CLASS_MEMBERS(UIBookCommingSoon, UIBase, Refresh, RefreshLabel, OnCompleted)
CLASS_MEMBERS(CtrlBookCommingSoon, UI::UICtrlBase, view, book, Replace)
