#pragma once

// The score of a book, in half stars.

#include "engine/ui/Label.h"

class ItemStar : public engine::Component {
    CLASS_TYPE(ItemStar)
    CLASS_FIELDS((engine::Ref<engine::Label>, txt_score), (std::vector<engine::Ref<engine::SceneObject>>, item_stars))

public:
    engine::Ref<engine::SceneObject> target;  // what is shown and hidden; its own object when not set
    void Refresh(int score);
    void SetActive(bool active);
};
