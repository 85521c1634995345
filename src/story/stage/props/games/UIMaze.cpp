/*
 * Fills the places of a story map from two comma-separated lists and switches the map between its
 * views. Init gives out flags and pictures, and puts the current place's picture into the
 * thumbnail and the large view as well. Taps pass through Enlarge to SetActiveViews, which clears
 * what is left of earlier animations with Default before it shows anything. Closing sets
 * animationLock, and the next SetActiveViews releases it; until then Enlarge ignores taps.
 */
#include "story/stage/props/games/UIMaze.h"

#include <utility>

#include "app/helpers/Extensions.h"
#include "engine/Engine.h"
#include "engine/ui/Material.h"
#include "story/data/book/ZelResourceManager.h"
#include "story/player/ui/ZelGameUILogic.h"

// --- A place

void ItemMaze::Refresh(const std::string& number, const std::string& path, bool blurred, bool click) {
    key = number;
    // The blur is set on a copy, because places may share one material and would otherwise blur
    // and clear together.
    if (blur && img_icon->GetMaterial()) {
        const std::shared_ptr<engine::Material> own = img_icon->GetMaterial()->Copy();
        own->Set("_Blur", blurred ? 0.36f : 0.f);
        img_icon->SetMaterial(own);
    }
    if (engine::SpriteRef picture = path.empty() ? nullptr : ZelResourceManager::GetMazeSprite(path))
        SetSprite(std::move(picture));
    if (btn_maze) btn_maze->SetInteractable(click);
    SetStatus(click ? MazeStatus::Current : blurred ? MazeStatus::NotOpened : MazeStatus::Opened);
}

void ItemMaze::SetStatus(MazeStatus status) {
    // By index in obj_status: Current switches on the first two objects, Opened the first,
    // NotOpened the third. Objects beyond these three are switched off.
    const bool shown[] = {status != MazeStatus::NotOpened, status == MazeStatus::Current,
                          status == MazeStatus::NotOpened};
    for (std::size_t i = 0; i < obj_status.size(); ++i)
        if (obj_status[i]) obj_status[i]->SetActive(i < std::size(shown) && shown[i]);
}

engine::SpriteRef ItemMaze::GetSprite() const { return img_icon->GetSprite(); }

void ItemMaze::SetSprite(engine::SpriteRef sprite) {
    // Without a sprite the image is disabled, so that no blank rectangle is drawn.
    img_icon->SetEnabled(sprite != nullptr);
    img_icon->SetSprite(std::move(sprite));
}

// --- The map

void UIMaze::OnCreate() {
    item_simple->callBack = {this, &UIMaze::OnClickSimple};
    for (const auto& place : item_maze) place->callBack = {this, &UIMaze::OnClickMaze};
}

void UIMaze::Init(int index, const std::string& data, const std::string& path, core::Delegate<void()> callback) {
    action = std::move(callback);
    if (!data.empty()) list = Extensions::ToStringList(data, ',');
    if (!path.empty()) res = Extensions::ToStringList(path, ',');
    engine::SpriteRef current;
    for (int i = 0; std::cmp_less(i, item_maze.size()); ++i) {
        ItemMaze& place = *item_maze[static_cast<std::size_t>(i)];
        // The current place is never locked, whatever its flag. With index 2 and "1,0,0,1", places
        // 0 and 3 are open, 1 is blurred and 2 takes the tap.
        const bool locked = i != index && Extensions::GetValueByIndex(list, i) != "1";
        place.Refresh(std::to_string(i), Extensions::GetValueByIndex(res, i), locked, i == index);
        // Read after Refresh, so that it is the new picture, or the one kept when none was found.
        // If index fits no place, it stays null and both images below are disabled.
        if (i == index) current = place.GetSprite();
    }
    item_simple->SetSprite(current);
    item_detail->SetSprite(current);
}

void UIMaze::Default() {
    // at() throws when the layout gives fewer than two animations.
    SimpleAnimation &whole = *animations.at(0), &picture = *animations.at(1);
    whole.SetEnabled(false);
    whole.callBack = picture.callBack = {};
    engine::StopTweens(Owner());
    whole.Transition(1);
    item_simple->Transform().SetAnchoredPosition({0, 0});
    for (const auto& guide : handles)
        if (guide) guide->SetActive(false);
}

void UIMaze::SetActiveViews(int view) {
    ZelGameUILogic::TipsPause(view != Simple);
    Default();
    for (std::size_t i = 0; i < views.size(); ++i)
        if (views[i]) views[i]->SetActive(static_cast<int>(i) == view);
    if (engine::SceneObject* const veil = Owner().Child("veil")) veil->SetActive(view != Simple);
    if (view == Detail) animations.at(1)->Show();
    Owner().SetAsLastSibling();
    Owner().SetActive(true);
    animationLock = false;

    core::Settings& settings = engine::Engine::Get().settings;
    // One setting for each view, "MAZEHANDLE_1" for Detail. Any value but 0 means that its guide
    // has been shown, so it appears once and stays hidden afterwards, Default having switched it
    // off.
    const std::string seen = "MAZEHANDLE_" + std::to_string(view);
    if (settings.GetInt(seen) != 0) return;
    settings.SetInt(seen, -1);
    if (const auto guide = Extensions::GetValueByIndex(handles, view)) guide->SetActive(true);
}

void UIMaze::Enlarge(engine::Vec3 from, bool toConfirm) {
    if (animationLock) return;
    SimpleAnimation& picture = *animations.at(1);
    picture.Transform().SetAnchoredPosition(from.Xy());
    // The shift is set before ShowDetail, which starts the animation. From the thumbnail the
    // picture comes from point; from the map both ends are the origin.
    picture.ShiftAnimation(from, {});
    btn_single->Owner().SetActive(!toConfirm);
    btn_double->SetActive(toConfirm);
    ShowDetail();
}

void UIMaze::OnClickSimple(const std::string&) { Enlarge(point->LocalPosition(), false); }
void UIMaze::OnClickMaze(const std::string&) { Enlarge({}, true); }

void UIMaze::OnClickConfirm() {
    // Taken out before anything else, so that an Init called from within it can store a new action
    // without losing it.
    const core::Delegate<void()> confirmed = std::exchange(action, {});
    OnClickDetail();
    confirmed();  // last, because it may open the map anew
}

void UIMaze::OnClickDetail() {
    if (std::exchange(animationLock, true)) return;
    SimpleAnimation& picture = *animations.at(1);
    picture.ShiftAnimation(point->LocalPosition(), {});
    engine::FadeTo(Owner(), 0, 1 / picture.speed);
    picture.Hide({this, [this] {
                      // Tips and the object itself wait for the end of the animation; switched off
                      // earlier, the map would vanish at once.
                      ZelGameUILogic::TipsPause(false);
                      Owner().SetActive(false);
                  }});
}

void UIMaze::Close() {
    ZelGameUILogic::TipsPause(false);
    // Tips go on even if the map is hidden or already closing; the rest is done once.
    if (!Owner().Active() || std::exchange(animationLock, true)) return;
    SimpleAnimation& whole = *animations.at(0);
    whole.SetEnabled(true);
    whole.Hide({this, &UIMaze::Default});
    whole.Transition(1);
}

CLASS_MEMBERS(ItemMaze, engine::Component, blur, key, callBack, Refresh, SetStatus,
              ACCESSOR(Sprite, GetSprite, SetSprite), OnClick)
CLASS_MEMBERS(UIMaze, engine::Component, list, res, action, animationLock, Init, ShowSimple, ShowDetail, ShowMain,
              Close, OnClickSimple, OnClickMaze, OnClickConfirm, OnClickDetail)
