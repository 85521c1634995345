#include "story/stage/StageBase.h"

CLASS_MEMBERS(StageBase, engine::Component)
