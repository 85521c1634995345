/*
 * Carries a scene through the steps of a frame and calls the callbacks of its components. Activate
 * and Deactivate switch whole branches and enter components into one list per phase or take them
 * out; Starts and RunList go through these lists. Layout alternates between arranging groups and
 * reporting new sizes until both lists are empty or the rounds run out. Destroyed objects and
 * components stay in memory until Free, which is why the loops here may hold raw pointers while
 * callbacks switch off or destroy things. All of it shares one SceneState.
 */
#include "engine/scene/Scene.h"

#include <algorithm>

#include "core/Log.h"
#include "engine/Engine.h"
#include "engine/scene/SceneState.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/LayoutGroup.h"

namespace engine {

// --- State

SceneState::SceneState() { current = this; }
SceneState::~SceneState() { current = nullptr; }

void SceneState::ReportError(const Component& component, const char* callback) {
    const std::string where =
        std::string(component.GetType().name) + "." + callback + " of " + component.Owner().Path();
    try {
        throw;
    } catch (const std::exception& error) {
        core::Log::Error("{}: {}", where, error.what());
    } catch (...) {
        core::Log::Error("{}: unknown error", where);
    }
}

// Switches on the whole branch before the first callback, so each callback finds the objects
// around it active. Children switched off by themselves stay off with all below them. Every
// OnCreate of the branch comes before its first OnEnable from here, so OnEnable may rely on what
// others set up in OnCreate.
void SceneState::Activate(SceneObject& top) {
    std::vector<Component*> all;
    auto switchOn = [&](auto& self, SceneObject& object) -> void {
        object.active = true;
        // TellResized drops the marks of inactive objects, so a size that changed meanwhile has to
        // be marked again.
        MarkResized(*object.transform);
        for (auto& component : object.components) all.push_back(component.get());
        for (auto& child : object.children) {
            if (child->activeSelf) self(self, *child);
        }
    };
    switchOn(switchOn, top);

    // A callback may switch off or destroy what comes later in the list; memory lives until the end of the frame.
    for (Component* each : all) {
        if (each->created || each->destroyed || !each->object->active) continue;
        // Set before the call, so that a nested Activate from inside OnCreate does not call it a
        // second time.
        each->created = true;
        Guard(*each, "OnCreate", [&] { each->OnCreate(); });
    }
    for (Component* each : all) {
        // TellDestroyed clears `created`, so those that a callback destroyed are left out.
        if (each->created) CreateAndEnable(*each);
    }
}

void SceneState::CreateAndEnable(Component& component) {
    if (!component.created && !component.destroyed && component.object->active) {
        component.created = true;
        Guard(component, "OnCreate", [&] { component.OnCreate(); });
    }
    if (component.running || !component.ActiveAndEnabled()) return;
    // State and lists are complete before OnEnable runs, so a component that switches itself off
    // in there is taken out properly by Disable.
    component.running = true;
    // OnStart comes once in a component's life; switching on again does not list it anew.
    if (!component.started) List(component, Phase::Start);
    for (Phase phase : {Phase::Frame, Phase::Late, Phase::Fixed}) {
        if (component.phases & (1 << static_cast<int>(phase))) List(component, phase);
    }
    Guard(component, "OnEnable", [&] { component.OnEnable(); });
}

void SceneState::Disable(Component& component) {
    if (!component.running) return;
    component.running = false;
    // Includes Start: one switched off before its OnStart stays unstarted and is listed again when
    // it next comes on.
    for (Phase phase : {Phase::Frame, Phase::Late, Phase::Fixed, Phase::Start}) Unlist(component, phase);
    Guard(component, "OnDisable", [&] { component.OnDisable(); });
}

void SceneState::Deactivate(SceneObject& top) {
    std::vector<Component*> all;
    auto switchOff = [&](auto& self, SceneObject& object) -> void {
        object.active = false;
        for (auto& component : object.components) all.push_back(component.get());
        for (auto& child : object.children) {
            // Asks `active`, not `activeSelf`: a part that is already off has had its OnDisable.
            if (child->active) self(self, *child);
        }
    };
    switchOff(switchOff, top);
    for (Component* each : all) {
        if (each->object->active) continue;  // switched on again by a callback
        // Not left to Disable, which returns early for a component that is not running; Run asks
        // only for an active object, so such a component may have routines.
        StopRoutines(*each);
        Disable(*each);
    }
}

void SceneState::TellDestroyed(Component& component) {
    component.destroyed = true;
    // OnDestroy answers OnCreate: a component that was never created gets none, and a second call
    // does nothing.
    if (!component.created) return;
    component.created = false;
    Guard(component, "OnDestroy", [&] { component.OnDestroy(); });
}

// --- Lists of repeated calls

void SceneState::List(Component& component, Phase phase) {
    // `places` holds the component's index in the list of each phase, negative when it is not
    // listed. Listing twice therefore changes nothing, and Unlist needs no search.
    std::int32_t& place = component.places[static_cast<int>(phase)];
    if (place >= 0) return;
    auto& list = lists[static_cast<int>(phase)];
    place = static_cast<std::int32_t>(list.size());
    list.push_back(&component);
}

void SceneState::Unlist(Component& component, Phase phase) {
    std::int32_t& place = component.places[static_cast<int>(phase)];
    if (place < 0) return;
    // Leaves a hole instead of erasing, because a loop may be going through this list by index;
    // Tidy closes it afterwards.
    lists[static_cast<int>(phase)][place] = nullptr;
    holes[static_cast<int>(phase)] = true;
    place = -1;
}

void SceneState::Tidy(Phase phase) {
    const int index = static_cast<int>(phase);
    if (!holes[index]) return;
    holes[index] = false;
    auto& list = lists[index];
    std::size_t kept = 0;
    // Closes the holes in place and keeps the order: of [A, null, C], C moves from 2 to 1 and its
    // place is corrected with it.
    for (Component* each : list) {
        if (!each) continue;
        each->places[index] = static_cast<std::int32_t>(kept);
        list[kept++] = each;
    }
    list.resize(kept);
}

void SceneState::Starts() {
    auto& list = lists[static_cast<int>(Phase::Start)];
    if (list.empty()) return;
    // The size is read anew each round, unlike in RunList, so components that an OnStart switches
    // on still start in this run.
    for (std::size_t i = 0; i < list.size(); ++i) {
        Component* each = list[i];
        if (!each) continue;
        Unlist(*each, Phase::Start);
        each->started = true;
        Guard(*each, "OnStart", [&] { each->OnStart(); });
    }
    Tidy(Phase::Start);
}

// Those that join during the run have their first call in the next one.
template <class Call>
void SceneState::RunList(Phase phase, const char* name, Call call) {
    auto& list = lists[static_cast<int>(phase)];
    const std::size_t count = list.size();
    for (std::size_t i = 0; i < count; ++i) {
        Component* each = list[i];
        // One switched on since the last Starts may be listed already, but gets no repeated call
        // before its OnStart.
        if (!each || !each->started) continue;
        Guard(*each, name, [&] { call(*each); });
        // A component whose bit for this phase was cleared during the call leaves the list for
        // good.
        if (!(each->phases & (1 << static_cast<int>(phase)))) Unlist(*each, phase);
    }
    Tidy(phase);
}

// --- Scene

Scene::Scene() : state(std::make_unique<SceneState>()), root(new SceneObject("Root")) {
    root->Transform().SetSizeDelta({996, 2160});
    // Switched on by hand, since SetActive never reaches Activate for an object without a parent.
    root->active = true;
    state->MarkResized(root->Transform());
    for (auto& component : root->components) component->created = true;
}

Scene::~Scene() {
    Close();
    // The root's destructor lowers objectCount in the SceneState, so the root has to go while
    // `state` still lives.
    root.reset();
}

void Scene::Close() {
    root->destroyed = true;  // what a goodbye still makes is gone from the start
    root->DestroyChildren();
    Free();
}

void Scene::SetRootSize(Vec2 units) { root->Transform().SetSizeDelta(units); }

void Scene::AddTicker(core::Handled& owner, std::function<void(float)> tick) {
    state->tickers.push_back(std::make_shared<SceneState::Ticker>(SceneState::Ticker{&owner, std::move(tick)}));
}

core::Signal<>& Scene::Message(const std::string& name) { return state->messages[name]; }

void Scene::FixedStep(float dt) {
    // Fixed steps may come before the first Frame, so starts are seen to here as well.
    state->Starts();
    state->RunList(Phase::Fixed, "OnFixedStep", [dt](Component& each) { each.OnFixedStep(dt); });
}

void Scene::Frame(Time& time) {
    const float dt = time.delta;
    state->Starts();
    state->RunList(Phase::Frame, "OnFrame", [dt](Component& each) { each.OnFrame(dt); });
    // Before the routines, so a delayed call that makes an Until condition true lets a routine
    // already waiting for it go on in this frame.
    state->RunDelayed();
    state->ResumeRoutines(false);
    state->RunTickers(dt);
    state->RunList(Phase::Late, "OnLateFrame", [dt](Component& each) { each.OnLateFrame(dt); });
}

void Scene::EndOfFrame(Time&) { state->ResumeRoutines(true); }

void Scene::Layout() {
    // A size may depend on another that depends on it; after so many rounds the last result stands.
    constexpr int kMostRounds = 16;
    for (int round = 0; round < kMostRounds; ++round) {
        if (state->resized.empty() && state->dirtyGroups.empty()) return;
        // Groups first: placing their children may change sizes, which TellResized then reports,
        // and an OnResize may mark groups for the next round.
        state->ArrangeGroups();
        state->TellResized();
    }
}

void Scene::Free() {
    // Whatever is freed may destroy more.
    while (!state->deadObjects.empty() || !state->deadComponents.empty()) {
        // Both lists hold plain pointers, so entries of destroyed owners must go before the memory
        // does.
        std::erase_if(state->resized, [](RectTransform* each) { return each->Owner().Destroyed(); });
        std::erase_if(state->dirtyGroups, [](LayoutGroup* each) { return each->destroyed; });
        // Moved into locals that die at the end of this round; whatever their destructors destroy
        // lands in the emptied members and is taken by the next round.
        auto objects = std::move(state->deadObjects);
        auto components = std::move(state->deadComponents);
        state->deadObjects.clear();
        state->deadComponents.clear();
    }
}

void Scene::TellPause(bool paused) {
    state->TellAll("OnPause", [paused](Component& each) { each.OnPause(paused); });
}
void Scene::TellFocus(bool focused) {
    state->TellAll("OnFocus", [focused](Component& each) { each.OnFocus(focused); });
}
void Scene::TellQuit() {
    state->TellAll("OnQuit", [](Component& each) { each.OnQuit(); });
}

template <class Call>
void SceneState::TellAll(const char* name, Call call) {
    std::vector<Component*> all = Engine::Get().scene.Root().GetAll<Component>();
    for (Component* each : all) {
        // Asked right before each call, since an earlier callback may have switched this one off.
        if (each->ActiveAndEnabled()) Guard(*each, name, [&] { call(*each); });
    }
}

std::size_t Scene::ObjectCount() const { return state->objectCount; }

// --- Layout

void SceneState::MarkResized(RectTransform& transform) {
    if (transform.resized) return;
    transform.resized = true;
    resized.push_back(&transform);
}

namespace {
int DepthOf(const SceneObject* object) {
    int depth = 0;
    while ((object = object->Parent())) ++depth;
    return depth;
}

// Parents first, else in the order of marking.
template <class T>
std::vector<T*> TakeSorted(std::vector<T*>& marked) {
    // Emptied before the caller loops, so marks set by callbacks gather for the next round and do
    // not disturb this one.
    std::vector<T*> taken = std::move(marked);
    marked.clear();
    if (taken.size() < 2) return taken;
    std::vector<std::pair<int, T*>> byDepth;
    byDepth.reserve(taken.size());
    for (T* each : taken) byDepth.emplace_back(DepthOf(&each->Owner()), each);
    std::stable_sort(byDepth.begin(), byDepth.end(), [](auto& a, auto& b) { return a.first < b.first; });
    for (std::size_t i = 0; i < taken.size(); ++i) taken[i] = byDepth[i].second;
    return taken;
}
}  // namespace

void SceneState::TellResized() {
    for (RectTransform* each : TakeSorted(resized)) {
        each->resized = false;
        SceneObject& object = each->Owner();
        // Compared with the size last told, so one that changed and came back within a round
        // causes no call.
        if (!object.active || each->Size() == each->toldSize) continue;
        each->toldSize = each->Size();
        // By index, because an OnResize may add a component to this same object.
        for (std::size_t i = 0; i < object.components.size(); ++i) {
            Component& component = *object.components[i];
            if (component.running) Guard(component, "OnResize", [&] { component.OnResize(); });
        }
    }
}

void SceneState::MarkGroup(LayoutGroup& group) {
    if (group.dirty || !group.ActiveAndEnabled()) return;
    group.dirty = true;
    dirtyGroups.push_back(&group);
}

void SceneState::ArrangeGroups() {
    for (LayoutGroup* each : TakeSorted(dirtyGroups)) {
        if (each->dirty && each->ActiveAndEnabled()) Guard(*each, "Arrange", [&] { each->Place(); });
        // Cleared only after Place: while it is set MarkGroup ignores the group, so changes it
        // makes to its own children do not queue it again.
        each->dirty = false;
    }
}

// --- Tickers

void SceneState::RunTickers(float dt) {
    const std::size_t count = tickers.size();
    bool ended = false;
    for (std::size_t i = 0; i < count; ++i) {
        // This copy keeps the ticker alive during its call, whatever happens to the list.
        const std::shared_ptr<Ticker> each = tickers[i];
        if (!each->owner) {
            ended = true;
            continue;
        }
        try {
            each->tick(dt);
        } catch (const std::exception& error) {
            core::Log::Error("Ticker: {}", error.what());
        }
    }
    // Erased after the loop, so the indexes above stay right; tickers added during the run have
    // their first call next time.
    if (ended) std::erase_if(tickers, [](auto& each) { return !each->owner; });
}

}  // namespace engine
