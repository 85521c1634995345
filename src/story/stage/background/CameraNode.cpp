/*
 * Looks up a story camera by name beneath the CameraNode object. Without UIRoot that object is
 * sought and made under the scene's root, and a missing layout gives null.
 */
#include "story/stage/background/CameraNode.h"

#include "engine/Engine.h"
#include "engine/io/Assets.h"
#include "engine/layout/Layout.h"

engine::SceneObject* FindStoryCamera(std::string_view name) {
    engine::SceneObject* parent = engine::SceneObject::Find("UIRoot");
    if (!parent) parent = &engine::Engine::Get().scene.Root();
    engine::SceneObject* node = parent->Child("CameraNode");
    if (!node) {
        const auto layout = engine::Assets::Get().GetLayout("CameraNode");
        if (!layout) return nullptr;
        node = &layout->Make(parent);
    }
    return node->Child(name);
}
