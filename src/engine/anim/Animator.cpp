/*
 * Plays one clip at a time on a subtree: Play chooses it, OnLateFrame moves its time on, Apply
 * writes the tracks' values to the children, and CallEvents calls methods of neighbouring
 * components by name. Such calls can start, stop or replace a clip in the middle of a step, so
 * clips are held by shared pointer and the counter `plays` is compared afterwards. Ends of clips
 * that could not play out are queued in owedEnds and told by a posted call in a later frame.
 */
#include "engine/anim/Animator.h"

#include <limits>

#include "engine/Engine.h"
#include "engine/scene/CallByName.h"
#include "engine/ui/Image.h"

namespace engine {

CLASS_MEMBERS(Animator, Component, playOnEnable, speed, movesPerSecond, onEnd, onReplaced, Play, Stop, Playing, Current)

namespace {

constexpr float kPastTheEnd = std::numeric_limits<float>::infinity();

template <class Whole>
Whole With(Whole whole, float Whole::*part, float value) {
    whole.*part = value;
    return whole;
}

void Tint(SceneObject& object, float Color::*part, float value) {
    if (Graphic* graphic = object.Has().graphic) graphic->SetColor(With(graphic->GetColor(), part, value));
}

// The value is cut to a whole index and held within the list: with two names, 0.9 shows the first,
// 1 and 2 the second. Whatever is not above 0 shows the first.
void ShowSprite(SceneObject& object, const std::vector<std::string>& names, float value) {
    auto* const image = object.Get<Image>();
    if (!image || names.empty()) return;
    const float last = static_cast<float>(names.size() - 1);
    image->SetSpriteName(names[static_cast<std::size_t>(value > 0 ? std::min(value, last) : 0)]);
}

// `before` is what the same kind of track gave the object last.
void Show(const Clip::Track& track, SceneObject& object, float value, float before) {
    // X and Y move by the change since the last value, so a place set by the layout or by others
    // is kept: from 10 to 15 moves by 5. The other kinds set their value outright.
    RectTransform& place = object.Transform();
    switch (track.value) {
        case Clip::Track::X:
            return place.SetAnchoredPosition(place.AnchoredPosition() + Vec2{value - before, 0});
        case Clip::Track::Y:
            return place.SetAnchoredPosition(place.AnchoredPosition() + Vec2{0, value - before});
        case Clip::Track::ScaleX:
            return place.SetLocalScale(With(place.LocalScale(), &Vec3::x, value));
        case Clip::Track::ScaleY:
            return place.SetLocalScale(With(place.LocalScale(), &Vec3::y, value));
        case Clip::Track::Turn:
            return place.SetLocalEuler(With(place.LocalEuler(), &Vec3::z, value));
        case Clip::Track::TurnX:
            return place.SetLocalEuler(With(place.LocalEuler(), &Vec3::x, value));
        case Clip::Track::TurnY:
            return place.SetLocalEuler(With(place.LocalEuler(), &Vec3::y, value));
        case Clip::Track::Alpha:
            return SetAlphaOf(object, value);
        case Clip::Track::Active:
            return object.SetActive(value >= 0.5f);
        case Clip::Track::Width:
            return place.SetSize(Axis::Horizontal, value);
        case Clip::Track::Height:
            return place.SetSize(Axis::Vertical, value);
        case Clip::Track::Red:
            return Tint(object, &Color::r, value);
        case Clip::Track::Green:
            return Tint(object, &Color::g, value);
        case Clip::Track::Blue:
            return Tint(object, &Color::b, value);
        case Clip::Track::Sprite:
            return ShowSprite(object, track.sprites, value);
    }
}

}  // namespace

// One value of one child, which the tracks of all clips share.
struct Animator::Target {
    std::string child;
    Clip::Track::Value value;
    Ref<SceneObject> object{};
    // Starts at 0, so the first X or Y value is added in full. As clips share it, one that begins
    // at 0 after another ended at 30 moves the child back by 30.
    float shown = 0;
};

Animator::Animator() = default;
Animator::~Animator() = default;

void Animator::OnCopied(const Component& original) {
    const auto& from = static_cast<const Animator&>(original);
    clips = from.clips;
    targets = from.targets;  // the copy stands where the tracks have moved its original
    // Cleared so that Apply looks the children up below the copy instead of moving those of the
    // original.
    for (Target& target : targets) target.object = nullptr;
}

void Animator::AddClip(std::shared_ptr<const Clip> clip) {
    // A clip of the same name is replaced. If it is playing it plays on, because `current` holds
    // it too.
    std::erase_if(clips, [&](auto& other) { return other->name == clip->name; });
    clips.push_back(std::move(clip));
}

const Clip* Animator::Find(std::string_view name) const {
    for (auto& clip : clips)
        if (clip->name == name) return clip.get();
    return nullptr;
}

// --- Playing

bool Animator::Play(std::string_view name) {
    const auto clip = std::find_if(clips.begin(), clips.end(), [&](auto& each) { return each->name == name; });
    if (clip == clips.end() || !ActiveAndEnabled()) {
        EndLater(std::string(name));
        return false;
    }
    // The end of an earlier try would come in the middle of this one.
    std::erase_if(owedEnds, [&](auto& owed) { return owed.first == name; });
    // Tells an OnLateFrame or an event further up the call stack that its clip is no longer the
    // one being played, even if the same clip starts again.
    ++plays;
    const std::shared_ptr<const Clip> replaced = std::exchange(current, *clip);
    time = 0;
    pace = {};
    Apply(current, 0);
    if (replaced && !replaced->loop) onReplaced(replaced->name);
    return true;
}

void Animator::Stop() {
    ++plays;
    current = nullptr;
}

void Animator::OnEnable() {
    if (!playOnEnable.empty()) Play(playOnEnable);
}

void Animator::OnDisable() {
    // Must come before Stop, which clears `current`. A loop owes no end.
    if (current && !current->loop) EndLater(current->name);
    Stop();
}

void Animator::OnLateFrame(float dt) {
    if (!current || pace.Rests(dt, movesPerSecond)) return;
    const std::shared_ptr<const Clip> clip = current;
    const unsigned play = plays;
    const float from = time, to = time + dt * speed;
    const bool over = to >= clip->length;
    // A loop wraps: with length 1, a step to 1.25 goes on at 0.25. A loop of length 0 stays at 0,
    // since std::fmod by zero gives no number.
    time = !over ? to : clip->loop && clip->length > 0 ? std::fmod(to, clip->length) : clip->length;
    Apply(clip, time);
    // A child that Apply switched on may have played or stopped something here; the new state must
    // not be touched.
    if (plays != play) return;
    if (!over) return CallEvents(*clip, from, to);

    // Over before its last events are called, so that one that switches the object off owes no second end.
    if (!clip->loop) current = nullptr;
    // The open end takes in events at exactly the clip's length, which the half-open range up to
    // `to` would leave out. A loop that wraps from 0.9 to 0.25 then also calls those from 0 up to
    // 0.25.
    CallEvents(*clip, from, kPastTheEnd);
    const bool undisturbed = plays == play;
    if (clip->loop) {
        if (undisturbed) CallEvents(*clip, 0, time);
    } else if (undisturbed && !clip->next.empty()) {
        Play(clip->next);
    }
    // Told last, so a listener already finds the next clip playing, if there is one.
    onEnd(clip->name);
}

void Animator::CallEvents(const Clip& clip, float from, float to) {
    for (const Clip::Event& event : clip.events) {
        if (event.time < from || event.time >= to) continue;
        // The first component for which CallByName returns true takes the event; those after it
        // are not asked.
        for (auto& component : Owner().Components())
            if (component.get() != this && CallByName(*component, event.method, event.text)) break;
    }
}

// --- Ends of clips that could not be played

void Animator::EndLater(std::string name) {
    owedEnds.emplace_back(std::move(name), Engine::Get().time.frame);
    Engine::Get().Post(core::Delegate<void()>(this, &Animator::TellOwedEnd));
}

// One for each call of EndLater.
void Animator::TellOwedEnd() {
    // Play drops the owed ends of the clip it starts but not their posted calls, so a call may
    // find nothing left.
    if (owedEnds.empty()) return;
    // Input is handled before the posted calls of a frame, so an end owed by a click would be told
    // in that very frame. It is posted again to wait for the next.
    if (owedEnds.front().second == Engine::Get().time.frame)
        return Engine::Get().Post(core::Delegate<void()>(this, &Animator::TellOwedEnd));
    const std::string name = std::move(owedEnds.front().first);
    owedEnds.erase(owedEnds.begin());
    if (const Clip* found = Find(name)) {
        const Clip clip = *found;  // an event may replace it
        // Calls only the events at the clip's very end; earlier ones are left out.
        CallEvents(clip, clip.length, kPastTheEnd);
    }
    onEnd(name);
}

// --- Tracks

Animator::Target& Animator::TargetOf(const Clip::Track& track) {
    for (Target& known : targets)
        if (known.value == track.value && known.child == track.child) return known;
    return targets.emplace_back(Target{track.child, track.value});
}

// Holds the clip, because a child that is switched on may start another.
void Animator::Apply(std::shared_ptr<const Clip> clip, float at) {
    for (const Clip::Track& track : clip->tracks) {
        Target& target = TargetOf(track);
        // A new child of the same name stands where the layout put it, so the offset given to the
        // lost one no longer counts.
        if (target.object.Lost()) target.shown = 0;
        if (!target.object) target.object = track.child.empty() ? &Owner() : Owner().Child(track.child);
        if (!target.object) continue;
        const float value = track.curve(at);
        // The new value is stored before Show runs: switching a child on may start a clip that
        // adds to `targets`, after which the reference `target` may no longer be used.
        Show(track, *target.object, value, std::exchange(target.shown, value));
    }
}

}  // namespace engine
