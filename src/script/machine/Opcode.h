#pragma once

#include <cstdint>
#include <string_view>

// The instruction set of the stack machine. The compiler, the machines, the listing and the tests all read this one
// table. The numbers lie in compiled files and must never change.
//
// An instruction has one operand, n below. Columns:
//   name, number, values popped, values pushed, meaning of the operand (OperandKind), what it does
// T is the value on top of the stack, T-1 the one below it. For the two Unfold calls n in the "popped" column is the
// number of arguments in the call descriptor (see CallDescriptor), not the operand itself.
#define QUELBA_INSTRUCTIONS(X)                                                                                      \
    X(LoadConstNull, 2, 0, 1, None, "push null")                                                                    \
    X(LoadConstDouble, 3, 0, 1, Double, "push a double constant")                                                   \
    X(LoadConstLong, 4, 0, 1, Long, "push a 64-bit integer constant")                                               \
    X(LoadConstString, 5, 0, 1, String, "push a string constant")                                                   \
    X(LoadConstFalse, 6, 0, 1, None, "push false")                                                                  \
    X(LoadConstTrue, 7, 0, 1, None, "push true")                                                                    \
    X(LoadLocal, 8, 0, 1, Local, "push a local")                                                                    \
    X(LoadInternal, 9, 0, 1, Internal, "push the value of a captured cell")                                         \
    X(LoadGlobal, 10, 0, 1, Global, "push a global by slot; only LoadGlobalString turns into it")                   \
    X(LoadGlobalString, 11, 0, 1, String, "push a global by name, then become LoadGlobal")                          \
    X(LoadFunction, 12, 0, 0, None, "no effect")                                                                    \
    X(LoadValue, 13, 1, 1, Key, "T becomes its member at the integer key n; the old T is the receiver")             \
    X(LoadValueString, 14, 1, 1, String, "T becomes its member of that name; the old T is the receiver")            \
    X(LoadValueObject, 15, 2, 1, None, "the member of T-1 at the key T; T-1 is the receiver")                       \
    X(LoadValueObjectDup, 16, 2, 3, None, "as LoadValueObject, but object and key stay below the member")           \
    X(CopyStackTop, 17, 0, 1, None, "push a copy of T")                                                             \
    X(CopyStackTopIndex, 18, 0, 1, Depth, "push a copy of T-n")                                                     \
    X(NewFunction, 21, 0, 1, Function, "push a closure over the current cells")                                     \
    X(NewLambadaFunction, 22, 0, 1, Function, "push a closure bound to this activation's `this`")                   \
    X(NewArray, 23, n, 1, Count, "n values become an array, in push order")                                         \
    X(NewMap, 24, 2 * n, 1, Count, "n values and above them n string keys become a map")                            \
    X(NewMapObject, 25, 2 * n, 1, Count, "n values and above them n keys of any kind become a map")                 \
    X(NewType, 26, 0, 1, Class, "push a new class")                                                                 \
    X(NewTypeParent, 27, 0, 0, None, "no effect")                                                                   \
    X(StoreLocalAssign, 30, 1, 1, Local, "local := T, T stays")                                                     \
    X(StoreInternalAssign, 31, 1, 1, Internal, "cell := T, T stays")                                                \
    X(StoreValueStringAssign, 32, 2, 1, String, "member of T-1 of that name := T, only the value stays")            \
    X(StoreValueObjectAssign, 33, 3, 1, None, "member of T-2 at the key T-1 := T, only the value stays")            \
    X(StoreGlobalAssign, 34, 1, 1, Global, "global slot := T, T stays; only StoreGlobalStringAssign turns into it") \
    X(StoreGlobalStringAssign, 35, 1, 1, String, "global by name := T, T stays, then become StoreGlobalAssign")     \
    X(StoreValueAssign, 36, 2, 1, Key, "member of T-1 at the integer key n := T, only the value stays")             \
    X(StoreLocal, 37, 1, 0, Local, "pop T into a local")                                                            \
    X(StoreInternal, 38, 1, 0, Internal, "pop T into a cell")                                                       \
    X(StoreGlobal, 39, 1, 0, Global, "pop T into a global slot; only StoreGlobalString turns into it")              \
    X(StoreGlobalString, 40, 1, 0, String, "pop T into a global by name, then become StoreGlobal")                  \
    X(StoreValueString, 41, 2, 0, String, "member of T-1 of that name := T, both popped")                           \
    X(Plus, 44, 2, 1, None, "T-1 + T, also joins texts")                                                            \
    X(Minus, 45, 2, 1, None, "T-1 - T")                                                                             \
    X(Multiply, 46, 2, 1, None, "T-1 * T")                                                                          \
    X(Divide, 47, 2, 1, None, "T-1 / T")                                                                            \
    X(Modulo, 48, 2, 1, None, "T-1 % T")                                                                            \
    X(InclusiveOr, 49, 2, 1, None, "T-1 | T")                                                                       \
    X(Combine, 50, 2, 1, None, "T-1 & T")                                                                           \
    X(XOR, 51, 2, 1, None, "T-1 ^ T")                                                                               \
    X(Shr, 52, 2, 1, None, "T-1 >> T")                                                                              \
    X(Shi, 53, 2, 1, None, "T-1 << T")                                                                              \
    X(FlagNot, 54, 1, 1, None, "!T")                                                                                \
    X(FlagMinus, 55, 1, 1, None, "-T")                                                                              \
    X(FlagNegative, 56, 1, 1, None, "~T")                                                                           \
    X(Greater, 59, 2, 1, None, "T-1 > T")                                                                           \
    X(GreaterOrEqual, 60, 2, 1, None, "T-1 >= T")                                                                   \
    X(Less, 61, 2, 1, None, "T-1 < T")                                                                              \
    X(LessOrEqual, 62, 2, 1, None, "T-1 <= T")                                                                      \
    X(Equal, 63, 2, 1, None, "T-1 == T")                                                                            \
    X(NotEqual, 64, 2, 1, None, "T-1 != T")                                                                         \
    X(And, 65, 0, 0, None, "no effect")                                                                             \
    X(Or, 66, 0, 0, None, "no effect")                                                                              \
    X(Jump, 69, 0, 0, Target, "go on at n")                                                                         \
    X(Pop, 70, 1, 0, None, "pop T")                                                                                 \
    X(PopNumber, 71, n, 0, Count, "pop n values")                                                                   \
    X(FalseTo, 72, 1, 0, Target, "pop T; go on at n when it was null or false")                                     \
    X(TrueTo, 73, 1, 0, Target, "pop T; go on at n when it was neither null nor false")                             \
    X(FalseLoadFalse, 74, 1, 0, Target, "when T is false keep it and go on at n, else pop it")                      \
    X(TrueLoadTrue, 75, 1, 0, Target, "when T is true keep it and go on at n, else pop it")                         \
    X(CallEach, 76, 2, 3, None, "call T with `this` = T-1; both stay, the result is pushed")                        \
    X(Call, 77, n + 1, 1, Count, "call T with the n arguments below it, `this` is null")                            \
    X(CallVi, 78, n + 1, 1, Count, "as Call, `this` is the receiver")                                               \
    X(CallUnfold, 79, n + 1, 1, Descriptor, "as Call, arguments marked in the descriptor are spread")               \
    X(CallViUnfold, 80, n + 1, 1, Descriptor, "as CallUnfold, `this` is the receiver")                              \
    X(RetNone, 81, 0, 0, None, "return null")                                                                       \
    X(Ret, 82, 1, 0, None, "return T")

// Frames of the groups. They do nothing when they turn up in code.
// clang-format off
#define QUELBA_MARKERS(X)                 \
    X(None, 0)                            \
    X(LoadBegin, 1)     X(LoadEnd, 19)    \
    X(NewBegin, 20)     X(NewEnd, 28)     \
    X(StoreBegin, 29)   X(StoreEnd, 42)   \
    X(ComputeBegin, 43) X(ComputeEnd, 57) \
    X(CompareBegin, 58) X(CompareEnd, 67) \
    X(JumpBegin, 68)    X(JumpEnd, 83)
// clang-format on

namespace Quelba {

// An instruction read from a file may hold any 8-bit number; those without a name do nothing, like the markers.
enum class Opcode : uint8_t {
#define X(name, number, ...) name = number,
    QUELBA_MARKERS(X) QUELBA_INSTRUCTIONS(X)
#undef X
};

enum class OpcodeType : uint8_t { None = 0, Load = 1, New = 2, Store = 3, Compute = 4, Compare = 5, Jump = 6 };

// What an operand counts or points into.
enum class OperandKind : uint8_t {
    None,        // not read
    Double,      // index into the double constants
    Long,        // index into the 64-bit integer constants
    String,      // index into the string constants
    Local,       // local slot
    Internal,    // cell of the running function
    Global,      // slot of the global table
    Key,         // integer key of a member
    Depth,       // distance below the top of the stack
    Function,    // index into the compiled functions
    Class,       // index into the compiled classes
    Count,       // number of values
    Target,      // index of an instruction of the same function
    Descriptor,  // index into the 64-bit integer constants, where a call descriptor lies
};

constexpr OpcodeType GroupOf(Opcode opcode) {
    const auto number = static_cast<uint8_t>(opcode);
    if (number >= 2 && number <= 18) return OpcodeType::Load;
    if (number >= 21 && number <= 27) return OpcodeType::New;
    if (number >= 30 && number <= 41) return OpcodeType::Store;
    if (number >= 44 && number <= 56) return OpcodeType::Compute;
    if (number >= 59 && number <= 66) return OpcodeType::Compare;
    if (number >= 69 && number <= 82) return OpcodeType::Jump;
    return OpcodeType::None;
}

constexpr OperandKind OperandOf(Opcode opcode) {
    switch (opcode) {
#define X(name, number, pops, pushes, operand, text) \
    case Opcode::name:                               \
        return OperandKind::operand;
        QUELBA_INSTRUCTIONS(X)
#undef X
        default:
            return OperandKind::None;
    }
}

// Values taken from the stack. n is the operand, or the descriptor's argument count for the two Unfold calls.
constexpr int64_t PopsOf(Opcode opcode, [[maybe_unused]] int64_t n) {
    switch (opcode) {
#define X(name, number, pops, pushes, operand, text) \
    case Opcode::name:                               \
        return pops;
        QUELBA_INSTRUCTIONS(X)
#undef X
        default:
            return 0;
    }
}

constexpr int PushesOf(Opcode opcode) {
    switch (opcode) {
#define X(name, number, pops, pushes, operand, text) \
    case Opcode::name:                               \
        return pushes;
        QUELBA_INSTRUCTIONS(X)
#undef X
        default:
            return 0;
    }
}

constexpr std::string_view NameOf(Opcode opcode) {
    switch (opcode) {
#define X(name, ...)   \
    case Opcode::name: \
        return #name;
        QUELBA_MARKERS(X)
        QUELBA_INSTRUCTIONS(X)
#undef X
        default:
            return "?";
    }
}

// The 64-bit constant behind CallUnfold and CallViUnfold: the number of arguments written at the call from bit 8 up,
// and in the low 8 bits a mask of the arguments that are spread.
struct CallDescriptor {
    int64_t bits = 0;

    constexpr int64_t Count() const { return bits >> 8; }
    constexpr bool IsSpread(int64_t argument) const { return argument < 8 && ((bits >> argument) & 1) != 0; }
    static constexpr int MostSpreadable = 8;
};

}  // namespace Quelba
