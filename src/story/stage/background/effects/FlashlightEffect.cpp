/*
 * Moves a light along a path and afterwards ties it to the background. OnCreate keeps the layout's
 * points as the default path, and MoveAnimation replaces them with those of the effect, if it has
 * some. When the move ends, or at once on a resume, HoldOnToPlace notes where light and background
 * stand. From then on OnLateFrame shifts the light by as much as the background has moved.
 */
#include "story/stage/background/effects/FlashlightEffect.h"

#include "core/Log.h"
#include "story/data/state/ZelSceneData.h"

void FlashlightEffect::OnCreate() {
    if (!pathsTrans) return;
    for (const auto& point : pathsTrans->Children()) defaultPosArr.push_back(point->Transform().LocalPosition());
}

// No more points than the layout's own path has; the last one is always the goal.
void FlashlightEffect::ReadPath(const core::Json& points) {
    paths = defaultPosArr;
    if (points.Items().empty() || paths.empty()) return;
    paths.resize(std::min(paths.size(), points.Count()));
    for (std::size_t i = 0; i < paths.size(); ++i) {
        // With 3 points in the layout and 5 given, this takes points 0, 1 and 4, so the middle is
        // cut and the goal kept.
        const core::Json& point = points[i + 1 < paths.size() ? i : points.Count() - 1];
        paths[i] = {static_cast<float>(point.GetDouble("x")), static_cast<float>(point.GetDouble("y"))};
    }
}

void FlashlightEffect::MoveAnimation(const ZelEffect& effect, bool isResume, core::Delegate<void()> action) {
    // A setting that is missing, zero or negative falls back to the given default.
    const auto positive = [&](const char* key, float otherwise) {
        const auto value = static_cast<float>(effect.effectJson.GetDouble(key));
        return value > 0 ? value : otherwise;
    };
    move.Stop();
    m_Action = std::move(action);
    // Stops OnLateFrame from placing the light while the tween moves it.
    isPlayOver = false;
    engine::SetAlphaOf(flashLightObj->Owner(), std::min(positive("effectActAlpha", 1), 1.f));
    ReadPath(effect.effectJson["effectActPaths"]);
    if (isResume) {
        if (!paths.empty()) flashLightObj->Transform().SetLocalPosition(paths.back());
        return HoldOnToPlace();
    }
    std::vector<engine::Vec3> way;
    // The points are local to this object, and the tween is given world positions.
    for (const engine::Vec3& point : paths) way.push_back(Transform().ToWorld()(point.Xy()));
    move = engine::MoveAlong(flashLightObj->Owner(), std::move(way), positive("effectActDurTime", 3));
    move.OnEnd([self = engine::Ref(this)] { self->OnComplete(); });
}

void FlashlightEffect::OnComplete() {
    core::Log::Info("MoveOver");
    HoldOnToPlace();
    // The action is taken out before it runs, so one that starts another move does not have its
    // new action wiped.
    std::exchange(m_Action, {})();
}

void FlashlightEffect::HoldOnToPlace() {
    const engine::SceneObject* const stage = Owner().Parent() ? Owner().Parent()->Parent() : nullptr;
    if (!bgRoot && stage) bgRoot = stage->FindDeep("BGRoot");
    if (bgRoot) oldBgRootPos = bgRoot->Transform().LocalPosition();
    oldFlashLightPos = flashLightObj->Transform().LocalPosition();
    isPlayOver = true;
}

void FlashlightEffect::OnLateFrame(float) {
    if (!isPlayOver || !bgRoot || !flashLightObj) return;
    // If the background stood at x 100 when the move ended and is now at 130, a light that ended
    // at 20 is put at 50.
    flashLightObj->Transform().SetLocalPosition(oldFlashLightPos + bgRoot->Transform().LocalPosition() - oldBgRootPos);
}

CLASS_MEMBERS(FlashlightEffect, engine::Component, paths, defaultPosArr, m_Action, isPlayOver, bgRoot, oldBgRootPos,
              oldFlashLightPos, MoveAnimation, OnComplete)
