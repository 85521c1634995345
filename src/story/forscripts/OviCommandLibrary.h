#pragma once

// A catalogue of story commands with their documentation, for writers' tools. A class joins it by listing marks among
// its registered members: `commandMark` for itself, and for each parameter the field's name with "Mark" behind it.
//
//     class Shake : public core::Object {
//         CLASS_TYPE(Shake)
//         static inline const OviCommandAttribute commandMark{"effect.shake", "Effects", "Shakes the stage."};
//         static inline const OviCommandParameterAttribute secondsMark{0, "SECONDS", "For how long."};
//         float seconds = 1;
//     };
//     CLASS_MEMBERS(Shake, core::Object, commandMark, secondsMark, seconds)
//
// The player's own commands are no classes, so the app by itself has an empty catalogue.

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "core/Type.h"

struct OviCommandAttribute {
    STRUCT_TYPE(OviCommandAttribute)

    std::string name{}, category{}, docs{}, examples{};
};

struct OviCommandParameterAttribute {
    STRUCT_TYPE(OviCommandParameterAttribute)

    int index = 0;
    std::string name{}, docs{};
};

class OviCommandParameterInfo : public core::Object {
    CLASS_TYPE(OviCommandParameterInfo)

public:
    OviCommandParameterAttribute attribute;
    std::string field;  // its name

    const std::string& name() const { return attribute.name; }
    int index() const { return attribute.index; }
};

class OviCommandInfo : public core::Object {
    CLASS_TYPE(OviCommandInfo)

public:
    OviCommandAttribute attribute;
    const core::Type* type = nullptr;
    std::vector<std::shared_ptr<OviCommandParameterInfo>> parameters;  // by their index

    const std::string& name() const { return attribute.name; }
    const std::string& category() const { return attribute.category; }
    std::string syntax() const;  // "effect.shake SECONDS"
};

class OviCommandLibrary : public core::Object {
    CLASS_TYPE(OviCommandLibrary)

public:
    static std::shared_ptr<OviCommandInfo> GetCommand(const std::string& name);  // null: there is none

    // --- The table is filled on first use. A name that comes twice throws, and there is no table then.
    static void GatherCommands();
    static void ProcessCommand(const core::Type* type);
    static std::shared_ptr<OviCommandParameterInfo> ProcessField(const core::Type* type, const std::string& field);

private:
    static inline std::map<std::string, std::shared_ptr<OviCommandInfo>> _commands;
    static inline bool gathered = false;
};
