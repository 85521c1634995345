#pragma once
// The tab "Today": a card for each of today's picks, which opens its article.

#include "services/books/records/Bookcase.h"
#include "ui/UIBase.h"
#include "ui/UISubView.h"
#include "ui/items/ItemBook.h"
#include "ui/lists/PrefabAndParent.h"

// In the server's size and colour.
void ShowInformation(engine::Label& text, const TextInformation& information);

class ItemRecommendToday : public engine::Component {
    CLASS_TYPE(ItemRecommendToday)
    CLASS_FIELDS((engine::Ref<engine::SceneObject>, standIn), (engine::Ref<RenewableAsset>, img_cover),
                 (engine::Ref<engine::Label>, txt_title, txt_subTitle, txt_description),
                 (engine::Ref<engine::Button>, button))

public:
    BookPackageRef package;

    void Refresh(const BookPackageRef& shown);
    void RefreshText(engine::Label& text, const TextInformation& information) { ShowInformation(text, information); }
    void OnClick();

protected:
    void OnCreate() override { button->onClick.Add(this, &ItemRecommendToday::OnClick); }
};

class UIMainRecommend : public UI::UISubView {
    CLASS_TYPE(UIMainRecommend)
    CLASS_FIELDS((UI::PrefabAndParent, prefab), (engine::Ref<engine::RectTransform>, parent),
                 (engine::Ref<engine::SceneObject>, view_waiting, view_empty))

public:
    std::vector<engine::Ref<ItemRecommendToday>> items;

    void Init() override {}
    void Refresh() override;  // only the first one; later picks come by themselves
    void OnClickRetry();

protected:
    void OnCreate() override;

private:
    void ShowPicks();
};
