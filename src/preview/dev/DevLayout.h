#pragma once

#include <string_view>

#include "engine/scene/SceneObject.h"

// Makes one of assets/layouts/dev on the top layer, without the panel manager knowing of it. Null when it is missing.
engine::SceneObject* MakeDevLayout(std::string_view name);
