#include "app/helpers/Util.h"

#include <algorithm>

#include "core/Digest.h"
#include "engine/layout/Layout.h"
#include "engine/ui/Canvas.h"
#include "hotfix/ForScripts.h"
#include "hotfix/ScriptLookup.h"

namespace Common {

using engine::Canvas;
using engine::SceneObject;
using engine::Vec3;

namespace {

std::vector<Canvas*> CanvasesWithOrder(const SceneObject& root, bool includeInactive) {
    std::vector<Canvas*> found = root.GetAll<Canvas>(includeInactive);
    std::erase_if(found, [](const Canvas* each) { return !each->ownOrder; });
    return found;
}

}  // namespace

SceneObject* Util::FindDeepChild(const SceneObject* target, std::string_view childName, int maxDeep) {
    if (!target || maxDeep == 0) return nullptr;
    for (const auto& child : target->Children())
        if (child->name == childName) return child.get();
    for (const auto& child : target->Children())
        if (SceneObject* found = FindDeepChild(child.get(), childName, std::max(maxDeep, 0) - 1)) return found;
    return nullptr;
}

void Util::AddChildToTarget(SceneObject& target, SceneObject& child) {
    child.SetParent(&target);
    child.Transform().SetLocalScale({1, 1, 1});
    child.Transform().SetLocalPosition({0, 0, 0});
    child.Transform().SetLocalEuler({0, 0, 0});
}

void Util::SetTag(SceneObject& t, const std::string& tagName) {
    if (tagName.empty()) return;
    t.GetOrAdd<Tag>().tag = tagName;
    for (const auto& child : t.Children()) SetTag(*child, tagName);
}

SceneObject* Util::Instantiate(const SceneObject* original, SceneObject* parent, Vec3 localPosition,
                               Vec3 localRotation) {
    if (!original) return nullptr;
    SceneObject& copy = original->Copy(parent, false);
    copy.Transform().SetLocalPosition(localPosition);
    copy.Transform().SetLocalEuler(localRotation);
    copy.SetActive(original->ActiveSelf());
    return &copy;
}

SceneObject* Util::Instantiate(const SceneObject* original) {
    return original ? &original->Copy(original->Parent(), original->ActiveSelf()) : nullptr;
}

void Util::SetTargetMinPanel(SceneObject& obj, int depth) {
    Canvas* const canvas = obj.Get<Canvas>();
    if (!canvas) return;
    canvas->ownOrder = true;
    canvas->SetOrder(depth);
}

int Util::GetMaxTargetDepth(const SceneObject& obj, bool includeInactive) {
    int highest = 0;
    for (const Canvas* each : CanvasesWithOrder(obj, includeInactive)) highest = std::max(highest, each->Order());
    return highest;
}

SceneObject* Util::GetPanelDepthMaxMin(const SceneObject& target, bool maxDepth, bool includeInactive) {
    SceneObject* found = nullptr;
    int best = 0;
    for (Canvas* each : CanvasesWithOrder(target, includeInactive)) {
        if (maxDepth ? each->Order() <= best : each->Order() >= best) continue;
        best = each->Order();
        found = &each->Owner();
    }
    return found;
}

void Util::SetAnimationEvent(ClipRef& clip, const std::string& funcname, float time) {
    if (!clip) return;
    auto copy = std::make_shared<engine::Clip>(*clip);
    copy->events.push_back({std::min(time, clip->length), funcname, clip->name});
    clip = std::move(copy);
}
void Util::SetAnimationEventTimeProc(ClipRef& clip, const std::string& functionName, float progress) {
    if (clip) SetAnimationEvent(clip, functionName, std::clamp(progress, 0.f, 1.f) * clip->length);
}

engine::SpriteRef Util::GetSpriteByTS(const engine::TextureRef& texture) {
    return texture ? engine::Sprite::Whole(texture, {0, 0}) : nullptr;
}

float Util::ClampAngle(float angle, float min, float max) {
    if (angle < -360) angle += 360;
    if (angle > 360) angle -= 360;
    return std::clamp(angle, min, max);
}
std::string Util::GetMD5WithString(std::string_view text) { return core::Md5Text(text); }

// --- As scripts call them

namespace {
SceneObject* FindDeepObject(SceneObject* target, const std::string& childName, int maxDeep) {
    return Util::FindDeepChild(target, childName, maxDeep);
}
engine::Component* FindDeepComponent(const core::Type* type, SceneObject* target, const std::string& childName,
                                     int deep) {
    SceneObject* const found = type ? Util::FindDeepChild(target, childName, deep) : nullptr;
    return found ? found->Get(*type) : nullptr;
}
SceneObject* CopyBeside(SceneObject* original) { return Util::Instantiate(original); }
SceneObject* CopyUnder(SceneObject* original, SceneObject* parent) { return Util::Instantiate(original, parent); }
SceneObject* CopyAt(SceneObject* original, SceneObject* parent, Vec3 position, Vec3 rotation) {
    return Util::Instantiate(original, parent, position, rotation);
}
// Of a template that ResourceManager::LoadPrefabRes brought.
SceneObject* MakeUnder(const std::shared_ptr<const engine::LayoutFile>& original, SceneObject* parent) {
    return original ? &original->Make(parent) : nullptr;
}
engine::Component* CopyComponent(engine::Component* original) {
    return original ? Util::Instantiate(&original->Owner())->Get(original->GetType()) : nullptr;
}
engine::SpriteRef SpriteOf(const core::Any& asset) {
    const auto* const texture = asset.As<engine::TextureRef>();
    return texture ? Util::GetSpriteByTS(*texture) : asset.Get<engine::SpriteRef>();
}
Quelba::ScriptValue FindByPath(Quelba::Script& script, const Quelba::ScriptValue& root, std::string_view names) {
    std::vector<std::string> parts = SplitNames(names);
    return FindForScripts(script, root, parts);
}
}  // namespace

CLASS_MEMBERS(Tag, engine::Component, tag)
CLASS_MEMBERS(Util, core::Object, NAMED(FindDeepChild, &FindDeepObject), NAMED(FindDeepChild, &FindDeepComponent),
              NAMED(Instantiate, &CopyBeside), NAMED(Instantiate, &CopyUnder), NAMED(Instantiate, &CopyAt),
              NAMED(Instantiate, &CopyComponent), NAMED(Instantiate, &MakeUnder), AddChildToTarget, SetTag,
              SetTargetMinPanel, GetMaxTargetDepth, GetPanelDepthMaxMin, SetAnimationEvent, SetAnimationEventTimeProc,
              NAMED(GetSpriteByTS, &SpriteOf), CompressTexture2D, ClampAngle, GetMD5WithString,
              NAMED_ADAPTED(FindDeepScriptValue, &FindByPath), NAMED_ADAPTED(FindDeepScriptValueByArr, &FindForScripts))

}  // namespace Common
