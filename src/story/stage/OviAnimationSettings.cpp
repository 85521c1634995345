#include "story/stage/OviAnimationSettings.h"

namespace {
constinit OviAnimationSettings shared;
}

OviAnimationSettings& OviAnimationSettings::instance() { return shared; }
