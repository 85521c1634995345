#pragma once

// The scene is one tree of objects. Each has a name, a rectangle and components; it owns its children.

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/scene/Component.h"
#include "engine/scene/RectTransform.h"

namespace engine {

class Canvas;
class CanvasGroup;
class ClipMask;
class Graphic;
class LayoutGroup;
class LayoutItem;

class SceneObject : public core::Object {
    CLASS_TYPE(SceneObject)

public:
    std::string name;

    // Makes an empty, active object. Without a parent it stands at the top of the scene; under one that is destroyed it
    // is destroyed as well.
    static SceneObject& Create(std::string name, SceneObject* parent = nullptr);
    // By name anywhere in the scene, or by path ("UIRoot/2DUI") from any object of the first name; inactive ones too.
    static SceneObject* Find(std::string_view path);
    // The same once more, as it is now: name, place in its parent, children, and components with their registered
    // members. What referred to a part of this subtree refers to its copy. Of listeners and callbacks only those come
    // along that a layout wired.
    SceneObject& Copy(SceneObject* parent, bool active = true) const;
    ~SceneObject() override;

    // --- Switching on and off. An object is active when it and all its parents are switched on.
    bool ActiveSelf() const { return activeSelf; }
    bool Active() const { return active; }
    void SetActive(bool on);

    // Takes effect at once: inactive, out of its parent, every Ref to it and its components null. The memory is freed
    // at the end of the frame, so a button may destroy the screen on which it stands.
    void Destroy();
    void DestroyChildren();
    bool Destroyed() const { return destroyed; }

    // --- Tree
    SceneObject* Parent() const { return parent; }
    const std::vector<std::unique_ptr<SceneObject>>& Children() const { return children; }
    SceneObject* Child(std::string_view path) const;  // direct child, or "a/b/c"
    // Depth first in child order, inactive ones too; maxDepth 1 = direct children.
    SceneObject* FindDeep(std::string_view name, int maxDepth = -1) const;
    // Keeps local values, or the place in the world.
    void SetParent(SceneObject* newParent, bool keepWorldPlace = false);
    int SiblingIndex() const;
    void SetSiblingIndex(int index);
    void SetAsLastSibling() { SetSiblingIndex(-1); }
    std::string Path() const;  // for messages

    // --- Components
    RectTransform& Transform() const { return *transform; }
    template <class T>
    T& Add() {
        auto made = std::make_unique<T>();
        T& component = *made;
        Attach(std::move(made));
        return component;
    }
    Component& Add(const core::Type& type);  // throws when it is no component that can be made
    Component* Get(const core::Type& type) const;
    template <class T>
    T* Get() const {
        for (auto& c : components)
            if (T* found = core::As<T>(c.get())) return found;
        return nullptr;
    }
    template <class T>
    T& GetOrAdd() {
        T* found = Get<T>();
        return found ? *found : Add<T>();
    }
    // The nearest one on this object or a parent.
    template <class T>
    T* GetInParents() const {
        for (const SceneObject* o = this; o; o = o->parent)
            if (T* found = o->Get<T>()) return found;
        return nullptr;
    }
    // All in this subtree, in child order, depth first, this object included.
    template <class T>
    std::vector<T*> GetAll(bool inactiveToo = false) const {
        std::vector<T*> found;
        Collect(
            [&](Component& c) {
                if (T* t = core::As<T>(&c)) found.push_back(t);
            },
            inactiveToo);
        return found;
    }
    const std::vector<std::unique_ptr<Component>>& Components() const { return components; }

    // A signal of one of its components that calls a registered method of a view, as a layout says it.
    struct Wire {
        Ref<Component> sender;
        const core::Member* signal;
        Ref<Component> view;
        std::string method, argument;  // without an argument the method may take the signal's value
    };
    bool Connect(Wire wire);  // false for a kind of signal that cannot

    // The components that drawing, touch and layout ask for at every object; null when there is none.
    struct Roles {
        Graphic* graphic = nullptr;
        Canvas* canvas = nullptr;
        CanvasGroup* group = nullptr;
        ClipMask* clip = nullptr;
        LayoutGroup* layout = nullptr;
        LayoutItem* item = nullptr;
    };
    const Roles& Has() const { return roles; }

    // What this subtree may draw on, in its own units. Culling and touch look no deeper where it does not reach.
    const Rect& Reach() const;
    // A picture in it changed, or its size.
    void PictureChanged();

private:
    friend class Component;
    friend class Scene;
    friend struct SceneState;
    friend class RectTransform;

    explicit SceneObject(std::string name);
    void Attach(std::unique_ptr<Component> component);
    void Collect(const std::function<void(Component&)>& visit, bool inactiveToo) const;
    void FindRoles();
    void ForgetReach();
    void MarkDestroyed();
    void Bury();
    std::unique_ptr<SceneObject> TakeFromParent();

    SceneObject* parent = nullptr;
    bool activeSelf = true, active = false, destroyed = false;
    std::vector<std::unique_ptr<SceneObject>> children;
    std::vector<std::unique_ptr<Component>> components;
    std::vector<Wire> wires;
    RectTransform* transform = nullptr;  // the first of the components, always there
    Roles roles;
    mutable Rect reach;
    mutable bool reachKnown = false;  // only while those of all its active children are
};

template <class T>
T* Component::Get() const {
    return object->Get<T>();
}
inline RectTransform& Component::Transform() const { return object->Transform(); }

}  // namespace engine
