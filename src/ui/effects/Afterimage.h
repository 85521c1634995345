#pragma once

// What is switched off between two frames vanishes with a jump. This leaves a still picture of it, which fades
// over whatever comes next.

namespace engine {
class SceneObject;
}

void LeaveAfterimage(engine::SceneObject& object);  // before it is switched off
