/*
 * Lists the class's members for reflection; Load does nothing.
 */
#include "app/BlockedTextLogic.h"

void BlockedTextLogic::Load() {}

CLASS_MEMBERS(BlockedTextLogic, core::Object, PROPERTY(Instance), Init, OVERLOAD(Load, void()))
