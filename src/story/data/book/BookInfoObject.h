#pragma once

// The definition of a book, its info.json: who is in it, how they look at first, where they stand on each kind of
// stage, and which bundles hold their art.

#include <memory>
#include <string>
#include <vector>

#include "core/Any.h"
#include "core/Json.h"
#include "core/Type.h"
#include "engine/scene/Math.h"

class BookInfoObject;

// Where the middle of a figure's canvas lies in each kind of frame (0 to 1, y upwards), and how large it is there.
class CharacterType : public core::Object {
    CLASS_TYPE(CharacterType)

public:
    CLASS_ENUM(PosType, Common = 0, Tel = 1, Video = 2, Sms = 3, Dialog = 4, SelectModel = 5)

    std::string name;
    engine::Vec2 pos{0.5f, 0.5f}, scale{1, 1};
    engine::Vec2 telPos{0.5f, 0.5f}, telScale{1, 1};
    engine::Vec2 videoPos{0.5f, 0.5f}, videoScale{1, 1};
    engine::Vec2 smsPos{0.5f, 0.5f}, smsScale{1, 1};
    engine::Vec2 dialogPos{0.5f, 0.5f}, dialogScale{1, 1};
    engine::Vec2 selectModelPos{0, 0}, selectModelScale{1, 1};
};

// It may be kept for longer than its book's definition, which the next chapter replaces.
class CharacterDef : public core::Object {
    CLASS_TYPE(CharacterDef)

public:
    using PosType = CharacterType::PosType;

    std::string name;         // as chapters write it
    std::string displayName;  // as the reader sees it, and may change it
    std::string characterDesc;
    int characterFrequency = 0;
    std::string characterBody, characterLeft, characterFace, characterHair, characterClothes;  // its first look
    core::Ref<BookInfoObject> parent;
    std::string path;  // of its art; empty: it has no figure
    std::string type;  // the name of a CharacterType

    void SetCharacterBody(const std::string& body) { characterBody = body; }
    core::Any CharacterModelEnum() const;  // for scripts: the names of the current book's types; null without a book

    // --- Its place and size; all 0 when its type is unknown.
    engine::Vec2 GetPos(PosType postype, bool isPos) const;
    engine::Vec2 pos() const { return GetPos(PosType::Common, true); }
    engine::Vec2 scale() const { return GetPos(PosType::Common, false); }
    engine::Vec2 telPos() const { return GetPos(PosType::Tel, true); }
    engine::Vec2 telScale() const { return GetPos(PosType::Tel, false); }
    engine::Vec2 videoPos() const { return GetPos(PosType::Video, true); }
    engine::Vec2 videoScale() const { return GetPos(PosType::Video, false); }
    engine::Vec2 smsPos() const { return GetPos(PosType::Sms, true); }
    engine::Vec2 smsScale() const { return GetPos(PosType::Sms, false); }
    engine::Vec2 dialogPos() const { return GetPos(PosType::Dialog, true); }
    engine::Vec2 dialogScale() const { return GetPos(PosType::Dialog, false); }
    engine::Vec2 selectModelPos() const { return GetPos(PosType::SelectModel, true); }
    engine::Vec2 selectModelScale() const { return GetPos(PosType::SelectModel, false); }

private:
    friend class BookInfoObject;
    std::shared_ptr<CharacterType> ownType;  // for when the parent is gone
};
using CharacterDefRef = std::shared_ptr<CharacterDef>;

// A bundle with some of a character's layers.
class CharacterModel : public core::Object {
    CLASS_TYPE(CharacterModel)

public:
    std::string name;
    std::string characterName;           // the `path` of the character
    std::vector<std::string> partValue;  // "Part_Hair_tied.png"
};

class SceneDef : public core::Object {
    CLASS_TYPE(SceneDef)

public:
    std::string name;
};

class BackGroundDef : public core::Object {
    CLASS_TYPE(BackGroundDef)

public:
    std::string name;
};

class BookInfoObject : public core::Object {
    CLASS_TYPE(BookInfoObject)

public:
    explicit BookInfoObject(const core::Json& info = {});  // what is missing is empty
    static inline core::Ref<BookInfoObject> current;       // the one that was made last, while it lives
    void Init() {}

    std::vector<CharacterDefRef> characters;
    std::vector<std::shared_ptr<SceneDef>> scenes;
    std::vector<std::shared_ptr<BackGroundDef>> backGrounds;
    std::vector<std::shared_ptr<CharacterType>> characterTypes;
    std::vector<std::shared_ptr<CharacterModel>> characterModelList;

    // The first of exactly that name, or null.
    CharacterDefRef GetCharacterDef(const std::string& name);
    std::shared_ptr<CharacterType> GetCharacterType(const std::string& type) const;
};
