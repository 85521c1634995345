/*
 * Offers a reader two ways on from a chapter whose version has changed: a reset request to
 * BookLogic or loading it as OldVersion, with a third button that only closes the panel.
 */
#include "screens/library/book/UIConfirmChapterVersion.h"

#include "services/books/BookLogic.h"
#include "story/player/GameLogic.h"

void UIConfirmChapterVersion::OnCreate() {
    UIBase::OnCreate();
    resteBtn->onClick.Add({this, &UIConfirmChapterVersion::ResetChapterReasonCheckVersion});
    continueBtn->onClick.Add({this, &UIConfirmChapterVersion::ContinuePlayOldChapter});
    closeBtn->onClick.Add({this, &UIConfirmChapterVersion::CloseUI});
}

void UIConfirmChapterVersion::ResetChapterReasonCheckVersion() {
    // The question goes away first, so that it does not lie over what the request brings up.
    CloseUI();
    BookLogic::Instance->SendResetChapterByVersion();
}

void UIConfirmChapterVersion::ContinuePlayOldChapter() {
    CloseUI();
    GameLogic::LoadGame(ELoadGameFromWhere::OldVersion);
}

void UIConfirmChapterVersion::CloseUI() {
    // Hiding is asked for by panel name through the event system, not done on the view itself.
    EventManager::SendEvent(EEvent::UI_Hide, {UI::NameOf(UI::EUIPanel::UIConfirmChapterVersion)});
}

CLASS_MEMBERS(UIConfirmChapterVersion, UIBase, ResetChapterReasonCheckVersion, ContinuePlayOldChapter, CloseUI)
CLASS_MEMBERS(CtrlConfirmChapterVersion, UI::UICtrlBase, ui)
