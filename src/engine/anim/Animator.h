#pragma once

// Plays clips on a subtree. A clip is a file in assets/clips/ or part of a layout; a track names a child and a value.

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "engine/anim/Tween.h"

namespace engine {

struct Clip {
    struct Track {
        std::string child;  // path below the animator; empty: its own object
        enum Value { X, Y, ScaleX, ScaleY, Turn, TurnX, TurnY, Alpha, Active, Width, Height } value = Alpha;
        Curve curve;  // over seconds; X and Y are added to the place that the layout gave
    };
    struct Event {
        float time;
        std::string method, text;  // called on the components beside the animator, by name
    };
    std::string name;
    float length = 0;
    bool loop = false;
    std::string next;  // played after it
    std::vector<Track> tracks;
    std::vector<Event> events;
};

class Animator : public Component {
    CLASS_TYPE(Animator)

public:
    Animator();
    ~Animator() override;

    void AddClip(std::shared_ptr<const Clip> clip);
    const Clip* Find(std::string_view name) const;
    std::vector<std::shared_ptr<const Clip>> clips;
    std::string playOnEnable;

    // Shows its first moment at once. On an animator that is missing a clip of that name, or is switched off, the end
    // is still reported in the next frame, because whole stories wait for it. False then.
    bool Play(std::string_view clip);
    void Stop();
    bool Playing() const { return current != nullptr; }
    std::string Current() const { return current ? current->name : std::string(); }
    float speed = 1;

    core::Signal<const std::string&> onEnd;  // the clip's name

protected:
    void OnEnable() override;
    void OnDisable() override;
    void OnLateFrame(float dt) override;

private:
    void Apply(float time);
    void CallEvents(const Clip& clip, float from, float to);
    void Finish(const std::string& name);
    std::shared_ptr<const Clip> current;
    float time = 0;
    struct Target;
    std::vector<std::pair<std::string, Target>> targets;  // by child and value
};

}  // namespace engine
