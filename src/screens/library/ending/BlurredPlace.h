#pragma once

#include "engine/scene/SceneObject.h"

// Makes the Image beside it show the story's place, without those who stand in it: the ground of the screens that end
// a chapter. Where there is no place, it is as black as the stage.
class BlurredPlace : public engine::Component {
    CLASS_TYPE(BlurredPlace)

protected:
    void OnEnable() override;
};
