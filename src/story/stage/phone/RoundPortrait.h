#pragma once

// A character's head in a circle: the block `story-portrait`. The layers of the figure are drawn into a picture of
// their own, which a mask then cuts.

#include <memory>
#include <string>

#include "story/data/book/BookInfoObject.h"
#include "story/stage/characters/OviCharacterArt.h"

namespace engine {
class Image;
struct View;
}  // namespace engine

// Makes a picture show a character as the story has dressed them, placed for one kind of frame. False, and the picture
// is empty and switched off, for one who has no figure.
bool DressPortrait(OviCharacterArt& art, const std::string& name, CharacterType::PosType frame);

class RoundPortrait : public engine::Component {
    CLASS_TYPE(RoundPortrait)

public:
    RoundPortrait();
    ~RoundPortrait() override;

    // Its parent is the frame that books place their figures in, and has that frame's size.
    engine::Ref<OviCharacterArt> art;
    engine::Ref<engine::Image> picture;
    engine::Ref<engine::SceneObject> defaultHead;  // stands in for one who has no figure

    bool Show(const std::string& name, CharacterType::PosType frame);  // false: the default head

protected:
    void OnEnable() override;
    void OnDisable() override;

private:
    std::unique_ptr<engine::View> view;
};
