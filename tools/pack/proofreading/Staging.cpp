/*
 * Checks what a chapter puts on stage against the names the book really has, and words each
 * mistake for the writer. A command is first looked up by its full name, then held to the form of
 * its parameters, then searched for words in braces, and last handed to the reader that
 * `kReadings` has for it. These readers share small checks for people, parts, colours and sprites.
 * The constructor notes what "download" lists, because a background or sound that exists can still
 * be missing for the reader of the story.
 */
#include "Staging.h"

#include <fmt/core.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <optional>

#include "core/Colors.h"
#include "core/Numbers.h"
#include "core/Utf.h"
#include "story/data/StoryEffects.h"
#include "story/data/StoryWords.h"
#include "story/data/ZelConfig.h"
#include "story/data/download/DownloadData.h"
#include "story/data/state/ZelStage.h"

namespace pack {

using core::Json;

namespace {

constexpr std::string_view kOutfit = "dress_";  // before the name of one that the reader has chosen

// Joins the names of an enum with commas, from the type's own description, so that a message keeps
// up when a member is added.
template <class E>
std::string NamesOf() {
    std::string names;
    for (const core::EnumMember& each : core::TypeOf<E>().EnumMembers())
        names += fmt::format("{}{}", names.empty() ? "" : ", ", each.name);
    return names;
}

}  // namespace

// What the parameters of a command name, beyond their form.
struct StagingReading::Reading {
    // `read` points to a const method, which `ReadCommand` calls on itself with the parameters.
    std::string_view command;
    void (StagingReading::*read)(const Json& given) const;
};
// Commands that name the same things share a method. One without a row here gets no more than the
// checks of form and words, so a new command that names a picture or a sound needs a row. No order
// is needed.
const StagingReading::Reading StagingReading::kReadings[] = {
    {ZelConfig::background_set, &StagingReading::ReadBackground},
    {ZelConfig::background_audio_set, &StagingReading::ReadSound},
    {ZelConfig::sound_auido_play, &StagingReading::ReadSound},
    {ZelConfig::character_side_set, &StagingReading::ReadFigure},
    {ZelConfig::character_part_set, &StagingReading::ReadFigure},
    {ZelConfig::character_part_unset, &StagingReading::ReadFigure},
    {ZelConfig::character_dress_select, &StagingReading::ReadFigure},
    {ZelConfig::character_role, &StagingReading::ReadFigure},
    {ZelConfig::stage_phone, &StagingReading::ReadPhone},
    {ZelConfig::effect_set, &StagingReading::ReadLook},
    {ZelConfig::effect_act_colorShake, &StagingReading::ReadPulse},
    {ZelConfig::effect_weather, &StagingReading::ReadWeather},
    {ZelConfig::game_achievement, &StagingReading::ReadAchievement},
    {ZelConfig::open_ui_sign, &StagingReading::ReadSign},
    {ZelConfig::open_ui_sign2, &StagingReading::ReadSign},
    {ZelConfig::open_ui_maze, &StagingReading::ReadPaths},
    {ZelConfig::open_ui_eliminate, &StagingReading::ReadPaths},
};

// A chapter with an empty "download" counts as bringing its sounds, so `bringsSounds` starts as
// true there. Otherwise one entry of the kind audio, in whichever unit, makes it true.
StagingReading::StagingReading(const BookNames& book, const Json& download, const Json& achievements, OnMistake tell,
                               IsVariable isVariable)
    : book(book),
      download(download),
      achievements(achievements),
      tell(std::move(tell)),
      isVariable(std::move(isVariable)),
      bringsSounds(download.Count() == 0) {
    for (const Json& unit : download.Items())
        for (const Json& each : unit["down"].Items()) {
            // Kept in small letters, so whoever asks `listed` must lower the name first.
            listed.insert(core::ToLower(each.GetText("n")));
            bringsSounds |= each.GetText("t") == core::EnumName(DownLoadType::audio);
        }
}

void StagingReading::ReadDownload() const {
    std::set<std::string> names;
    for (const Json& unit : download.Items()) {
        const std::string name = unit.GetText("n");
        // The insertion comes first in the condition, so that an empty name is noted as well. A
        // name that stands there already gives false in `second`.
        if (!names.insert(name).second || name.empty())
            Tell("a unit of \"download\" needs a name \"n\" of its own, and \"{}\" is none", name);
        // The stretch must have exactly two entries, both whole numbers: [10] and [10, "x"] are
        // told.
        const Json& stretch = unit["l"];
        if (stretch.Count() != 2 || !core::TryParseInteger<int>(stretch[0].ToText()) ||
            !core::TryParseInteger<int>(stretch[1].ToText()))
            Tell("\"l\" of the unit \"{}\" in \"download\" must be two lines, [10, 20]", name);
        for (const Json& each : unit["down"].Items()) ReadFile(each.GetText("t"), each.GetText("n"));
    }
}

void StagingReading::ReadFile(const std::string& kind, const std::string& name) const {
    const std::optional<DownLoadType> type = core::EnumFromName<DownLoadType>(kind);
    if (!type) return Tell("\"download\" has no kind \"{}\"; it may be {}", kind, NamesOf<DownLoadType>());
    // The captured `name` is the lowered one and hides the parameter, so backgrounds are compared
    // without regard to capitals.
    const auto isIt = [name = core::ToLower(name)](const std::string& each) { return core::ToLower(each) == name; };
    // Each kind has its own rule. A background may also be a colour, a character is looked up as
    // written and only if the characters are known, and an atlas is looked up in small letters.
    // The other kinds are not looked up, so they never count as missing.
    const bool isMissing =
        type == DownLoadType::background  ? std::ranges::none_of(book.backgrounds, isIt) && !ZelConfig::IsColor(name)
        : type == DownLoadType::character ? book.areCharactersKnown && !book.characters.contains(name)
        : type == DownLoadType::atlas     ? !book.atlases.contains(core::ToLower(name))
                                          : false;
    if (isMissing) Tell("\"download\" lists the {} \"{}\", and the book has none of that name", kind, name);
}

void StagingReading::ReadSpeaker(const Json& speaker) const {
    const std::string name = speaker.GetText("n");
    // Without a name nobody speaks, and without known characters nobody can be called missing. An
    // unknown speaker is told once, and the face is not looked at then.
    if (name.empty() || !book.areCharactersKnown) return;
    if (!book.characters.contains(name)) return Tell("info.json has no character \"{}\"", name);
    ReadPart(name, "face", speaker.GetText("f"));
}

void StagingReading::ReadPart(const std::string& name, const std::string& part, const std::string& look) const {
    // The text goes in as a value and not as the format, since it may hold braces of its own.
    if (const std::string lack = book.LackOf(name, part, look); !lack.empty()) Tell("{}", lack);
}

void StagingReading::ReadSprite(const char* atlas, const std::string& picture) const {
    const auto found = book.atlases.find(atlas);
    // A missing atlas and a missing picture give the same message, as the writer needs the file in
    // that atlas either way.
    if (found == book.atlases.end() || !found->second.contains(picture))
        Tell("atlases/{} has no picture \"{}\"", atlas, picture);
}

// --- Commands

void StagingReading::ReadCommand(const Json& command) const {
    // The two fields are joined before the search, so a wrong split still finds the command: "a.b"
    // with "c" and "a" with "b.c" both give "a.b.c". The check of "m" then tells the first of them
    // apart, and the reading goes on.
    const std::string name = command.GetText("m") + "." + command.GetText("a");
    const StoryCommand& known = StoryCommand::Of(name);
    if (known.name.empty()) return Tell("there is no command \"{}\"", name);
    if (const std::string first = name.substr(0, name.find('.')); command.GetText("m") != first)
        Tell("\"m\" of \"{}\" must be \"{}\", and \"a\" the rest, or nothing happens", name, first);
    if (!command.Find("p")) return Tell("the command needs its parameters \"p\", if only {{}}");
    const Json& given = command["p"];
    const bool isList = known.parameters.starts_with('[');
    if (isList ? !given.IsArray() : !given.IsObject())
        return Tell("\"p\" of \"{}\" must be {}", name,
                    isList ? "a list, between [ and ]" : "an object, between { and }");
    // A list is wrapped as {"p": [...]} and its form as p[...], so that `Fits` has an object with
    // one field to read. Its answer is not used in either case: the steps below also run on
    // parameters with mistakes.
    if (isList)
        Fits(Json::Object({{"p", given}}), fmt::format("p{}", known.parameters), "", tell);
    else
        Fits(given, known.parameters, fmt::format("\"{}\"", name), tell, isVariable);
    ReadWords(given, name == ZelConfig::open_ui_phonemail);
    for (const auto& [each, read] : kReadings)
        if (name == each) (this->*read)(given);
}

// Only the text of a line is filled, and a mail with the names of people.
void StagingReading::ReadWords(const Json& given, bool isMail) const {
    // What is no text becomes an empty one, and the loop does not start. Lists and objects are
    // reached by the calls at the end, at any depth.
    const std::string text = given.IsText() ? given.ToText() : "";
    for (std::size_t open = text.find('{'); open != text.npos; open = text.find('{', open + 1)) {
        // In "Hi {hero}" the brace is at 3 and the next sign at 8, so the name has 8 - 3 - 1 = 4
        // letters. The name ends at a space too: "{a b}" gives "a", which no brace closes, and is
        // passed over.
        const std::string name = text.substr(open + 1, text.find_first_of("{} ", open + 1) - open - 1);
        // If the text ends before the brace is closed, the index is held at the size, where a
        // string gives a zero character, and so it is no "}".
        if (name.empty() || text[std::min(open + 1 + name.size(), text.size())] != '}') continue;
        if (!isMail || !IsPerson(name))
            Tell("\"{{{}}}\" is shown as it stands: only the text of a line is filled", name);
    }
    for (const Json& each : given.Items()) ReadWords(each, isMail);
    for (const auto& [key, value] : given.Members()) ReadWords(value, isMail);
}

bool StagingReading::IsPerson(const std::string& name) const {
    // Says yes while the characters are not known, so that no message rests on a guess. Names in
    // `entered` count as people beside those of the book.
    return !book.areCharactersKnown || book.characters.contains(name) || book.story.entered.contains(name);
}

void StagingReading::ReadBackground(const Json& given) const {
    const std::string name = given.GetText("n");
    // The order matters: a colour code and a colour's name are no pictures and must leave before
    // the folder is asked. A picture that exists is held against "download" only if that lists
    // anything at all.
    if (name.starts_with('#')) return ReadColor(name, "black");
    if (name.empty() || ZelConfig::IsColor(name)) return;
    if (!book.backgrounds.contains(name))
        Tell("backgrounds/ has no picture \"{}\"", name);
    else if (!listed.empty() && !listed.contains(core::ToLower(name)))
        Tell("\"download\" does not list the background \"{}\", so it is not shown", name);
}

// `instead` is the colour that the message says will be seen, so a caller must pass the one that
// fits its command.
void StagingReading::ReadColor(const std::string& color, std::string_view instead) const {
    if (!core::TryParseColor(color))
        Tell("\"{}\" is no colour, so the reader sees {}: write it as \"#C42A5B\"", color, instead);
}

void StagingReading::ReadPulse(const Json& given) const {
    // Both colours may be left out; just those that are given are read.
    for (const char* const color : {"effectActColorShakeBeginColor", "effectActColorShakeTargetColor"})
        if (given.Find(color)) ReadColor(given.GetText(color), "white");
}

void StagingReading::ReadWeather(const Json& given) const {
    const std::string name = given.GetText("n");
    // No name and `kNoWeather` are allowed beside the names of `kWeathers`, and so the message
    // ends its list with `kNoWeather`.
    if (name.empty() || name == kNoWeather || std::ranges::count(kWeathers, name, &StoryWeather::name)) return;
    std::string names;
    for (const StoryWeather& each : kWeathers) names += fmt::format("{}, ", each.name);
    Tell("there is no weather \"{}\"; it may be {}{}", name, names, kNoWeather);
}

void StagingReading::ReadLook(const Json& given) const {
    // What counts is the part before the first "|". Without one, `find` gives npos and `substr`
    // takes the whole text.
    const std::string look = given.GetText("n"), name = look.substr(0, look.find('|'));
    std::vector<std::string_view> names;
    for (const EEfect each : kLooks) names.push_back(core::EnumName(each));
    if (!look.empty() && !std::ranges::count(names, name))
        Tell("there is no look \"{}\"; it may be {}", name, fmt::join(names, ", "));
}

void StagingReading::ReadSound(const Json& given) const {
    const std::string name = given.GetText("n");
    if (name.empty()) return;
    // The two messages exclude each other: a sound that does not exist is told as missing, and
    // "download" is blamed only for one that does.
    if (!book.sounds.contains(name))
        Tell("audio/ has no sound \"{}\"", name);
    else if (!bringsSounds)
        Tell(
            "\"download\" does not bring the sounds, so \"{}\" is not heard: add "
            "{{\"n\": \"init\", \"l\": [0, 0], \"down\": [{{\"t\": \"audio\", \"n\": \"audio\"}}]}}",
            name);
}

// Serves several commands with different fields. Who it is and the face come first, then the part
// with its value, then the pictures that a choice of clothes offers.
void StagingReading::ReadFigure(const Json& given) const {
    const std::string name = given.GetText("n");
    if (name.empty()) return;
    ReadSpeaker(given);
    const std::string part = given.GetText("part"), value = given.GetText("value");
    // A value with "dress_" names a style instead of a picture, so looking for a picture of that
    // name would give a false message.
    value.starts_with(kOutfit) ? ReadOutfit(name, part, value) : ReadPart(name, part, value);
    for (const Json& each : given["dressSelectValue"].Items())
        ReadPart(name, given.GetText("dressSelectPart"), each.GetText("n"));
}

void StagingReading::ReadOutfit(const std::string& name, const std::string& part, const std::string& value) const {
    // `value` must begin with `kOutfit`, whose length is cut off. "dress_party" for "Clothes" is
    // looked up as the person, "clothes" and "party".
    const std::string worn = core::ToLower(part), chosen = value.substr(kOutfit.size());
    if (book.outfits.contains({name, worn, chosen})) return;
    std::vector<std::string> ways;
    // Offers the styles that do exist for the same person and part. The advice added after the
    // loop makes sure that the message has at least one way out.
    for (const auto& [wearer, place, style] : book.outfits)
        if (wearer == name && place == worn) ways.push_back(fmt::format("write {}{}", kOutfit, style));
    ways.push_back("call a picture by a name without \"dress_\"");
    Tell(
        "\"{}\" puts on what the reader has chosen in the \"style\" \"{}\", and no chapter offers that for the {} of "
        "\"{}\": {}",
        value, chosen, part, name, fmt::join(ways, ", or "));
}

void StagingReading::ReadPhone(const Json& call) const {
    const std::string kind = call.GetText("stagePhoneT");
    if (!core::EnumFromName<ZelPhoneStage::EPhoneType>(kind))
        Tell("\"stagePhoneT\" is \"{}\"; it may be {}", kind, NamesOf<ZelPhoneStage::EPhoneType>());
    // `ReadSpeaker` wants an object with "n", so each side of the call is wrapped in one. It has
    // no "f", so the look passed on for the face is empty.
    for (const char* side : {"self", "tag"}) ReadSpeaker(Json::Object({{"n", call.GetText(side)}}));
}

void StagingReading::ReadAchievement(const Json& given) const {
    const std::string id = given.GetText("n");
    // The ids are compared as texts, and an id that is empty or left out is searched for like any
    // other.
    if (std::ranges::none_of(achievements.Items(), [&](const Json& each) { return each.GetText("achieveId") == id; }))
        Tell("nobody gets it: \"achievements\" of book.json has no \"achieveId\" {}", id);
}

// "key&Room 7" is the picture "key" with words on it.
void StagingReading::ReadSign(const Json& given) const {
    const std::string kind = given.GetText("openAnimType"), sign = given.GetText("openAnimNamepath");
    if (kind != ZelUIKey::ICON && kind != ZelUIKey::PICTURE)
        return Tell("\"openAnimType\" is \"{}\"; it may be icon or picture", kind);
    const std::string picture = sign.substr(0, sign.find('&'));
    // An empty picture and `CLOSE` need no sprite. The kind decides which of the two atlases is
    // searched, so it has to be checked before.
    if (!picture.empty() && picture != ZelUIKey::CLOSE)
        ReadSprite(kind == ZelUIKey::ICON ? kSignIcons : kSignPictures, picture);
}

void StagingReading::ReadPaths(const Json& given) const {
    // The entries are parted by commas once they are one text: "left,right" would come back as
    // "left" and "right".
    for (const Json& each : given["paths"].Items())  // which are kept as one text
        if (each.TextView().find(',') != std::string_view::npos)
            Tell("\"{}\" becomes two entries at its comma: leave that out", each.TextView());
}

}  // namespace pack
