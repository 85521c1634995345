#pragma once

// What a character is drawn from: its bodies with their faces, and collections of hair, clothes and further parts. A
// book brings one for each character (art.json).

#include <memory>
#include <string>
#include <vector>

#include "core/Json.h"
#include "core/Type.h"
#include "engine/scene/Math.h"

// One layer. Several of one name are one look: hair in front of the body and behind it.
class OviCharacterPartArtDef : public core::Object {
    CLASS_TYPE(OviCharacterPartArtDef)

public:
    std::string name, part, characterName, body, param;
    int ID = 0;
    engine::Vec2 position;
    int order = 0;  // higher lies on top, and so does an extra part that names none
    int cost = 0;
    std::uint8_t effect = 0;
    std::string description;

    std::string Picture() const;  // the name of its file, without the ending; empty: it has none
};
using PartArtDefRef = std::shared_ptr<OviCharacterPartArtDef>;

class OviCharacterBodyArtDef : public core::Object {
    CLASS_TYPE(OviCharacterBodyArtDef)

public:
    PartArtDefRef body;
    std::vector<PartArtDefRef> faces;

    PartArtDefRef GetFaceByString(const std::string& face) const;
};
using BodyArtDefRef = std::shared_ptr<OviCharacterBodyArtDef>;

class OviCharacterPartArtCollection : public core::Object {
    CLASS_TYPE(OviCharacterPartArtCollection)

public:
    std::string name;  // "Hair", "Clothes", or that of an extra part
    std::vector<PartArtDefRef> parts;
    int maxLayer = 0, currentPartIndex = 0;

    PartArtDefRef GetOviCharacterPartArtDefByName(const std::string& look) const;  // its first layer
    std::vector<PartArtDefRef> GetOviCharacterPartArtDefsByname(const std::string& look) const;
    std::vector<std::string> GetOviCharacterPartArtDefSetString() const;  // the looks, each once
};
using PartCollectionRef = std::shared_ptr<OviCharacterPartArtCollection>;

class OviCharacterArtDef : public core::Object {
    CLASS_TYPE(OviCharacterArtDef)

public:
    static std::shared_ptr<OviCharacterArtDef> Read(const core::Json& json);

    engine::Vec2 size, position, scale{1, 1};
    std::vector<BodyArtDefRef> bodies;
    std::vector<PartCollectionRef> partCollections;

    BodyArtDefRef GetBodyByString(const std::string& name) const;
    PartCollectionRef GetPartCollections(const std::string& name) const;
    // The layers for a value of a part as looks name it: "body", "face", "hair" …; none when the art lacks it.
    std::vector<PartArtDefRef> LayersOf(const std::string& part, const std::string& value,
                                        const std::string& body = {}) const;
};
using ArtDefRef = std::shared_ptr<OviCharacterArtDef>;

// A character that needs no book: its art, and where it stands.
class OviCharacterDef : public core::Object {
    CLASS_TYPE(OviCharacterDef)

public:
    std::string name, displayName;
    ArtDefRef art;
    engine::Vec2 pos, scale{1, 1};
};
