#pragma once

#include "core/Enum.h"

// What a red dot can tell of. The names stand in the settings.
ENUM_TYPE(RedKey, None = 0, Mail = 1, SignIn = 2, UserBag = 5, TimeLimitFreeDiamond = 6, Interact = 7, Invite = 8,
          Count = 10)
