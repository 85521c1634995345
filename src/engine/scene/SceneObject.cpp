/*
 * Keeps the tree of scene objects: each parent owns its children, and each object its components,
 * the first being its transform. Creating, switching, moving and destroying change the tree first
 * and then let SceneState call the callbacks, which may change the tree again. A destroyed object
 * leaves the tree but stays in memory until Scene::Free. Every object also caches the area that it
 * and its visible children draw in; PictureChanged drops that cache up through the parents and
 * asks for a new picture.
 */
#include "engine/scene/SceneObject.h"

#include <algorithm>
#include <stdexcept>

#include "core/Log.h"
#include "engine/Engine.h"
#include "engine/scene/SceneState.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/LayoutGroup.h"

namespace engine {

CLASS_MEMBERS(SceneObject, core::Object, name, SetActive, Destroy, DestroyChildren, FindDeep, SetSiblingIndex,
              SetAsLastSibling, SiblingIndex, Path, PROPERTY(ActiveSelf), PROPERTY(Active), PROPERTY(Parent),
              ACCESSOR(active, ActiveSelf, SetActive))

namespace {
SceneObject* ChildNamed(const SceneObject& parent, std::string_view name) {
    for (auto& child : parent.Children()) {
        // Of several children with the same name the first in sibling order wins.
        if (child->name == name) return child.get();
    }
    return nullptr;
}

// Tries every object of the path's first name until one has the rest below it.
SceneObject* FindPath(const SceneObject& top, std::string_view first, std::string_view rest) {
    for (auto& child : top.Children()) {
        if (child->name == first) {
            if (rest.empty()) return child.get();
            if (SceneObject* found = child->Child(rest)) return found;
        }
        // Also goes into an object that had the right name but not the rest: for "A/B" in a tree
        // A/A/B, the outer A has no child B, and the inner one is found here.
        if (SceneObject* found = FindPath(*child, first, rest)) return found;
    }
    return nullptr;
}

// An object counts as inside itself; null is inside nothing.
bool IsInside(const SceneObject* object, const SceneObject& top) {
    while (object && object != &top) object = object->Parent();
    return object;
}
}  // namespace

SceneObject::SceneObject(std::string name) : name(std::move(name)) {
    ++SceneState::Get().objectCount;
    // Put in directly and not through Attach, as a new object is neither active nor in a tree yet.
    auto made = std::make_unique<RectTransform>();
    transform = made.get();
    transform->object = this;
    components.push_back(std::move(made));
}

SceneObject::~SceneObject() { --SceneState::Get().objectCount; }

SceneObject& SceneObject::Create(std::string name, SceneObject* parent) {
    if (!parent) parent = &Engine::Get().scene.Root();
    std::unique_ptr<SceneObject> made(new SceneObject(std::move(name)));
    SceneObject& object = *made;
    object.parent = parent;
    parent->children.push_back(std::move(made));
    parent->ForgetReach();
    if (parent->destroyed) {
        // Under a destroyed parent the new object is dead from birth: the caller still gets a
        // valid reference, no callback runs, and the memory goes with the parent's.
        object.MarkDestroyed();
        object.Bury();
    } else if (parent->active) {
        SceneState::Get().Activate(object);
    }
    return object;
}

SceneObject* SceneObject::Find(std::string_view path) {
    const SceneObject& root = Engine::Get().scene.Root();
    // "Menu/Panel/Title" is split into "Menu", which may lie at any depth, and "Panel/Title",
    // which must follow directly below it. Inactive objects are found too.
    std::size_t slash = path.find('/');
    if (slash == std::string_view::npos) return FindPath(root, path, {});
    return FindPath(root, path.substr(0, slash), path.substr(slash + 1));
}

// --- Switching on and off

void SceneObject::SetActive(bool on) {
    if (activeSelf == on || destroyed) return;
    activeSelf = on;
    if (!parent) return;
    // The parent is told, because its reach counts only children that are switched on, and because
    // this object, when inactive, would ask for no new picture.
    parent->PictureChanged();
    // Below an inactive parent only the wish is kept; Activate reads it when the parent comes on.
    if (!parent->active) return;
    LayoutGroup::MarkDirty(*parent);
    // Last, because a callback may destroy this object.
    if (on) {
        SceneState::Get().Activate(*this);
    } else {
        SceneState::Get().Deactivate(*this);
    }
}

// --- Destroying

void SceneObject::MarkDestroyed() {
    // The whole branch is marked before any callback runs, so a callback that tries to switch,
    // move or destroy a part of it again has no effect.
    destroyed = true;
    for (auto& child : children) child->MarkDestroyed();
}

void SceneObject::Bury() {
    ReleaseHandle();
    for (auto& component : components) component->Bury();
    for (auto& child : children) child->Bury();
}

// Hands ownership to the caller. Needs a parent that holds this object, and leaves `parent` as it
// was, so the caller has to set it.
std::unique_ptr<SceneObject> SceneObject::TakeFromParent() {
    auto& siblings = parent->children;
    auto at = std::find_if(siblings.begin(), siblings.end(), [this](auto& each) { return each.get() == this; });
    std::unique_ptr<SceneObject> self = std::move(*at);
    siblings.erase(at);
    return self;
}

void SceneObject::Destroy() {
    if (destroyed) return;
    if (!parent) return DestroyChildren();  // the scene's root stays
    SceneState& scene = SceneState::Get();

    MarkDestroyed();
    const bool wasActive = active;
    if (wasActive) scene.Deactivate(*this);
    std::vector<Component*> created;
    // Inactive parts are included, since they may have been created while they were on;
    // TellDestroyed passes over the rest.
    Collect([&](Component& each) { created.push_back(&each); }, true);
    // Some may still be running when a parent is just being switched off and one of its callbacks destroys this.
    for (Component* each : created) scene.Disable(*each);
    // A loop of its own, so every OnDisable of the branch is through before the first OnDestroy.
    for (Component* each : created) scene.TellDestroyed(*each);

    Bury();
    SceneObject* const from = parent;
    // Kept until Scene::Free, because callers further up may still be working with this object or
    // its components.
    scene.deadObjects.push_back(TakeFromParent());
    parent = nullptr;
    // So it is in Scene::Close, which marks the root but not its children; nothing needs a new
    // layout or picture then.
    if (from->destroyed) return;
    if (wasActive) LayoutGroup::MarkDirty(*from);
    from->PictureChanged();
}

void SceneObject::DestroyChildren() {
    std::vector<SceneObject*> present;
    for (auto& child : children) present.push_back(child.get());
    for (std::size_t i = present.size(); i-- > 0;) {
        // Goes from last to first over a copy. A callback may have moved a child elsewhere or
        // destroyed it already, and then its parent is no longer this one.
        if (present[i]->parent == this) present[i]->Destroy();
    }
}

// --- Tree

SceneObject* SceneObject::Child(std::string_view path) const {
    // Follows the path through direct children only. Unlike FindPath it does not try a second
    // child of the same name when the first lacks the rest.
    const SceneObject* at = this;
    for (;;) {
        std::size_t slash = path.find('/');
        SceneObject* next = ChildNamed(*at, path.substr(0, slash));
        if (!next || slash == std::string_view::npos) return next;
        at = next;
        path.remove_prefix(slash + 1);
    }
}

SceneObject* SceneObject::FindDeep(std::string_view wanted, int maxDepth) const {
    // A maxDepth of 1 looks at the direct children only; a negative one never reaches 0 and so
    // sets no limit. The search goes deep first, so a match inside an earlier child wins over a
    // later direct child.
    if (maxDepth == 0) return nullptr;
    for (auto& child : children) {
        if (child->name == wanted) return child.get();
        if (SceneObject* found = child->FindDeep(wanted, maxDepth - 1)) return found;
    }
    return nullptr;
}

void SceneObject::SetParent(SceneObject* newParent, bool keepWorldPlace) {
    if (destroyed || !parent) return;
    if (!newParent) newParent = &Engine::Get().scene.Root();
    if (newParent == parent) return SetAsLastSibling();
    // What moves into a destroyed parent shares its fate.
    if (newParent->destroyed) return Destroy();
    if (IsInside(newParent, *this))
        throw std::logic_error(Path() + " cannot be moved into its own part " + newParent->Path());

    SceneState& scene = SceneState::Get();
    // Read before the move, since all three may depend on the old parent.
    const Affine place = transform->ToWorld();
    const Vec3 position = transform->WorldPosition();
    const Vec2 size = transform->Size();
    SceneObject* const from = parent;

    std::unique_ptr<SceneObject> self = TakeFromParent();
    parent = newParent;
    newParent->children.push_back(std::move(self));
    transform->ParentChanged();
    if (keepWorldPlace) {
        transform->SetSize(size);
        transform->SetWorldLinear(place);
        // Last, so that whatever the new size and linear part did to the position is overwritten.
        transform->SetWorldPosition(position);
    }
    if (from->active) LayoutGroup::MarkDirty(*from);
    if (newParent->active) LayoutGroup::MarkDirty(*newParent);
    from->PictureChanged();
    newParent->PictureChanged();

    // Callbacks come at the very end, when the tree is consistent, and only if the move changes
    // whether this object is active.
    const bool shouldBeActive = activeSelf && newParent->active;
    if (shouldBeActive && !active) scene.Activate(*this);
    if (!shouldBeActive && active) scene.Deactivate(*this);
}

int SceneObject::SiblingIndex() const {
    if (!parent) return 0;
    for (std::size_t i = 0; i < parent->children.size(); ++i) {
        if (parent->children[i].get() == this) return static_cast<int>(i);
    }
    return 0;
}

void SceneObject::SetSiblingIndex(int index) {
    if (!parent || destroyed) return;
    auto& siblings = parent->children;
    const int last = static_cast<int>(siblings.size()) - 1;
    // A negative index means the last place, and one that is too large is cut to it.
    const int from = SiblingIndex(), to = index < 0 ? last : std::min(index, last);
    if (from == to) return;
    auto begin = siblings.begin();
    if (from < to) {
        // Moving A from 0 to 2 in A B C D gives B C A D; the other branch moves D from 3 to 1 and
        // gives A D B C. The siblings between shift by one and keep their order.
        std::rotate(begin + from, begin + from + 1, begin + to + 1);
    } else {
        std::rotate(begin + to, begin + from, begin + from + 1);
    }
    if (!active) return;
    LayoutGroup::MarkDirty(*parent);
    // Asked for directly and not through PictureChanged: the order of siblings does not alter the
    // area they cover together.
    Engine::Get().RequestDraw();
}

// Leaves out the scene's root: a Title in a Menu directly below it gives "Menu/Title". An object
// already taken out of the tree gives its bare name.
std::string SceneObject::Path() const { return parent && parent->parent ? parent->Path() + "/" + name : name; }

// --- Components

void SceneObject::Attach(std::unique_ptr<Component> made) {
    Component& component = *made;
    component.object = this;
    if (roles.graphic && core::As<Graphic>(&component)) {
        core::Log::Warning("{} has a picture already; its {} is not drawn", Path(), component.GetType().name);
    }
    components.push_back(std::move(made));
    // Before CreateAndEnable, so that the component's first callbacks find the roles up to date.
    FindRoles();
    ForgetReach();
    if (destroyed) {
        component.destroyed = true;
        component.Bury();
    } else if (active) {
        SceneState::Get().CreateAndEnable(component);
    }
}

Component& SceneObject::Add(const core::Type& type) {
    std::unique_ptr<core::Object> made = type.Create();
    Component* component = core::As<Component>(made.get());
    // A second transform is refused, as every object is made with its own.
    if (!component || type.DerivesFrom(RectTransform::StaticType())) {
        throw std::invalid_argument(std::string(type.fullName) + " is no component that can be added to " + Path());
    }
    // Ownership passes to a pointer of the component type; until here `made` would have freed the
    // object on the throw above.
    made.release();
    Attach(std::unique_ptr<Component>(component));
    return *component;
}

Component* SceneObject::Get(const core::Type& type) const {
    for (auto& component : components) {
        if (component->GetType().DerivesFrom(type)) return component.get();
    }
    return nullptr;
}

void SceneObject::FindRoles() {
    // Get returns the first match in order of adding, so of two components of one kind the earlier
    // keeps the role.
    roles = {Get<Graphic>(), Get<Canvas>(), Get<CanvasGroup>(), Get<ClipMask>(), Get<LayoutGroup>(), Get<LayoutItem>()};
}

// --- Reach

const Rect& SceneObject::Reach() const {
    if (reachKnown) return reach;
    reachKnown = true;
    reach = {};
    if (roles.graphic) reach = static_cast<const Component*>(roles.graphic)->DrawnArea();
    for (auto& child : children) {
        // A child's reach is in its own coordinates, so it is brought into this object's before
        // the union.
        if (child->activeSelf) reach = reach.Union(Around(child->transform->ToParent(), child->Reach()));
    }
    if (roles.clip && roles.clip->Enabled()) reach = reach.Intersection(transform->LocalRect());
    return reach;
}

void SceneObject::ForgetReach() {
    // Can stop at the first unknown one: Reach works out the visible children along with their
    // parent, so nothing above an unknown visible child is known. A hidden child does not count
    // for its parent anyway.
    for (SceneObject* each = this; each && each->reachKnown; each = each->parent) each->reachKnown = false;
}

void SceneObject::PictureChanged() {
    ForgetReach();
    if (active) Engine::Get().RequestDraw();
}

void SceneObject::Collect(const std::function<void(Component&)>& visit, bool inactiveToo) const {
    if (!inactiveToo && !active) return;
    // Walks the live lists, so `visit` must not add or remove anything; Destroy therefore gathers
    // pointers first and acts on them afterwards.
    for (auto& component : components) visit(*component);
    for (auto& child : children) child->Collect(visit, inactiveToo);
}

}  // namespace engine
