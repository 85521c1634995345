/*
 * Lists the members of LanguageLogic that scripts can reach by name.
 */
#include "app/LanguageLogic.h"

void LanguageLogic::ReadData() {}

CLASS_MEMBERS(LanguageLogic, HotFix::ScriptBase, PROPERTY(instance), Init, ReadData)
