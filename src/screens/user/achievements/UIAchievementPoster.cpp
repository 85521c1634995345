/*
 * Fills the poster rows and the pop-up that shows one poster at full size. A row tells the pop-up
 * directly, through callBack, which poster was tapped and whether it counts as obtained. Rows and
 * pop-up load pictures through the same helper, which clears a picture meant for another cover
 * before it asks for the new one.
 */
#include "screens/user/achievements/UIAchievementPoster.h"

#include "engine/io/Assets.h"
#include "resource/renewable/RenewableUtils.h"
#include "screens/user/ServiceViews.h"
#include "services/books/BookLogic.h"

namespace {

void ShowPoster(RenewableAsset& picture, const PosterInfomation& poster) {
    // Never that of another book, while its own is on the way.
    if (picture.key != poster.cover) {
        picture.Refresh(engine::Assets::Get().GetSprite("pictures/poster-locked"));
        picture.ResetRenewable();
    }
    // Asked for even when the key already matches; in that case the present picture is not
    // replaced by the placeholder first.
    picture.CreateAsset(poster.cover, RenewableUtils::AssetKey(poster.cover));
}

}  // namespace

void ItemPoster::OnCreate() {
    btn_poster->onClick.Add(this, &ItemPoster::OnClickPoster);
    btn_unlock->onClick.Add(this, &ItemPoster::OnClickUnlock);
    btn_lock->onClick.Add(this, &ItemPoster::OnClickPreview);
}

void ItemPoster::Refresh(const PosterRef& shown) {
    poster = shown;
    if (!poster) return;
    // Two objects for three statuses: undone shows the lock, available the unlock button, and a
    // received poster neither.
    ServiceViews::ShowOnly({&btn_lock->Owner(), &btn_unlock->Owner()}, poster->status);
    // An undone poster leaves the picture untouched, so its cover is not requested.
    if (poster->status != TaskStatus::Undone) ShowPoster(*img_poster, *poster);
}

void ItemPoster::OnClickPoster() {
    if (poster) callBack(poster, true);
}

void ItemPoster::OnClickUnlock() {
    // The pop-up opens right after the request goes out, without waiting for the reply.
    if (poster) BookLogic::Instance->RequestAchievementAward(poster->ID);
    OnClickPoster();
}

void ItemPoster::OnClickPreview() {
    if (poster) callBack(poster, false);
}

void PosterPopup::Refresh(PosterRef poster, bool obtained) {
    // A locked poster leaves the old picture in place, which does no harm as view_poster is hidden
    // below.
    if (poster && obtained) ShowPoster(*img_poster, *poster);
    view_poster->SetActive(obtained);
    view_lock->SetActive(!obtained);
    SetActive(true);
}

const std::vector<PosterRef>& UIAchievementPoster::list() const { return BookLogic::Instance->bookAchievement->poster; }

void UIAchievementPoster::Refresh() {
    ServiceViews::ShowRows(pap_item, items, list(), [this](ItemPoster& row, const PosterRef& poster) {
        row.callBack = {popup.Get(), &PosterPopup::Refresh};
        row.Refresh(poster);
    });
}

CLASS_MEMBERS(ItemPoster, engine::Component, callBack, poster, Refresh, OnClickPoster, OnClickUnlock, OnClickPreview)
CLASS_MEMBERS(PosterPopup, engine::Component, Refresh, SetActive, OnClickClose)
CLASS_MEMBERS(UIAchievementPoster, UI::UISubView, items, PROPERTY(list))
