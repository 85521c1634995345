/*
 * Registers StageBase as an engine component, with the calls its type data lists.
 */
#include "story/stage/StageBase.h"

#include "story/data/chapter/ZelJDNode.h"
#include "story/data/state/ZelStage.h"

CLASS_MEMBERS(StageBase, engine::Component, GetCompleted, Init, Show, Hide, Remove, CompleteCurrent, FastForward,
              RunNode)
