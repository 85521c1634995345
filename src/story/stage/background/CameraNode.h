#pragma once

// The story's cameras stand in "UIRoot/CameraNode", which is made from its layout when the first one is asked for.

#include <string_view>

namespace engine {
class SceneObject;
}

// "BGCamera", "BGCamera2" or "CharacterCamera"; null when the layout has none of that name.
engine::SceneObject* FindStoryCamera(std::string_view name);
