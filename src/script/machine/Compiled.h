#pragma once

#include <cstdint>
#include <iosfwd>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "script/Error.h"
#include "script/machine/Opcode.h"

// A compiled script: what the machines run. Source text becomes a SerializeData through Serializer (Serializer.h); as
// bytes it can be stored and loaded without compiling.
namespace Quelba {

struct ScriptInstruction {
    ScriptInstruction() = default;
    ScriptInstruction(Opcode opcode, int32_t opvalue, int32_t line)
        : optype(GroupOf(opcode)), opcode(opcode), opvalue(opvalue), line(line) {}

    void SetOpcode(Opcode newOpcode, int32_t newValue) {
        opcode = newOpcode;
        opvalue = newValue;
        if (GroupOf(newOpcode) != OpcodeType::None) optype = GroupOf(newOpcode);
    }
    void SetOpcode(Opcode newOpcode) { SetOpcode(newOpcode, opvalue); }

    OpcodeType optype = OpcodeType::None;
    Opcode opcode = Opcode::None;
    int32_t opvalue = 0;
    int32_t line = 0;  // of the source, from 1

    bool operator==(const ScriptInstruction&) const = default;
};

// One function, or the main chunk.
struct ScriptFunctionData {
    std::vector<ScriptInstruction> scriptInstructions;
    int32_t parameterCount = 0;  // the collecting one included
    bool param = false;          // the last parameter collects the remaining arguments in an array
    int32_t variableCount = 0;   // local slots the compiler used, `this` included; a foreign file may state less
    int32_t internalCount = 0;   // cells that a run of this function has
    // Which cells a new closure shares with its creator: creator's cell in the high 16 bits, the closure's in the low.
    std::vector<int32_t> internals;

    // A readable listing. The three tables are those of the script that the function belongs to.
    std::string ToString(std::span<const double> constDouble, std::span<const int64_t> constLong,
                         std::span<const std::string> constString) const;

    bool operator==(const ScriptFunctionData&) const = default;
};

struct ScriptClassData {
    int32_t name = 0;                // string constant
    int32_t parent = -1;             // string constant: the parent's global name; -1 for none
    std::vector<int64_t> functions;  // per method: string constant of its name in the high half, function in the low

    bool operator==(const ScriptClassData&) const = default;
};

struct ScriptConst {
    static constexpr std::string_view IteratorNext = "next";  // the member that `foreach` calls
};

// The bytes are no compiled script.
class CompiledFormException : public HostException {
public:
    using HostException::HostException;
    const char* TypeName() const override { return "Quelba.CompiledFormException"; }
};

// Texts are UTF-8. Instructions may hold operands that point nowhere when the script came from bytes: whoever runs one
// checks it then and raises the error there, because only an instruction that runs may fail.
struct SerializeData {
    std::vector<double> constDouble;
    std::vector<int64_t> constLong;
    std::vector<std::string> constString;
    ScriptFunctionData context;  // the main chunk
    std::vector<ScriptFunctionData> functions;
    std::vector<ScriptClassData> classes;

    std::string ToArray() const;
    void WriteTo(std::ostream& out) const;  // the same bytes

    // Reads what ToArray wrote. Raises CompiledFormException when the data ends early or a count cannot be true.
    SerializeData& Parser(std::string_view data);

    // A compiled form begins with this byte, which no source text does.
    static constexpr char Marker = '\0';
    static bool IsCompiledForm(std::string_view data) { return !data.empty() && data[0] == Marker; }

    // Each place where its code names a global.
    struct GlobalUse {
        std::string_view name;
        int32_t line;
        bool isSet;
    };
    std::vector<GlobalUse> GlobalUses() const;

    bool operator==(const SerializeData&) const = default;
};

struct Deserializer {
    static SerializeData Deserialize(std::string_view data) { return SerializeData().Parser(data); }
};

}  // namespace Quelba
