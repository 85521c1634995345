/*
 * Turns a compiled script into bytes and back, and prints its functions as readable listings.
 * Writer and Reader mirror each other: marker, number constants, texts, the context function, the
 * other functions and the classes, with each list led by a 32-bit count. A change on one side
 * needs the same change on the other, including the record sizes by which Reader judges counts.
 * ToString and GlobalUses work on the loaded data and tolerate indexes that fit no constant.
 */
#include "script/machine/Compiled.h"

#include <fmt/format.h>

#include <bit>
#include <cstring>
#include <ostream>

#include "core/Numbers.h"

namespace Quelba {
namespace {

static_assert(std::endian::native == std::endian::little, "the compiled form is little-endian and copied as it is");

// Each run of a function makes all the cells that its record states, so a false count would cost time and memory
// without end. A cell belongs to a link or to an instruction that uses it, and a function stores each of its
// parameters.
void CheckCounts(const SerializeData& data) {
    constexpr size_t spare = 256;
    size_t links = 0;
    for (const ScriptFunctionData& function : data.functions) links += function.internals.size();
    const auto check = [links](const ScriptFunctionData& function) {
        // A negative count becomes a huge size_t here and so fails the test below as well.
        const auto parameters = static_cast<size_t>(function.parameterCount);
        const auto cells = static_cast<size_t>(function.internalCount);
        const size_t room = function.scriptInstructions.size() + spare;
        // With 10 instructions and 3 links in all functions together, up to 266 parameters and 269
        // cells pass.
        if (parameters <= room && cells <= links + room) return;
        throw CompiledFormException(fmt::format("The compiled script is damaged: {} parameters, {} cells.",
                                                function.parameterCount, function.internalCount));
    };
    check(data.context);
    for (const ScriptFunctionData& function : data.functions) check(function);
}

class Writer {
public:
    // With a stream, the bytes go there now and then and never lie in memory all together.
    explicit Writer(std::ostream* out = nullptr) : out(out) {}

    // This order is the format itself, and SerializeData::Parser has to read in the same one.
    void Put(const SerializeData& data) {
        Put(static_cast<uint8_t>(SerializeData::Marker));
        PutAll(data.constDouble);
        PutAll(data.constLong);
        PutAll(data.constString);
        Put(data.context);
        PutAll(data.functions);
        PutAll(data.classes);
    }
    void Flush() {
        // Without a stream the bytes simply stay, and ToArray takes them from there.
        if (!out) return;
        out->write(bytes.data(), static_cast<std::streamsize>(bytes.size()));
        bytes.clear();
    }

    // What has not been flushed yet, or the whole result when there is no stream.
    std::string bytes;

private:
    // Copies the memory of a plain number. Texts, functions, instructions and classes prefer their
    // own overloads below, which write them piece by piece.
    template <typename T>
    void Put(T value) {
        char raw[sizeof value];
        std::memcpy(raw, &value, sizeof value);
        bytes.append(raw, sizeof value);
    }
    template <typename T>
    void PutAll(const std::vector<T>& values) {
        Put(static_cast<int32_t>(values.size()));
        for (const T& value : values) Put(value);
    }
    void Put(const std::string& text) {
        // The length counts bytes and no terminator follows, so a text may contain zero bytes.
        Put(static_cast<int32_t>(text.size()));
        bytes += text;
    }
    void Put(const ScriptFunctionData& function) {
        // Looked at only when a function begins, so the buffer goes out once it holds more than
        // 65536 bytes, and one large function can still push it far beyond that.
        if (bytes.size() > flushFrom) Flush();
        Put(function.parameterCount);
        Put(static_cast<uint8_t>(function.param ? 1 : 0));
        Put(function.variableCount);
        Put(function.internalCount);
        PutAll(function.internals);
        PutAll(function.scriptInstructions);
    }
    void Put(const ScriptInstruction& instruction) {
        // Three words of 4 bytes make the 12 of Reader::instructionSize, and GetFunction reads
        // them in this order.
        const int32_t words[] = {static_cast<int32_t>(instruction.opcode), instruction.opvalue, instruction.line};
        bytes.append(reinterpret_cast<const char*>(words), sizeof words);
    }
    void Put(const ScriptClassData& type) {
        Put(type.name);
        Put(type.parent);
        PutAll(type.functions);
    }

    static constexpr size_t flushFrom = 1 << 16;
    std::ostream* const out;
};

// Reads what Writer wrote, front to back. Each read goes through Take, which throws before it
// would pass the end. It only views the data, which must outlive it.
class Reader {
public:
    explicit Reader(std::string_view data) : rest(data) {}

    template <typename T>
    T Get() {
        T value;
        std::memcpy(&value, Take(sizeof value).data(), sizeof value);
        return value;
    }

    // A count of items that take at least `itemSize` bytes each.
    size_t GetCount(size_t itemSize) {
        const auto count = Get<int32_t>();
        // The count is checked before anything is reserved, so a false one cannot ask for huge
        // memory. Dividing avoids an overflow that multiplying could bring: 40 bytes left and 12
        // per item allow at most 3.
        if (count < 0 || static_cast<size_t>(count) > rest.size() / itemSize) {
            throw CompiledFormException(
                fmt::format("The compiled script is damaged: a count of {} with {} bytes left.", count, rest.size()));
        }
        return static_cast<size_t>(count);
    }

    template <typename T>
    void GetAll(std::vector<T>& values) {
        values.resize(GetCount(sizeof(T)));
        // The data pointer of an empty vector may be null, which memcpy must not be given even for
        // a size of 0.
        if (values.empty()) return;
        const size_t size = values.size() * sizeof(T);
        std::memcpy(values.data(), Take(size).data(), size);
    }

    std::string GetText() { return std::string(Take(GetCount(1))); }

    ScriptFunctionData GetFunction() {
        ScriptFunctionData function;
        function.parameterCount = Get<int32_t>();
        function.param = Get<uint8_t>() == 1;
        function.variableCount = Get<int32_t>();
        function.internalCount = Get<int32_t>();
        GetAll(function.internals);
        const size_t count = GetCount(instructionSize);
        function.scriptInstructions.reserve(count);
        for (size_t i = 0; i < count; ++i) {
            // Only the low byte of the word is kept as the opcode.
            const auto opcode = static_cast<Opcode>(Get<int32_t>() & 0xFF);
            const auto opvalue = Get<int32_t>();
            const auto line = Get<int32_t>();
            function.scriptInstructions.emplace_back(opcode, opvalue, line);
        }
        return function;
    }

    ScriptClassData GetClass() {
        ScriptClassData type;
        type.name = Get<int32_t>();
        type.parent = Get<int32_t>();
        GetAll(type.functions);
        return type;
    }

    static constexpr size_t instructionSize = 12;
    // An empty function still takes 4 + 1 + 4 + 4 bytes of fields and two counts of 4, which makes
    // 21.
    static constexpr size_t smallestFunction = 21;
    // Name, parent and the count of functions, 4 bytes each.
    static constexpr size_t smallestClass = 12;

private:
    std::string_view Take(size_t size) {
        if (size > rest.size()) throw CompiledFormException("The compiled script is damaged: it ends too early.");
        const std::string_view taken = rest.substr(0, size);
        rest.remove_prefix(size);
        return taken;
    }

    std::string_view rest;
};

template <typename T>
std::string ConstantText(std::span<const T> constants, int32_t index) {
    // A listing should also work for a script with wrong indexes, so these show a mark instead of
    // failing.
    if (index < 0 || static_cast<size_t>(index) >= constants.size()) return "?";
    if constexpr (std::is_same_v<T, std::string>) {
        return constants[static_cast<size_t>(index)];
    } else {
        return core::NumberText(constants[static_cast<size_t>(index)]);
    }
}

std::string OperandText(const ScriptInstruction& instruction, std::span<const double> constDouble,
                        std::span<const int64_t> constLong, std::span<const std::string> constString) {
    const int32_t value = instruction.opvalue;
    // The opcode decides what opvalue means: an index into one of the constant tables, a plain
    // number, or nothing worth showing.
    switch (instruction.opcode) {
        case Opcode::LoadConstNull:
            return "null";
        case Opcode::LoadConstFalse:
            return "false";
        case Opcode::LoadConstTrue:
            return "true";
        case Opcode::LoadConstDouble:
            return ConstantText(constDouble, value);
        case Opcode::LoadConstLong:
            return ConstantText(constLong, value);
        case Opcode::LoadConstString:
        case Opcode::LoadGlobalString:
        case Opcode::LoadValueString:
        case Opcode::StoreGlobalStringAssign:
        case Opcode::StoreGlobalString:
        case Opcode::StoreValueString:
            return ConstantText(constString, value);
        case Opcode::LoadLocal:
        case Opcode::LoadInternal:
        case Opcode::LoadGlobal:
        case Opcode::StoreLocalAssign:
        case Opcode::StoreInternalAssign:
        case Opcode::StoreLocal:
        case Opcode::StoreGlobal:
            return fmt::format("{:02}", value);
        case Opcode::Jump:
        case Opcode::FalseTo:
        case Opcode::TrueTo:
        case Opcode::FalseLoadFalse:
        case Opcode::TrueLoadTrue:
            // Five digits, like the instruction numbers in the listing, so that a target is easy
            // to look up.
            return fmt::format("{:05}", value);
        case Opcode::CallUnfold:
        case Opcode::CallViUnfold: {
            // Here opvalue is an index into the long constants, where the descriptor of the call
            // is stored.
            if (value < 0 || static_cast<size_t>(value) >= constLong.size()) return "?";
            const CallDescriptor call{constLong[static_cast<size_t>(value)]};
            // The low 8 bits are shown in binary, so 5 appears as 101.
            return fmt::format("{} - {:b}", call.Count(), call.bits & 0xFF);
        }
        case Opcode::LoadValueObject:
        case Opcode::CopyStackTop:
        case Opcode::Plus:
        case Opcode::Pop:
            return "";
        default:
            return std::to_string(value);
    }
}

}  // namespace

std::string ScriptFunctionData::ToString(std::span<const double> constDouble, std::span<const int64_t> constLong,
                                         std::span<const std::string> constString) const {
    std::string listing;
    // A link packs two numbers into 32 bits: 0x00020005 is listed as 2 => 5.
    for (const int32_t link : internals) listing += fmt::format("internal  {} => {}\n", link >> 16, link & 0xFFFF);
    for (size_t i = 0; i < scriptInstructions.size(); ++i) {
        listing += fmt::format("{:05} {:<25} {}\n", i, NameOf(scriptInstructions[i].opcode),
                               OperandText(scriptInstructions[i], constDouble, constLong, constString));
    }
    // Drops the last line break. The test matters because pop_back on an empty string is
    // undefined.
    if (!listing.empty()) listing.pop_back();
    return listing;
}

std::string SerializeData::ToArray() const {
    Writer writer;
    writer.Put(*this);
    // A member of a local object is not moved by itself on return, so without std::move all bytes
    // would be copied.
    return std::move(writer.bytes);
}

void SerializeData::WriteTo(std::ostream& out) const {
    Writer writer(&out);
    writer.Put(*this);
    // Writes what has gathered since the last flush, which would otherwise be lost.
    writer.Flush();
}

SerializeData& SerializeData::Parser(std::string_view data) {
    Reader reader(data);
    // Steps over the marker that Writer puts first.
    reader.Get<uint8_t>();
    reader.GetAll(constDouble);
    reader.GetAll(constLong);
    // Even an empty text takes the 4 bytes of its length, which limits the count.
    constString.resize(reader.GetCount(sizeof(int32_t)));
    for (std::string& text : constString) text = reader.GetText();
    context = reader.GetFunction();
    functions.resize(reader.GetCount(Reader::smallestFunction));
    for (ScriptFunctionData& function : functions) function = reader.GetFunction();
    classes.resize(reader.GetCount(Reader::smallestClass));
    for (ScriptClassData& type : classes) type = reader.GetClass();
    // Comes last because the limit on cells needs the links of all functions. An exception here or
    // earlier leaves this object partly filled.
    CheckCounts(*this);
    return *this;
}

std::vector<SerializeData::GlobalUse> SerializeData::GlobalUses() const {
    std::vector<GlobalUse> uses;
    const auto add = [&](int32_t name, int32_t line, bool isSet) {
        // Names are indexes into the text constants, and those that fit none are left out.
        if (name >= 0 && name < std::ssize(constString)) uses.push_back({constString[name], line, isSet});
    };
    const auto addAll = [&](const ScriptFunctionData& function) {
        for (const ScriptInstruction& each : function.scriptInstructions) {
            if (each.opcode == Opcode::LoadGlobalString) {
                add(each.opvalue, each.line, false);
            } else if (each.opcode == Opcode::StoreGlobalString || each.opcode == Opcode::StoreGlobalStringAssign) {
                add(each.opvalue, each.line, true);
            } else if (each.opcode == Opcode::NewType && each.opvalue >= 0 && each.opvalue < std::ssize(classes)) {
                // A new type refers to its parent by name in the class record rather than by a
                // load instruction, so that use is recorded here as a read.
                add(classes[each.opvalue].parent, each.line, false);
            }
        }
    };
    // Uses are listed function by function with the context first, so they are not sorted by line,
    // and a name appears once per use.
    addAll(context);
    for (const ScriptFunctionData& function : functions) addAll(function);
    return uses;
}

}  // namespace Quelba
