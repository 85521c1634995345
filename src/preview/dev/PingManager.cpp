#include "preview/dev/PingManager.h"

CLASS_MEMBERS(PingManager, core::Object, PROPERTY(Instance), pingValue, Breathe)
