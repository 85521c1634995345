#pragma once

// The characters of the open book: how each looks now, and the art that it is drawn from.
//
//     art.Initialize("mira");
//     ZelGameCharacterLogic::SetCurrentCharacterArt(art);      // as the story has dressed her
//
// Every change of a look, an outfit or a name goes to the server at once. Art is loaded ahead of the line that is being
// read and given back behind it; what is needed before it has come is loaded on the spot.

#include <memory>
#include <set>
#include <string>
#include <vector>

#include "core/Delegate.h"
#include "engine/render/Sprite.h"
#include "story/player/OpenBook.h"
#include "story/player/characters/CharacterData.h"
#include "story/stage/characters/OviCharacterArtDef.h"

class CharacterABExt;
class CharacterCameraMono;
class CharacterDef;
class OviCharacter;
class OviCharacterArt;
class ZelJDNode;

// The layers of one part of a look, for the art preview.
class CharacterSpritePositionData : public core::Object {
    CLASS_TYPE(CharacterSpritePositionData)

public:
    std::string name, pathName;  // of the look, and of its picture
    engine::SpriteRef sprite;    // null while it is not on the device
    engine::Vec2 postion;
    int order = 0;
};

class CharacterPartData : public core::Object {
    CLASS_TYPE(CharacterPartData)

public:
    std::string name, part;  // `name`: the path of the art
    std::vector<std::shared_ptr<CharacterSpritePositionData>> characterSpritePosition;
};

class ZelGameCharacterLogic : public core::Object {
    CLASS_TYPE(ZelGameCharacterLogic)

public:
    using Action = core::Delegate<void()>;
    static inline ZelGameCharacterLogic* instance = nullptr;
    ~ZelGameCharacterLogic() override;

    // --- For the session and the runner
    static void Init() {}
    static void LoadInit() {}
    static void RunPre();
    static void Run(ZelJDNode& node);
    static void ExeCommand(ZelJDNode& node);
    static void Reset(bool inGame) {}
    static void Exit();

    // --- Looks
    static inline core::OrderedMap<std::string, CharacterDataRef> characterDataDict;
    static CharacterDataRef GetCharacterDataByName(const std::string& name, bool ignoreCase = false);
    static CharacterData& DataOf(const std::string& name);  // made when missing
    // The stored look itself, made when missing; null for no name. `inited`: with its empty parts filled.
    static ZelCharacterRef GetZelCharacter(const std::string& name, bool inited = false);
    // From the book's definition, else the first that the art has. Does nothing until the art is loaded.
    static void SetCharacterDefault(ZelCharacter& look);
    static void SetCharacter(const ZelCharacter& look);  // the stored look takes what is set in it
    static void SetCharacterByPart(const std::string& name, const std::string& part, const std::string& value,
                                   bool isUnSet = false);
    static bool CheckIsHaveCharacter(const std::string& name);  // with a figure
    // In one book a character takes after another, whose body the reader chooses ("story.takesAfter" in config.json).
    static void UpdateCharacterRelationShip();

    // --- Outfits
    static void SetCharacterSuit(const std::string& suit, const ZelCharacterRef& look);
    static std::string GetCharacterByPartAndSuit(const std::string& name, const std::string& part,
                                                 const std::string& suit);
    static bool IsGetSuit(const std::string& name, const std::string& suit);
    static void AddCharacterWardrobe(const CharacterDataRef& data);

    // --- Names
    static inline std::string& protagonist = openBook.protagonist;
    static inline std::string& displayName = openBook.displayName;  // that the reader gave the protagonist
    static void SetCharacterRole(const std::string& name, const std::string& role = {});
    // useSystemName: it is the protagonist's name too. The name that is bound need not be a character's.
    static void SetBindingName(const std::string& name, const std::string& shown, bool useSystemName);
    static void UpdateCharacterShowName();  // writes them into the book's definitions

    // --- Saving and restoring
    static void UpdateServerCharacter(const ZelCharacter& look);
    static void UpdateServerWardrobe(const std::string& name);
    static void UpdateServerCharacterName(const std::string& name, const std::string& shown, bool useName);
    static void ParseServerCharacter(const std::string& varName, const core::Json& value);
    static void ParseServerCharacterWardrobe(const std::string& varName, const core::Json& value);
    static void ParseServerCharacterBinding(const std::string& varName, const core::Json& value);

    // --- Dressing a picture. A null look changes nothing.
    static void SetCharacterArt(OviCharacterArt& art, const ZelCharacterRef& look);
    static void SetCharacterArtByZelChar(OviCharacterArt& art, const ZelCharacterRef& look);  // without extra parts
    static void SetCurrentCharacterArt(OviCharacterArt& art);
    static void ChangeClothes(OviCharacterArt& art);  // the same, but for the face, which is that of a line
    // The speaker of a line. What it changes of the look, and not only of the face, is saved.
    static void SetCurrentCharacterAndSave(OviCharacter& character, const ZelCharacterRef& spoken);
    static inline core::Ref<CharacterCameraMono> characterCameraMono;
    static engine::TextureRef GetCharacterArtCapture(const ZelCharacterRef& look, bool isHeadIcon);

    // --- Art. mode 1 opens the bundle at once, 2 later, any other not at all. False for a character without a figure.
    static inline core::OrderedMap<std::string, std::shared_ptr<CharacterABExt>> characterDict;  // by path
    static bool LoadCharacterExt(const std::string& name, int mode);
    static bool LoadCharacterByResExt(const std::string& name, const std::string& sprite, int mode);
    static void ReleaseRes();
    static void UnLoadABFile();

    // By the character's name; null when there is none.
    static ArtDefRef GetCharacterArtDef(const std::string& name);
    static BodyArtDefRef GetCharacterBody(const std::string& name, const std::string& body);
    static PartArtDefRef GetCharacterFace(const std::string& name, const std::string& body, const std::string& face);
    static PartCollectionRef GetCharacterPartArtCollectionByCName(const std::string& name,
                                                                  const std::string& collection);
    static engine::SpriteRef GetCharacterPartSprite(const std::string& name, const OviCharacterPartArtDef& layer);
    static engine::SpriteRef GetCharacterSpriteByKey(const std::string& key, const std::string& sprite);
    static std::shared_ptr<CharacterPartData> GetCharacterPartData(const ZelCharacter& look, const std::string& part);

    // Names of pictures: "Body_base", "Face_base_calm", "Part_Hair_long_back". The second is empty for an extra part.
    static std::string GetPathByCharacterBodyArt(const OviCharacterPartArtDef& layer);
    static std::string GetPathByCharacterPart(const std::string& part, const std::string& value,
                                              const std::string& body = {});
    // A look is put on anew with every line, but what it lacks is logged once for each book that is opened.
    static void WarnOnce(const std::string& message);
    static void ErrorOnce(const std::string& message);

    // --- Loading ahead. `done` runs once, unless the book is left before.
    static constexpr int MaxCacheLine = 120;
    static inline int s_Count = 0;                    // nodes since the last release
    static void PreLoadABFile(Action done);           // opens the bundles of the next speakers
    static void PreLoadCharacterMemRes(Action done);  // decodes what they will wear
    static void DecodeAhead(int line);                // the same from that line on, with nobody waiting
    static void SetCharacterExtDownRes(ZelJDNode& node, CharacterABExt& record);
    static void AutoCheckRelease();  // between two speakers
    static void ReleaseUnUseMemRes();

private:
    static std::shared_ptr<CharacterDef> DefinitionOf(const std::string& name);
    static std::shared_ptr<CharacterABExt> RecordOf(const std::string& name);
    static std::shared_ptr<CharacterABExt> LoadArt(const std::string& path, int mode);
    static std::vector<std::pair<std::shared_ptr<CharacterABExt>, std::string>> LayersAhead(int line);

    static inline std::set<std::string> warned;
    static inline std::optional<int> loadedAheadAt;  // the line
    static inline int exits = 0;
};
