/*
 * Carries out the story's commands that change a character's look and puts the stored looks on the
 * pictures. A command changes and saves the stored look alone; the picture follows when
 * SetCurrentCharacterAndSave merges the look of a spoken line into the stored one and dresses the
 * speaker. SetCharacterArt puts on the extra parts and leaves body, face, hair and clothes to
 * SetCharacterArtByZelChar. The state is static and shared by all of these, and Exit empties it.
 * RunPre has to find the character camera before GetCharacterArtCapture can return a picture.
 */
#include "story/player/characters/ZelGameCharacterLogic.h"

#include "core/Log.h"
#include "core/Utf.h"
#include "story/data/ZelConfig.h"
#include "story/data/chapter/ZelJDNode.h"
#include "story/player/GameLogic.h"
#include "story/player/characters/CharacterABExt.h"
#include "story/stage/background/CameraNode.h"
#include "story/stage/characters/CharacterCameraMono.h"
#include "story/stage/characters/OviCharacter.h"

// The dictionaries and the camera are static and would outlive the object, so they are emptied
// here through Exit.
ZelGameCharacterLogic::~ZelGameCharacterLogic() {
    Exit();
    s_Count = 0;
}

void ZelGameCharacterLogic::RunPre() {
    if (GameLogic::onlyTextRead) return;
    // The camera is looked up once and then kept; later calls just close it. If the scene has none
    // yet, the next call tries again.
    if (!characterCameraMono) {
        const engine::SceneObject* const camera = FindStoryCamera("CharacterCamera");
        if (!camera) return;
        characterCameraMono = camera->Get<CharacterCameraMono>();
        if (!characterCameraMono) return core::Log::Warning("没有找到场景3的Camera!!");
        characterCameraMono->Init();
    }
    characterCameraMono->Close();
}

// None of these touches the stage: a character shows its new look with its next line.
void ZelGameCharacterLogic::ExeCommand(ZelJDNode& node) {
    // The command is dereferenced unchecked, so the node must carry one.
    const ZelCommand& command = *node.cmd();
    if (command.cmdModule() != ECmdModule::character) return;
    const std::string what = command.cmd(), name = command.GetText("n"), part = command.GetText("part");
    std::string value = command.GetText("value");

    if (what == ZelConfig::character_side_set) {
        const ZelCharacterRef look = GetZelCharacter(name, true);
        if (!look) return;
        look->left = command.GetBoolParam("l") ? ESide::Left : ESide::Right;
        UpdateServerCharacter(*look);
    } else if (what == ZelConfig::character_part_set) {
        constexpr std::string_view kOutfit = "dress_";
        // The value "dress_ball" for the part "hair" stands for the hair of the outfit "ball". It
        // is resolved now, so a later change of that outfit does not alter the look. An unknown
        // outfit gives an empty value.
        if (value.starts_with(kOutfit)) value = GetCharacterByPartAndSuit(name, part, value.substr(kOutfit.size()));
        SetCharacterByPart(name, part, value, false);
    } else if (what == ZelConfig::character_part_unset) {
        SetCharacterByPart(name, part, value, true);
    }
}

void ZelGameCharacterLogic::Exit() {
    ++exits;
    // The camera lets go of its characters before their art is released, and characterDict is
    // cleared after ReleaseRes and UnLoadABFile, so that both still find its records.
    if (characterCameraMono) characterCameraMono->RemoveAllCharacter();
    ReleaseRes();
    UnLoadABFile();
    characterDict.clear();
    characterDataDict.clear();
    warned.clear();
    loadedAheadAt.reset();
}

// --- Dressing a picture

void ZelGameCharacterLogic::SetCharacterArtByZelChar(OviCharacterArt& art, const ZelCharacterRef& look) {
    if (!look) return;
    // The body comes before the face, as each body has its own faces. Empty parts are skipped
    // below, so the picture keeps what it wears there.
    const std::pair<const char*, std::string> parts[] = {
        {"body", look->body()}, {"face", look->face}, {"hair", look->hair}, {"clothes", look->clothes}};
    for (const auto& [part, value] : parts)
        if (!value.empty()) art.ChangeAny(part, value, 0);
    art.PartOrder();
}

void ZelGameCharacterLogic::SetCharacterArt(OviCharacterArt& art, const ZelCharacterRef& look) {
    if (!look) return;
    // The extra parts go on first, because the call below ends with PartOrder, which then covers
    // them as well.
    for (const auto& [part, values] : look->m_DictValue) art.ChangeAll(part, values, 0);
    SetCharacterArtByZelChar(art, look);
}

void ZelGameCharacterLogic::SetCurrentCharacterArt(OviCharacterArt& art) {
    SetCharacterArt(art, GetZelCharacter(art.characterName, true));
}

void ZelGameCharacterLogic::ChangeClothes(OviCharacterArt& art) {
    const ZelCharacterRef look = GetZelCharacter(art.characterName, true);
    if (!look) return;
    // The face is emptied in the stored look itself, so that SetCharacterArt skips it, and put
    // back right after; an early return in between would lose it. SetCurrentCharacterArt can't be
    // used here, as it would fill the empty face with the default again.
    const std::string face = std::exchange(look->face, "");
    SetCharacterArt(art, look);
    look->face = face;
}

void ZelGameCharacterLogic::SetCurrentCharacterAndSave(OviCharacter& character, const ZelCharacterRef& spoken) {
    const ZelCharacterRef look = spoken ? GetZelCharacter(spoken->Name(), true) : nullptr;
    if (!look) return;
    // The tuple holds copies, so `before` keeps the old values while the look changes. Hair going
    // from "short" to "long" is sent; a change of the face or of extra parts alone is stored but
    // not sent.
    const auto worn = [&look] { return std::tuple(look->left, look->body(), look->hair, look->clothes); };
    const auto before = worn();
    look->CopyNotNull(*spoken);
    if (worn() != before) UpdateServerCharacter(*look);
    if (character.art) {
        // The face that is on the stage stays, to fade into the new one.
        const bool isSeen = character.isShow && character.art->Owner().ActiveSelf();
        isSeen ? ChangeClothes(*character.art) : SetCharacterArt(*character.art, look);
    }
    // This takes the face of the line, not the stored one. A look without a side leaves the
    // character where it stands.
    character.ChangeFace(spoken->face);
    if (look->left == ESide::Left) character.side = OviCharacterSide::Left;
    if (look->left == ESide::Right) character.side = OviCharacterSide::Right;
}

engine::TextureRef ZelGameCharacterLogic::GetCharacterArtCapture(const ZelCharacterRef& look, bool isHeadIcon) {
    return characterCameraMono ? characterCameraMono->GetCaptureExecuteNode(look, isHeadIcon) : nullptr;
}

CLASS_MEMBERS(CharacterSpritePositionData, core::Object, name, pathName, sprite, postion, order)
CLASS_MEMBERS(CharacterPartData, core::Object, name, part, characterSpritePosition)
CLASS_MEMBERS(ZelGameCharacterLogic, core::Object, PROPERTY(instance), Init, LoadInit, RunPre, Run, ExeCommand, Reset,
              Exit, characterDataDict, GetCharacterDataByName, GetZelCharacter, SetCharacterDefault, SetCharacter,
              SetCharacterByPart, CheckIsHaveCharacter, UpdateCharacterRelationShip, SetCharacterSuit,
              GetCharacterByPartAndSuit, IsGetSuit, AddCharacterWardrobe, ALIAS(protagonist), ALIAS(displayName),
              SetCharacterRole, SetBindingName, UpdateCharacterShowName, UpdateServerCharacter, UpdateServerWardrobe,
              UpdateServerCharacterName, ParseServerCharacter, ParseServerCharacterWardrobe,
              ParseServerCharacterBinding, SetCharacterArt, SetCharacterArtByZelChar, SetCurrentCharacterArt,
              SetCurrentCharacterAndSave, characterCameraMono, GetCharacterArtCapture, characterDict, LoadCharacterExt,
              LoadCharacterByResExt, ReleaseRes, UnLoadABFile, GetCharacterArtDef, GetCharacterBody, GetCharacterFace,
              GetCharacterPartArtCollectionByCName, GetCharacterPartSprite, GetCharacterSpriteByKey,
              GetCharacterPartData, GetPathByCharacterBodyArt, GetPathByCharacterPart, MaxCacheLine, s_Count,
              PreLoadABFile, PreLoadCharacterMemRes, SetCharacterExtDownRes, AutoCheckRelease, ReleaseUnUseMemRes)
