/*
 * Renders a character's art into a square texture, with one art object and up to two textures kept
 * per name. GetCaptureExecuteNode makes the art on first use, dresses it, switches it on for a
 * single draw and copies the pixels. Init must have found the canvas and its nodes first, and the
 * object stays active after a capture until Close.
 */
#include "story/stage/characters/CharacterCameraMono.h"

#include "engine/render/View.h"
#include "story/data/book/ZelResourceManager.h"
#include "story/player/characters/ZelGameCharacterLogic.h"
#include "story/stage/characters/OviCharacterArt.h"

void CharacterCameraMono::Init() {
    rootCanvas = Owner().Child("Canvas");
    m_HeadIconNode = rootCanvas ? rootCanvas->FindDeep("HeadIconNode") : nullptr;
    m_HalfBodyNode = rootCanvas ? rootCanvas->FindDeep("HalfBodyNode") : nullptr;
}

void CharacterCameraMono::AddCharacterArt(const std::string& name, bool isHeadIcon) {
    engine::SceneObject* const node = (isHeadIcon ? m_HeadIconNode : m_HalfBodyNode).Get();
    const ArtDefRef artDef = node ? ZelGameCharacterLogic::GetCharacterArtDef(name) : nullptr;
    // Leaves before the dictionary is touched, so a name without art gets no entry and the capture
    // returns null.
    if (!artDef) return;
    engine::Ref<OviCharacterArt>& art = characterArtDict[name].charArt;
    if (!art) art = engine::SceneObject::Create(name, node).Add<OviCharacterArt>();
    const CharacterDefRef definition = ZelResourceManager::GetCharacterDef(name);
    // Art rests inactive, so that it does not show up in the portraits of others.
    art->SetActive(false);
    art->Initialize(name);
    art->Modify(artDef->size, definition->telPos(), definition->telScale());
}

engine::TextureRef CharacterCameraMono::GetCaptureExecuteNode(const Look& look, bool isHeadIcon) {
    const std::string name = look ? look->Name() : "";
    if (name.empty()) return nullptr;
    Owner().SetActive(true);
    if (!characterArtDict.contains(name)) AddCharacterArt(name, isHeadIcon);
    const auto found = characterArtDict.find(name);
    if (found == characterArtDict.end()) return nullptr;

    OviCharacterArt& art = *found->second.charArt;
    // One art serves both kinds of portrait, so it may still hang under the other node from an
    // earlier capture.
    art.Owner().SetParent(isHeadIcon ? &*m_HeadIconNode : &*m_HalfBodyNode);
    ZelGameCharacterLogic::SetCharacterArt(art, ZelGameCharacterLogic::GetZelCharacter(name, true));
    art.ChangeFace(look->face, 0);

    const int side = isHeadIcon ? HeadIconSize : HalfBodySize;
    const engine::View view(*rootCanvas, side, side);
    art.SetActive(true);
    view.DrawNow();
    art.SetActive(false);
    std::vector<std::uint8_t> pixels = view.target->Read();
    // The texture needs four bytes for each pixel: 360,000 for a head of 300 by 300. A shorter
    // read is filled up with zeros.
    pixels.resize(std::size_t{4} * side * side);  // clear, where nothing can be drawn

    engine::TextureRef& portrait = isHeadIcon ? found->second.headIconTex2d : found->second.halfBodyTex2d;
    if (!portrait)
        portrait = std::make_shared<engine::Texture>(side, side, pixels, name, engine::Texture::Use::Drawing);
    // Drawing into the existing texture means that whoever holds the earlier portrait sees the new
    // one as well.
    portrait->Update(0, 0, side, side, pixels.data());
    return portrait;
}

// Empties the dictionary first, then destroys the art objects. The camera's hold on the textures
// goes with the entries, and the next capture builds both anew.
void CharacterCameraMono::RemoveAllCharacter() {
    for (const auto& [name, portrait] : std::exchange(characterArtDict, {}))
        if (portrait.charArt) portrait.charArt->Owner().Destroy();
}

CLASS_MEMBERS(CharacterArtTexture, void, charArt, headIconTex2d, halfBodyTex2d)
CLASS_MEMBERS(CharacterCameraMono, engine::Component, HeadIconSize, HalfBodySize, characterArtDict, rootCanvas,
              m_HeadIconNode, m_HalfBodyNode, Init, GetCaptureExecuteNode, GetHeadIconByExecuteNode,
              GetHalfBodyByExecuteNode, AddCharacterArt, RemoveAllCharacter, Close)
