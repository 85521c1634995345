#pragma once

// Stands for a scene object, and remembers its place and what hangs on it, so that the object can be thrown away and
// made anew. While there is an object, reading asks it and writing changes it; else the remembered values count.

#include <string>
#include <vector>

#include "engine/scene/SceneObject.h"

class SceneObjectWrapper : public core::Object {
    CLASS_TYPE(SceneObjectWrapper)

public:
    engine::Ref<engine::SceneObject> sceneObject;
    int layer = 0;  // only kept: the scene has no layers

    // --- Its place. Position and direction (degrees) count in the world, the local ones from the parent.
    bool Visible();
    void SetVisible(bool visible);
    engine::Vec3 Position();
    void SetPosition(engine::Vec3 position);
    engine::Vec3 LocalPosition();
    void SetLocalPosition(engine::Vec3 position);
    engine::Vec3 Direction();
    void SetDirection(engine::Vec3 direction);
    engine::Vec3 LocalDirection();
    void SetLocalDirection(engine::Vec3 direction);
    engine::Vec3 Scale();
    void SetScale(engine::Vec3 scale);
    engine::SceneObject* Parent();
    void SetParent(engine::SceneObject* parent);

    // --- A new object in the place of the old one
    void NewSceneObject(const std::string& name);
    void CopySceneObject(engine::SceneObject* original);
    void RestoreInfo() { Direction(); }
    void Destroy(bool destroyAll = false);  // destroyAll: also what was attached

    // --- What hangs on it
    void AttachSceneObject(engine::SceneObject* object, engine::Vec3 localPosition = {},
                           engine::Vec3 localRotation = {});
    void AttachWrapper(SceneObjectWrapper* wrapper, engine::Vec3 localPosition = {}, engine::Vec3 localRotation = {});
    void DetachAll();
    void ReAttachAll();
    void ResetSceneObject();  // gives the object what is remembered

private:
    void Replace(engine::SceneObject& made);

    engine::Vec3 m_Position, m_Rotation, m_Scale{1, 1, 1};
    engine::Ref<engine::SceneObject> m_Parent;
    bool m_Visible = true;
    std::vector<engine::Ref<engine::SceneObject>> m_Children;
};

// One that is known by a key, with a second object that a subclass keeps up to date.
class KeyedSceneObjectWrapper : public SceneObjectWrapper {
    CLASS_TYPE(KeyedSceneObjectWrapper)

public:
    std::string key;
    engine::Ref<engine::SceneObject> m_DynObject;

    virtual void RefreshDynObject() = 0;
};
