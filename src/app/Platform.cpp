#include "app/Platform.h"

CLASS_MEMBERS(Platform, core::Object, GetPlatFormPath, GetPlatFormPathIndex)
