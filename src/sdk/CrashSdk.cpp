#include "sdk/CrashSdk.h"

CLASS_MEMBERS(CrashSdk, HotFix::ScriptBase, PROPERTY(instance), Init, WriteCustomLog)
