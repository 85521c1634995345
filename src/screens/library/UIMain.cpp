/*
 * Registers UIMain as a script component with Index as its listed member.
 */
#include "screens/library/UIMain.h"

CLASS_MEMBERS(UIMain, HotFix::ScriptComponentBase, Index)
