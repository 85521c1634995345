/*
 * Shows a character's figure in a small picture, or a default head for one who has none.
 * DressPortrait loads and places the layers, and Show switches between picture and head by its
 * answer. While the component is enabled it owns a view that draws the figure's parent into the
 * target of the picture.
 */
#include "story/stage/phone/RoundPortrait.h"

#include "engine/Engine.h"
#include "engine/render/View.h"
#include "engine/ui/Image.h"
#include "story/data/book/ZelResourceManager.h"
#include "story/player/characters/ZelGameCharacterLogic.h"

bool DressPortrait(OviCharacterArt& art, const std::string& name, CharacterType::PosType frame) {
    using Characters = ZelGameCharacterLogic;
    const bool loaded = !ZelResourceManager::GetArtPath(name).empty() && Characters::LoadCharacterExt(name, 1);
    const ArtDefRef layers = loaded ? Characters::GetCharacterArtDef(name) : nullptr;
    art.Initialize(layers ? name : std::string());
    art.SetActive(layers != nullptr);
    if (!layers) return false;
    const CharacterDefRef character = ZelResourceManager::GetCharacterDef(name);
    art.Modify(layers->size, character->GetPos(frame, true), character->GetPos(frame, false));
    Characters::SetCurrentCharacterArt(art);
    return true;
}

// Both are defined here because the header only declares engine::View, and the unique_ptr needs
// the whole type to delete it.
RoundPortrait::RoundPortrait() = default;
RoundPortrait::~RoundPortrait() = default;

bool RoundPortrait::Show(const std::string& name, CharacterType::PosType frame) {
    const bool drawn = DressPortrait(*art, name, frame);
    picture->Owner().SetActive(drawn);
    defaultHead->SetActive(!drawn);
    return drawn;
}

void RoundPortrait::OnEnable() {
    if (!art || !picture || !art->Owner().Parent()) return;
    engine::Engine& app = engine::Engine::Get();
    // From scene units to screen pixels: a picture 200 wide in a scene of 1080 on a screen of 1440
    // needs 266.7, so the target gets 267 a side.
    const float pixels = picture->Transform().Width() * app.ScreenPixels().x / app.scene.Root().Transform().Width();
    const int side = std::clamp(static_cast<int>(std::ceil(pixels)), 1, 1024);
    view = std::make_unique<engine::View>(*art->Owner().Parent(), side, side);
    picture->SetTarget(view->target);
}

void RoundPortrait::OnDisable() {
    // The picture lets go of the target before the view that owns it is destroyed.
    if (picture) picture->SetTarget(nullptr);
    view.reset();
}

CLASS_MEMBERS(RoundPortrait, engine::Component, art, picture, defaultHead, Show)
