/*
 * Shows the end of a book and, if there is one, a book to read next. CtrlBookCompleted carries the
 * data, links itself to the view in OnCreated and calls UpdateUI before each showing. The panel of
 * the next book stays hidden until its picture has arrived, when SlideCoverIn reveals it. Both
 * ways out go through BookScreens::LeaveBook, with the next book's id or with an empty one.
 */
#include "screens/library/ending/UIBookCompleted.h"

#include "app/audio/AudioManager.h"
#include "engine/anim/Tween.h"
#include "resource/renewable/RenewableAsset.h"
#include "resource/renewable/RenewableUtils.h"
#include "screens/library/book/BookScreens.h"
#include "screens/user/comments/UICommentSubmit.h"
#include "services/books/BookLogic.h"
#include "story/player/GameLogic.h"
#include "ui/UIManager.h"

bool UIBookCompleted::Init() {
    UIBase::Init();
    btnBack->onClick.Add({this, &UIBookCompleted::OnClickBack});
    btnRecommit->onClick.Add({this, &UIBookCompleted::OnClickRecommit});
    if (auto* button = awardBookPanel->Get<engine::Button>())
        button->onClick.Add({this, &UIBookCompleted::OnClickReadAwardBook});
    bookCompletedPanel->Owner().SetActive(true);
    return true;
}

void UIBookCompleted::UpdateUI() {
    textBookCompleted->SetText(
        ctrl && ctrl->completedType == ECompletedType::MaxChapter
            ? "The book is ongoing, stay tuned for more stories! Feel free to share with your friends!"
            : "Congrats! You finished reading this book! Hope you enjoyed it! Feel free to share with your friends!");
    EventManager::SendEvent(EEvent::CTRL_Show_FrameFront_Top, {true, true});
    ShowBookInfo();
}

void UIBookCompleted::ShowBookInfo() {
    awardBookPanel->Owner().SetActive(false);
    const BookRef book = ctrl ? BookLogic::Instance->Get(ctrl->bookId) : nullptr;
    bookCompletedPanel->SetAnchoredPosition({0, book ? 0.f : -240.f});  // alone, it stands nearer to the middle
    if (!book) return;
    textTitle->SetLiteral(book->name);
    BookScreens::ShowCategories(*book, {textCategories1, textCategories2}, false);
    imageCover->Owner().SetActive(false);
    // GetOrAdd keeps to one loader on the cover, however often the panel is shown.
    imageCover->Owner().GetOrAdd<RenewableAsset>().CreateAsset(
        book->recommend, RenewableUtils::AssetKey(book->recommend), 0, {this, &UIBookCompleted::SlideCoverIn});
}

// The panel's active state serves as the mark that the cover has slid in; ShowBookInfo clears it
// by hiding the panel.
void UIBookCompleted::SlideCoverIn() {
    if (awardBookPanel->Owner().ActiveSelf()) return;  // a newer picture has followed the first
    awardBookPanel->Owner().SetActive(true);
    imageCover->Owner().SetActive(true);
    // Only y is animated, from -1320 up to -550 in half a second; x and z stay as the layout has
    // them.
    const engine::Vec3 place = imageCover->Transform().LocalPosition();
    imageCover->Transform().SetLocalPosition({place.x, -1320, place.z});
    engine::MoveTo(imageCover->Owner(), {place.x, -550, place.z}, 0.5f, engine::Ease::Out);
}

void UIBookCompleted::OnClickBack() {
    AudioManager::PlayButton1();
    BookScreens::LeaveBook(ExitOPStyle::FinishBookMenu, {});
}

void UIBookCompleted::OnClickReadAwardBook() {
    AudioManager::PlayButton1();
    // ctrl needs no test, because the panel that carries this button is shown only after a book
    // was found through ctrl.
    BookScreens::LeaveBook(ExitOPStyle::FinishBookMenu, ctrl->bookId);
}

void UIBookCompleted::OnClickRecommit() {
    AudioManager::PlayButton1();
    CtrlCommentSubmit::OpenWith(std::make_shared<Submitter>(BookLogic::Instance->OrCurrentBook()));
}

void CtrlBookCompleted::OnCreated(core::Object* view) {
    KeepView(ui, view);
    // UpdateUI reads completedType and bookId through this link. Without it the view would show
    // the text for a finished book and no next one.
    if (ui) ui->ctrl = this;
}

void CtrlBookCompleted::ShowBeforeUpdate() {
    if (ui) ui->UpdateUI();
}

CLASS_MEMBERS(UIBookCompleted, UIBase, ctrl, ShowBookInfo, OnClickBack, OnClickReadAwardBook, OnClickRecommit)
CLASS_MEMBERS(CtrlBookCompleted, UI::UICtrlBase, completedType, isHasAchievement, bookId, ui)
