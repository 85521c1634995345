#pragma once
// One of the points below a carousel, which tell its page.

#include "engine/ui/Controls.h"
#include "ui/lists/PrefabAndParent.h"

class ItemPoint : public engine::Component {
    CLASS_TYPE(ItemPoint)

public:
    using Points = std::vector<engine::Ref<ItemPoint>>;

    engine::Ref<engine::SceneObject> self;    // what is shown and hidden; its own object when not set
    engine::Ref<engine::RectTransform> rect;  // what changes its size; its own when not set
    engine::Ref<engine::Graphic> point;
    engine::Ref<engine::Button> button;
    engine::Vec2 sizeDefault{12, 12}, sizeSelect{40, 12};
    engine::Color colorDefault, colorSelect;
    core::Delegate<void(int index)> callBack;  // it was tapped
    int index = 0;

    void Init(int page) { index = page; }
    void Refresh(int selected);
    void SetActive(bool active) { (self ? *self : Owner()).SetActive(active); }
    void OnClick() { callBack(index); }

    // One for each page.
    static void Show(Points& points, const UI::PrefabAndParent& prefab, std::size_t pages);
    static void Select(const Points& points, int page);

protected:
    void OnCreate() override;
};
