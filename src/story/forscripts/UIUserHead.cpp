/*
 * Fills a portrait with a character's figure and name. The figure is made once, under content, and
 * used again by later calls.
 */
#include "story/forscripts/UIUserHead.h"

#include "story/data/book/ZelResourceManager.h"
#include "story/player/characters/ZelGameCharacterLogic.h"
#include "story/stage/characters/OviCharacterArt.h"

void UIUserHead::Init(const std::string& name, engine::Vec2 position) {
    characterInfomation = ZelResourceManager::GetCharacterDef(name);
    const auto art = ZelGameCharacterLogic::GetCharacterArtDef(name);
    // The definition is already replaced here, so after an unknown name characterInfomation is
    // null while an earlier figure stays on show.
    if (!characterInfomation || !art) return;
    if (!character) character = engine::SceneObject::Create("model", &content->Owner()).Add<OviCharacterArt>();
    character->Initialize(name);
    character->Modify(art->size, characterInfomation->pos(), characterInfomation->scale());
    ZelGameCharacterLogic::SetCurrentCharacterArt(*character);
    character->Transform().SetAnchoredPosition(position);
    if (txt_name) txt_name->SetLiteral(characterInfomation->displayName);
}

CLASS_MEMBERS(UIUserHead, engine::Component, txt_name, content, characterInfomation, character, Init, Refresh)
