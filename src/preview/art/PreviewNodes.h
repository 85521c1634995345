#pragma once

// The two pictures of the preview: a character in layers, and a place that can be panned.

#include <string>
#include <vector>

#include "engine/ui/Image.h"
#include "story/player/characters/ZelGameCharacterLogic.h"

// One layer.
class CharacterPartNode : public engine::Component {
    CLASS_TYPE(CharacterPartNode)

public:
    std::string partName;
    int order = 1000;  // higher lies on top

    // Shows `oldSprite`, at once: the preview does not fade.
    void SetSprite(engine::SpriteRef oldSprite, engine::SpriteRef sprite, engine::Vec2 pos, int _order, float duration);
    void Show() { Owner().SetActive(true); }
    void Hide() { Owner().SetActive(false); }
};

class CharacterNode : public engine::Component {
    CLASS_TYPE(CharacterNode)

public:
    void ChangeAny(const CharacterPartData& cpd, float duration);  // in place of the layers that this part has
    std::vector<engine::Ref<CharacterPartNode>> GetCharacterPartNodeList(const std::string& name) const;
    void PartOrder();
    void PartReset() { Owner().DestroyChildren(); }
    void Modify(engine::Vec2 size, engine::Vec2 position, engine::Vec2 scale);
    void Show() { Owner().SetActive(true); }
    void Hide() { Owner().SetActive(false); }
};

class SceneNode : public engine::Component {
    CLASS_TYPE(SceneNode)
    CLASS_FIELDS((engine::Ref<engine::Image>, m_Image))

public:
    void Show(engine::SpriteRef sprite);
    void MoveBg(float pos);  // 0.5 is the middle; the outermost edges are never shown, as on the stage
    void Hide() { Owner().SetActive(false); }

protected:
    void OnResize() override;

private:
    void FitScreen();
    float shownPos = 0.5f;
};
