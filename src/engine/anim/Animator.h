#pragma once

// Plays clips on a subtree. A clip is a file in assets/clips/ or part of a layout; a track names a child and a value.

#include <memory>
#include <string>
#include <vector>

#include "engine/anim/Pace.h"
#include "engine/anim/Tween.h"

namespace engine {

struct Clip {
    struct Track {
        std::string child;  // path below the animator; empty: its own object
        enum Value { X, Y, ScaleX, ScaleY, Turn, TurnX, TurnY, Alpha, Active, Width, Height, Red, Green, Blue, Sprite };
        Value value = Alpha;
        Curve curve;                         // over seconds; X and Y are added to the place that the layout gave
        std::vector<std::string> sprites{};  // of a Sprite track, whose curve counts through them from 0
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

    // Shows its first moment at once. Whole stories wait for the end of a clip, so an animator that lacks the clip, is
    // switched off, or gets switched off on the way still reports it in the next frame: by the clip's last events and
    // by onEnd. The same holds for an object without any: object.GetOrAdd<Animator>().Play("Show"). False when nothing
    // moves.
    bool Play(std::string_view clip);
    void Stop();
    bool Playing() const { return current != nullptr; }
    std::string Current() const { return current ? current->name : std::string(); }
    float speed = 1;
    float movesPerSecond = 0;  // 0: with every frame

    core::Signal<const std::string&> onEnd{"Animator.onEnd"};  // the clip's name; of a loop, after each round
    // A clip that another took the place of has no end. This tells its name, once the other one has begun.
    core::Signal<const std::string&> onReplaced{"Animator.onReplaced"};

protected:
    void OnEnable() override;
    void OnDisable() override;
    void OnLateFrame(float dt) override;
    void OnCopied(const Component& original) override;

private:
    struct Target;
    Target& TargetOf(const Clip::Track& track);
    void Apply(std::shared_ptr<const Clip> clip, float time);
    void CallEvents(const Clip& clip, float from, float to);  // without those at `to`
    void EndLater(std::string name);
    void TellOwedEnd();

    std::shared_ptr<const Clip> current;
    float time = 0;
    Pace pace;
    unsigned plays = 0;  // tells that an event has started a clip, which may be the same one
    std::vector<Target> targets;
    std::vector<std::pair<std::string, std::uint64_t>> owedEnds;  // clips, and the frame since which each is owed
};

}  // namespace engine
