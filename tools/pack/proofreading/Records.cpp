// info.json and art.json, and the letters of any such file.

#include <fmt/core.h>

#include <algorithm>

#include "Forms.h"
#include "Proofreading.h"
#include "core/Utf.h"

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
        if (first == 0xD800 && half(at + 6) == 0xDC00)
            at += 6;
        else if (first == 0xD800 || first == 0xDC00)
            found.push_back(fmt::format("line {}: {} is half a sign, as of an emoji that was cut: write the whole one",
                                        1 + std::count(json.begin(), json.begin() + at, '\n'), json.substr(at, 6)));
    }
    return found;
}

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
        if (path.empty()) continue;  // without a figure
        if (!names.figures.contains(path))
            tell(fmt::format("\"{}\" has no figure: characters/ has no folder \"{}\"", name, path));
        if (!types.contains(type))
            tell(fmt::format("\"{}\" cannot be seen: \"characterTypes\" has no \"{}\"", name, type));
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

Proofreader::Mistakes Proofreader::InArt(const std::string& figure, const Json& art, const Sizes& sizes) const {
    Mistakes found;
    const auto tell = [&found](const std::string& mistake) { found.push_back(mistake); };
    if (!Fits(art, FormOf("art.json"), "art.json", tell)) return found;
    const std::pair size{art["size"][0].ToInt(), art["size"][1].ToInt()};
    const auto need = [&](const std::string& picture, const Json& layer) {
        if (!names.figures.at(figure).contains(picture))
            return tell(fmt::format("there is no picture \"{}\"", picture));
        const auto drawn = sizes.find(picture);
        const bool isMoved = layer["position"][0].ToDouble() != 0 || layer["position"][1].ToDouble() != 0;
        if (drawn == sizes.end() || drawn->second == size || isMoved || !art.Find("size")) return;
        tell(fmt::format("the picture \"{}\" is {} x {}, and the figure {} x {}: draw it on a canvas of that size",
                         picture, drawn->second.first, drawn->second.second, size.first, size.second));
    };
    for (const Json& each : art["bodies"].Items()) {
        const std::string body = each["body"].GetText("name");
        need("Body_" + body, each["body"]);
        for (const Json& face : each["faces"].Items())
            need(fmt::format("Face_{}_{}", body, face.GetText("name")), face);
    }
    for (const Json& collection : art["partCollections"].Items()) {
        for (const Json& each : collection["parts"].Items()) {
            const std::string parameter = each.GetText("param");
            need(fmt::format("Part_{}_{}{}{}", each.GetText("part"), each.GetText("name"), parameter.empty() ? "" : "_",
                             parameter),
                 each);
        }
    }
    return found;
}

}  // namespace pack
