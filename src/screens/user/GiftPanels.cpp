/*
 * Registers the controllers of the gift panels under their panel ids, and gives the services two
 * hooks to the day tickets. The hooks look the controller up at each call, so services need not
 * know these screens.
 */
#include "screens/user/activities/UIActivity.h"
#include "screens/user/activities/UIDayTicketFree.h"
#include "screens/user/activities/UISignIn.h"
#include "screens/user/activities/UITimeLimitFreeDiamond.h"
#include "screens/user/bag/UIItemInfo.h"
#include "screens/user/bag/UIMyBag.h"
#include "screens/user/invite/UIInvite.h"
#include "screens/user/mail/UIMail.h"
#include "services/Screens.h"
#include "ui/Panels.h"

void UI::AddGiftPanels(PanelTable& table) {
    table.Add<CtrlMail>(EUIPanel::UIMail);
    table.Add<CtrlActivity>(EUIPanel::UIActivity);
    table.Add<CtrlSignIn>(EUIPanel::UISignIn);
    table.Add<CtrlDayTicketFree>(EUIPanel::UIDayTicketFree);
    table.Add<CtrlTimeLimitFreeDiamond>(EUIPanel::UITimeLimitFreeDiamond);
    table.Add<CtrlInvite>(EUIPanel::UIInvite);
    table.Add<CtrlMyBag>(EUIPanel::UIMyBag);
    table.Add<CtrlItemInfo>(EUIPanel::UIItemInfo);

    // Replaces the books kept before; nothing is kept when the controller is not there.
    Screens::keepDayTickets = [](const BookList& books) {
        if (auto* const gift = UIManager::instance->GetController<CtrlDayTicketFree>()) gift->books = books;
    };
    Screens::hasDayTickets = [] {
        const auto* const gift = UIManager::instance->GetController<CtrlDayTicketFree>();
        // No controller and an empty list both count as having no tickets.
        return gift && !gift->books.empty();
    };
}
