// The first half of linking: reading the code.

#include "script/machine/Linker.h"

namespace Quelba::Linking {

// A closure gets cells of the function that makes it.
bool Linker::HasCellsFor(const ScriptFunctionData& made) const {
    return std::all_of(made.internals.begin(), made.internals.end(), [&](int32_t link) {
        return link >> 16 >= 0 && link >> 16 < function.internalCount && (link & 0xFFFF) < made.internalCount;
    });
}

// Code from a file may be anything. What the machine would not do for code of the compiler, it does not do here.
bool Linker::CheckOperands() const {
    if (function.parameterCount < 0 || function.parameterCount > size || function.parameterCount > 100) return false;
    if (function.param && function.parameterCount == 0) return false;
    if (function.internalCount < 0 || function.internalCount > 128 || size > 20'000'000) return false;
    for (const int32_t link : function.internals) {
        if ((link & 0xFFFF) >= function.internalCount) return false;
    }
    const SerializeData& data = loaded.data;
    for (const ScriptInstruction& step : code) {
        const int64_t n = step.opvalue;
        const auto below = [n](size_t count) { return n >= 0 && n < static_cast<int64_t>(count); };
        bool valid = true;
        switch (OperandOf(step.opcode)) {
            case OperandKind::None:
                break;
            case OperandKind::Double:
                valid = below(data.constDouble.size());
                break;
            case OperandKind::Long:
                valid = below(data.constLong.size());
                break;
            case OperandKind::String:
                valid = below(loaded.strings.size());
                break;
            case OperandKind::Local:
                valid = below(ScriptContext::VariableValueLength);
                break;
            case OperandKind::Internal:
                valid = below(function.internalCount);
                break;
            case OperandKind::Global:
                valid = below(loaded.script.Global->Count());
                break;
            case OperandKind::Key:
                valid = false;
                break;
            case OperandKind::Depth:
            case OperandKind::Count:
                valid = below(ScriptContext::StackValueLength);
                if (step.opcode == Opcode::Call || step.opcode == Opcode::CallVi) {
                    valid = below(ScriptContext::ParameterLength + 1);
                }
                break;
            case OperandKind::Function:
                valid = below(loaded.functions.size()) && HasCellsFor(loaded.functions[n].function);
                break;
            case OperandKind::Class:
                valid = below(data.classes.size());
                break;
            case OperandKind::Target:
                valid = below(size + 1);
                break;
            case OperandKind::Descriptor:
                valid = below(data.constLong.size());
                valid = valid && CallDescriptor{data.constLong[n]}.Count() >= 0 &&
                        CallDescriptor{data.constLong[n]}.Count() <= ScriptContext::ParameterLength;
                break;
        }
        if (!valid) return false;
    }
    return true;
}

// `a && b` leaves a truth value that an `if` then tests. When the left side decides, the way on is known: the jump goes
// there at once and leaves nothing.
void Linker::ShortenJumps() {
    target.assign(size, -1);
    dropsOnJump.assign(size, 0);
    for (int i = size - 1; i >= 0; --i) {  // backwards: the jump at the target is shortened already
        if (OperandOf(code[i].opcode) != OperandKind::Target) continue;
        const int to = target[i] = code[i].opvalue;
        if (!KeepsValue(code[i].opcode) || to <= i || to == size) continue;
        const Opcode next = code[to].opcode;
        if (!KeepsValue(next) && !TestsValue(next)) continue;
        if (JumpsOnTrue(next) != JumpsOnTrue(code[i].opcode)) {
            target[i] = to + 1;
            dropsOnJump[i] = true;
        } else if (target[to] > to) {  // only code from a file jumps back here
            target[i] = target[to];
            dropsOnJump[i] = TestsValue(next) || dropsOnJump[to];
        }
    }
}

// False when the depth is not the same on all ways to an instruction, or leaves the limits of a frame.
bool Linker::FindDepths() {
    depth.assign(size + 1, -1);
    label.assign(size + 1, 0);
    std::vector<int> ways{0};
    depth[0] = function.parameterCount;
    const auto reach = [&](int i, int values, bool jump) {
        if (depth[i] >= 0 || jump) label[i] = 1;
        if (depth[i] >= 0) return depth[i] == values;
        depth[i] = values;
        ways.push_back(i);
        return true;
    };
    while (!ways.empty()) {
        const int i = ways.back();
        ways.pop_back();
        deepest = std::max(deepest, depth[i]);
        if (i == size) continue;
        const Opcode opcode = code[i].opcode;
        const int64_t after = depth[i] - Popped(i);
        if (after < 0) return false;
        if (opcode == Opcode::CopyStackTop && depth[i] == 0) return false;
        if (opcode == Opcode::CopyStackTopIndex && code[i].opvalue >= depth[i]) return false;
        const int left = static_cast<int>(after) + PushesOf(opcode);
        deepest = std::max(deepest, left);
        if (deepest > ScriptContext::StackValueLength) return false;
        if (FallsThrough(i) && !reach(i + 1, left, false)) return false;
        if (target[i] < 0) continue;
        const bool conditional = opcode != Opcode::Jump;
        if (conditional && target[i] <= i) return false;
        const bool kept = KeepsValue(opcode) && !dropsOnJump[i];
        if (!reach(target[i], left + kept, conditional)) return false;
    }
    // The stores that bring arguments into their places are no code of their own here.
    for (int i = 0; i < function.parameterCount; ++i) {
        if (code[i].opcode != Opcode::StoreLocal && code[i].opcode != Opcode::StoreInternal) return false;
        if (label[i]) return false;
    }
    return true;
}

// The end of a loop repeats the test at its start, and then goes on behind that.
void Linker::FindLoops() {
    for (int i = 0; i < size; ++i) {
        if (code[i].opcode != Opcode::Jump || target[i] > i || depth[i] < 0) continue;
        if (IsNumericFor(target[i]) || IsLoopTest(target[i])) label[target[i] + 4] = 1;
    }
    for (int i = 0; i < size; ++i) {
        if (code[i].opcode == Opcode::CallEach && Is(i + 1, Opcode::FalseTo)) label[i + 2] = 1;
        if (code[i].opcode != Opcode::CallVi && code[i].opcode != Opcode::CallViUnfold) continue;
        const Opcode before = i > 0 ? code[i - 1].opcode : Opcode::None;
        if (label[i] || (before != Opcode::LoadValueString && before != Opcode::LoadValueObject)) keepsReceiver = true;
    }
}

int Linker::Written(int i) const {
    switch (code[i].opcode) {
        case Opcode::StoreLocalAssign:
        case Opcode::StoreInternalAssign:
        case Opcode::StoreGlobalAssign:
        case Opcode::StoreGlobalStringAssign:
            return -1;  // the value stays as it is
        case Opcode::LoadValueObjectDup:
        case Opcode::CallEach:
            return depth[i];
        default:
            return PushesOf(code[i].opcode) ? depth[i] - static_cast<int>(Popped(i)) : -1;
    }
}

// Backwards: which locals are read before they are written, and where the bottom of the stack can become the result.
void Linker::FindLiveValues() {
    struct Live {
        Locals locals;
        bool bottom = false;
        bool operator==(const Live&) const = default;
    };
    std::vector<Live> atLabel(size + 1);
    atLabel[size].bottom = true;
    bottomLive.assign(size + 2, 0);
    bottomLive[size] = 1;
    for (bool changed = true; changed;) {
        changed = false;
        Live live = atLabel[size];
        for (int i = size - 1; i >= 0; --i) {
            if (depth[i] < 0) {
                live = {};
                continue;
            }
            if (!FallsThrough(i)) live = {};
            if (target[i] >= 0) {
                live.locals |= atLabel[target[i]].locals;
                live.bottom |= atLabel[target[i]].bottom;
            }
            if (Written(i) == 0) live.bottom = false;
            const int n = code[i].opvalue;
            switch (code[i].opcode) {
                case Opcode::LoadLocal:
                    live.locals.set(n);
                    break;
                case Opcode::StoreLocal:
                case Opcode::StoreLocalAssign:
                    live.locals.reset(n);
                    break;
                default:
                    break;
            }
            bottomLive[i] = live.bottom;
            if (!(atLabel[i] == live)) {
                changed |= label[i];
                atLabel[i] = live;
            }
        }
    }
    readBeforeWritten = atLabel[0].locals;
}

bool Linker::AssignRegisters() {
    const int parameters = function.parameterCount;
    localRegisters.assign(ScriptContext::VariableValueLength, NoRegister);
    localRegisters[0] = static_cast<uint16_t>(parameters * 16);
    int next = parameters + 1;
    for (int i = 0; i < parameters; ++i) {
        if (code[i].opcode != Opcode::StoreLocal) continue;
        uint16_t& local = localRegisters[code[i].opvalue];
        if (local == NoRegister) local = static_cast<uint16_t>(i * 16);
    }
    bool lambda = false, thisStored = false;
    for (int i = 0; i < size; ++i) {
        lambda |= code[i].opcode == Opcode::NewLambadaFunction;
        if (OperandOf(code[i].opcode) != OperandKind::Local) continue;
        thisStored |= code[i].opvalue == 0 && code[i].opcode != Opcode::LoadLocal;
        uint16_t& local = localRegisters[code[i].opvalue];
        if (local == NoRegister) local = static_cast<uint16_t>(next++ * 16);
    }
    if (lambda && thisStored) return false;  // arrow functions get the `this` of the start

    out.ownCells.assign(function.internalCount, 0);
    for (const int32_t link : function.internals) out.ownCells[link & 0xFFFF] = -1;
    for (int32_t& cell : out.ownCells) {
        if (cell == 0) cell = next++ * 16;
    }
    if (keepsReceiver) receiverRegister = static_cast<uint16_t>(next++ * 16);
    temporaries = next * 16;
    // Above the deepest value a call places `this`, the function and, when it makes an object, one value more.
    const int registers = next + deepest + 4;
    if (registers > MostRegisters) return false;
    out.frameBytes = registers * 16;
    out.exactArguments = function.param ? -1 : parameters;
    return true;
}

}  // namespace Quelba::Linking

namespace Quelba {

std::unique_ptr<LinkedFunction> Link(ScriptContext& context) {
    auto linked = std::make_unique<LinkedFunction>(context);
    if (context.loaded.guest) return linked;  // its rules are the plain machine's
    if (!Linking::Linker(*linked).Run()) return std::make_unique<LinkedFunction>(context);
    linked->start = linked->code.data() + 1;
    return linked;
}

void DestroyLinked(LinkedFunction* linked) { delete linked; }

}  // namespace Quelba
