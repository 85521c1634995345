#include "sdk/AnySdkManager.h"

CLASS_MEMBERS(AnySdkManager, HotFix::ScriptBase, PROPERTY(instance), Init)
