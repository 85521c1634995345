/*
 * Finds or builds a background view under a camera object and hands it out. Open runs Init,
 * activates the camera and starts the view without a place. The second camera draws into an
 * off-screen target that SetRawImage sizes after an image and attaches to it; Close resets the
 * view before it detaches that target.
 */
#include "story/stage/background/BackGroundCamera.h"

#include "engine/io/Assets.h"
#include "engine/layout/Layout.h"
#include "engine/render/View.h"
#include "engine/ui/Image.h"
#include "story/stage/background/BackGroundMono.h"

void BackGroundCamera::Init() {
    engine::SceneObject* view = Owner().Child(ViewName());
    if (!view) {
        const auto layout = engine::Assets::Get().GetLayout(backGroundGo);
        if (!layout) return;
        view = &layout->Make(&Owner());
        // The next Init looks for this name; without it a second view would be made.
        view->name = ViewName();
    }
    backGroundMono = view->Get<BackGroundMono>();
}

BackGroundMono* BackGroundCamera::Open() {
    Init();
    Owner().SetActive(true);
    if (backGroundMono) backGroundMono->Init();
    return backGroundMono.Get();
}

void BackGroundCamera::OnResize() {
    if (backGroundMono) backGroundMono->SetBackGroundFit();
}

BackGroundCamera2::BackGroundCamera2() = default;
BackGroundCamera2::~BackGroundCamera2() = default;

void BackGroundCamera2::SetRawImage(engine::Image* image) {
    m_Rt.reset();
    if (shownOn) shownOn->SetTarget(nullptr);
    shownOn = image;
    if (!image) return Owner().SetActive(false);  // it would be drawn on the screen
    const engine::Vec2 size = image->Transform().Size();
    // Keeps the target's sides usable: a width of 0 becomes 1 pixel, and 5000 becomes 4096.
    const auto pixels = [](float units) { return static_cast<int>(std::clamp(units, 1.f, 4096.f)); };
    Transform().SetSize(size);
    m_Rt = std::make_unique<engine::View>(Owner(), pixels(size.x), pixels(size.y));
    image->SetTarget(m_Rt->target);
}

void BackGroundCamera2::Close() {
    if (backGroundMono) backGroundMono->Reset();
    SetRawImage(nullptr);
}

CLASS_MEMBERS(BackGroundCamera, engine::Component, backGroundGo, backGroundMono, Init)
CLASS_MEMBERS(BackGroundCamera2, BackGroundCamera, SetRawImage)
