#include "screens/library/home/UIMain.h"

CLASS_MEMBERS(UIMain, HotFix::ScriptComponentBase, Index)
