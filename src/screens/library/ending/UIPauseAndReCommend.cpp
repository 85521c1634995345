/*
 * Asks whether to leave the story and, where a book can be offered, shows that offer in place of
 * the plain question. The controller picks the id before the panel's update and calls UpdateUI,
 * which switches between the two panels and asks for the picture. Title, categories and play
 * button stay hidden until the picture arrives or OnFrame has waited long enough. Accepting the
 * offer and answering yes both end in LeaveBook, with and without a next book.
 */
#include "screens/library/ending/UIPauseAndReCommend.h"

#include "engine/Engine.h"
#include "resource/renewable/RenewableAsset.h"
#include "resource/renewable/RenewableUtils.h"
#include "screens/library/book/BookScreens.h"
#include "services/books/BookLogic.h"
#include "services/books/RecommendBookLogic.h"
#include "story/player/GameLogic.h"
#include "ui/items/ItemLabel.h"

namespace {
constexpr float kPatienceForPicture = 2;  // seconds
}  // namespace

bool UIPauseAndReCommend::Init() {
    UIBase::Init();
    for (const auto& button : {noBtn, noBtn2}) button->onClick.Add({this, &UIPauseAndReCommend::OnClickNoButton});
    for (const auto& button : {yesBtn, yesBtn2}) button->onClick.Add({this, &UIPauseAndReCommend::OnClickYesButton});
    for (const auto& button : {recommendBGBtn, recommendPlayBtn})
        button->onClick.Add({this, &UIPauseAndReCommend::OnClickRecommend});
    m_Infomation.messageType = 1;
    return true;
}

void UIPauseAndReCommend::Show() {
    m_Infomation.Parse("Message_Home");
    titleText->SetText(m_Infomation.title);
    contentText->SetText(m_Infomation.message);
    const int tip = engine::Engine::Get().random.Between(0, static_cast<int>(tipsList.size()));
    tipsText->SetText(tipsList.empty() ? "How about trying some other stories?" : tipsList[tip]);
    s_ShowCount = RecommendBookLogic::CountToday("Popup_Aget");
    UIBase::Show();
}

void UIPauseAndReCommend::UpdateUI() {
    // No controller, or an id that finds no book, leads to the plain pause panel.
    const BookRef book = ctrl ? BookLogic::Instance->Get(ctrl->awardBookId) : nullptr;
    recommendPanel->SetActive(book != nullptr);
    pausePanel->SetActive(!book);
    if (!book) return;
    bookTitle->SetLiteral(book->name);
    // Transparent rather than inactive: after a timeout the title and button show while the image
    // stays clear until its callback comes.
    recommendImage->SetAlpha(0);
    RevealBook(*book, false);
    waited = 0;
    // The lambda holds its own BookRef, so the record outlives UpdateUI for as long as the picture
    // is loading.
    const auto reveal = [this, book] {
        recommendImage->SetAlpha(1);
        RevealBook(*book, true);
    };
    recommendImage->Owner().GetOrAdd<RenewableAsset>().CreateAsset(
        book->recommend2, RenewableUtils::AssetKey(book->recommend2), 0, {this, reveal});
}

// The offer comes with its picture, and without one that is late.
void UIPauseAndReCommend::OnFrame(float dt) {
    // The play button doubles as the mark that the book is revealed, and time is added only while
    // it is hidden. With frames of 0.5 s, waited reaches 0.5, 1 and 1.5 and returns; at 2 it is no
    // longer below the limit and the book is revealed.
    if (!recommendPanel->ActiveSelf() || recommendPlayBtn->Owner().ActiveSelf() || (waited += dt) < kPatienceForPicture)
        return;
    if (const BookRef book = BookLogic::Instance->Get(ctrl->awardBookId)) RevealBook(*book, true);
}

void UIPauseAndReCommend::RevealBook(const BookInformation& book, bool shown) {
    bookTitle->Owner().SetActive(shown);
    recommendPlayBtn->Owner().SetActive(shown);
    // Cleared on both paths, so that labels of a book offered earlier do not remain.
    for (const auto& label : {itemLabel1, itemLabel2}) label->SetActive(false);
    if (shown) BookScreens::ShowCategories(book, {itemLabel1, itemLabel2}, false);
}

void UIPauseAndReCommend::OnClickNoButton() { UI::UIManager::instance->ClosePanel(UI::EUIPanel::UIPauseAndRecommend); }

void UIPauseAndReCommend::OnClickYesButton() { BookScreens::LeaveBook(ExitOPStyle::LeftMenu, {}); }

void UIPauseAndReCommend::OnClickRecommend() {
    RecommendBookLogic::OnClickRecommendBookButton(ExitOPStyle::LeftMenu, ctrl->awardBookId);
    OnClickNoButton();
    BookScreens::LeaveBook(ExitOPStyle::LeftMenu, ctrl->awardBookId);
}

void CtrlPauseAndReCommend::OnCreated(core::Object* view) {
    KeepView(ui, view);
    if (ui) ui->ctrl = this;
}

void CtrlPauseAndReCommend::ShowBeforeUpdate() {
    // The id has to be set before UpdateUI, which reads it back through ctrl.
    awardBookId = RecommendBookLogic::ExitGameStyle(ExitOPStyle::LeftMenu);
    if (ui) ui->UpdateUI();
}

CLASS_MEMBERS(UIPauseAndReCommend, UIBase, s_ShowCount, tipsList, ctrl, m_Infomation, OnClickNoButton, OnClickYesButton,
              OnClickRecommend)
CLASS_MEMBERS(CtrlPauseAndReCommend, UI::UICtrlBase, awardBookId, ui)
