#include "screens/library/book/BookScreens.h"

#include "app/audio/AudioHelper.h"
#include "app/audio/AudioManager.h"
#include "net/account/PlayerLogic.h"
#include "screens/library/book/UIBookCompleted.h"
#include "screens/library/book/UIBookCover.h"
#include "screens/library/book/UIBookPreview.h"
#include "screens/library/book/UIChapterCompleted.h"
#include "screens/library/book/UIChapterReward.h"
#include "screens/library/book/UIConfirmChapterVersion.h"
#include "screens/library/book/UIExitRecommend.h"
#include "screens/library/book/UILoadingBook.h"
#include "screens/library/book/UIPauseAndReCommend.h"
#include "screens/library/book/UIPauseReCommend.h"
#include "screens/user/activities/CtrlDayTicketFree.h"
#include "services/books/BookLogic.h"
#include "story/player/GameLogic.h"
#include "ui/Panels.h"

void UI::AddBookPanels(PanelTable& table) {
    table.Add<CtrlChapterCompleted>(EUIPanel::UIChapterCompleted);
    table.Add<CtrlChapterReward>(EUIPanel::UIChapterReward);
    table.Add<CtrlBookCompleted>(EUIPanel::UIBookCompleted);
    table.Add<CtrlConfirmChapterVersion>(EUIPanel::UIConfirmChapterVersion);
    table.Add<CtrlExitRecommend>(EUIPanel::UIExitRecommend);
    table.Add<CtrlDayTicketFree>(EUIPanel::UIDayTicketFree);
}

namespace BookScreens {

void Close(UI::EUIPanel panel) {
    AudioManager::PlaySound(AudioHelper::GetSound(Sound::Cancel));
    UI::UIManager::instance->ClosePanel(panel);
}

void LeaveBook(ExitOPStyle style, const std::string& nextBook) {
    GameLogic::awardBookId = nextBook;
    EventManager::SendEvent(EEvent::CTRL_ReturnHome, {style});
}

bool CheckTickets(int price) {
    if (PlayerLogic::instance->BookCouponsEnough(price)) return true;
    UI::UIManager::instance->MessageBox("Message_InsufficientTicket_Closed", nullptr, nullptr, 0);
    return false;
}

}  // namespace BookScreens

void CtrlBookCompleted::OnCreated(core::Object* view) { UICtrlBase::OnCreated(view); }
void CtrlBookCompleted::ShowBeforeUpdate() {}
CLASS_MEMBERS(CtrlBookCompleted, UI::UICtrlBase, completedType, isHasAchievement, bookId)
void UIExitRecommend::OnCreate() {}
void UIExitRecommend::OnClickClose() {}
void CtrlExitRecommend::ShowAfterUpdate() {}
CLASS_MEMBERS(UIExitRecommend, UIBase)
CLASS_MEMBERS(CtrlExitRecommend, UI::UICtrlBase, book)
