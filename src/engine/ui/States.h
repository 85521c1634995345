#pragma once

// One place, several pictures. A child named "is-done" is shown only in the state "done"; the other children always
// are.

#include "engine/scene/SceneObject.h"

namespace engine {

class States : public Component {
    CLASS_TYPE(States)

public:
    const std::string& State() const { return state; }
    void SetState(std::string value);

protected:
    void OnCreate() override { SetState(state); }

private:
    std::string state;
};

}  // namespace engine
