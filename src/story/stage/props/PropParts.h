#pragma once

// Two small components that the layouts of props and of the phone are built with.

#include <string>

#include "app/EventManager.h"
#include "engine/scene/SceneObject.h"

// Its child is drawn for the design's screen, and becomes smaller as a whole on one that has no room for that.
class DesignPage : public engine::Component {
    CLASS_TYPE(DesignPage)

protected:
    void OnEnable() override { OnResize(); }
    void OnResize() override;
};

// Plays a clip that only adorns, whenever it is shown; not for a reader who has turned effects off.
class IdleMotion : public engine::Component {
    CLASS_TYPE(IdleMotion)

public:
    std::string clip;
    // Seconds from one picture to the next. All that lies around a large thing is drawn again with it, and a slow
    // movement needs few pictures.
    float every = 0;

protected:
    void OnEnable() override;
    void OnDisable() override;
    void OnFrame(float dt) override;

private:
    float waited = 0;
    void OnEffectsChanged(int event, const EventArgs& args);
    void Move(bool on);
};
