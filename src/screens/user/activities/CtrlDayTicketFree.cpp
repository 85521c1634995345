/*
 * Names the controller's book list in its member table.
 */
#include "screens/user/activities/CtrlDayTicketFree.h"

CLASS_MEMBERS(CtrlDayTicketFree, UI::UICtrlBase, books)
