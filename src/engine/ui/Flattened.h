#pragma once

// Shows all that stands in its object as one picture, which is drawn again only when something in it changes. A figure
// of five layers then moves at the price of one, and fades without its lower layers showing through.
//
//     <Flattened name="figure"> <Image name="body"/> <Image name="face"/> </Flattened>

#include "engine/ui/Graphic.h"

namespace engine {

class Flattened : public Graphic {
    CLASS_TYPE(Flattened)

public:
    void Paint(Painter& painter) override;
    bool PaintsChildren() const override { return true; }

protected:
    void OnDisable() override;
    Rect DrawnArea() const override { return {}; }

private:
    std::shared_ptr<RenderTarget> target;
    float drawnScale = 0, lastScale = 0;  // pixels a unit
};

}  // namespace engine
