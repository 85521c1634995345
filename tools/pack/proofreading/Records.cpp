// info.json and art.json, and the letters of any such file.

#include <fmt/core.h>

#include <algorithm>

#include "Forms.h"
#include "Proofreading.h"
#include "core/Utf.h"
#include "story/stage/characters/OviCharacterArtDef.h"

namespace pack {

using core::Json;

// An emoji is written as two halves, \ud83c\udf0a, and a text may have been cut between them.
Proofreader::Mistakes Proofreader::InText(std::string_view json) {
    const auto half = [json](std::size_t at) {
        return json.substr(at, 2) == "\\u" ? std::stoi(std::string(json.substr(at + 2, 4)), nullptr, 16) & 0xFC00 : 0;
    };
    Mistakes found;
    for (std::size_t at = json.find('\\'); at != json.npos; at = json.find('\\', at + 2)) {
        const int first = half(at);
        // A first half with its second six characters further on is whole. Both are skipped
        // together, or the next round would meet the second half alone and report it.
        if (first == 0xD800 && half(at + 6) == 0xDC00)
            at += 6;
        else if (first == 0xD800 || first == 0xDC00)
            found.push_back(fmt::format("line {}: {} is half a sign, as of an emoji that was cut: write the whole one",
                                        1 + std::count(json.begin(), json.begin() + at, '\n'), json.substr(at, 6)));
    }
    return found;
}

// With a wrong form the list holds just what `Fits` told, since the checks below count on the
// form. They compare the names inside the file with each other and with the folders of the book.
Proofreader::Mistakes Proofreader::InDefinition(const Json& definition) const {
    Mistakes found;
    const auto tell = [&found](const std::string& mistake) { found.push_back(mistake); };
    if (!Fits(definition, FormOf("info.json"), "info.json", tell)) return found;
    Names types;
    for (const Json& each : definition["characterTypes"].Items()) types.insert(each.GetText("name"));
    for (const Json& each : definition["characters"].Items()) {
        const std::string name = each.GetText("name"), path = each.GetText("path"), type = each.GetText("type");
        if (each.GetText("displayName").empty())
            tell(fmt::format("\"{}\" has no \"displayName\", so the reader sees no name", name));
        // A character without a path still needs its "displayName", which is why that was looked
        // at first. Type and pictures matter only where there is a figure.
        if (path.empty()) continue;  // without a figure
        if (!names.figures.contains(path))
            tell(fmt::format("\"{}\" has no figure: characters/ has no folder \"{}\"", name, path));
        if (!types.contains(type))
            tell(fmt::format("\"{}\" cannot be seen: \"characterTypes\" has no \"{}\"", name, type));
        // The field is made from the part: "Hair" is read from "characterHair", while `LackOf`
        // gets "hair" in small letters. An empty answer means that nothing is lacking.
        for (const char* part : {"Body", "Face", "Hair", "Clothes"})
            if (const std::string lack =
                    names.LackOf(name, core::ToLower(part), each.GetText("character" + std::string(part)));
                !lack.empty())
                tell(lack);
    }
    for (const Json& each : definition["scenes"].Items())
        if (!names.backgrounds.contains(each.GetText("name")))
            tell(fmt::format("backgrounds/ has no picture \"{}\"", each.GetText("name")));
    return found;
}

// `figure` must be a key of `names.figures`, because `at` throws for any other. `sizes` may lack
// pictures; their measures are then not compared.
Proofreader::Mistakes Proofreader::InArt(const std::string& figure, const Json& art, const Sizes& sizes) const {
    Mistakes found;
    const auto tell = [&found](const std::string& mistake) { found.push_back(mistake); };
    if (!Fits(art, FormOf("art.json"), "art.json", tell)) return found;
    const std::pair size{art["size"][0].ToInt(), art["size"][1].ToInt()};
    // `part` and `body` are what the layer's place in the file calls for.
    const auto need = [&](const OviCharacterPartArtDef& layer, const std::string& part, const std::string& body = {}) {
        const std::string picture = layer.Picture();
        // A missing picture can come from a wrong "part" or "body" in the layer, so these are
        // blamed first. The bare "there is no picture" is left for layers whose fields agree with
        // their place. A layer whose picture is found is not asked about either field.
        const bool isFound = names.figures.at(figure).contains(picture);
        if (!isFound && (layer.part != part || (!body.empty() && layer.body != body)))
            return tell(fmt::format("\"{}\" is not drawn: it needs \"part\": \"{}\"{}", layer.name, part,
                                    body.empty() ? "" : fmt::format(" and \"body\": \"{}\"", body)));
        if (!isFound) return tell(fmt::format("there is no picture \"{}\"", picture));
        const auto drawn = sizes.find(picture);
        const bool isMoved = layer.position.x != 0 || layer.position.y != 0;
        // A picture may be smaller than the figure if the layer has a position. With a figure of
        // 1024 x 2048, one of 300 x 200 at 0, 0 is told, and the same one at 40, 0 is not. Without
        // a "size" there is nothing to compare with.
        if (drawn == sizes.end() || drawn->second == size || isMoved || !art.Find("size")) return;
        tell(fmt::format("the picture \"{}\" is {} x {}, and the figure {} x {}: draw it on a canvas of that size",
                         picture, drawn->second.first, drawn->second.second, size.first, size.second));
    };
    const ArtDefRef read = OviCharacterArtDef::Read(art);
    if (read->bodies.empty() && read->partCollections.empty()) tell("it has no \"bodies\", so nobody is seen");
    // A face belongs to the body it is listed under, so its layer must name that body as well as
    // the part "Face".
    for (const BodyArtDefRef& each : read->bodies) {
        need(*each->body, "Body");
        for (const PartArtDefRef& face : each->faces) need(*face, "Face", each->body->name);
    }
    for (const PartCollectionRef& each : read->partCollections) {
        // Finds lists that differ from the usual name in capitals alone: "hair" is told to become
        // "Hair", while "Hats" is a list of its own and passes.
        for (const std::string usual : {"Hair", "Clothes"})
            if (each->name != usual && core::ToLower(each->name) == core::ToLower(usual))
                tell(fmt::format("the list \"{}\" must be called \"{}\", or nobody wears it at first", each->name,
                                 usual));
        // The name of the list is the part that its layers must carry. Without a name there is
        // nothing to hold them to, so `need` is not asked.
        for (const PartArtDefRef& part : each->parts)
            each->name.empty() ? tell(fmt::format("nobody wears \"{}\": its list needs a \"name\"", part->name))
                               : need(*part, each->name);
    }
    return found;
}

}  // namespace pack
