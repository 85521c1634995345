#pragma once

// The books for which the reader was given a day ticket.

#include "services/books/BookInformation.h"
#include "ui/UICtrlBase.h"

class CtrlDayTicketFree : public UI::UICtrlBase {
    CLASS_TYPE(CtrlDayTicketFree)

public:
    BookList books;
};
