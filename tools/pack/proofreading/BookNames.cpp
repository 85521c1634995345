/*
 * Gathers the names that a book offers, so that its chapters can be held against them. The
 * constructor takes the files first, then the looks in each character's art.json, then the
 * scripts, and last the chapters, from which it learns the scripts they load and the outfits they
 * offer. A script or record that cannot be read adds nothing and stops nothing. LackOf answers
 * from the gathered looks alone.
 */
#include "BookNames.h"

#include <fmt/core.h>
#include <fmt/ranges.h>

#include "Publishing.h"
#include "core/Utf.h"

namespace pack {

using core::Json;

namespace {

Names NamesIn(const fs::path& book, const fs::path& folder) {
    Names names;
    for (const fs::path& each : InsideBook(book, folder)) names.insert(each.stem());
    return names;
}

// Null when it is none, which is a fault of its own.
Json ReadJson(const fs::path& file) {
    try {
        return Json::Parse(ReadText(file));
    } catch (const std::runtime_error&) {
        return {};
    }
}

// Faces of all bodies go into one set, so a face counts as known whichever body has it. Other
// parts go by the name of their collection in small letters, as LackOf looks them up.
void AddLooks(std::map<std::string, Names>& looks, const Json& art) {
    for (const Json& body : art["bodies"].Items()) {
        looks["body"].insert(body["body"].GetText("name"));
        for (const Json& face : body["faces"].Items()) looks["face"].insert(face.GetText("name"));
    }
    for (const Json& collection : art["partCollections"].Items())
        for (const Json& part : collection["parts"].Items())
            looks[core::ToLower(collection.GetText("name"))].insert(part.GetText("name"));
}

}  // namespace

BookNames::BookNames(const fs::path& book, const Json& definition, const std::string& gameCommon)
    : backgrounds(NamesIn(book, book / "backgrounds")),
      sounds(NamesIn(book, book / "audio")),
      areCharactersKnown(definition.IsObject()) {
    atlases[kHeadIcons];  // is packed in any case
    for (const fs::path& each : InsideBook(book, book / "atlases"))
        atlases[core::ToLower(each.filename().native())] = NamesIn(book, each);
    for (const fs::path& each : InsideBook(book, book / "characters")) figures[each.filename()] = NamesIn(book, each);
    for (const Json& each : definition["characters"].Items()) {
        // Makes the entry even when there is no figure or no art.json. Its looks are then empty,
        // which LackOf takes as unknown and not as a mistake.
        auto& looks = characters[each.GetText("name")];
        const auto figure = figures.find(each.GetText("path"));
        if (figure != figures.end() && figure->second.contains("art"))
            AddLooks(looks, ReadJson(book / "characters" / figure->first / "art.json"));
    }

    // The empty name sets the publisher's functions apart from those of the book's own scripts.
    story.LearnScript("", gameCommon);
    for (const fs::path& each : InsideBook(book, book / "scripts")) {
        try {
            story.LearnScript(each.stem(), ReadText(each));
        } catch (const std::runtime_error&) {  // a fault of its own
        }
    }
    for (const fs::path& each : InsideBook(book, book / "chapters")) {
        const Json chapter = ReadJson(each);
        story.LearnChapter(chapter);
        for (const Json& script : chapter["info"]["script"].Items())
            scripts.emplace(script.ToText(), core::ToLower(each.stem().native()));
        // A "p" without a style offers no outfit. The part is kept in small letters, the character
        // and the style as written.
        for (const Json& node : chapter["content"].Items())
            if (const Json& given = node["cmd"]["p"]; given.Find("style"))
                outfits.emplace(given.GetText("n"), core::ToLower(given.GetText("dressSelectPart")),
                                given.GetText("style"));
    }
}

std::string BookNames::LackOf(const std::string& character, const std::string& part, const std::string& look) const {
    const auto known = characters.find(character);
    if (core::ToLower(part) == "bodyext") return "";  // it ends the name of a body
    // Without known looks nothing can be said, so this is no lack.
    if (look.empty() || look == "null" || known == characters.end() || known->second.empty()) return "";
    const auto looks = known->second.find(core::ToLower(part));
    if (looks == known->second.end())
        return fmt::format("\"{}\" has no {} in art.json, so no \"{}\" is drawn", character, part, look);
    // With "long" asked of "Hair", and only "short" under "hair", the message below ends in "it
    // may be short".
    if (looks->second.contains(look)) return "";
    return fmt::format("\"{}\" has no {} \"{}\"; it may be {}", character, part, look, fmt::join(looks->second, ", "));
}

}  // namespace pack
