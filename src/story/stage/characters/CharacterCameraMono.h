#pragma once

// Takes portraits of characters, off the screen: a head, or half a figure. A portrait belongs to the camera, and the
// next one of the same character and kind is drawn into the same texture.

#include <map>
#include <memory>
#include <string>

#include "engine/render/Sprite.h"
#include "engine/scene/SceneObject.h"

class OviCharacterArt;
class ZelCharacter;

struct CharacterArtTexture {
    STRUCT_TYPE(CharacterArtTexture)

    engine::Ref<OviCharacterArt> charArt;
    engine::TextureRef headIconTex2d, halfBodyTex2d;  // made by the first capture of their kind
};

class CharacterCameraMono : public engine::Component {
    CLASS_TYPE(CharacterCameraMono)

public:
    using Look = std::shared_ptr<ZelCharacter>;
    static constexpr int HeadIconSize = 300, HalfBodySize = 800;  // pixels

    std::map<std::string, CharacterArtTexture> characterArtDict;
    engine::Ref<engine::SceneObject> rootCanvas;  // what a portrait shows
    engine::Ref<engine::SceneObject> m_HeadIconNode, m_HalfBodyNode;

    void Init();
    // In its stored look, with the face of `look`. Null for a character without art.
    engine::TextureRef GetCaptureExecuteNode(const Look& look, bool isHeadIcon);
    engine::TextureRef GetHeadIconByExecuteNode(const Look& look) { return GetCaptureExecuteNode(look, true); }
    engine::TextureRef GetHalfBodyByExecuteNode(const Look& look) { return GetCaptureExecuteNode(look, false); }
    void AddCharacterArt(const std::string& name, bool isHeadIcon);
    void RemoveAllCharacter();
    void Close() { Owner().SetActive(false); }
};
