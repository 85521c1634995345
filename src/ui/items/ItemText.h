#pragma once

// A number in a colour of its own: places 1, 2, 3 of a ranking.

#include "engine/ui/Label.h"

class ItemText : public engine::Component {
    CLASS_TYPE(ItemText)
    CLASS_FIELDS((engine::Ref<engine::Label>, text))

public:
    std::vector<engine::Color> colors;  // the first one for every number beyond them
    void SetText(int number);
    void SetText(const std::string& value);
};
