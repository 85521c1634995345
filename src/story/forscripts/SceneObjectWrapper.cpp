/*
 * Keeps a remembered copy of an object's place beside the object itself. Getters refresh that copy
 * from the live object and setters write to both, so the last known values outlive the object.
 * Making a new object goes through Replace, which loosens the attached children, destroys the old
 * object, gives the new one the remembered values and hangs the children on it again. The list of
 * children is shared by attaching, detaching and destroying.
 */
#include "story/forscripts/SceneObjectWrapper.h"

#include "engine/Engine.h"

using engine::SceneObject;
using engine::Vec3;

namespace {
// Adds up the local angles of the object and all its parents, axis by axis; null adds nothing and
// ends the climb.
Vec3 TurnInWorld(const SceneObject* object) {
    return object ? object->Transform().LocalEuler() + TurnInWorld(object->Parent()) : Vec3{};
}
}  // namespace

// --- Its place

bool SceneObjectWrapper::Visible() {
    if (sceneObject) m_Visible = sceneObject->ActiveSelf();
    return m_Visible;
}

void SceneObjectWrapper::SetVisible(bool visible) {
    m_Visible = visible;
    if (sceneObject) sceneObject->SetActive(visible);
}

Vec3 SceneObjectWrapper::Position() {
    return sceneObject ? m_Position = sceneObject->Transform().WorldPosition() : m_Position;
}

void SceneObjectWrapper::SetPosition(Vec3 position) {
    m_Position = position;
    if (sceneObject) sceneObject->Transform().SetWorldPosition(position);
}

Vec3 SceneObjectWrapper::LocalPosition() {
    const Vec3 world = Position();
    if (!Parent()) return world;
    const engine::RectTransform& around = Parent()->Transform();
    // x and y go through the parent's transform, but z is a plain difference: z 5 in a parent at z
    // 3 gives 2. SetLocalPosition does the reverse.
    return {around.ToLocal(world.Xy()), world.z - around.WorldPosition().z};
}

void SceneObjectWrapper::SetLocalPosition(Vec3 position) {
    if (!Parent()) return SetPosition(position);
    const engine::RectTransform& around = Parent()->Transform();
    SetPosition({around.ToWorld()(position.Xy()), position.z + around.WorldPosition().z});
}

Vec3 SceneObjectWrapper::Direction() { return sceneObject ? m_Rotation = TurnInWorld(sceneObject.Get()) : m_Rotation; }

void SceneObjectWrapper::SetDirection(Vec3 direction) {
    m_Rotation = direction;
    // Takes off the turn of the parents, so that Direction gives back what was set: 75 degrees
    // inside a parent turned by 45 leaves a local 30.
    if (sceneObject) sceneObject->Transform().SetLocalEuler(direction - TurnInWorld(sceneObject->Parent()));
}

Vec3 SceneObjectWrapper::LocalDirection() { return Direction() - TurnInWorld(Parent()); }
void SceneObjectWrapper::SetLocalDirection(Vec3 direction) { SetDirection(TurnInWorld(Parent()) + direction); }

Vec3 SceneObjectWrapper::Scale() { return sceneObject ? m_Scale = sceneObject->Transform().LocalScale() : m_Scale; }

void SceneObjectWrapper::SetScale(Vec3 scale) {
    m_Scale = scale;
    if (sceneObject) sceneObject->Transform().SetLocalScale(scale);
}

// What lies in nothing else lies in the scene's root, which is nobody's parent.
SceneObject* SceneObjectWrapper::Parent() {
    SceneObject* const around = sceneObject ? sceneObject->Parent() : m_Parent.Get();
    // Refreshed on every call, so once the object is gone the last parent seen here still counts.
    m_Parent = around == &engine::Engine::Get().scene.Root() ? nullptr : around;
    return m_Parent.Get();
}

void SceneObjectWrapper::SetParent(SceneObject* parent) {
    if (sceneObject) sceneObject->SetParent(parent, true);
    m_Parent = parent;
}

// --- A new object

void SceneObjectWrapper::NewSceneObject(const std::string& name) { Replace(SceneObject::Create(name)); }

void SceneObjectWrapper::CopySceneObject(SceneObject* original) {
    // The copy is made before Replace destroys anything, so the original may be this wrapper's own
    // object.
    if (original) Replace(original->Copy(nullptr));
}

void SceneObjectWrapper::Replace(SceneObject& made) {
    RestoreInfo();
    // Has to come before the old object is destroyed, or the children would go with it, and before
    // sceneObject changes, because DetachAll tells its children by their parent.
    DetachAll();
    if (sceneObject) sceneObject->Destroy();
    sceneObject = made;
    ResetSceneObject();
}

void SceneObjectWrapper::ResetSceneObject() {
    if (!sceneObject) return;
    // The parent comes first, because SetDirection works out the local angles from the parent that
    // the object has at that moment.
    sceneObject->SetParent(m_Parent.Get());
    SetPosition(m_Position);
    SetDirection(m_Rotation);
    SetScale(m_Scale);
    ReAttachAll();
    if (!m_Visible) SetVisible(false);
}

void SceneObjectWrapper::Destroy(bool destroyAll) {
    if (!sceneObject) return;
    // Loosened children live on, but the list is emptied either way, so a later new object does
    // not get them back.
    if (!destroyAll) DetachAll();
    m_Children.clear();
    sceneObject->Destroy();
}

// --- What hangs on it

void SceneObjectWrapper::AttachSceneObject(SceneObject* object, Vec3 localPosition, Vec3 localRotation) {
    if (!object || !sceneObject) return;
    object->SetParent(sceneObject.Get());
    object->Transform().SetLocalPosition(localPosition);
    object->Transform().SetLocalEuler(localRotation);
    // Listed only when there is an object to hang it on; without one the call does nothing and is
    // not made up for later.
    m_Children.emplace_back(object);
}

void SceneObjectWrapper::AttachWrapper(SceneObjectWrapper* wrapper, Vec3 localPosition, Vec3 localRotation) {
    // Attaches the object that the wrapper has now. One that it makes later does not enter this
    // list.
    if (wrapper) AttachSceneObject(wrapper->sceneObject.Get(), localPosition, localRotation);
}

void SceneObjectWrapper::DetachAll() {
    // Forgets children that are gone or were moved elsewhere. The others stay listed while they
    // are loose, which is how ReAttachAll finds them; a second call before that would drop them
    // too.
    std::erase_if(m_Children, [&](const auto& child) { return !child || sceneObject != child->Parent(); });
    for (const auto& child : m_Children) child->SetParent(nullptr, true);
}

void SceneObjectWrapper::ReAttachAll() {
    std::erase(m_Children, nullptr);
    if (!sceneObject) return;
    for (const auto& child : m_Children) child->SetParent(sceneObject.Get(), true);
}

CLASS_MEMBERS(SceneObjectWrapper, core::Object, CONSTRUCTOR(), sceneObject, layer,
              ACCESSOR(visible, Visible, SetVisible), ACCESSOR(position, Position, SetPosition),
              ACCESSOR(localPosition, LocalPosition, SetLocalPosition), ACCESSOR(direction, Direction, SetDirection),
              ACCESSOR(localDirection, LocalDirection, SetLocalDirection), ACCESSOR(scale, Scale, SetScale),
              ACCESSOR(parent, Parent, SetParent), NewSceneObject, CopySceneObject, RestoreInfo, Destroy,
              AttachSceneObject, AttachWrapper, DetachAll, ReAttachAll, ResetSceneObject)
CLASS_MEMBERS(KeyedSceneObjectWrapper, SceneObjectWrapper, key, m_DynObject, RefreshDynObject)
