// The commands of story text: how the parameters of each are divided, and what they tell the node.

#include <algorithm>

#include "core/Log.h"
#include "core/Numbers.h"
#include "core/Utf.h"
#include "story/data/ZelConfig.h"
#include "story/data/text/StoryLine.h"
#include "story/data/text/ZelDataNode.h"

namespace {

using Command = ZelConfig;
using Parameters = std::vector<std::string>;

// Their parameters are sentences, so '|' divides them.
constexpr std::string_view kDividedByBars[] = {Command::open_ui_typeText, Command::open_ui_warningText,
                                               Command::open_ui_letter, Command::open_ui_phonenews,
                                               Command::open_ui_phonemail};

// Places count from 0, but the message counts from 1. The exception passes through SetCommand up
// to CompileLines, which then leaves the line out.
const std::string& Required(const Parameters& parameters, std::size_t place) {
    if (place >= parameters.size()) throw std::runtime_error(fmt::format("parameter {} is missing", place + 1));
    return parameters[place];
}

float NumberOf(const std::string& text) { return static_cast<float>(core::ParseDouble(text)); }

// "2.5 0.8 0|0,1|0.5"
core::Json FlashlightOf(const Parameters& pieces) {
    // The example above gives the time "2.5", the alpha "0.8" and the points (0, 0) and (1, 0.5),
    // all kept as texts. Only the time is required.
    core::Json json = core::Json::Object({{"effectActType", "Flashlight"}, {"effectActDurTime", Required(pieces, 0)}});
    if (pieces.size() > 1) json.Set("effectActAlpha", pieces[1]);
    if (pieces.size() <= 2) return json;
    core::Json path = core::Json::Array();
    for (const std::string& each : StoryLine::Pieces(pieces[2], ',')) {
        // Empty pieces are dropped, so "|0.5" has a single one and fails for want of a y.
        const Parameters point = StoryLine::Pieces(each, '|');
        path.Add(core::Json::Object({{"x", Required(point, 0)}, {"y", Required(point, 1)}}));
    }
    return json.Set("effectActPaths", path);
}

core::Json ColorShakeOf(const Parameters& pieces) {
    // The null returned here is what ReadEffectAction tests for, and it throws then.
    if (pieces.size() < 4) return {};
    return core::Json::Object({{"effectActType", "ColorShake"},
                               {"effectActColorShakeBeginColor", pieces[0]},
                               {"effectActColorShakeTargetColor", pieces[1]},
                               {"effectActColorShakeDelayTime", pieces[2]},
                               {"effectActColorShakeShakeTime", pieces[3]}});
}

// Makes the record only when there is none, so values set earlier in an existing one survive.
template <class Record>
Record& Made(std::shared_ptr<Record>& record) {
    if (!record) record = std::make_shared<Record>();
    return *record;
}

// "Sad|0.4"
void ReadEffect(ZelDataNode& node, const std::string& text) {
    const Parameters pieces = StoryLine::Pieces(text, '|');
    const std::optional<EEfect> kind = core::EnumFromName<EEfect>(Required(pieces, 0));
    if (!kind) throw std::runtime_error('"' + pieces[0] + "\" is no effect");
    // Made has to come first, because the next line uses the pointer unchecked.
    Made(node.effect).eEffect = *kind;
    // "Sad" alone sets the alpha to 1, whatever it was before.
    node.effect->alpha = pieces.size() > 1 ? NumberOf(pieces[1]) : 1;
}

void ReadBackground(ZelDataNode& node, const Parameters& parameters) {
    // The order is name, position, fade in, fade out, effect, as in "park 0.5 1 2 Sad|0.4". Only
    // the first two are required, but a later one can't be given without those before it.
    node.SetBackGroundData(Required(parameters, 0), NumberOf(Required(parameters, 1)));
    if (parameters.size() > 2) node.sceneData->fadeInTime = NumberOf(parameters[2]);
    if (parameters.size() > 3) node.sceneData->fadeOutTime = NumberOf(parameters[3]);
    if (parameters.size() > 4) ReadEffect(node, parameters[4]);
}

// "{move=0.2;scale=1.5}"
void ReadBackgroundAction(ZelDataNode& node, const Parameters& parameters) {
    // Only the first parameter is read, and blanks divide parameters, so the braces must hold no
    // blank.
    node.AddCodeByAllText(Required(parameters, 0));
    ZelSceneData& scene = Made(node.sceneData);
    // The example sets the position to 0.2 and the scale to 1.5 and leaves the blur alone. When a
    // name occurs twice, the later code wins. Numbers out of range are stored as they are; the
    // getters of ZelSceneData deal with them.
    for (const SCodeRef& each : node.codeList) {
        if (!each || each->param.empty()) continue;
        if (each->name == "move") scene.SetPosition(NumberOf(each->GetParam(0)));
        if (each->name == "scale") scene.SetScale(NumberOf(each->GetParam(0)));
        if (each->name == "blur") scene.SetBlur(NumberOf(each->GetParam(0)));
    }
}

template <EEfect kind>
void ReadEffectAction(ZelDataNode& node, const Parameters&) {
    // Reads jsondata, which SetCommand has filled before, and not the parameters, which are empty
    // for these commands. Only the colour shake insists on having any.
    if (kind == EEfect::ColorShake && node.jsondata.IsNull()) throw std::runtime_error("parameters are missing");
    Made(node.effectAct).eEffect = kind;
    node.effectAct->effectJson = node.jsondata;
}

void ReadSubject(ZelDataNode& node, const Parameters& parameters) { node.SetCharactorName(Required(parameters, 0)); }

void ReadSubjectsSide(ZelDataNode& node, const Parameters& parameters) {
    ReadSubject(node, parameters);
    // Only the exact word "Left" gives true; any other word gives false.
    node.SetCharactorLeft(Required(parameters, 1) == "Left", false);
}

void ReadSubjectsPart(ZelDataNode& node, const Parameters& parameters) {
    ReadSubject(node, parameters);
    // The part is set in lower case, like the "face" that dialog lines use. Unsetting a part goes
    // through this reader as well, so it needs a third parameter, too.
    node.SetCharactor(core::ToLower(Required(parameters, 1)), Required(parameters, 2), false);
}

template <class Stage>
void ReadStage(ZelDataNode& node, const Parameters& parameters) {
    node.stage = std::make_shared<Stage>();
    // The keys are "0", "1" and so on, so ParseText finds no parameter by name and goes by their
    // places.
    for (std::size_t i = 0; i < parameters.size(); ++i) node.stage->AddStageParam(std::to_string(i), parameters[i]);
    node.stage->ParseText();
}

// A command that is not listed here is no error: it keeps its parameters, and nothing more is read
// from them.
constexpr std::pair<std::string_view, void (*)(ZelDataNode&, const Parameters&)> kCommandReaders[] = {
    {Command::background_set, ReadBackground},
    {Command::background_act, ReadBackgroundAction},
    {Command::effect_set, [](ZelDataNode& node, const Parameters& all) { ReadEffect(node, Required(all, 0)); }},
    {Command::effect_act_flashlight, ReadEffectAction<EEfect::Flashlight>},
    {Command::effect_act_colorShake, ReadEffectAction<EEfect::ColorShake>},
    {Command::character_side_set, ReadSubjectsSide},
    {Command::character_part_set, ReadSubjectsPart},
    {Command::character_part_unset, ReadSubjectsPart},
    {Command::character_dress_select, ReadSubject},
    {Command::stage_phone, ReadStage<ZelPhoneStage>},
    {Command::stage_main, ReadStage<ZelMainStage>},
};

}  // namespace

// Splits the text at its first blank into the command and the rest, which becomes either jsondata
// or commandParams, depending on the command. The readers in the table then carry it over to the
// node.
void ZelDataNode::SetCommand(const std::string& whole) {
    const std::size_t blank = whole.find(' ');
    const bool hasParameters = blank > 0 && blank != whole.npos && blank + 1 < whole.size();
    const std::string rest = hasParameters ? whole.substr(blank + 1) : "";
    command = hasParameters ? whole.substr(0, blank) : whole;
    commandParams.clear();
    dirty = true;
    // The readers run even without parameters, so a command that requires one throws from here.
    if (!hasParameters) return ParseCommand();

    if (command == Command::open_ui_phoneSocial) {
        const std::optional<core::Json> json = StoryLine::AsJson(rest);
        // Broken JSON is only logged: jsondata keeps its former value and the command is still
        // parsed.
        if (json) jsondata = *json;
        if (!json) core::Log::Error("解析手机社交参数出错，请检查json格式 (the posts must be JSON)");
    } else if (command == Command::effect_act_flashlight) {
        jsondata = FlashlightOf(StoryLine::Pieces(rest, ' '));
    } else if (command == Command::effect_act_colorShake) {
        jsondata = ColorShakeOf(StoryLine::Pieces(rest, ' '));
    } else if (command == Command::open_ui_phonedynamic) {
        // Kept whole as a single parameter, blanks and bars included.
        commandParams = {rest};
    } else {
        // For a command divided by bars, "Good day|Mira" gives two parameters and the blank stays;
        // for the others, blanks divide.
        commandParams = StoryLine::Pieces(rest, std::ranges::count(kDividedByBars, command) ? '|' : ' ');
        if (commandParams.empty())
            core::Log::Warning("行号: {}  解析的参数个数为0 command: {} (this command lacks its parameters)", line,
                               whole);
    }
    // Has to come last, since the readers use the commandParams and jsondata set above.
    ParseCommand();
}

void ZelDataNode::ParseCommand() {
    // A command is instant unless it is one that waits in text. This is set before the readers
    // run, so it holds for commands without a reader, too.
    instant = !StoryCommand::Of(command).Is(StoryCommand::WaitsInText);
    for (const auto& [name, read] : kCommandReaders)
        if (name == command) read(*this, commandParams);
}
