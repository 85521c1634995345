/*
 * Hangs an icon or a picture over the scene and, for some presets, holds back taps for a moment.
 * Show switches both views off, fills the one that is asked for and only then switches it on. The
 * mask is opened by the filling methods and shut again by a timer that Show starts.
 */
#include "story/stage/props/UISign.h"

#include <algorithm>

#include "app/helpers/Extensions.h"
#include "core/Log.h"
#include "story/data/ZelConfig.h"
#include "story/data/book/ZelResourceManager.h"

namespace {
// Without a picture an image would be a white rectangle.
void ShowOnSign(engine::Image& image, const std::string& name, int kind) {
    engine::SpriteRef sprite = ZelResourceManager::GetSignSprite(name, kind);
    if (!sprite) core::Log::Warning("The book has no picture \"{}\" for a sign.", name);
    image.SetEnabled(sprite != nullptr);
    image.SetSprite(std::move(sprite));
}
}  // namespace

void UISign::Show(const std::string& kind, const std::string& path, int preset) {
    SetActive(-1);  // the same view arrives anew
    // The filling methods only ever open the mask, so it is shut first for presets that let taps
    // through.
    ShutRaycast();
    if (kind == ZelUIKey::ICON) ShowIcon(path, preset);
    if (kind == ZelUIKey::PICTURE) ShowPicture(path, preset);
    SetActive(kind == ZelUIKey::ICON ? 0 : kind == ZelUIKey::PICTURE ? 1 : -1);
    SetActive(true);
    // Without this, the timer of an earlier sign could shut the mask too early for the new one.
    Stop(shutting);
    shutting = After(duration, [this] { ShutRaycast(); });
}

// Switches on the view with this index and the others off; -1 matches none.
void UISign::SetActive(int view) {
    for (std::size_t i = 0; i < views.size(); ++i)
        if (views[i]) views[i]->SetActive(static_cast<int>(i) == view);
}

void UISign::ShowIcon(const std::string& path, int preset) {
    const std::vector<std::string> parts = Extensions::ToStringList(path, '&');
    // "lantern&THE*CAPTION" gives the picture "lantern" and the caption "THE CAPTION".
    ShowOnSign(*img_icon, Extensions::GetValueByIndex(parts, 0), 0);
    std::string caption = Extensions::GetValueByIndex(parts, 1);
    std::ranges::replace(caption, '*', ' ');
    txt_icon->Owner().Parent()->SetActive(!caption.empty());  // its ribbon
    txt_icon->SetText(std::move(caption));

    // With another preset the icon keeps its last place and size.
    if (preset != 0 && preset != 1) return;
    rects.at(0)->SetAnchoredPosition(Extensions::GetValueByIndex(position, preset));
    rects.at(0)->SetLocalScale(Extensions::GetValueByIndex(scale, preset));
    if (preset == 0) OpenRaycast();
}

void UISign::ShowPicture(const std::string& path, int preset) {
    constexpr float kWayToSlide = 1.18f;  // by which a small picture is made larger than its window
    ShowOnSign(*img_picture, path, 1);
    // A frame around nothing is not shown.
    for (engine::Image* part : rects.at(1)->Owner().GetAll<engine::Image>(true))
        part->SetEnabled(img_picture->Enabled());
    const engine::Vec2 size = img_picture->NativeSize(), window = billboard->viewPort->Size();
    if (size.x > 0 && size.y > 0) {
        // The larger ratio fills the window both ways. A picture of 200 by 200 in a window of 400
        // by 300 has cover 2 and becomes 472 by 472, which leaves room to slide; one that already
        // covers the window keeps its size.
        const float cover = std::max(window.x / size.x, window.y / size.y);
        img_picture->Transform().SetSize(cover > 1 ? size * (cover * kWayToSlide) : size);
    }
    if (preset >= 0 && preset <= 3)
        rects.at(1)->SetAnchoredPosition(Extensions::GetValueByIndex(position, preset < 2 ? 0 : 2));
    if (preset == 0 || preset == 1) OpenRaycast();
    billboard->Begin(preset % 2 != 0);
}

CLASS_MEMBERS(UISign, engine::Component, duration, position, scale, Show, ShowIcon, ShowPicture, OpenRaycast,
              ShutRaycast, OVERLOAD(SetActive, void(bool)), OVERLOAD(SetActive, void(int)))
