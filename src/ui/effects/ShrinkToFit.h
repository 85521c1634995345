#pragma once

// Scales its children down where its rectangle is less high than they were designed for.
//
//     <ShrinkToFit top="232" bottom="1128" designed="800"> <Image width="600" height="800"/> </ShrinkToFit>

#include "engine/scene/SceneObject.h"

class ShrinkToFit : public engine::Component {
    CLASS_TYPE(ShrinkToFit)

public:
    float designed = 0;

protected:
    void OnEnable() override { OnResize(); }
    void OnResize() override;
};
