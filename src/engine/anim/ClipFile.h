#pragma once

#include <memory>

#include "engine/anim/Animator.h"

namespace pugi {
class xml_node;
}

namespace engine {

// <Clip name="Show" length="0.3" loop="true" next="Idle">
//     <Track child="Content" value="Alpha" keys="linear 0:0 0.3:1"/>
//     <Track child="Icon" value="Sprite" sprites="box box-open" keys="linear 0:0 0.3:2"/>
//     <Event time="0.3" method="OnShown" text="…"/>
// </Clip>
// Throws with the reason.
std::shared_ptr<const Clip> ReadClip(const pugi::xml_node& element);

}  // namespace engine
