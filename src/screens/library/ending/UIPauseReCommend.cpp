/*
 * Shows the banner of a recommended book and, on a tap, leaves the current story for it. The
 * controller chooses the book while its condition is checked, and the view later looks up that
 * same id. The banner stays transparent until its picture has come and its size is set.
 */
#include "screens/library/ending/UIPauseReCommend.h"

#include "resource/renewable/RenewableAsset.h"
#include "resource/renewable/RenewableUtils.h"
#include "screens/library/book/BookScreens.h"
#include "services/books/BookLogic.h"
#include "services/books/RecommendBookLogic.h"
#include "ui/UIManager.h"
#include "ui/items/ItemStar.h"

bool UIPauseReCommend::Init() {
    UIBase::Init();
    // Hidden until UpdateUI has found a book.
    recommendBG->SetActive(false);
    for (const auto& button : {recommendBGBtn, recommendPlayBtn})
        button->onClick.Add({this, &UIPauseReCommend::OnClickRecommend});
    return true;
}

void UIPauseReCommend::Show() {
    s_ShowCount = RecommendBookLogic::CountToday("Popup_Aget");
    UIBase::Show();
}

void UIPauseReCommend::UpdateUI() {
    const BookRef book = ctrl ? BookLogic::Instance->Get(ctrl->awardBookId) : nullptr;
    recommendBG->SetActive(book != nullptr);
    if (!book) return;
    bookTitle->SetLiteral(book->name);
    itemStar->Refresh(book->score);
    recommendImage->SetAlpha(0);
    recommendImage->Owner().GetOrAdd<RenewableAsset>().CreateAsset(book->banner, RenewableUtils::AssetKey(book->banner),
                                                                   0, {this, &UIPauseReCommend::RevealBanner});
}

void UIPauseReCommend::RevealBanner() {
    const float height = recommendImage->Owner().Parent()->Transform().Height();
    // The width follows the parent's height at a ratio of 830 to 385: a height of 770 gives a
    // width of 1660.
    recommendImage->Transform().SetSize({height / 385 * 830, height});
    recommendImage->SetAlpha(1);
}

void UIPauseReCommend::OnClickRecommend() {
    RecommendBookLogic::OnClickRecommendBookButton(ExitOPStyle::LeftMenu, ctrl->awardBookId);
    // The message box is closed along with this panel, since the question beside the banner is
    // settled by the tap.
    for (const UI::EUIPanel panel : {UI::EUIPanel::UIPauseRecommend, UI::EUIPanel::UIMessageBox})
        UI::UIManager::instance->ClosePanel(panel);
    BookScreens::LeaveBook(ExitOPStyle::LeftMenu, ctrl->awardBookId);
}

void CtrlPauseReCommend::OnCreated(core::Object* view) {
    KeepView(ui, view);
    if (ui) ui->ctrl = this;
}

bool CtrlPauseReCommend::CheckCondition() {
    // Chosen here and not in ShowBeforeUpdate, because an empty id must already answer the
    // condition with false.
    awardBookId = RecommendBookLogic::ExitGameStyle(ExitOPStyle::LeftMenu);
    return !awardBookId.empty();
}

void CtrlPauseReCommend::ShowBeforeUpdate() {
    if (ui) ui->UpdateUI();
}

CLASS_MEMBERS(UIPauseReCommend, UIBase, s_ShowCount, ctrl, OnClickRecommend)
CLASS_MEMBERS(CtrlPauseReCommend, UI::UICtrlBase, awardBookId, ui)
