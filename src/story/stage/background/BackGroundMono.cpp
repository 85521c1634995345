/*
 * Shows the story's background and changes it through the dark. SetScene looks up the picture,
 * lets the dark come, swaps the node, dresses it with position, zoom, blur and effects, then lets
 * the dark go and ends in Complate, which may send the story on. Moves, zooms, swings and shakes
 * write separate fields, and Place combines these into the picture's transform. Init has to run
 * before a scene is set, since it finds or makes the parts used here.
 */
#include "story/stage/background/BackGroundMono.h"

#include <numbers>

#include "app/EventManager.h"
#include "core/Log.h"
#include "engine/io/Assets.h"
#include "engine/layout/Layout.h"
#include "engine/ui/Canvas.h"
#include "story/data/StoryEffects.h"
#include "story/player/ForWriters.h"
#include "story/player/ZelGameJLogic.h"
#include "story/player/scene/ZelGameEffectLogic.h"
#include "story/player/scene/ZelGameSceneLogic.h"
#include "story/stage/OviAnimationSettings.h"
#include "story/stage/background/BGNodeMono.h"
#include "story/stage/background/effects/BlurEffectMono.h"
#include "story/stage/background/effects/EffectMono.h"
#include "story/stage/background/effects/TransitionEffectMono.h"
#include "ui/effects/EffectHelper.h"

namespace {

constexpr int kViewOrder = -1000;
constexpr float kSwingSeconds = 0.2f;
constexpr float kShakesASecond = 12;
// A fade shorter than this is a cut, without a dark frame.
constexpr float kShortestFade = 0.05f;

// Searches the whole depth below the parent before it makes a child. A part that is found keeps
// its own anchors; a new one with `fills` is stretched to the parent's rectangle.
engine::SceneObject& PartOfView(engine::SceneObject& parent, const char* name, bool fills = true) {
    if (engine::SceneObject* const found = parent.FindDeep(name)) return *found;
    engine::SceneObject& made = engine::SceneObject::Create(name, &parent);
    if (!fills) return made;
    made.Transform().SetAnchors({0, 0}, {1, 1});
    made.Transform().SetSizeDelta({});
    return made;
}

}  // namespace

void BackGroundMono::Init() {
    auto& canvas = Owner().GetOrAdd<engine::Canvas>();
    canvas.ownOrder = true;
    canvas.SetOrder(kViewOrder);

    bgRootTr = PartOfView(Owner(), "BGRoot", false).Transform();
    bgRootTr->Owner().SetActive(true);
    customNodeMono = PartOfView(bgRootTr->Owner(), "CustomNode").GetOrAdd<BGNodeMono>();
    customNodeMono->Init();
    // Must follow the node's Init, which clears the flag. Without it SetSprite would refuse
    // pictures, and ClearUnUsed would destroy this node whenever it is hidden.
    customNodeMono->isCustomNode = true;
    customNodeMono->Hide();
    // Hiding is enough here: a template's node that is inactive goes with the next ClearUnUsed.
    if (currentNodeMono) std::exchange(currentNodeMono, nullptr)->Hide();

    effect = PartOfView(Owner(), "Effect").GetOrAdd<EffectMono>();
    effect->Init();
    const engine::SceneObject* const blur = Owner().FindDeep("BlurEffect");
    blurEffect = blur ? blur->Get<BlurEffectMono>() : nullptr;
    if (blurEffect) blurEffect->StopBlur();
    weatherTr = PartOfView(Owner(), "Weather").Transform();
    transitionEffect = PartOfView(Owner(), "TransitionEffect").GetOrAdd<TransitionEffectMono>();
    transitionEffect->Init();

    SetActionEnabled();
    Stop(finish);
    swinging.Stop();
    swing = swingGoal = blurLevel = 0;
    m_CurrentName.clear();
    covered = false;
    completed = true;
    SetBackGroundFit();
}

void BackGroundMono::Reset() {
    // Comes first because it hides the current node; ClearUnUsed below spares a template that is
    // still active. Init leaves the least blur and the weather alone, so they are dropped here.
    Init();
    leastBlurLevel = 0;
    customNodeMono->ClearSprite();
    ClearUnUsed();
    weatherTr->Owner().DestroyChildren();
    weathers.clear();
    currentWeather.clear();
}

void BackGroundMono::SetBackGroundFit() {
    const engine::Vec2 room = Owner().Parent() ? Owner().Parent()->Transform().Size() : engine::Vec2{};
    // Without a parent or a height there is nothing to fit to, and a scale of zero would be a
    // divisor below.
    if (room.y <= 0) return;
    const float scale = room.y / BGNodeMono::kHeight;
    Transform().SetAnchors({0.5f, 0.5f}, {0.5f, 0.5f});
    // In a parent of 1920 by 1080 the scale is 0.5, so the view becomes 3840 by 2160 units and
    // still covers the parent exactly.
    Transform().SetSizeDelta({room.x / scale, BGNodeMono::kHeight});
    Transform().SetLocalScale({scale, scale, 1});
    Place();
    if (blurEffect) blurEffect->UpdateWeights();
}

// --- The place

bool BackGroundMono::IsShown(const std::string& name) const {
    // A covered place doesn't count as shown, so asking for it again runs the whole change and
    // lifts the dark.
    return currentNodeMono && !covered && name == m_CurrentName;
}

void BackGroundMono::SetScene(const ZelSceneDataRef& backGroundData, const ZelEffectRef& effectData, bool first,
                              const ZelEffectRef& effectActData) {
    if (!backGroundData) return core::Log::Error("BackGroundMono SetScene backGroundData 空");
    const std::string name = backGroundData->backgroundName;
    core::Log::Info("要设置的背景:{}", name);
    if (IsShown(name)) return Complate(!first);
    // An empty name keeps the present picture and dresses it anew.
    if (name.empty()) {
        Dress(*backGroundData, effectData, effectActData);
        Uncover();
        return Complate(!first);
    }
    bool isTemplate = false;
    const core::Any asset = ZelGameSceneLogic::GetBackGroundByName(name, isTemplate);
    if (!asset && !ZelGameSceneLogic::IsColorBG(name)) {
        core::Log::Error("没找到要替换的背景文件: {}{}", name, ForWriters("backgrounds/ has no such picture"));
        m_CurrentName = name;  // so that whoever asks for the place before it gets all of that
        Uncover();
        return Complate(!first);
    }
    core::Log::Info("加载的背景资源名称:{}prefab: {}", name, isTemplate ? "True" : "False");

    completed = false;
    // The first place comes without a fade. Otherwise 0.5 stays 0.5, 0.03 becomes 0 as a cut, and
    // zero or a negative number takes the duration from the settings.
    const auto seconds = [first](float given) {
        if (first || (given > 0 && given < kShortestFade)) return 0.f;
        return given > 0 ? given : OviAnimationSettings::instance().cbackgroundFadeDuration();
    };
    // Captures by value because the fade may end after SetScene has returned, when its reference
    // parameters may be gone.
    const auto inTheDark = [=, this] {
        SwapPlace(name, asset);
        Dress(*backGroundData, effectData, effectActData);
        transitionEffect->FadeOutAction({this, [=, this] { Complate(!first); }}, seconds(backGroundData->fadeOutTime));
    };
    // The exchange stands on the left so that `covered` is cleared in any case; on the right it
    // would be skipped while there is no node. When it is dark already, or no place is there to
    // hide, the dark needs no time to come.
    const bool isDark = std::exchange(covered, false) || !currentNodeMono;
    transitionEffect->FadeInAction({this, inTheDark}, isDark ? 0 : seconds(backGroundData->fadeInTime));
}

void BackGroundMono::Cover() {
    covered = true;
    transitionEffect->Cover();
}

void BackGroundMono::Uncover() {
    // Does nothing unless Cover came before, so callers needn't check.
    if (std::exchange(covered, false))
        transitionEffect->FadeOutAction({}, OviAnimationSettings::instance().cbackgroundFadeDuration());
}

// The asset decides the kind of place: a layout becomes a new template node, another asset is a
// sprite for the own node, and an empty one means that the name is a colour.
void BackGroundMono::SwapPlace(const std::string& name, const core::Any& asset) {
    // The old node is hidden and not destroyed, since it may be the own node that is shown again
    // below. Complate clears away a hidden template later.
    if (currentNodeMono) currentNodeMono->Hide();
    m_CurrentName = name;
    currentNodeMono = customNodeMono;
    if (const auto* const layout = asset.As<std::shared_ptr<const engine::LayoutFile>>()) {
        // The own node lets go of its last picture while a template stands in for it.
        customNodeMono->ClearSprite();
        engine::SceneObject& made = (*layout)->Make(&bgRootTr->Owner());
        made.name = name;
        currentNodeMono = made.GetOrAdd<BGNodeMono>();
        currentNodeMono->Init();
        currentNodeMono->backgroundName = name;
        currentNodeMono->Resize();
    } else if (asset) {
        customNodeMono->SetSprite(asset.Get<engine::SpriteRef>());
    } else {
        customNodeMono->SetColorSprite(name);
    }
    currentNodeMono->Show();
    swinging.Stop();
    swing = swingGoal = 0;
}

void BackGroundMono::Dress(const ZelSceneData& state, const ZelEffectRef& look, const ZelEffectRef& act) {
    ResetScene(state);
    look ? SetEffect(*look) : ClearEffect();
    // Comes after the look has been set or cleared, and is passed on as a resumed effect.
    if (act && act->eEffect != EEfect::Normal) SetEffectAct(*act, true);
}

void BackGroundMono::ResetScene(const ZelSceneData& bg) {
    if (!currentNodeMono) return;
    SetActionEnabled();
    const bool plain = ZelGameSceneLogic::IsColorBG(bg.backgroundName);
    // A plain colour is centred, unscaled and without blur, whatever the scene data says.
    position = plain ? 0.5f : Limited(bg.position());
    zoom = plain ? 1 : bg.scale();
    // Place divides by this width, so the size has to be set before it.
    bgRootTr->SetSize({currentNodeMono->Width(), BGNodeMono::kHeight});
    Place();
    blurLevel = plain ? 0 : bg.blur();
    // A story level of 3 with a least level of 5 is blurred at 5, which is strength 50. blurLevel
    // keeps the 3, so that the story's wish returns once the least level drops.
    if (blurEffect) blurEffect->SetBlur(plain ? 0 : BlurEffectMono::StrengthOf(std::max(blurLevel, leastBlurLevel)));
}

void BackGroundMono::Complate(bool nextAction) {
    core::Log::Info("ZelGameBGLogic SetBackGround Complate");
    ClearUnUsed();
    // The flags are set before the event goes out: a listener that starts the next change at once
    // would otherwise have its own `completed = false` overwritten.
    completed = true;
    ZelGameJLogic::animationPlaying = false;
    if (nextAction) EventManager::SendEvent(EEvent::Stage_NextAction, {false});
}

void BackGroundMono::ClearUnUsed() {
    // The own node is spared even while hidden, because later pictures and colours go into it.
    for (BGNodeMono* each : bgRootTr->Owner().GetAll<BGNodeMono>(true))
        if (!each->isCustomNode && !each->Owner().ActiveSelf()) each->Owner().Destroy();
}

// --- Actions

// A margin is left at both ends for the swing.
float BackGroundMono::Limited(float pos) const {
    constexpr float kNarrowPicture = 1536;
    const float width = currentNodeMono->background->NativeSize().x;
    // With a picture up to 1536 pixels wide, position 0 becomes 0.1; with a wider one, 1 becomes
    // 0.93. A width of zero takes the smaller margin.
    const float margin = width > 0 && width <= kNarrowPicture ? 0.1f : 0.07f;
    return std::clamp(pos, margin, 1 - margin);
}

void BackGroundMono::Place() {
    if (!currentNodeMono || !bgRootTr) return;
    const float picture = bgRootTr->Width(), screen = Transform().Width();
    // On a screen that is wider than the picture, the picture grows.
    const float scale = zoom * std::max(1.f, screen / picture);
    // How far the picture can shift before an edge shows. A picture of 3840 on a screen of 2880 at
    // zoom 1 has 480 to each side; one that is narrower than the screen after zooming has 0 and
    // stays in the middle.
    const float reach = std::max(0.f, (picture * scale - screen) / 2);
    // In the same example, position 0.25 gives 0.25 * 960 = 240, a shift to the right that shows
    // more of the left part. The distance is taken from the unzoomed widths, so a zoom changes the
    // limit but not the shift.
    const float x = std::clamp((0.5f - position) * std::max(0.f, picture - screen) + swing, -reach, reach);
    // A shake that would bring its edge into sight makes it larger, for as long as it lasts.
    const float lacking = std::max(0.f, std::abs(x) + shakeWidth - reach);
    // Doubled because the growth is shared by both edges. At x = 240 with reach 480, a shake of
    // 300 lacks 60, so the scale goes from 1 to 1 + 120 / 3840 = 1.03125.
    const float shaken = scale + 2 * lacking / picture;
    bgRootTr->SetAnchoredPosition({x + shake, 0});
    bgRootTr->SetLocalScale({shaken, shaken, 1});
}

// Starts from the field's present value and places the picture again at every step. As a tween
// writes just the one field it is given, a move, a zoom and a swing can run at the same time.
engine::TweenHandle BackGroundMono::Animate(float BackGroundMono::*value, float to, float seconds, engine::Ease ease) {
    const auto set = [self = engine::Ref(this), value](float now) {
        (*self).*value = now;
        self->Place();
    };
    return engine::ValueTo(Owner(), this->*value, to, seconds, set, ease);
}

void BackGroundMono::MoveBg(float pos, float dur) {
    // The old move stops where it is, and the new one starts from there without a jump.
    moving.Stop();
    if (currentNodeMono) moving = Animate(&BackGroundMono::position, Limited(pos), dur);
}

void BackGroundMono::ScaleBg(float scl, float dur) {
    zooming.Stop();
    // A negative scale means the normal size of 1.
    if (currentNodeMono) zooming = Animate(&BackGroundMono::zoom, scl >= 0 ? scl : 1, dur);
}

void BackGroundMono::ShakeBg(int x, float dur) {
    // Runs the old shake to its end, where shake and shakeWidth become 0. A plain stop would leave
    // the picture displaced and enlarged.
    shaking.Stop(true);
    if (!currentNodeMono) return;
    shaking = engine::ValueTo(Owner(), 0, 1, dur, [self = engine::Ref(this), x, dur](float gone) {
        const float shakes = gone * dur * kShakesASecond;
        // Grows during the first shake, a twelfth of a second, and then follows the falling curve
        // to 0. With a duration of 1, gone = 0.05 means 0.6 shakes, so the strength is 0.6.
        const float strength = std::min(shakes, 1 - engine::Eased(engine::Ease::SineIn, gone));  // it begins softly
        self->shakeWidth = gone < 1 ? static_cast<float>(std::abs(x)) * strength : 0;
        self->shake = self->shakeWidth * std::sin(shakes * 2 * std::numbers::pi_v<float>);
        self->Place();
    });
}

void BackGroundMono::BlurBg(float blu, float dur) {
    // Holds the story's own level without the least one, so SetLeastBlur can work out the result
    // again later.
    blurLevel = blu;
    if (blurEffect) blurEffect->BlurBg(std::max(blurLevel, leastBlurLevel), dur);
}

void BackGroundMono::SetLeastBlur(float level, float seconds) {
    // The level is stored even on an early return, and ResetScene applies it to the next place.
    if (std::exchange(leastBlurLevel, level) == level || !blurEffect || !currentNodeMono) return;
    // A running ramp would merely take a new target and keep its old duration, so it is stopped
    // first.
    blurEffect->StopCoroutine();
    if (seconds > 0) return BlurBg(blurLevel, seconds);
    blurEffect->SetBlur(BlurEffectMono::StrengthOf(std::max(blurLevel, level)));
}

void BackGroundMono::CalcFinish(float t) {
    completed = false;
    // A later call replaces the waiting one, so the story goes on once, after the newest time.
    Stop(finish);
    finish = After(t, [this] {
        // They may be a frame short of their goals, which are what is saved.
        for (engine::TweenHandle* each : {&moving, &zooming, &shaking}) each->Stop(true);
        if (blurEffect) blurEffect->FinishRamp();
        Complate(true);
    });
}

void BackGroundMono::SetActionEnabled() {
    moving.Stop();
    zooming.Stop();
    // Unlike the move and the zoom, which stay where they are, a shake is run to its end so that
    // no offset remains.
    shaking.Stop(true);
    if (blurEffect) blurEffect->StopCoroutine();
}

void BackGroundMono::LeftRightSwing(float x) {
    if (!currentNodeMono) return;
    swinging.Stop();
    // Swings add up through the goal and not through the present value: +100 followed at once by
    // +50 ends at 150, even if the first was cut short.
    swinging = Animate(&BackGroundMono::swing, swingGoal += x, kSwingSeconds, engine::Ease::QuintIn);
}

// --- Over the place

void BackGroundMono::SetEffect(const ZelEffect& teffect) {
    if (effect) effect->SetEffect(teffect);
}

void BackGroundMono::SetEffectAct(const ZelEffect& teffect, bool isResume) {
    if (effect) effect->SetEffectAct(teffect, isResume);
}

void BackGroundMono::ClearEffect() {
    if (effect) effect->ClearEffect();
}

void BackGroundMono::SwitchWeather(const std::string& key) {
    currentWeather = key;
    for (const auto& [name, weather] : weathers)
        if (weather) weather->ShowOrHide(name == currentWeather);
    // The null entry marks the key as asked for, so a repeated request doesn't load it twice. It
    // also stays when loading fails, so that weather isn't tried again until Reset clears the map.
    if (!key.empty() && key != kNoWeather && weathers.emplace(key, nullptr).second) LoadWeather(std::string(key));
}

void BackGroundMono::LoadWeather(const std::string& key) {
    // Holds a Ref and a copy of the key, since the layout and its pictures may arrive when the
    // view is gone.
    const auto found = [self = engine::Ref(this), key](const EffectABExt::Layout& layout) {
        if (!layout) return;  // the loader has named it
        engine::Assets::Get().Prepare(layout->Pictures(), [self, key, layout] {
            // The book may have been left meanwhile, and another one may have asked again.
            if (!self || !self->weatherTr || !self->weathers.contains(key) || self->weathers[key]) return;
            self->weathers[key] = layout->Make(&self->weatherTr->Owner()).GetOrAdd<EffectHelper>();
            // Chooses again by the latest key, so weather that arrives after the story has
            // switched to another one is hidden.
            self->SwitchWeather(std::string(self->currentWeather));
        });
    };
    ZelGameEffectLogic::GetWeatherByName(key, found);
}

CLASS_MEMBERS(BackGroundMono, engine::Component, bgRootTr, weatherTr, customNodeMono, currentNodeMono, effect,
              blurEffect, transitionEffect, m_CurrentName, completed, currentWeather, weathers, Init, Reset,
              SetBackGroundFit, SetScene, ResetScene, Complate, ClearUnUsed, MoveBg, ScaleBg, ShakeBg, BlurBg,
              CalcFinish, SetActionEnabled, LeftRightSwing, SetEffect, SetEffectAct, ClearEffect, SwitchWeather)
