/*
 * Declares the poster rows, the full-size pop-up and the tab that joins them. The pop-up's Refresh
 * has the parameters of the row's callBack, so the tab can bind one to the other and take no part
 * in a tap itself. The flag that travels with the poster decides between the picture and the
 * locked view.
 */
#pragma once

// The tab of posters, and a poster at its full size.

#include "engine/ui/Controls.h"
#include "resource/renewable/RenewableAsset.h"
#include "services/books/records/BookAchievement.h"
#include "ui/UISubView.h"
#include "ui/lists/PrefabAndParent.h"

using PosterRef = std::shared_ptr<PosterInfomation>;

class ItemPoster : public engine::Component {
    CLASS_TYPE(ItemPoster)
    CLASS_FIELDS((engine::Ref<RenewableAsset>, img_poster),
                 (engine::Ref<engine::Button>, btn_poster, btn_unlock, btn_lock))

public:
    // The flag is true from the poster and unlock buttons, false from the preview.
    core::Delegate<void(PosterRef, bool obtained)> callBack;
    PosterRef poster;

    void Refresh(const PosterRef& poster);
    void OnClickPoster();
    void OnClickUnlock();
    void OnClickPreview();  // of a locked one

protected:
    void OnCreate() override;
};

class PosterPopup : public engine::Component {
    CLASS_TYPE(PosterPopup)
    CLASS_FIELDS((engine::Ref<engine::SceneObject>, target, view_poster, view_lock),
                 (engine::Ref<RenewableAsset>, img_poster), (engine::Ref<engine::Button>, btn_close))

public:
    // Exactly one of view_poster and view_lock is switched on, then the pop-up itself.
    void Refresh(PosterRef poster, bool obtained);
    void SetActive(bool active) { target->SetActive(active); }
    void OnClickClose() { SetActive(false); }

protected:
    void OnCreate() override { btn_close->onClick.Add(this, &PosterPopup::OnClickClose); }
};

class UIAchievementPoster : public UI::UISubView {
    CLASS_TYPE(UIAchievementPoster)
    CLASS_FIELDS((UI::PrefabAndParent, pap_item), (engine::Ref<PosterPopup>, popup))

public:
    std::vector<engine::Ref<ItemPoster>> items;
    const std::vector<PosterRef>& list() const;

    // Nothing to prepare: Refresh fills the rows.
    void Init() override {}
    void Refresh() override;
    void Default() override { popup->SetActive(false); }
};
