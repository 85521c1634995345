/*
 * Turns a character's JSON into bodies with faces and collections of named layers, and looks
 * layers up by name. Read builds the whole tree; afterwards LayersOf is the general way in, taking
 * the lower-case part names that looks use and returning an empty list when nothing fits. The
 * layers it returns are shared with the tree, so a change to one shows wherever it is used.
 */
#include "story/stage/characters/OviCharacterArtDef.h"

#include <algorithm>
#include <limits>

#include "core/Utf.h"

namespace {

// The second argument is the fallback for both numbers. Read passes 1 for the scale, since 0 would
// shrink the figure to nothing.
engine::Vec2 ReadArtVector(const core::Json& pair, float otherwise = 0) {
    return {static_cast<float>(pair[0].ToDouble(otherwise)), static_cast<float>(pair[1].ToDouble(otherwise))};
}

PartArtDefRef ReadArtLayer(const core::Json& json, int usualOrder = 0) {
    auto layer = std::make_shared<OviCharacterPartArtDef>();
    layer->name = json.GetText("name");
    layer->part = json.GetText("part");
    layer->characterName = json.GetText("characterName");
    layer->body = json.GetText("body");
    layer->param = json.GetText("param");
    layer->ID = json.GetInt("ID");
    layer->position = ReadArtVector(json["position"]);
    // The usual order counts only when the layer names none of its own.
    layer->order = json.GetInt("order", usualOrder);
    layer->cost = json.GetInt("cost");
    layer->effect = static_cast<std::uint8_t>(json.GetInt("effect"));
    layer->description = json.GetText("description");
    return layer;
}

std::vector<PartArtDefRef> ReadArtLayers(const core::Json& list, int usualOrder = 0) {
    std::vector<PartArtDefRef> layers;
    for (const core::Json& each : list.Items()) layers.push_back(ReadArtLayer(each, usualOrder));
    return layers;
}

// Names must match exactly, the first of several equal ones wins, and null entries are passed
// over. Null means that nothing matched.
template <class T>
std::shared_ptr<T> FirstNamed(const std::vector<std::shared_ptr<T>>& list, const std::string& name) {
    const auto found = std::ranges::find_if(list, [&](const auto& each) { return each && each->name == name; });
    return found == list.end() ? nullptr : *found;
}

}  // namespace

// The part is matched with its capital here, unlike in LayersOf. A layer "long" of part "Hair"
// gives Part_Hair_long, and with param "back" Part_Hair_long_back, so that two layers of one look
// can have different files. A face carries its body's name too: Face_a_smile for "smile" on body
// "a".
std::string OviCharacterPartArtDef::Picture() const {
    if (part.empty()) return {};
    if (part == "Body") return "Body_" + name;
    if (part == "Face") return "Face_" + body + "_" + name;
    return "Part_" + part + "_" + name + (param.empty() ? "" : "_" + param);
}

PartArtDefRef OviCharacterBodyArtDef::GetFaceByString(const std::string& face) const { return FirstNamed(faces, face); }

PartArtDefRef OviCharacterPartArtCollection::GetOviCharacterPartArtDefByName(const std::string& look) const {
    return FirstNamed(parts, look);
}

std::vector<PartArtDefRef> OviCharacterPartArtCollection::GetOviCharacterPartArtDefsByname(
    const std::string& look) const {
    std::vector<PartArtDefRef> layers;
    for (const PartArtDefRef& each : parts)
        if (each && each->name == look) layers.push_back(each);
    return layers;
}

// Layers of one look share its name, so a name already listed is skipped; the looks stay in the
// order of the file.
std::vector<std::string> OviCharacterPartArtCollection::GetOviCharacterPartArtDefSetString() const {
    std::vector<std::string> looks;
    for (const PartArtDefRef& each : parts)
        if (each && std::ranges::find(looks, each->name) == looks.end()) looks.push_back(each->name);
    return looks;
}

ArtDefRef OviCharacterArtDef::Read(const core::Json& json) {
    auto art = std::make_shared<OviCharacterArtDef>();
    art->size = ReadArtVector(json["size"]);
    art->position = ReadArtVector(json["position"]);
    art->scale = ReadArtVector(json["scale"], 1);
    for (const core::Json& each : json["bodies"].Items()) {
        auto& body = *art->bodies.emplace_back(std::make_shared<OviCharacterBodyArtDef>());
        body.body = ReadArtLayer(each["body"]);
        body.faces = ReadArtLayers(each["faces"]);
    }
    for (const core::Json& each : json["partCollections"].Items()) {
        auto& collection = *art->partCollections.emplace_back(std::make_shared<OviCharacterPartArtCollection>());
        collection.name = each.GetText("name");
        const std::string part = core::ToLower(collection.name);
        const bool isExtra = part != "hair" && part != "clothes";
        // An extra part without an order gets the largest int and so lands above hair, clothes and
        // body. Adding to such an order would overflow.
        collection.parts = ReadArtLayers(each["parts"], isExtra ? std::numeric_limits<int>::max() : 0);
        collection.maxLayer = each.GetInt("maxLayer");
        collection.currentPartIndex = each.GetInt("currentPartIndex");
    }
    return art;
}

// The name stands on the body's layer, not on the body itself, so FirstNamed does not fit. What is
// returned has a layer, and LayersOf relies on that.
BodyArtDefRef OviCharacterArtDef::GetBodyByString(const std::string& name) const {
    for (const BodyArtDefRef& each : bodies)
        if (each && each->body && each->body->name == name) return each;
    return nullptr;
}

// Needs the exact spelling, "Hair" and not "hair"; LayersOf ignores case for collections.
PartCollectionRef OviCharacterArtDef::GetPartCollections(const std::string& name) const {
    return FirstNamed(partCollections, name);
}

std::vector<PartArtDefRef> OviCharacterArtDef::LayersOf(const std::string& part, const std::string& value,
                                                        const std::string& body) const {
    if (part != "body" && part != "face") {
        // The first collection of that name decides, even when it has no such look.
        for (const PartCollectionRef& each : partCollections)
            if (each && core::ToLower(each->name) == core::ToLower(part))
                return each->GetOviCharacterPartArtDefsByname(value);
        return {};
    }
    // For a body, the value names it and the last argument is ignored; for a face, the last
    // argument must name the wearer, or nothing is found.
    const BodyArtDefRef found = GetBodyByString(part == "body" ? value : body);
    if (!found) return {};
    const PartArtDefRef layer = part == "body" ? found->body : found->GetFaceByString(value);
    return layer ? std::vector{layer} : std::vector<PartArtDefRef>();
}

CLASS_MEMBERS(OviCharacterPartArtDef, core::Object, name, part, characterName, body, param, ID, position, order, cost,
              effect, description)
CLASS_MEMBERS(OviCharacterBodyArtDef, core::Object, body, faces, GetFaceByString)
CLASS_MEMBERS(OviCharacterPartArtCollection, core::Object, name, parts, maxLayer, currentPartIndex,
              GetOviCharacterPartArtDefByName, GetOviCharacterPartArtDefsByname, GetOviCharacterPartArtDefSetString)
CLASS_MEMBERS(OviCharacterArtDef, core::Object, size, position, scale, bodies, partCollections, GetBodyByString,
              GetPartCollections)
CLASS_MEMBERS(OviCharacterDef, core::Object, name, displayName, art, pos, scale)
