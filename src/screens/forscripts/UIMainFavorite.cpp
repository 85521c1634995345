/*
 * Registers the empty tab as a sub view, with no members listed.
 */
#include "screens/forscripts/UIMainFavorite.h"

CLASS_MEMBERS(UIMainFavorite, UI::UISubView)
