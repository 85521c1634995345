#pragma once

// A book of names, two to a row, in which the story strikes out whole rows or one name of a pair.

#include <string>
#include <vector>

#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "story/stage/props/StoryPopUp.h"
#include "ui/touch/DoubleButton.h"

ENUM_TYPE(EliminateStatus, Idle = 0, Eliminate = 1, EliminateLeft = 2, EliminateRight = 3, Done = 4)

class ItemEliminate : public engine::Component {
    CLASS_TYPE(ItemEliminate)

public:
    // One name of a row.
    class People : public engine::Component {
        CLASS_TYPE(People)
        CLASS_FIELDS((engine::Ref<engine::Image>, image), (engine::Ref<engine::Label>, text))

    public:
        std::string defaultName;
        void Refresh(const std::string& value);  // nobody without a name
    };

    CLASS_FIELDS((engine::Ref<People>, left, right),
                 (std::vector<engine::Ref<engine::SceneObject>>, animations))  // a mark for each status but Idle
    int index = 0;
    std::string _left, _right;

    // names: "Mira|Teo". An empty side keeps the name that it has; "name" is the protagonist.
    void Refresh(int index, EliminateStatus status, const std::string& names);
};

// The name in layouts, which earlier apps fetch, too.
class EliminatePeople : public ItemEliminate::People {
    CLASS_TYPE(EliminatePeople)
};

class UIEliminate : public StoryPopUp {
    CLASS_TYPE(UIEliminate)
    CLASS_FIELDS((std::vector<engine::Ref<ItemEliminate>>, items), (engine::Ref<DoubleButton>, btn_close))

public:
    using StoryPopUp::Init;
    void Init(Callback action) { m_Action = std::move(action); }
    // Shows it. All three are lists with commas. `old`: 1 for each row that is done. `now`: the rows to strike out, or
    // one number for one name: 10 and 11 are the left and the right one of the first row, and so on. `path`: the names.
    void Refresh(const std::string& old, const std::string& now, const std::string& path);
    void OnClickClose() { Finish(); }
};
