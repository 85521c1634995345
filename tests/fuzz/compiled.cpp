// Fuzz target: any bytes as a compiled script. Half of the time it changes instructions, constants and counts of a form
// that can be read, which bytes changed at random seldom leave.

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <random>

#include "Run.h"

using namespace Quelba;

// Input that is no compiled form is skipped here, since the fuzzer for source text covers it.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
    const std::string_view form(reinterpret_cast<const char*>(bytes), size);
    if (SerializeData::IsCompiledForm(form)) RunOnBothMachines(form);
    return 0;
}

// libFuzzer defines this one. It changes bytes without knowing the form.
extern "C" size_t LLVMFuzzerMutate(uint8_t* bytes, size_t size, size_t capacity);

namespace {

// Seeded anew for each mutation, so one seed repeats the same changes. Below(0) gives 0, which is
// no valid index into an empty list: callers check for that first.
struct Random {
    std::minstd_rand engine;
    uint32_t Below(size_t end) { return end ? engine() % end : 0; }
};

// Another instruction that leaves as many values on the stack: the fast machine then still takes the function.
void ReplaceByItsLike(ScriptInstruction& instruction, Random& random) {
    // An instruction that pops two values and pushes one has the effect -1, and so has one that
    // pops one and pushes none. The pops can depend on the operand, so both are compared together.
    const auto effect = [](Opcode opcode, int32_t operand) { return PushesOf(opcode) - PopsOf(opcode, operand); };
    // If no draw fits within the tries, the instruction stays as it was.
    for (int tries = 0; tries < 100; ++tries) {
        const auto opcode = Opcode(random.Below(84));
        const int32_t operand = random.Below(2) ? int32_t(random.Below(4)) : instruction.opvalue;
        if (effect(opcode, operand) == effect(instruction.opcode, instruction.opvalue)) {
            return instruction.SetOpcode(opcode, operand);
        }
    }
}

void Change(ScriptFunctionData& function, Random& random) {
    auto& code = function.scriptInstructions;
    const size_t at = random.Below(code.size());
    // Three times in four a number below the code's length, or below 8 for short code, and
    // otherwise a value at the edge of a range.
    const auto operand = [&] {
        static constexpr int32_t edges[] = {-1, 127, 128, 255, 256, 65536, INT32_MAX, INT32_MIN};
        return random.Below(4) ? int32_t(random.Below(std::max<size_t>(code.size(), 8))) : edges[random.Below(8)];
    };
    if (!code.empty() && random.Below(2)) return ReplaceByItsLike(code[at], random);
    switch (random.Below(9)) {
        case 0:
            function.parameterCount = operand();
            break;
        case 1:
            function.internalCount = operand();
            break;
        case 2:
            function.param = !function.param;
            break;
        case 3:
            // Two numbers from 0 to 3 packed into one, the first in the upper 16 bits: 2 and 1
            // give 131073.
            function.internals.push_back(int32_t(random.Below(4) << 16 | random.Below(4)));
            break;
        case 4:
            // This works for empty code too, because at is then 0 and the insertion goes to the
            // beginning.
            code.insert(code.begin() + at, ScriptInstruction(Opcode(random.Below(84)), operand(), 1));
            break;
        case 5:
            if (!code.empty()) code.erase(code.begin() + at);
            break;
        case 6:
            if (!code.empty()) std::swap(code[at], code[random.Below(code.size())]);
            break;
        case 7:
            if (!code.empty()) code[at].opvalue = operand();
            break;
        default:
            if (!code.empty()) code[at].SetOpcode(Opcode(random.Below(84)));
    }
}

}  // namespace

extern "C" size_t LLVMFuzzerCustomMutator(uint8_t* bytes, size_t size, size_t capacity, unsigned int seed) {
    Random random{std::minstd_rand(seed)};
    try {
        if (random.Below(2)) return LLVMFuzzerMutate(bytes, size, capacity);
        SerializeData data = Deserializer::Deserialize({reinterpret_cast<const char*>(bytes), size});
        for (uint32_t changes = 1 + random.Below(3); changes > 0; --changes) {
            // The index one past the last function stands for data.context, so the outermost code
            // is changed as well.
            const uint32_t function = random.Below(data.functions.size() + 1);
            if (random.Below(12) == 0 && !data.constLong.empty()) {
                // Flips a single bit, so that a constant can jump from a small number to a huge or
                // negative one.
                data.constLong[random.Below(data.constLong.size())] ^= int64_t(1) << random.Below(64);
            } else {
                Change(function == data.functions.size() ? data.context : data.functions[function], random);
            }
        }
        const std::string form = data.ToArray();
        // Nothing has been written to bytes yet, so returning the old size leaves the input as it
        // was.
        if (form.size() > capacity) return size;
        std::memcpy(bytes, form.data(), form.size());
        return form.size();
    } catch (const std::exception&) {
        // Bytes that cannot be read as a compiled form end up here and are changed blindly.
        return LLVMFuzzerMutate(bytes, size, capacity);
    }
}
