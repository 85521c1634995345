#pragma once

#include "ui/UISubView.h"

// A tab with nothing in it.
class UIMainFavorite : public UI::UISubView {
    CLASS_TYPE(UIMainFavorite)

public:
    void Init() override {}
    void Refresh() override {}
};
