#include "engine/anim/Animator.h"

#include <pugixml.hpp>
#include <stdexcept>

#include "core/Log.h"
#include "engine/Engine.h"
#include "engine/anim/ClipFile.h"
#include "engine/scene/CallByName.h"
#include "engine/scene/MathText.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"

namespace engine {

std::shared_ptr<const Clip> ReadClip(const pugi::xml_node& element) {
    auto clip = std::make_shared<Clip>();
    clip->name = element.attribute("name").as_string();
    if (clip->name.empty()) throw std::runtime_error("a clip has no name");
    const auto seconds = [&](const pugi::xml_node& node, const char* name) {
        const pugi::xml_attribute given = node.attribute(name);
        float value = 0;
        if (given && (ReadNumbers(given.value(), {&value, 1}) != 1 || value < 0))
            throw std::runtime_error("clip " + clip->name + ": " + name + "=\"" + given.value() + "\" is no time");
        return value;
    };
    clip->length = seconds(element, "length");
    clip->loop = element.attribute("loop").as_bool();
    clip->next = element.attribute("next").as_string();
    for (const pugi::xml_node& child : element.children()) {
        const std::string_view kind = child.name();
        if (kind == "Track") {
            Clip::Track track;
            track.child = child.attribute("child").as_string();
            const std::string_view value = child.attribute("value").as_string();
            static constexpr std::string_view kValues[] = {"X",     "Y",     "ScaleX", "ScaleY", "Turn",  "TurnX",
                                                           "TurnY", "Alpha", "Active", "Width",  "Height"};
            const auto* found = std::find(std::begin(kValues), std::end(kValues), value);
            if (found == std::end(kValues))
                throw std::runtime_error("clip " + clip->name + ": no track can move \"" + std::string(value) + "\"");
            track.value = static_cast<Clip::Track::Value>(found - std::begin(kValues));
            track.curve = Curve::Parse(child.attribute("keys").as_string());
            clip->length = std::max(clip->length, track.curve.Keys().back().time);
            clip->tracks.push_back(std::move(track));
        } else if (kind == "Event") {
            clip->events.push_back(
                {seconds(child, "time"), child.attribute("method").as_string(), child.attribute("text").as_string()});
        } else if (!kind.empty()) {
            throw std::runtime_error("clip " + clip->name + ": unknown part <" + std::string(kind) + ">");
        }
    }
    return clip;
}

struct Animator::Target {
    Ref<SceneObject> object;
    float offset = 0;  // what this track has added to the place until now
};

Animator::Animator() = default;
Animator::~Animator() = default;

void Animator::AddClip(std::shared_ptr<const Clip> clip) {
    std::erase_if(clips, [&](auto& other) { return other->name == clip->name; });
    clips.push_back(std::move(clip));
}

const Clip* Animator::Find(std::string_view name) const {
    for (auto& clip : clips)
        if (clip->name == name) return clip.get();
    return nullptr;
}

bool Animator::Play(std::string_view name) {
    std::shared_ptr<const Clip> clip;
    for (auto& c : clips)
        if (c->name == name) clip = c;
    if (!clip || !ActiveAndEnabled()) {
        Ref<Animator> self = this;
        Engine::Get().Post([self, name = std::string(name)] {
            if (self) self->onEnd(name);
        });
        return false;
    }
    current = std::move(clip);
    time = 0;
    Apply(0);
    return true;
}

void Animator::Stop() { current = nullptr; }

void Animator::OnEnable() {
    if (!playOnEnable.empty()) Play(playOnEnable);
}

void Animator::OnDisable() {
    // Whoever waits for the end of a clip is told of it, or a story would stand still for ever.
    if (!current) return;
    const std::string name = current->name;
    const bool endless = current->loop;
    current = nullptr;
    if (endless) return;
    Ref<Animator> self = this;
    Engine::Get().Post([self, name] {
        if (self) self->onEnd(name);
    });
}

void Animator::OnLateFrame(float dt) {
    if (!current) return;
    const std::shared_ptr<const Clip> clip = current;
    const float from = time, length = clip->length;
    time += dt * speed;
    const bool over = time >= length, again = clip->loop && length > 0;
    if (!over) {
        Apply(time);
        CallEvents(*clip, from, time);
    } else if (again) {
        time = std::fmod(time, length);
        Apply(time);
        CallEvents(*clip, from, length);
        if (current == clip) CallEvents(*clip, 0, time);
    } else {
        time = length;
        Apply(length);
        CallEvents(*clip, from, length + 1);
        if (current == clip && !clip->loop) Finish(clip->name);
    }
}

void Animator::CallEvents(const Clip& clip, float from, float to) {
    for (const Clip::Event& event : clip.events) {
        if (event.time < from || event.time >= to) continue;
        for (auto& component : Owner().Components())
            if (component.get() != this && CallByName(*component, event.method, event.text)) break;
    }
}

void Animator::Finish(const std::string& name) {
    const std::string next = current->next;
    current = nullptr;
    if (!next.empty()) Play(next);
    onEnd(name);
}

void Animator::Apply(float at) {
    for (const Clip::Track& track : current->tracks) {
        Target* target = nullptr;
        const std::string key = track.child + "/" + static_cast<char>('0' + track.value);
        for (auto& known : targets)
            if (known.first == key) target = &known.second;
        if (!target) target = &targets.emplace_back(key, Target{}).second;
        if (!target->object) {
            target->object = track.child.empty() ? &Owner() : Owner().Child(track.child);
            if (!target->object) continue;
        }
        SceneObject& object = *target->object;
        RectTransform& place = object.Transform();
        const float value = track.curve(at);
        Vec3 euler = place.LocalEuler(), scale = place.LocalScale();
        switch (track.value) {
            case Clip::Track::X:
                place.SetAnchoredPosition(place.AnchoredPosition() + Vec2{value - target->offset, 0});
                target->offset = value;
                break;
            case Clip::Track::Y:
                place.SetAnchoredPosition(place.AnchoredPosition() + Vec2{0, value - target->offset});
                target->offset = value;
                break;
            case Clip::Track::ScaleX:
                scale.x = value;
                break;
            case Clip::Track::ScaleY:
                scale.y = value;
                break;
            case Clip::Track::Turn:
                euler.z = value;
                break;
            case Clip::Track::TurnX:
                euler.x = value;
                break;
            case Clip::Track::TurnY:
                euler.y = value;
                break;
            case Clip::Track::Alpha:
                if (CanvasGroup* group = object.Get<CanvasGroup>())
                    group->SetAlpha(value);
                else if (Graphic* graphic = object.Get<Graphic>(); graphic && object.Children().empty())
                    graphic->SetAlpha(value);
                else
                    object.Add<CanvasGroup>().SetAlpha(value);
                break;
            case Clip::Track::Active:
                object.SetActive(value >= 0.5f);
                break;
            case Clip::Track::Width:
                place.SetSize(Axis::Horizontal, value);
                break;
            case Clip::Track::Height:
                place.SetSize(Axis::Vertical, value);
                break;
        }
        if (euler != place.LocalEuler()) place.SetLocalEuler(euler);
        if (scale != place.LocalScale()) place.SetLocalScale(scale);
    }
}

CLASS_MEMBERS(Animator, Component, playOnEnable, speed, Play, Stop, Playing, Current)

}  // namespace engine
