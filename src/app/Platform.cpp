/*
 * Lists the platform names and lookups that scripts can reach.
 */
#include "app/Platform.h"

CLASS_MEMBERS(Platform, core::Object, GetPlatFormPath, GetPlatFormPathIndex, iOS, android, win32)
