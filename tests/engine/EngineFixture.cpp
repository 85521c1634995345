/*
 * Holds the CLASS_MEMBERS entries of the fixture's two components, naming their base classes.
 */
#include "engine/EngineFixture.h"

namespace engine {

CLASS_MEMBERS(Recorder, Component)
CLASS_MEMBERS(Pane, Graphic)

}  // namespace engine
