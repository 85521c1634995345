#pragma once

// A character's portrait in its look of now, for layouts and scripts.

#include <memory>

#include "engine/ui/Label.h"

class CharacterDef;
class OviCharacterArt;

class UIUserHead : public engine::Component {
    CLASS_TYPE(UIUserHead)

public:
    engine::Ref<engine::Label> txt_name;  // may be left out
    engine::Ref<engine::RectTransform> content;
    std::shared_ptr<CharacterDef> characterInfomation;
    engine::Ref<OviCharacterArt> character;

    void Init(const std::string& name, engine::Vec2 position = {});  // nothing for one without a figure
    void Refresh() {}
};
