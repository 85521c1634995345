/*
 * Turns one JSON object of a chapter into a node, in stages. The constructor takes line, key and
 * type; ParseJson later fills text, speaker, command and code according to the type. Several
 * getters read their own part on first use and keep it, so they also work before ParseJson. Values
 * read this way outlast Clear, which drops only the JSON; what was not read by then can no longer
 * be found.
 */
#include "story/data/chapter/ZelJDNode.h"

#include "core/Log.h"
#include "core/Numbers.h"
#include "story/data/ZelConfig.h"
#include "story/player/ForWriters.h"
#include "story/player/ZelGameScriptLogic.h"

using core::Json;

ZelJDNode::ZelJDNode(Json object) : m_JsonData(std::move(object)) {
    // The line is read before the key because the error for a missing key names it.
    line = m_JsonData.GetInt("li");
    const Json& named = m_JsonData["k"];
    if (named.IsNull()) throw std::runtime_error("the node of line " + std::to_string(line) + " has no key \"k\"");
    key = named.ToText();
    ParseType();
}

void ZelJDNode::ParseType() {
    const std::string_view written = m_JsonData["t"].TextView();
    for (const StoryNode& each : kStoryNodes)
        if (each.code == written) m_Type = each.type;
}

// --- The full parse

void ZelJDNode::ParseJson() {
    if (m_IsParseJson) return;
    const ReadAhead here(key);
    // Called only to fill m_NextKey; the result is not needed here.
    nextKey();
    switch (m_Type) {
        case ZelType::Narrative:
            TakeText(m_JsonData["n"]);
            break;
        case ZelType::CharactorDialog:
            TakeText(m_JsonData["cd"]);
            TakeMonologue(m_JsonData["cd"]);
            if (const Json* const speaker = m_JsonData["cd"].Find("c")) TakeSpeaker(*speaker);
            break;
        case ZelType::Branch:
            ParseJsonBranch();
            break;
        case ZelType::BrachOption:
            TakeText(m_JsonData["bo"]);
            break;
        case ZelType::Command:
            // The result is ignored: an unreadable command leaves an empty ZelCommand, and the
            // node still counts as parsed.
            ParseJsonCmd();
            break;
        default:
            break;
    }
    if (const Json* const statements = m_JsonData.Find("l")) {
        // m_IsParseJson is set only at the very end, so a parse that threw can run again and must
        // not append to a half-filled list.
        codeList.clear();
        for (const Json& each : statements->Items()) codeList.push_back(std::make_shared<SCode>(each));
    }
    if (const Json* const text = m_JsonData["cmt"].Find("m")) comment = text->ToText();
    m_IsParseJson = true;
}

void ZelJDNode::ParseJsonBranch() {
    // The list is made before the block is looked for, so branchOptions can dereference it even
    // when "b" is missing, and does not parse again.
    m_BranchOptions = std::make_shared<std::vector<std::string>>();
    const Json* const block = m_JsonData.Find("b");
    if (!block) return core::Log::Warning("BranchOptions: {}", key);
    for (const Json& each : (*block)["bo"].Items()) m_BranchOptions->push_back(each.ToText());
    TakeText(*block);
    if (const Json* const speaker = block->Find("c")) {
        TakeSpeaker(*speaker);
        TakeMonologue(*speaker);
        // The block comes after the speaker so that its "ml" prevails: true at the speaker and
        // false at the block give false.
        TakeMonologue(*block);
    }
}

bool ZelJDNode::ParseJsonCmd() {
    const ReadAhead here(key);
    // Storing the empty command first keeps cmd from returning null and from trying an unreadable
    // command again at each call.
    m_Command = std::make_shared<ZelCommand>();
    if (!m_Command->ParseJson(m_JsonData["cmd"])) return false;
    const std::string name = m_Command->cmd();
    // A command is instant unless its definition says that chapters wait for it. For
    // open_ui_phoneSocial the flag is left unchanged.
    if (name != ZelConfig::open_ui_phoneSocial) instant = !StoryCommand::Of(name).Is(StoryCommand::WaitsInChapters);
    if (name == ZelConfig::stage_phone) {
        m_Stage = std::make_shared<ZelPhoneStage>();
        m_Stage->ParseJson(m_Command->m_Param);
        hasOwnStage = true;
    } else if (name == ZelConfig::stage_main) {
        m_Stage = std::make_shared<ZelMainStage>();
        hasOwnStage = true;
    }
    return true;
}

void ZelJDNode::TakeText(const Json& block) {
    if (const Json* const text = block.Find("m")) m_Text = text->ToText();
}

void ZelJDNode::TakeSpeaker(const Json& speaker) {
    m_Character = std::make_shared<ZelCharacter>();
    if (const Json* const name = speaker.Find("n")) m_Character->name = name->ToText();
    m_Character->face = speaker.GetText("f");
}

void ZelJDNode::TakeMonologue(const Json& block) {
    // Accepts the text "true" as well as a JSON boolean. Without "ml" the former value stays,
    // which ParseJsonBranch relies on when it asks two blocks in turn.
    if (const Json* const flag = block.Find("ml")) monologue = flag->TextView() == "true" || flag->ToBool();
}

// --- Read on first use

const std::string& ZelJDNode::GetText() { return m_Text ? *m_Text : m_Text.emplace(m_JsonData.GetText("m")); }
// The optional tells "not read yet" from "read and empty", so a missing "ne" is looked up only
// once.
const std::string& ZelJDNode::nextKey() { return m_NextKey ? *m_NextKey : m_NextKey.emplace(m_JsonData.GetText("ne")); }
const std::string& ZelJDNode::elseNextKey() {
    return m_ElseNextKey ? *m_ElseNextKey : m_ElseNextKey.emplace(m_JsonData.GetText("elne"));
}

const SCodeRef& ZelJDNode::preCode() {
    // The flag is set before anything is read, so a node without a precondition is not searched
    // again. Only the first entry of "pre" counts.
    if (!std::exchange(m_IsParsePreSCdoe, true) && !m_JsonData["pre"].Items().empty()) {
        const ReadAhead here(key);
        m_PreSCode = std::make_shared<SCode>(m_JsonData["pre"][0]);
        elseNextKey();
    }
    return m_PreSCode;
}

const std::vector<std::string>& ZelJDNode::branchOptions() {
    if (!m_BranchOptions) ParseJsonBranch();
    return *m_BranchOptions;
}

const ZelCommandRef& ZelJDNode::cmd() {
    // Reading the command here also sets instant and, for the two stage commands, the stage.
    if (!m_Command) ParseJsonCmd();
    return m_Command;
}
std::string ZelJDNode::command() const { return m_Command ? m_Command->cmd() : std::string(); }

const ZelStageRef& ZelJDNode::stage() {
    if (!m_Stage) m_Stage = std::make_shared<ZelMainStage>();
    return m_Stage;
}

int ZelJDNode::deep() {
    // -1 stands for "not read yet". A missing depth is stored as 0, so its warning comes once.
    if (m_Deep != -1) return m_Deep;
    if (const Json* const written = m_JsonData.Find("d")) return m_Deep = core::ParseInteger<int>(written->ToText());
    core::Log::Warning("解析Deep出错: {}", key);
    return m_Deep = 0;
}

// --- Choices and options

// A node without that block has such members at its top.
std::string ZelJDNode::OfBlock(std::string_view block, std::string_view name) const {
    // The top of the node is asked only when the whole block is missing. A block that merely lacks
    // the member gives an empty text, even if the top has it.
    const Json* const own = m_JsonData.Find(block);
    return (own ? *own : m_JsonData).GetText(name);
}

std::string ZelJDNode::branchCountTime() const { return OfBlock("b", "dt"); }
std::string ZelJDNode::payDiamond() const { return OfBlock("bo", "p"); }
std::string ZelJDNode::imagePath() const { return OfBlock("bo", "inagepath"); }  // as chapter files spell it

int ZelJDNode::branchDefaultIndex() const {
    const Json* const written = m_JsonData["b"].Find("di");
    return written ? core::ParseInteger<int>(written->ToText()) : -1;
}

bool ZelJDNode::isPayDiamond() const {
    const std::string price = payDiamond();
    // The price may name a story variable, so its current value decides. Only a value above 0
    // makes the option a paid one.
    return !price.empty() && core::TryParseInteger<int>(ZelGameScriptLogic::GetVariousValue(price, false)) > 0;
}

CLASS_MEMBERS(ZelJDNode, core::Object, CONSTRUCTOR(Json), key, line, m_Type, NAMED(type, &Self::m_Type), parentKey,
              m_JsonData, ParseJson, codeList, comment, m_Character, PROPERTY(character), monologue, instant, GetText,
              PROPERTY(nextKey), PROPERTY(elseNextKey), PROPERTY(preCode), PROPERTY(delay), PROPERTY(font),
              PROPERTY(deep), PROPERTY(branchOptions), PROPERTY(branchCountTime), PROPERTY(branchDefaultIndex),
              PROPERTY(branchType), PROPERTY(isImageBranch), PROPERTY(payDiamond), PROPERTY(isPayDiamond),
              PROPERTY(imagePath), PROPERTY(cmd), PROPERTY(command), ParseJsonCmd, m_Command, PROPERTY(stage), m_Stage,
              GetJsonStringByKey, GetJsonByKey, GetJsonByIndex, Clear, ToString, CombineText, ParseType,
              ParseJsonBranch, m_NextKey, m_ElseNextKey, m_Text, m_BranchOptions, m_PreSCode, m_Deep, m_IsParsePreSCdoe,
              m_IsParseJson)
