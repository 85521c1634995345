#pragma once

#include <cmath>
#include <deque>
#include <memory>
#include <vector>

#include "script/machine/ScriptContext.h"

// The code of the fast machine.
//
// On its first call a function is translated from stack code to register code. Its registers are a window of one large
// array of values:
//
//     parameters | `this` | other locals | own captured cells | temporaries
//
// A temporary stands for one place of the operand stack. Arguments are computed in the caller's temporaries, which then
// are the callee's first registers: a call copies nothing, and the result comes back where the first argument was.
//
// An instruction is one word with an opcode and up to three registers, as byte offsets into the window, and then some
// words with constants, jump targets and what the instruction remembers from its last run. For each word there is the
// number of the stack instruction that it stands for, because error texts name that.
namespace Quelba {

class Shape;

// Arithmetic that has forms of its own for members, elements and captured variables; and the comparisons.
#define QUELBA_LINKED_MEMBERS(X) X(Add) X(Subtract) X(Multiply) X(Divide)
#define QUELBA_LINKED_ORDER(X) X(Less) X(LessOrEqual) X(Greater) X(GreaterOrEqual)

// clang-format off
#define QUELBA_LINKED_ARITHMETIC(X, op)                                                                          \
    X(op, 1)                    /* a = b op c */                                                                 \
    X(op##Number, 2)            /* a = b op number */                                                            \
    X(Number##op, 2)            /* a = number op b */

// For each member three words: its name, the shape in which it was found last, and the slot there.
#define QUELBA_LINKED_JOINED(X, op)                                                                              \
    QUELBA_LINKED_ARITHMETIC(X, op)                                                                              \
    X(op##RegisterMember, 4)    /* a = b op c.name */                                                            \
    X(op##MemberRegister, 4)    /* a = b.name op c */                                                            \
    X(op##MemberNumber, 5)      /* a = b.name op number */                                                       \
    X(op##MemberMember, 7)      /* a = b.name op c.name */                                                       \
    X(op##MembersToMember, 7)   /* the same, and the work of the SetMember behind it, which takes the result */  \
    X(op##ToMember, 5)          /* b.name = b.name op c */                                                       \
    X(op##NumberToMember, 6)    /* b.name = b.name op number */                                                  \
    X(op##RegisterIndex, 2)     /* a = b op c[register in the second word] */                                    \
    X(op##IndexRegister, 2)     /* a = b[register in the second word] op c */                                    \
    X(op##IndexNumber, 2)       /* a = b[c] op number */                                                         \
    X(op##ToIndex, 3)           /* a[b] = a[b] op c */                                                           \
    X(op##NumberToIndex, 3)     /* a[b] = a[b] op number */                                                      \
    X(op##ToCell, 1)            /* the cell in a = its value op b */                                             \
    X(op##NumberToCell, 2)      /* the cell in a = its value op number */                                        \
    X(op##ToOuter, 1)           /* the same with the closure's cell number a */                                  \
    X(op##NumberToOuter, 2)                                                                                      \
    X(op##IndexToCell, 2)       /* the cell in a = its value op b[c] */                                          \
    X(op##IndexToOuter, 2)                                                                                       \
    X(op##OuterToOuter, 1)      /* GetOuter, and the work of the ToOuter behind it, which takes the value */

#define QUELBA_LINKED_COMPARISON(X, op)                                                                          \
    X(op, 1)                    /* a = b op c */                                                                 \
    X(JumpIf##op, 2)            /* when a op b */                                                                \
    X(JumpUnless##op, 2)                                                                                         \
    X(LoopIf##op, 2)            /* a jump back, which gives way to cycle passes */                               \
    X(JumpIf##op##Number, 3)    /* when a op number */                                                           \
    X(JumpUnless##op##Number, 3)                                                                                 \
    X(LoopIf##op##Number, 3)
// clang-format on

// All instructions. The columns: name, words.
#define QUELBA_LINKED(X)                                                                                  \
    X(Move, 1)         /* a = b */                                                                        \
    X(Take, 1)         /* a = b, b = null */                                                              \
    X(LoadNumber, 2)   /* a = double, with its hint */                                                    \
    X(LoadConstant, 2) /* a = *value */                                                                   \
    X(LoadNull, 1)                                                                                        \
    X(LoadTrue, 1)                                                                                        \
    X(LoadFalse, 1)                                                                                       \
    X(NewCell, 1)    /* a = a new cell */                                                                 \
    X(KeepInCell, 1) /* a = a new cell with the value of b */                                             \
    X(GetCell, 1)    /* a = value of the cell in b */                                                     \
    X(SetCell, 1)    /* value of the cell in a = b */                                                     \
    X(GetOuter, 1)   /* a = value of the closure's cell number b; becomes GetOneOuter, or one of the      \
                        next two, or, with c = 1, an OuterToOuter */                                      \
    X(GetOneOuter, 1)                                                                                     \
    X(GetTwoOuters, 1)    /* the same, and the work of the GetOuter behind it */                          \
    X(ReturnOuter, 1)     /* the same, and the work of the ReturnFirst behind it */                       \
    X(SetOuter, 1)        /* value of the closure's cell number a = b */                                  \
    X(GetGlobalByName, 3) /* a = global; becomes GetGlobal */                                             \
    X(GetGlobal, 3)                                                                                       \
    X(SetGlobalByName, 3) /* global = a; becomes SetGlobal */                                             \
    X(SetGlobal, 3)                                                                                       \
    X(GetMember, 6)    /* a = member of b; becomes GetInherited, or the one of the others that c names */ \
    X(GetOwn, 6)       /* found in the object itself */                                                   \
    X(GetOwnOfOwn, 6)  /* the same, and the work of the GetOwn behind it: `a.b.c` */                      \
    X(CopyOwn, 6)      /* the same, and the work of the SetMember behind it: `a.x = b.y` */               \
    X(GetInherited, 6) /* found in a class */                                                             \
    X(SetMember, 5)    /* member of a = b; becomes one of the next three */                               \
    X(SetOwn, 5)       /* the object has it */                                                            \
    X(SetEntry, 5)     /* the map has it */                                                               \
    X(SetNew, 5)       /* it comes behind the others */                                                   \
    X(GetIndex, 1)     /* a = b[c] */                                                                     \
    X(GetEntry, 1)     /* the same, last time of a map with a text */                                     \
    X(GetIndexKept, 1) /* the same, with another name in errors */                                        \
    X(SetIndex, 1)     /* a[b] = c */                                                                     \
    X(SetEntryAt, 1)   /* the same, last time of a map with a text */                                     \
    X(NewClosure, 2)   /* a = closure of function number; b: bound to `this` */                           \
    X(NewClass, 2)     /* a = class number */                                                             \
    X(NewArray, 1)     /* a = array of the c registers from a on */                                       \
    X(NewMap, 1)       /* a = map of c values from a on, and then c keys; b: all keys are texts */        \
    X(Not, 1)                                                                                             \
    X(Unary, 2)  /* a = function(b) */                                                                    \
    X(Binary, 2) /* a = function(b, c) */                                                                 \
    X(Equal, 1)                                                                                           \
    X(NotEqual, 1)                                                                                        \
    X(Jump, 2)                                                                                            \
    X(Loop, 2)        /* a jump that gives way to cycle passes */                                         \
    X(Checkpoint, 1)  /* counts a step */                                                                 \
    X(JumpIfFalsy, 2) /* a is null or false */                                                            \
    X(JumpIfTruthy, 2)                                                                                    \
    X(JumpIfFalse, 2) /* a is false, not null */                                                          \
    X(JumpIfTrue, 2)                                                                                      \
    X(JumpIfEqual, 2)                                                                                     \
    X(JumpIfNotEqual, 2)                                                                                  \
    X(JumpIfEqualConstant, 3)                                                                             \
    X(JumpIfNotEqualConstant, 3)                                                                          \
    X(ForLoop, 3) /* a = c + a; jump while b >= a. Words stand for the sum, the jump, the comparison */   \
    X(JumpIfNull, 2)                                                                                      \
    X(JumpIfNotNull, 2)                                                                                   \
    X(JumpIfEqualNumber, 3)                                                                               \
    X(JumpIfNotEqualNumber, 3)                                                                            \
    X(AddWhole, 2) /* AddNumber, whose number is also in c: keeps a hint */                               \
    X(SubtractWhole, 2)                                                                                   \
    X(ModuloWhole, 3) /* a = b % a positive integer; the last word serves to divide */                    \
    X(EachStep, 3)    /* the step a of `pairs`: jumps when there is no further item, or over the call */  \
    X(NewRecord, 2)   /* a = map of c values from a on; the shape, and then the names in c words */       \
    X(CallValue, 1)   /* window a, function b, c arguments; `this` is null */                             \
    X(Call, 2)        /* the same with `this` from the register in the second word */                     \
    X(CallGlobalByName, 3)                                                                                \
    X(CallGlobal, 3) /* window a, c arguments */                                                          \
    X(CallMember, 7) /* window a, c arguments, the object behind them; becomes one of the next three */   \
    X(CallOwn, 7)                                                                                         \
    X(CallInherited, 7)                                                                                   \
    X(CallBuiltIn, 7) /* a method of a text, a number or a truth value */                                 \
    X(CallSpread, 2)  /* as Call; the second word has the call descriptor */                              \
    X(Return, 1)                                                                                          \
    X(ReturnFirst, 1) /* the result is in the first register already */                                   \
    X(ReturnNull, 1)                                                                                      \
    X(Exit, 1) /* back to C++ */                                                                          \
    QUELBA_LINKED_JOINED(X, Add)                                                                          \
    QUELBA_LINKED_JOINED(X, Subtract)                                                                     \
    QUELBA_LINKED_JOINED(X, Multiply)                                                                     \
    QUELBA_LINKED_JOINED(X, Divide)                                                                       \
    QUELBA_LINKED_ARITHMETIC(X, Modulo)                                                                   \
    QUELBA_LINKED_COMPARISON(X, Less)                                                                     \
    QUELBA_LINKED_COMPARISON(X, LessOrEqual)                                                              \
    QUELBA_LINKED_COMPARISON(X, Greater)                                                                  \
    QUELBA_LINKED_COMPARISON(X, GreaterOrEqual)

enum class LinkedOp : uint16_t {
#define X(name, words) name,
    QUELBA_LINKED(X)
#undef X
};

constexpr uint16_t NoRegister = 0xFFFF;

union LinkedWord {
    struct {
        LinkedOp op;
        uint16_t a, b, c;
    };
    struct {
        LinkedOp opAgain;
        uint16_t aAgain;
        uint32_t hint;  // see IndexHint
    };
    struct {
        int32_t front;    // free for a register
        int32_t operand;  // of the stack instruction: a name or a function
    };
    LinkedWord* target;  // of a jump
    double number;
    const ScriptValue* value;
    ScriptText* name;
    Shape* shape;
    const void* pointer;
    uint64_t bits;
};
static_assert(sizeof(LinkedWord) == 8);

// A double that is a whole number from 0 up may carry that number plus one in the upper half of its tag word. Loop
// counters do: counting on, and using one as an index, then needs no conversion.
inline uint32_t IndexHint(double number) {
    return !std::signbit(number) && number < INT32_MAX && static_cast<int32_t>(number) == number
               ? static_cast<uint32_t>(number) + 1
               : 0;
}

struct LinkedFunction : LinkedStart {
    explicit LinkedFunction(ScriptContext& context) : context(context) {}

    ScriptContext& context;
    std::vector<LinkedWord> code;
    std::vector<int32_t> places;        // by word: the number of the stack instruction
    std::vector<int32_t> ownCells;      // by cell: its register, or -1 for one that the closure brings
    std::deque<ScriptValue> constants;  // that the loaded script does not hold as values
};

// Translates the function, or leaves `start` null when it is no code that the compiler makes.
std::unique_ptr<LinkedFunction> Link(ScriptContext& context);

}  // namespace Quelba
