/*
 * Clears the touch flag once, at creation; graphics added later keep theirs.
 */
#include "ui/forscripts/RemoveUIRaycast.h"

#include "engine/ui/Graphic.h"

void RemoveUIRaycast::OnCreate() {
    for (engine::Graphic* graphic : Owner().GetAll<engine::Graphic>(true)) graphic->touch = false;
}

CLASS_MEMBERS(RemoveUIRaycast, engine::Component)
