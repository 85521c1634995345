/*
 * Turns a share of time into a share of the way, by easing formulas or keyed curves, and moves
 * values of scene objects with it. The free functions register a tween with the runner of the
 * scene and give it closures that read the start and write each step. Every frame the runner goes
 * through its tweens: time becomes a position on the way, the start is read once, and the new
 * value is written. Handles hold just an id and look the tween up for each call. Stopping a tween
 * only marks it; the runner frees it at the end of its step, so callbacks may stop or start tweens
 * while others are being stepped.
 */
#include "engine/anim/Tween.h"

#include <charconv>
#include <numbers>
#include <stdexcept>

#include "engine/Engine.h"
#include "engine/scene/SceneState.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"

namespace engine {

float Eased(Ease ease, float t) {
    switch (ease) {
        case Ease::Linear:
            return t;
        case Ease::In:
            return t * t;
        case Ease::Out:
            return t * (2 - t);
        case Ease::InOut:
            return t < 0.5f ? 2 * t * t : 1 - 2 * (1 - t) * (1 - t);
        case Ease::Smooth:
            return t * t * (3 - 2 * t);
        case Ease::Sine:
            return 0.5f - 0.5f * std::cos(t * std::numbers::pi_v<float>);
        case Ease::SineIn:
            return 1 - std::cos(t * std::numbers::pi_v<float> / 2);
        case Ease::QuintIn:
            return t * t * t * t * t;
        // Runs past the end and comes back: at t = 0.5, u is -0.5 and the result is about 1.09.
        case Ease::OutBack: {
            float u = t - 1;
            return 1 + 2.70158f * u * u * u + 1.70158f * u * u;
        }
    }
    return t;
}

// Both slopes are 1, which makes the cubic between these two keys an exact straight line.
Curve::Curve() : keys{{0, 0, 1, 1}, {1, 1, 1, 1}} {}
// Takes the keys as they are. Their times must rise, since evaluation searches them in order and
// divides by the gaps.
Curve::Curve(std::vector<CurveKey> given) : keys(std::move(given)) {}

Curve Curve::Parse(std::string_view text) {
    // The loop below eats `text` up, and the error messages quote all of it.
    const std::string whole(text);
    auto number = [&](std::string_view part) {
        float value = 0;
        auto [end, error] = std::from_chars(part.data(), part.data() + part.size(), value);
        // The whole part must be a number, so "1x" and an empty part fail. from_chars also reads
        // "inf" and "nan", which are turned away here.
        if (error != std::errc() || end != part.data() + part.size() || !std::isfinite(value))
            throw std::runtime_error("a curve is written \"time:value time:value …\", not \"" + whole + "\"");
        return value;
    };
    bool straight = false;
    std::vector<CurveKey> keys;
    while (!text.empty()) {
        const std::size_t space = std::min(text.find(' '), text.size());
        const std::string_view word = text.substr(0, space);
        // The last word has no space after it, and removing more than is left would be undefined.
        text.remove_prefix(std::min(space + 1, text.size()));
        if (word.empty()) continue;
        // Holds for the whole curve, wherever the word stands among the keys.
        if (word == "linear") {
            straight = true;
            continue;
        }
        const std::size_t colon = word.find(':');
        // A word without a colon fails through number(""), which throws the common message.
        keys.push_back(
            {number(word.substr(0, colon)), colon == word.npos ? number("") : number(word.substr(colon + 1))});
        // Equal times are refused too: the slopes divide by the difference.
        if (keys.size() > 1 && keys.back().time <= keys[keys.size() - 2].time)
            throw std::runtime_error("the times of a curve must rise: \"" + whole + "\"");
    }
    // Text without a single key, such as "linear" alone, ends in the same error.
    if (keys.empty()) number("");
    auto slope = [&](std::size_t a, std::size_t b) {
        return (keys[b].value - keys[a].value) / (keys[b].time - keys[a].time);
    };
    const std::size_t last = keys.size() - 1;
    for (std::size_t i = 0; i <= last; ++i) {
        const float before = i > 0 ? slope(i - 1, i) : 0, after = i < last ? slope(i, i + 1) : 0;
        if (straight) {
            keys[i].in = before;
            keys[i].out = after;
        } else if (i > 0 && i < last && before * after > 0) {
            // Flat at turning points and at both ends, so a movement never runs past the values that were written down.
            keys[i].in = keys[i].out = 2 * before * after / (before + after);
        }
    }
    return Curve(std::move(keys));
}

float Curve::operator()(float t) const {
    if (keys.empty()) return 0;
    if (t <= keys.front().time) return keys.front().value;
    if (t >= keys.back().time) return keys.back().value;
    // Any number that gets here lies strictly between the first and the last time, so the search
    // needs no bound.
    std::size_t i = 1;
    while (keys[i].time < t) ++i;
    const CurveKey &a = keys[i - 1], &b = keys[i];
    const float length = b.time - a.time, u = (t - a.time) / length, v = 1 - u;
    // Cubic Hermite. Slopes are per unit of time, hence the factor `length`. For "0:0 1:1 2:4" at
    // t = 0.5 the values give 0.5 and the slope 1.5 at the second key takes off 0.1875, which
    // makes 0.3125.
    return v * v * (1 + 2 * u) * a.value + u * u * (3 - 2 * u) * b.value + u * v * length * (v * a.out - u * b.in);
}

namespace {

// What a tween changes. A new one stops the older one of the same kind on the same object, except
// for Value.
enum class Kind { Move, Anchor, Scale, Turn, Fade, Colour, Shake, ShakeTurn, Value };

struct Tween {
    std::uint64_t id = 0;
    Ref<SceneObject> object;
    Kind kind = Kind::Value;
    float seconds = 0, elapsed = 0;
    Ease ease = Ease::Linear;
    bool begun = false, loop = false, pingPong = false, stopped = false;
    std::function<void()> begin;  // reads where the movement starts, in its first step
    std::function<void(float)> apply;
    std::function<void()> onEnd;
    // When set, it is used instead of `ease`.
    std::unique_ptr<Curve> curve;

    // Before its end. A shake takes back what it added.
    void Stop() {
        // Marked first, so a second call does nothing. After the object is gone there is nothing
        // to take back.
        if (std::exchange(stopped, true) || !object) return;
        // Straight to apply and not through Show, because a curve need not end at 1, and only at 1
        // is the swing zero.
        if (kind == Kind::Shake || kind == Kind::ShakeTurn) apply(1);
    }
};

// Steps all tweens of a scene. It stands on the scene's root and ends with it.
class TweenRunner : public Component {
public:
    static TweenRunner& Get() {
        // Empties when the scene takes the runner with it; the next call then makes one in the
        // scene of that time.
        static Ref<TweenRunner> runner;
        if (TweenRunner* const known = runner.Get()) return *known;
        Scene& scene = Engine::Get().scene;
        TweenRunner& made = scene.Root().Add<TweenRunner>();
        scene.AddTicker(made, [&made](float dt) { made.Step(dt); });
        runner = made;
        return made;  // not through the Ref, which is null from the start in a scene that is closing
    }

    // The replaced tween does not call its onEnd, and the object stays where it had got to. The
    // reference outlives growth of the list, because each tween has its own allocation.
    Tween& Start(SceneObject& object, Kind kind, float seconds, Ease ease) {
        if (kind != Kind::Value)
            for (auto& other : tweens)
                if (other->kind == kind && other->object == &object) other->Stop();
        auto tween = std::make_unique<Tween>();
        tween->id = ++lastId;
        tween->object = object;
        tween->kind = kind;
        tween->seconds = seconds;
        tween->ease = ease;
        return *tweens.emplace_back(std::move(tween));
    }

    // Ids start at 1, so a handle with id 0 finds nothing. Stopped tweens count as gone, even
    // before they are freed.
    Tween* Find(std::uint64_t id) const {
        for (auto& tween : tweens)
            if (tween->id == id && !tween->stopped) return tween.get();
        return nullptr;
    }

    void StopAll(SceneObject& object) {
        for (auto& tween : tweens)
            if (tween->object == &object) tween->Stop();
    }

    // `time` is where it stands on its way, 0 to 1.
    static void Show(Tween& tween, float time) {
        // The start is read as late as this, so changes made between the call and the first step
        // still count.
        if (!tween.begun) {
            tween.begun = true;
            if (tween.begin) tween.begin();
        }
        tween.apply(tween.curve ? (*tween.curve)(time) : Eased(tween.ease, time));
    }

private:
    void Step(float dt) {
        // Callbacks may start tweens; those run from the next frame on.
        const std::size_t count = tweens.size();
        // By index, since a callback may add to the vector and move its storage.
        for (std::size_t i = 0; i < count; ++i) {
            Tween& tween = *tweens[i];
            if (!tween.object) tween.stopped = true;
            if (tween.stopped) continue;
            // Stays true unless Advance returns normally. A tween that failed is dropped instead
            // of failing again each frame.
            bool failed = true;
            SceneState::Guard(tween.object->Transform(), "tween", [&] {
                Advance(tween, dt);
                failed = false;
            });
            tween.stopped |= failed;
        }
        // The one place where tweens are freed, after all callbacks of this step have returned.
        std::erase_if(tweens, [](auto& tween) { return tween->stopped; });
    }

    static void Advance(Tween& tween, float dt) {
        tween.elapsed += dt;
        float time = tween.seconds > 0 ? tween.elapsed / tween.seconds : 1;
        // A loop of no length ends at once like any other tween; otherwise a loop goes on until it
        // is stopped, and does not reach its onEnd here.
        const bool ended = time >= 1 && !(tween.loop && tween.seconds > 0);
        if (ended) {
            time = 1;
        } else if (tween.loop) {
            // With 2 seconds and 2.5 elapsed, time is 1.25: one full round and 0.25 of the next.
            // With pingPong that odd round runs backwards, at 0.75.
            const float rounds = std::floor(time);
            time -= rounds;
            if (tween.pingPong && static_cast<long>(rounds) % 2 == 1) time = 1 - time;
        }
        Show(tween, time);
        if (!ended) return;
        // Before the callback, so that there the tween no longer counts as running. Moving onEnd
        // out lets it run once.
        tween.stopped = true;
        if (auto end = std::move(tween.onEnd)) end();
    }

    std::vector<std::unique_ptr<Tween>> tweens;
    std::uint64_t lastId = 0;
};

// A movement of one value of an object: read, changed, written back.
template <class T, class Read, class Write>
TweenHandle Between(SceneObject& object, Kind kind, T to, float seconds, Ease ease, Read read, Write write) {
    Tween& tween = TweenRunner::Get().Start(object, kind, seconds, ease);
    // Shared, because begin writes it and apply, a separate closure, reads it.
    auto from = std::make_shared<T>();
    Ref<SceneObject> ref = object;
    tween.begin = [=] { *from = read(*ref); };
    tween.apply = [=](float t) { write(*ref, Lerp(*from, to, t)); };
    return {tween.id};
}

Graphic* OwnGraphic(const SceneObject& object) { return object.Has().graphic; }

// Adds only the change of its own offset each time, so it can shake something that moves.
TweenHandle Swing(SceneObject& object, Kind kind, Vec3 strength, float seconds, Ease ease,
                  Vec3 (RectTransform::*read)() const, void (RectTransform::*write)(Vec3)) {
    Tween& tween = TweenRunner::Get().Start(object, kind, seconds, ease);
    // `offset` lives in the closure and remembers what the last step added. `place` is a plain
    // reference, so apply relies on its callers checking the object first.
    tween.apply = [=, &place = object.Transform(), offset = Vec3{}](float t) mutable {
        constexpr float kSwings = 7;
        const float angle = t * kSwings * 2 * std::numbers::pi_v<float>;
        // The axes swing at different rates, so that they do not move in step.
        const Vec3 swing{strength.x * std::sin(angle), strength.y * std::sin(angle * 1.3f),
                         strength.z * std::sin(angle * 0.7f)};
        // Fades to nothing at t = 1. With strength.x = 10 and t = 0.25 the sine is -1, and x is
        // moved by -7.5.
        const Vec3 now = swing * (1 - t);
        (place.*write)((place.*read)() - std::exchange(offset, now) + now);
    };
    return {tween.id};
}

}  // namespace

// Replaces an earlier action. On a tween that has already ended the action is dropped without
// being called.
TweenHandle& TweenHandle::OnEnd(std::function<void()> action) {
    if (Tween* tween = TweenRunner::Get().Find(id)) tween->onEnd = std::move(action);
    return *this;
}
TweenHandle& TweenHandle::Loop(bool pingPong) {
    if (Tween* tween = TweenRunner::Get().Find(id)) {
        tween->loop = true;
        tween->pingPong = pingPong;
    }
    return *this;
}
TweenHandle& TweenHandle::Along(Curve curve) {
    if (Tween* tween = TweenRunner::Get().Find(id)) tween->curve = std::make_unique<Curve>(std::move(curve));
    return *this;
}
void TweenHandle::Stop(bool toTheEnd) {
    Tween* tween = TweenRunner::Get().Find(id);
    if (!tween) return;
    // The pointer stays good after this, though Find would no longer return it.
    tween->Stop();
    if (!toTheEnd || !tween->object) return;
    // Reads the start first if no step has run yet, then writes the end value. Without `toTheEnd`
    // neither this nor onEnd happens.
    TweenRunner::Show(*tween, 1);
    if (auto end = std::move(tween->onEnd)) end();
}
// The id is tested first, so an empty handle does not cause a runner to be made.
bool TweenHandle::Running() const { return id && TweenRunner::Get().Find(id); }

// Shares its kind with MoveAlong, so each of the two replaces the other.
TweenHandle MoveTo(SceneObject& object, Vec3 to, float seconds, Ease ease) {
    return Between(
        object, Kind::Move, to, seconds, ease, [](SceneObject& o) { return o.Transform().LocalPosition(); },
        [](SceneObject& o, Vec3 v) { o.Transform().SetLocalPosition(v); });
}
TweenHandle AnchorTo(SceneObject& object, Vec2 to, float seconds, Ease ease) {
    return Between(
        object, Kind::Anchor, to, seconds, ease, [](SceneObject& o) { return o.Transform().AnchoredPosition(); },
        [](SceneObject& o, Vec2 v) { o.Transform().SetAnchoredPosition(v); });
}
TweenHandle ScaleTo(SceneObject& object, Vec3 to, float seconds, Ease ease) {
    return Between(
        object, Kind::Scale, to, seconds, ease, [](SceneObject& o) { return o.Transform().LocalScale(); },
        [](SceneObject& o, Vec3 v) { o.Transform().SetLocalScale(v); });
}
// Angles are blended as plain numbers: from 350 to 10 it turns back through 180, not on through
// 360.
TweenHandle TurnTo(SceneObject& object, Vec3 to, float seconds, Ease ease) {
    return Between(
        object, Kind::Turn, to, seconds, ease, [](SceneObject& o) { return o.Transform().LocalEuler(); },
        [](SceneObject& o, Vec3 v) { o.Transform().SetLocalEuler(v); });
}

// An object with children but no group counts as 1, whatever the alpha of its own Graphic is.
float AlphaOf(const SceneObject& object) {
    if (const CanvasGroup* group = object.Has().group) return group->Alpha();
    return OwnGraphic(object) && object.Children().empty() ? OwnGraphic(object)->Alpha() : 1;
}

void SetAlphaOf(SceneObject& object, float alpha) {
    // Must choose as AlphaOf does, or a fade would start from one value and write another.
    if (!object.Has().group && OwnGraphic(object) && object.Children().empty()) {
        OwnGraphic(object)->SetAlpha(alpha);
    } else {
        object.GetOrAdd<CanvasGroup>().SetAlpha(alpha);
    }
}

TweenHandle FadeTo(SceneObject& object, float alpha, float seconds, Ease ease) {
    return Between(object, Kind::Fade, alpha, seconds, ease, AlphaOf, SetAlphaOf);
}

// Without a Graphic nothing is painted, but the tween still runs its time and calls onEnd.
TweenHandle ColorTo(SceneObject& object, Color color, float seconds, Ease ease) {
    return Between(
        object, Kind::Colour, color, seconds, ease,
        [](SceneObject& o) { return OwnGraphic(o) ? OwnGraphic(o)->GetColor() : Color{}; },
        [](SceneObject& o, Color v) {
            if (Graphic* graphic = OwnGraphic(o)) graphic->SetColor(v);
        });
}

// Has a kind of its own, so it can run beside a MoveTo on the same object.
TweenHandle Shake(SceneObject& object, Vec3 strength, float seconds, Ease ease) {
    return Swing(object, Kind::Shake, strength, seconds, ease, &RectTransform::LocalPosition,
                 &RectTransform::SetLocalPosition);
}
TweenHandle ShakeTurn(SceneObject& object, Vec3 degrees, float seconds, Ease ease) {
    return Swing(object, Kind::ShakeTurn, degrees, seconds, ease, &RectTransform::LocalEuler,
                 &RectTransform::SetLocalEuler);
}

TweenHandle MoveAlong(SceneObject& object, std::vector<Vec3> path, float seconds, Ease ease) {
    Tween& tween = TweenRunner::Get().Start(object, Kind::Move, seconds, ease);
    Ref<SceneObject> ref = object;
    struct Way {
        std::vector<Vec3> points;
        std::vector<float> until;  // length of the way up to each point
    };
    auto way = std::make_shared<Way>();
    way->points = std::move(path);
    tween.begin = [=] {
        // The way starts where the object stands at the first step, so the path need not contain
        // that point.
        way->points.insert(way->points.begin(), ref->Transform().WorldPosition());
        float length = 0;
        for (std::size_t i = 0; i < way->points.size(); ++i) {
            // Length is measured in x and y; a piece that changes only z has length 0.
            if (i) length += (way->points[i] - way->points[i - 1]).Xy().Length();
            way->until.push_back(length);
        }
    };
    tween.apply = [=](float t) {
        // Pace is even over the length, not per point: for (0,0), (3,0), (3,1) the lengths are 0,
        // 3, 4, and t = 0.5 lies 2 along, two thirds into the first piece.
        const float at = t * way->until.back();
        std::size_t i = 1;
        while (i + 1 < way->points.size() && way->until[i] < at) ++i;
        // An empty path leaves just the start point, and the object stays there.
        if (i >= way->points.size()) return;
        const float piece = way->until[i] - way->until[i - 1];
        // A piece without length jumps to its end instead of dividing by zero.
        ref->Transform().SetWorldPosition(
            Lerp(way->points[i - 1], way->points[i], piece > 0 ? (at - way->until[i - 1]) / piece : 1));
    };
    return {tween.id};
}

TweenHandle ValueTo(SceneObject& owner, float from, float to, float seconds, std::function<void(float)> set,
                    Ease ease) {
    // Being of kind Value, several can run on one owner at once. They end with the owner, even if
    // `set` changes something else.
    Tween& tween = TweenRunner::Get().Start(owner, Kind::Value, seconds, ease);
    tween.apply = [=, set = std::move(set)](float t) { set(Lerp(from, to, t)); };
    return {tween.id};
}

// No onEnd is called, and shakes take their offset back.
void StopTweens(SceneObject& object) { TweenRunner::Get().StopAll(object); }

}  // namespace engine

bool core::TextForm<engine::Curve>::From(std::string_view text, engine::Curve& curve) {
    try {
        // When Parse throws, the assignment does not happen and `curve` keeps its old keys.
        curve = engine::Curve::Parse(text);
        return true;
    } catch (const std::runtime_error&) {
        return false;
    }
}
