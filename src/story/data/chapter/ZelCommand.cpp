/*
 * Reads the module, action and parameters of a command and converts single parameters on request.
 * ParseJson has to succeed first; until then the module is Null. The getters go back to the stored
 * JSON at each call and cache nothing. A record such as InputVar fills itself through ParseCmd,
 * which GetCommandStruct calls on a fresh record.
 */
#include "story/data/chapter/ZelCommand.h"

#include "core/Log.h"
#include "hotfix/ForScripts.h"
#include "story/player/ForWriters.h"

using core::Json;

bool ZelCommand::ParseJson(const Json& block) {
    // A missing member fails silently; only an unknown module is logged. Nothing is assigned until
    // both tests have passed.
    if (!block.Find("m") || !block.Find("a") || !block.Find("p")) return false;
    const std::optional<ECmdModule> module = core::EnumFromName<ECmdModule>(block["m"].TextView());
    if (!module) {
        core::Log::Error("解析cmd命令时,m值没有相应的模块{}",
                         ForWriters("no command begins with \"" + block.GetText("m") + "\""));
        return false;
    }
    m_CmdModule = *module;
    action = block.GetText("a");
    m_Param = block["p"];
    return true;
}

std::string ZelCommand::cmd() const { return std::string(core::EnumName(m_CmdModule)) + '.' + action; }

std::optional<std::string> ZelCommand::GetStringParam(std::string_view name) const {
    const Json* const value = m_Param.Find(name);
    return value ? std::optional(value->ToText()) : std::nullopt;
}

std::optional<std::string> ZelCommand::GetParamByIndex(int index) const {
    // The index counts the members of an object or the elements of an array: in {"n": "x", "time":
    // 2}, index 1 gives "2".
    if (index < 0 || index >= Count()) return std::nullopt;
    return (m_Param.IsObject() ? m_Param.Members()[index].value : m_Param[index]).ToText();
}

std::string ZelCommand::GetListToString(std::string_view name) const {
    std::string text;
    for (const char* comma = ""; const Json& each : m_Param[name].Items())
        text += std::exchange(comma, ",") + each.ToText();
    return text;
}

bool InputVar::ParseCmd(const ZelCommand& command) {
    name = command.GetText("n");
    title = command.GetText("title");
    defaultStr = command.GetText("defaultStr");
    // GetIntParam would give 0 for a missing length, so the default of 20 is taken from a fresh
    // record.
    length = command.ContainsKey("length") ? command.GetIntParam("length") : InputVar().length;
    eContentType = command.GetIntParam("inputType");
    return false;
}

// For scripts, which name the record's type.
static core::Any StructAs(const ZelCommand& command, const core::Type* record) {
    // A script passes the type as a value, so each record that scripts may ask for needs its own
    // line here.
    if (record == &core::TypeOf<InputVar>()) return command.GetCommandStruct<InputVar>();
    if (record == &core::TypeOf<InputName>()) return command.GetCommandStruct<InputName>();
    throw std::invalid_argument("GetCommandStruct needs InputVar or InputName");
}

CLASS_MEMBERS(ZelCommand, core::Object, CONSTRUCTOR(), ParseJson, m_CmdModule, action, m_Param, PROPERTY(cmdModule),
              NAMED(param, &ZelCommand::m_Param), PROPERTY(cmd), PROPERTY(Count), ContainsKey, GetStringParam,
              NAMED(get_Item, &ZelCommand::GetStringParam), GetParamByIndex, GetIntParam, GetFloatParam, GetBoolParam,
              GetListToString, EXTENSION(GetCommandStruct, &StructAs))
CLASS_MEMBERS(InputVar, void, CONSTRUCTOR(), name, title, defaultStr, length, eContentType, ParseCmd)
CLASS_MEMBERS(InputName, void, CONSTRUCTOR(), ParseCmd)
