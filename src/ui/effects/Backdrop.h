#pragma once

// Where the window is wider than its object was designed for, the object is scaled up until it covers the window.
//
//     <Image name="img_backdrop" with="Backdrop" fit="Cover" blur="26" left="-90" right="-90"/>

#include "engine/scene/SceneObject.h"

class Backdrop : public engine::Component {
    CLASS_TYPE(Backdrop)

protected:
    void OnLateFrame(float dt) override;  // its own size need not change with the window's
};
