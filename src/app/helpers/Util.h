#pragma once

// Finding, copying and placing objects of the scene.

#include <concepts>
#include <memory>
#include <string>
#include <string_view>

#include "engine/anim/Animator.h"
#include "engine/render/Sprite.h"

namespace Common {

// A word that an object was marked with.
class Tag : public engine::Component {
    CLASS_TYPE(Tag)

public:
    std::string tag;
};

class Util : public core::Object {
    CLASS_TYPE(Util)

public:
    // A direct child of that name, else the first match below the children, in their order. maxDeep 1: direct children
    // only; negative: as deep as it goes.
    static engine::SceneObject* FindDeepChild(const engine::SceneObject* target, std::string_view childName,
                                              int maxDeep = -1);
    template <class T>
    static T* FindDeepChild(const engine::SceneObject* target, std::string_view childName, int deep = -1) {
        engine::SceneObject* const found = FindDeepChild(target, childName, deep);
        return found ? found->Get<T>() : nullptr;
    }
    static void AddChildToTarget(engine::SceneObject& target, engine::SceneObject& child);
    static void SetTag(engine::SceneObject& t, const std::string& tagName);  // and of all below it

    // --- Copies, with the original's name and switched on as it is; null for no original
    static engine::SceneObject* Instantiate(const engine::SceneObject* original, engine::SceneObject* parent,
                                            engine::Vec3 localPosition = {}, engine::Vec3 localRotation = {});
    static engine::SceneObject* Instantiate(const engine::SceneObject* original);  // beside it, in its place
    template <std::derived_from<engine::Component> T>
    static T* Instantiate(const T* component) {
        return component ? Instantiate(&component->Owner())->template Get<T>() : nullptr;
    }

    // --- Canvases with an order of their own
    static void SetTargetMinPanel(engine::SceneObject& obj, int depth);
    static int GetMaxTargetDepth(const engine::SceneObject& obj, bool includeInactive);  // 0 when none is above it
    // The object of the highest one above 0, or of the lowest one below.
    static engine::SceneObject* GetPanelDepthMaxMin(const engine::SceneObject& target, bool maxDepth,
                                                    bool includeInactive);

    // --- Calls from a clip, which gets the clip's name. Clips are shared, so the caller's reference becomes a copy.
    using ClipRef = std::shared_ptr<const engine::Clip>;
    static void SetAnimationEvent(ClipRef& clip, const std::string& funcname, float time);
    static void SetAnimationEventTimeProc(ClipRef& clip, const std::string& functionName, float progress);  // 0 to 1

    static engine::SpriteRef GetSpriteByTS(const engine::TextureRef& texture);  // the whole of it
    // Pictures stay as they were decoded: the renderer has no compressed formats.
    static void CompressTexture2D(const engine::TextureRef& texture, bool highQuality) {}
    static float ClampAngle(float angle, float min, float max);
    static std::string GetMD5WithString(std::string_view text);
};

}  // namespace Common
