#pragma once

// What the services have the screens do, so that they touch no view themselves. The screens put themselves here where
// they add their panels (ui/Panels.h).

#include <string>

#include "core/Delegate.h"
#include "services/books/records/BookInformation.h"

namespace Screens {

inline core::Delegate<void(const BookRef& book)> showComments;
inline core::Delegate<void(const std::string& bookID, int commentID)> showThread;
inline core::Delegate<void(int tab)> showOwnComments;

inline core::Delegate<void(const BookRef& book)> offerNextBook;  // after a chapter
// The books for which the reader was just given one; none for another reader.
inline core::Delegate<void(const BookList& books)> keepDayTickets;
inline core::Delegate<bool()> hasDayTickets;

// The advert of the home screen, which does not come over the reader's own page.
inline core::Delegate<void()> openAdvert, shakeAdvert, hideAdvert;
inline core::Delegate<bool()> isOwnPageOpen;

}  // namespace Screens
