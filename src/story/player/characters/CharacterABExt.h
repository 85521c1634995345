#pragma once

// The art of one character while a book is open: its main bundle, which also holds its art definition, further bundles
// with some of its hair and clothes, and the layers that have been loaded from them.

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "core/OrderedMap.h"
#include "engine/render/Sprite.h"
#include "resource/bundles/AssetBundleExt.h"
#include "story/stage/characters/OviCharacterArtDef.h"

class CharacterDef;
class CharacterModel;
class ZelCharacter;

class CharacterAB : public Resource::AssetBundleExt {
    CLASS_TYPE(CharacterAB)

public:
    using AssetBundleExt::AssetBundleExt;
    std::vector<std::string> resList;  // the layers that the book says it holds
    bool isMainAB = false;

    void SetCharacterModel(const CharacterModel& model);
    bool ContainResByKey(const std::string& sprite) const;
    std::string GetKey(const std::string& sprite) override;
};
using CharacterABRef = std::shared_ptr<CharacterAB>;

class CharacterABExt : public core::Object {
    CLASS_TYPE(CharacterABExt)

public:
    using Action = core::Delegate<void()>;
    using BundleAction = core::Delegate<void(CharacterAB* bundle)>;
    using SpriteAction = core::Delegate<void(engine::SpriteRef sprite)>;

    explicit CharacterABExt(std::string name = {}) : name(std::move(name)) {}
    void Init();  // finds its bundles in the book's definition

    std::string name;  // of the main bundle: the `path` of the character
    std::shared_ptr<CharacterDef> charDef;
    ArtDefRef artDef;  // null until it is bound

    // --- Bundles. Opening later fails also when the bundle is open already.
    bool mainLoaded = false;  // also when its file was missing
    CharacterABRef mainCharAB;
    core::OrderedMap<std::string, CharacterABRef> m_CharacterABExtDict;  // the further ones, by name

    CharacterABRef GetResUseCharacterAB(const std::string& sprite) const;  // the main one when no other names it
    bool IsExistFile(const std::string& sprite) const;
    bool IsMissing() const { return mainLoaded && mainCharAB && !mainCharAB->ab; }  // and the log has said so
    void LoadABFile();
    void SyncMainLoadABFile(Action done, Action failed);
    void SyncLoadABFileByName(const std::string& bundle, BundleAction done, Action failed);
    void BindingArtDef();

    // --- Layers
    std::map<std::string, engine::SpriteRef> spriteDict;
    std::vector<std::string> m_ObjectList;  // those that were taken from a bundle

    engine::SpriteRef LoadSprite(const std::string& sprite);  // at once; null when there is none
    // Decoded by a worker, from a bundle that is open. False when it has failed already.
    bool SyncLoadABRes(const std::string& sprite, SpriteAction done, Action failed);
    std::string GetKey(const std::string& sprite) const;

    // --- What is to be loaded ahead
    std::vector<std::string> bodyPreLoad, hairPreLoad, clothesPreLoad, preLoadList;
    void AddCharacterResLoad(const ZelCharacter& look);
    void AddPartValue(const std::string& part, const std::string& value);
    std::vector<std::string> GetPreLoadList();  // their layers, a body with all its faces

    // --- Giving back. What a picture still shows stays with it, and is found there when it is asked for again.
    void RemoveRes(const std::string& sprite);
    void ReleaseSprite();
    void ReleaseRes();
    void ReleaseAb();

private:
    engine::SpriteRef Known(const std::string& sprite);
    engine::SpriteRef Keep(const std::string& sprite, const engine::SpriteRef& loaded);
    engine::SpriteRef ReadSprite(const std::string& sprite) const;
    std::vector<CharacterABRef> Bundles() const;

    std::map<std::string, std::weak_ptr<const engine::Sprite>> released;
};
using CharacterArtRef = std::shared_ptr<CharacterABExt>;
