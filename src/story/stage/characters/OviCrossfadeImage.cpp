/*
 * Fades with two images: the object's own holds the present sprite, and a child named Replace the
 * coming one. Play starts a fade and OnFrame shifts alpha from one to the other. Complete hands
 * the sprite to the object's own image and empties the child.
 */
#include "story/stage/characters/OviCrossfadeImage.h"

#include <cmath>

namespace {

// Without a sprite an image would be a white rectangle.
void ShowAtOwnSize(engine::Image& image, const engine::SpriteRef& sprite, engine::Color color) {
    image.SetSprite(sprite);
    image.SetColor(color);
    image.SetEnabled(sprite != nullptr);
    if (sprite) image.SetNativeSize();
}

}  // namespace

void OviCrossfadeImage::OnCreate() {
    if (!loaded) Load();
}

// Play and Complete call this as well, for they may come before OnCreate.
void OviCrossfadeImage::Load() {
    img_show = Owner().GetOrAdd<engine::Image>();
    img_show->SetColor(COLOR_SHOW);
    img_show->SetEnabled(img_show->GetSprite() != nullptr);
    img_show->touch = false;
    while (engine::SceneObject* const old = Owner().Child("Replace")) old->Destroy();
    img_replace = engine::SceneObject::Create("Replace", &Owner()).Add<engine::Image>();
    ShowAtOwnSize(*img_replace, nullptr, COLOR_HIDE);
    loaded = true;
}

void OviCrossfadeImage::Play(engine::SpriteRef sprite, float seconds) {
    if (!loaded) Load();
    // The same sprite lets the running fade go on; with 0 seconds it falls through and is finished
    // at once.
    if (playing && sprite == source && seconds > 0) return;
    duration = seconds;
    source = std::move(sprite);
    if (!(duration > 0) || source == img_show->GetSprite()) return Complete();
    timer = 0;
    ShowAtOwnSize(*img_replace, source, COLOR_HIDE);
    playing = true;
}

void OviCrossfadeImage::OnFrame(float dt) {
    if (!playing) return;
    timer += dt;
    if (timer > duration) return Complete();
    progress = timer / duration;
    // At a tenth of the time haste 1 leaves 0.9 of the old picture, haste 10 leaves 0.9^10, about
    // 0.35.
    const float left = std::pow(1 - progress, haste);
    img_show->SetAlpha(left);
    img_replace->SetAlpha(1 - left);
}

void OviCrossfadeImage::Complete() {
    if (!loaded) Load();
    ShowAtOwnSize(*img_show, source, COLOR_SHOW);
    ShowAtOwnSize(*img_replace, nullptr, COLOR_HIDE);
    playing = false;
}

CLASS_MEMBERS(OviCrossfadeImage, engine::Component, COLOR_SHOW, COLOR_HIDE, img_show, img_replace, source, duration,
              progress, timer, playing, loaded, Load, Play, Complete)
