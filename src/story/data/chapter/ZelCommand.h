#pragma once

// What a command node asks for: {"m": "background", "a": "set", "p": {"n": "canal_night"}} is "background.set" with one
// parameter. The module that runs a command knows what its parameters mean.

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "core/Json.h"
#include "core/Type.h"

ENUM_TYPE(ECmdModule, Null = 0, background = 1, bgm = 2, sound = 3, character = 4, stage = 5, effect = 6, game = 7,
          open = 8, ui = 9)

class ZelCommand;

// A record that fills itself from the parameters of a command.
template <class Record>
concept ICommandStruct = requires(Record record, const ZelCommand& command) {
    record.ParseCmd(command);
};

class ZelCommand : public core::Object {
    CLASS_TYPE(ZelCommand)

public:
    // False, and nothing is taken, when a member is missing or the module is unknown.
    bool ParseJson(const core::Json& block);

    ECmdModule m_CmdModule = ECmdModule::Null;
    std::string action;
    core::Json m_Param;

    ECmdModule cmdModule() const { return m_CmdModule; }
    const core::Json& param() const { return m_Param; }
    std::string cmd() const;  // one of ZelConfig's names; "Null." for one that could not be read

    // --- Parameters. A missing one is nothing, empty, 0 or false.
    int Count() const { return static_cast<int>(m_Param.Count()); }
    bool ContainsKey(std::string_view name) const { return m_Param.Find(name) != nullptr; }
    std::optional<std::string> GetStringParam(std::string_view name) const;
    std::optional<std::string> operator[](std::string_view name) const { return GetStringParam(name); }
    std::string GetText(std::string_view name) const { return m_Param.GetText(name); }
    std::optional<std::string> GetParamByIndex(int index) const;
    int GetIntParam(std::string_view name) const { return m_Param.GetInt(name); }
    float GetFloatParam(std::string_view name) const { return static_cast<float>(m_Param.GetDouble(name)); }
    bool GetBoolParam(std::string_view name) const { return m_Param.GetBool(name); }
    std::string GetListToString(std::string_view name) const;  // "a,1,b"

    template <ICommandStruct Record>
    Record GetCommandStruct() const {
        Record record;
        record.ParseCmd(*this);
        return record;
    }
};
using ZelCommandRef = std::shared_ptr<ZelCommand>;

// The parameters of "open.inputVar".
struct InputVar {
    STRUCT_TYPE(InputVar)

    std::string name;  // of the story variable that gets the input
    std::string title, defaultStr;
    int length = 20;
    int eContentType = 0;  // a number of engine::InputKind

    bool ParseCmd(const ZelCommand& command);  // false in every case
};

struct InputName {
    STRUCT_TYPE(InputName)

    bool ParseCmd(const ZelCommand& command) { return false; }
};
