#pragma once
// What a new reader sees first: a few books as large cards, each of which begins at once. The way past them comes when
// all were seen, or after a while.

#include <map>

#include "app/EventManager.h"
#include "resource/renewable/RenewableAsset.h"
#include "services/books/records/BookInformation.h"
#include "ui/UIBase.h"
#include "ui/items/ItemPoint.h"
#include "ui/lists/LoopScroll.h"

class ItemRecommendFirst : public engine::Component {
    CLASS_TYPE(ItemRecommendFirst)
    CLASS_FIELDS((engine::Ref<RenewableAsset>, asset_cover, asset_title),
                 (engine::Ref<engine::Label>, txt_name, txt_label, txt_description),
                 (engine::Ref<engine::Button>, btn_book))

public:
    BookRef book;

    void Refresh(const BookRef& shown);
    void SetScale(float scale) { Transform().SetLocalScale({scale, scale, scale}); }
    void OnClickBook() { OpenBook(); }
    void OpenBook();

protected:
    void OnCreate() override;

private:
    void ShowFootOfCover();
    void OnTitleShown();
};

class UIRecommend : public UIBase {
    CLASS_TYPE(UIRecommend)
    CLASS_FIELDS((UI::PrefabAndParent, prefab, point), (engine::Ref<LoopScroll>, scroll),
                 (engine::Ref<engine::Button>, btn_left, btn_right, btn_skip),
                 (engine::Ref<engine::RectTransform>, layoutGroup))

public:
    bool skip = false;               // its button is shown
    float timer = 0, interval = 10;  // seconds so far, and until it is
    float ratio = 1;                 // the scale of the cards
    // Two or three books are too few to go round, so there are two circles of them.
    int count = 0, circle = 1, number = 0;  // books, circles, cards
    int index = 0, circleIndex = 0;         // of the card in the middle, and of its circle
    std::vector<engine::Ref<ItemRecommendFirst>> items;
    ItemPoint::Points item_points;
    std::map<int, int> history;  // how often each book was in the middle

    void Refresh();
    void Switch(int card);
    void SetActiveSkip(bool active);
    void OnClickLeft() { Turn(1); }  // the cards move to the left
    void OnClickRight() { Turn(-1); }
    void OnClickClose() override;

protected:
    void OnCreate() override;
    void OnResize() override;
    void OnFrame(float dt) override;

private:
    void FitScreen();
    void Turn(int cards);
    std::string BookInMiddle() const;
};
