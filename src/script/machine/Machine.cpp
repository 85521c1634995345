// The plain machine: executes stack instructions one by one, exactly as the instruction table says (Opcode.h).
//
// An activation owns a frame, which is 128 locals and a stack of 256 values. Frames are made once, one for each of the
// 128 activations that can nest, and are empty again when an activation ends. That makes two rules of the language come
// by themselves: a local without a value is null, and the result of code that runs to its end without `return` is
// whatever this activation last placed at the bottom of its stack, or null.
//
// Nothing in the code is trusted, because compiled scripts can come from files: each operand is checked when its
// instruction runs.

#include <algorithm>

#include "script/Guest.h"
#include "script/Script.h"
#include "script/values/Array.h"
#include "script/values/Function.h"
#include "script/values/Map.h"
#include "script/values/Operators.h"

namespace Quelba {
namespace {

// Between activations each slot here is null; ~Activation restores that, and reading a local that
// was never written relies on it.
struct Frame {
    ScriptValue locals[ScriptContext::VariableValueLength];
    ScriptValue stack[ScriptContext::StackValueLength];
};

// The index is not checked here, so ExecutePlain compares the depth with the number of frames
// before it makes an Activation. The array never moves, so pointers into a frame stay valid while
// nested calls run.
Frame& FrameAt(int depth) {
    // Never freed: the last values of a process may be destroyed after everything static.
    static Frame* const frames = new Frame[ScriptContext::ValueCacheLength];
    return frames[depth];
}

// The index is signed and 64 bits wide, so an operand of -1 fails the first test instead of
// turning into a huge unsigned position.
template <class T>
T& At(std::vector<T>& table, int64_t index) {
    if (index < 0 || index >= static_cast<int64_t>(table.size())) throw IndexException();
    return table[index];
}

// One run of one function. ExecutePlain makes it, then calls MakeCells, BindArguments and Run once
// each, in that order; the destructor gives the frame back, also when one of them throws.
class Activation {
public:
    // The frame is chosen before the depth is raised: at depth 0 this activation gets frame 0, and
    // a call made from it gets frame 1. `startedWith` keeps the object apart from local 0, which a
    // store may overwrite.
    Activation(ScriptContext& context, const ScriptValue& thisObject)
        : context(context),
          loaded(context.loaded),
          script(loaded.script),
          guest(loaded.guest.get()),
          globals(*script.Global),
          code(context.function.scriptInstructions),
          frame(FrameAt(ScriptContext::depth)),
          startedWith(thisObject) {
        ++ScriptContext::depth;
        Local(0) = thisObject;
    }

    // Clears up to the highest slots used, not up to `top`, because popped values stay in their
    // slots. The depth falls last, so that an activation started while a value is destroyed would
    // get another frame.
    ~Activation() {
        for (int i = 0; i < localsUsed; ++i) frame.locals[i] = ScriptValue();
        for (int i = 0; i < stackUsed; ++i) frame.stack[i] = ScriptValue();
        --ScriptContext::depth;
    }

    // Cells that are handed in are shared with whoever gave them; a null entry, or no table at
    // all, gets a fresh cell. A table must have at least `internalCount` entries.
    void MakeCells(const HeapRef<InternalValue>* given) {
        const int32_t count = context.function.internalCount;
        for (int32_t i = 0; i < count; ++i) cells.push_back(given && given[i] ? given[i] : new InternalValue);
    }

    // The last parameter comes to lie at the bottom and the first on top: a function begins with one store for each.
    void BindArguments(const ScriptValue* args, int length) {
        // With three parameters, the last one collecting, and five arguments, the pushes are an
        // array of arguments 2 to 4, then argument 1, then argument 0.
        const int32_t count = context.function.parameterCount;
        for (int32_t i = count - 1; i >= 0; --i) {
            const bool collects = context.function.param && i == count - 1;
            Push(collects ? Collected(args, length, i) : Arg(args, length, i));
        }
    }

    // Runs until a return instruction or the end of the code. `returned` tells the two apart,
    // since a returned null must not be mistaken for code that ran out, whose result is slot 0 of
    // the stack, even if that value has been popped.
    ScriptValue Run() {
        size_t index = 0;
        try {
            Checkpoint();
            // A jump to the end of the code or beyond it stops the loop here, just as running off
            // the end does.
            while (next < code.size() && !returned) {
                index = next++;
                // This tests the position, not a count of steps: 40 instructions in a row ask at
                // 0, 16 and 32.
                if (guest && index % 16 == 0) Script::KeepTime();  // code without a loop may do much, too
                Step(code[index]);
            }
        } catch (...) {
            // `next` has already moved on, or may hold the target of a jump, so the place comes
            // from `index`.
            context.RethrowWithPlace(index);
        }
        return returned ? result : frame.stack[0];
    }

private:
    // --- Places

    ScriptValue& Local(int32_t slot) {
        // Reads raise the mark as well as writes. It must cover each slot that gets a value, or
        // the next activation at this depth would find that value in its locals.
        if (slot < 0 || slot >= ScriptContext::VariableValueLength) throw IndexException();
        localsUsed = std::max(localsUsed, slot + 1);
        return frame.locals[slot];
    }

    ScriptValue& Cell(int32_t index) { return At(cells, index)->value; }

    ScriptValue& Stack(int64_t index) {
        if (index < 0 || index >= ScriptContext::StackValueLength) throw IndexException();
        return frame.stack[index];
    }
    // Counted downwards: with `top` at 4, Top(1) is slot 3. On an empty stack `top` is -1, and
    // Stack throws.
    ScriptValue& Top(int64_t below = 0) { return Stack(top - below); }

    // The value is a copy of its own, so callers may pass Top() or a local even though the slot is
    // about to be overwritten. `top` rises only after Stack has accepted the slot, so a full stack
    // throws with `top` unchanged.
    void Push(ScriptValue value) {
        if (guest && Guest::IsForeign(value)) value = Guest::Own(value);
        Stack(top + 1) = std::move(value);
        ++top;
        stackUsed = std::max<int64_t>(stackUsed, top + 1);
    }
    // The argument is complete before `top` falls, so it may be computed from the very values that
    // are taken off. With `top` at 5 and a count of 2, the result lands in slot 4.
    void Replace(int count, ScriptValue value) {
        top -= count;
        Push(std::move(value));
    }
    // Only `top` moves; the values stay until they are overwritten or the activation ends, and Run
    // relies on this for slot 0. Falling below the bottom is noticed at the next access: with
    // `top` at -3, Push asks for slot -2 and throws.
    void Pop(int32_t count = 1) { top -= count; }

    // An object whose member is about to be set.
    const ScriptValue& ToChange(int64_t below) {
        if (guest) Guest::MayChange(Top(below));
        return Top(below);
    }

    // Where the topmost `count` values begin.
    const ScriptValue* Topmost(int64_t count) {
        // Both ends of the range are checked, which covers all between them: with `top` at 6 and a
        // count of 3, slots 6 and 4. A count of zero gives null, because an empty stack has no
        // slot to point to.
        if (count < 0) throw IndexException();
        if (count == 0) return nullptr;
        Stack(top);
        return &Stack(top - count + 1);
    }

    // --- Steps

    void Checkpoint() {
        // Run comes here at its start and JumpTo at each jump back, so neither recursion nor a
        // loop can go on without passing. Other threads set flags too, such as the watcher in
        // LongRuns.cpp.
        if (Heap::attention) script.Attend();
    }

    void JumpTo(int32_t target) {
        if (target < 0) throw IndexException();
        // `next` is already one past the jump, so a jump to itself counts as back: at position 7
        // `next` is 8, and target 7 is smaller.
        const bool back = static_cast<size_t>(target) < next;
        next = target;
        if (back) Checkpoint();
    }

    void Step(const ScriptInstruction& instruction);

    // A global keeps its slot, so from now on the running instruction goes there directly. Guests go by name.
    void Rewrite(Opcode bySlot, ScriptText& name) { code[next - 1].SetOpcode(bySlot, globals.GetIndex(name)); }
    // The rewriting comes after the lookup, so an instruction whose lookup throws keeps its name.
    // It changes the function's own code, so later activations use the slot as well.
    void LoadGlobal(ScriptText& name) {
        if (guest) return Push(guest->Read(name));
        Push(globals.GetValue(name));
        Rewrite(Opcode::LoadGlobal, name);
    }
    // Leaves the value on the stack; StoreGlobalString pops it afterwards. `bySlot` must therefore
    // be the opcode that treats the stack in the same way as the one it replaces.
    void StoreGlobal(Opcode bySlot, ScriptText& name) {
        if (guest) return guest->Write(name, Top());
        globals.SetValue(name, Top());
        Rewrite(bySlot, name);
    }

    using Binary = ScriptValue (*)(const ScriptValue&, const ScriptValue&);
    // The left operand was pushed first and lies below: for 7 - 2, Top(1) is 7. If the operation
    // throws, both are still on the stack.
    void Compute(Binary operation) { Replace(2, operation(Top(1), Top())); }
    using Comparison = bool (*)(const ScriptValue&, const ScriptValue&);
    // With `wanted` false the answer is turned round: for 3 and 4 Equal gives false, which equals
    // `wanted`, so NotEqual pushes true.
    void Compare(Comparison operation, bool wanted = true) { Replace(2, operation(Top(1), Top()) == wanted); }

    // With fewer arguments than `first` the loop does not run, and the parameter gets an empty
    // array rather than null.
    ScriptValue Collected(const ScriptValue* args, int length, int32_t first) {
        HeapRef<ScriptArray> rest = script.CreateArray();
        for (int32_t i = first; i < length; ++i) rest->Add(args[i]);
        return rest;
    }

    void MakeArray(int32_t count);
    void MakeMap(int32_t count, bool textKeys);
    void Call(int64_t count, const ScriptValue& thisObject);
    void CallUnfold(CallDescriptor call, const ScriptValue& thisObject);

    ScriptContext& context;
    LoadedScript& loaded;
    Script& script;
    Guest* const guest;
    ScriptGlobal& globals;
    std::vector<ScriptInstruction>& code;
    Frame& frame;
    const ScriptValue startedWith;
    // Each read of a member replaces it, so CallVi has to come before any further read. Being part
    // of the activation, it is not disturbed by the functions called from here.
    ScriptValue receiver;  // the object most recently read from
    std::vector<HeapRef<InternalValue>> cells;
    ScriptValue result;
    bool returned = false;
    // The instruction after the running one; Rewrite finds the running one at `next - 1`.
    size_t next = 0;
    int64_t top = -1;
    // One more than the highest local touched, as `stackUsed` is for the stack; the destructor
    // clears up to these marks.
    int localsUsed = 0;
    int64_t stackUsed = 0;
};

// The value pushed first becomes element 0. A negative count throws in Topmost, before an array is
// made.
void Activation::MakeArray(int32_t count) {
    const ScriptValue* elements = Topmost(count);
    HeapRef<ScriptArray> array = script.CreateArray();
    for (int32_t i = 0; i < count; ++i) array->Add(elements[i]);
    Replace(count, array);
}

void Activation::MakeMap(int32_t count, bool textKeys) {
    // All values lie below all keys: for two pairs the stack holds v0, v1, k0, k1. The doubling is
    // done in 64 bits, so that a huge count fails in Topmost instead of overflowing.
    const ScriptValue* values = Topmost(int64_t(count) * 2);
    const ScriptValue* keys = values + count;
    HeapRef<ScriptMap> map = script.CreateMap();
    for (int32_t i = 0; i < count; ++i) {
        if (!textKeys) {
            map->SetValue(keys[i].Value(), values[i]);
        } else if (keys[i].IsString()) {
            map->SetValue(keys[i].stringValue(), values[i]);
        } else {
            throw HostException("Value cannot be null.");
        }
    }
    Replace(count * 2, map);
}

// The arguments stay where they are during the call: nothing else uses this frame meanwhile.
void Activation::Call(int64_t count, const ScriptValue& thisObject) {
    // The function lies above its arguments. With arguments in slots 3 and 4 and the function in
    // 5, the result ends up in slot 3. The function is copied out, so it lives on whatever happens
    // to its slot.
    if (count > ScriptContext::ParameterLength) throw IndexException();
    const ScriptValue function = Top();
    --top;
    const ScriptValue* arguments = Topmost(count);
    top -= count;
    Push(function.Call(thisObject, arguments, static_cast<int>(count)));
}

// The descriptor counts the arguments as written and marks those to be spread. For 1 and a spread
// [2, 3] the count is 2, and the function gets 1, 2, 3. A marked value that is no array is passed
// as it is. The limit applies to the spread-out number and is tested before each insertion.
void Activation::CallUnfold(CallDescriptor call, const ScriptValue& thisObject) {
    const ScriptValue function = Top();
    --top;
    const ScriptValue* given = Topmost(call.Count());
    std::vector<ScriptValue> arguments;
    for (int64_t i = 0; i < call.Count(); ++i) {
        const ScriptArray* spread = call.IsSpread(i) ? given[i].Get<ScriptArray>() : nullptr;
        const ScriptValue* first = spread ? spread->items : &given[i];
        const size_t count = spread ? spread->length : 1;
        if (arguments.size() + count > ScriptContext::ParameterLength) throw IndexException();
        arguments.insert(arguments.end(), first, first + count);
    }
    top -= call.Count();
    Push(function.Call(thisObject, arguments.data(), static_cast<int>(arguments.size())));
}

void Activation::Step(const ScriptInstruction& instruction) {
    const int32_t n = instruction.opvalue;
    switch (instruction.opcode) {
        case Opcode::LoadConstNull:
            return Push({});
        case Opcode::LoadConstDouble:
            return Push(At(loaded.data.constDouble, n));
        case Opcode::LoadConstLong:
            return Push(At(loaded.data.constLong, n));
        case Opcode::LoadConstString:
            return Push(At(loaded.strings, n));
        case Opcode::LoadConstFalse:
            return Push(false);
        case Opcode::LoadConstTrue:
            return Push(true);
        case Opcode::LoadLocal:
            return Push(Local(n));
        case Opcode::LoadInternal:
            return Push(Cell(n));
        case Opcode::LoadGlobal:
            return Push(globals.GetValueByIndex(n));
        case Opcode::LoadGlobalString:
            return LoadGlobal(context.StringAt(n));
        case Opcode::LoadValue:
            // Kept before Replace overwrites the object's slot, for a CallVi that may follow.
            receiver = Top();
            return Replace(1, receiver.GetValueByIndex(n, script));
        case Opcode::LoadValueString:
            receiver = Top();
            return Replace(1, receiver.GetValue(context.StringAt(n), script));
        case Opcode::LoadValueObject:
            receiver = Top(1);
            return Replace(2, Operators::Member(receiver, Top(), script, "LoadValueObject"));
        // Object and key stay below the member, so that after a computation StoreValueObjectAssign
        // finds all three: object, key and new value.
        case Opcode::LoadValueObjectDup:
            receiver = Top(1);
            return Push(Operators::Member(receiver, Top(), script, "LoadValueObjectDup"));
        case Opcode::CopyStackTop:
            return Push(Top());
        case Opcode::CopyStackTopIndex:
            return Push(Top(n));

        case Opcode::NewFunction:
            return Push(context.MakeFunction(n, cells.data(), nullptr));
        case Opcode::NewLambadaFunction:
            // Passes on the object this activation started with, even if local 0 has changed
            // since; NewFunction passes none.
            return Push(context.MakeFunction(n, cells.data(), &startedWith));
        case Opcode::NewArray:
            return MakeArray(n);
        case Opcode::NewMap:
            return MakeMap(n, true);
        case Opcode::NewMapObject:
            return MakeMap(n, false);
        case Opcode::NewType:
            return Push(context.MakeClass(n, cells.data()));

        // The Assign forms leave the value on the stack as the result of the assignment; the plain
        // forms below take it off.
        case Opcode::StoreLocalAssign:
            Local(n) = Top();
            return;
        case Opcode::StoreInternalAssign:
            Cell(n) = Top();
            return;
        case Opcode::StoreValueStringAssign:
            ToChange(1).SetValue(context.StringAt(n), Top());
            return Replace(2, Top());
        case Opcode::StoreValueObjectAssign:
            Operators::SetMember(ToChange(2), Top(1), Top());
            return Replace(3, Top());
        case Opcode::StoreGlobalAssign:
            return globals.SetValueByIndex(n, Top());
        case Opcode::StoreGlobalStringAssign:
            return StoreGlobal(Opcode::StoreGlobalAssign, context.StringAt(n));
        case Opcode::StoreValueAssign:
            ToChange(1).SetValueByIndex(n, Top());
            return Replace(2, Top());
        case Opcode::StoreLocal:
            Local(n) = Top();
            return Pop();
        case Opcode::StoreInternal:
            Cell(n) = Top();
            return Pop();
        case Opcode::StoreGlobal:
            globals.SetValueByIndex(n, Top());
            return Pop();
        case Opcode::StoreGlobalString:
            StoreGlobal(Opcode::StoreGlobal, context.StringAt(n));
            return Pop();
        case Opcode::StoreValueString:
            ToChange(1).SetValue(context.StringAt(n), Top());
            return Pop(2);

        case Opcode::Plus:
            return Compute(Operators::Plus);
        case Opcode::Minus:
            return Compute(Operators::Minus);
        case Opcode::Multiply:
            return Compute(Operators::Multiply);
        case Opcode::Divide:
            return Compute(Operators::Divide);
        case Opcode::Modulo:
            return Compute(Operators::Modulo);
        case Opcode::InclusiveOr:
            return Compute(Operators::InclusiveOr);
        case Opcode::Combine:
            return Compute(Operators::Combine);
        case Opcode::XOR:
            return Compute(Operators::XOR);
        case Opcode::Shr:
            return Compute(Operators::Shr);
        case Opcode::Shi:
            return Compute(Operators::Shi);
        case Opcode::FlagNot:
            return Replace(1, Operators::FlagNot(Top()));
        case Opcode::FlagMinus:
            return Replace(1, Operators::FlagMinus(Top()));
        case Opcode::FlagNegative:
            return Replace(1, Operators::FlagNegative(Top()));

        case Opcode::Greater:
            return Compare(Operators::Greater);
        case Opcode::GreaterOrEqual:
            return Compare(Operators::GreaterOrEqual);
        case Opcode::Less:
            return Compare(Operators::Less);
        case Opcode::LessOrEqual:
            return Compare(Operators::LessOrEqual);
        case Opcode::Equal:
            return Compare(Operators::Equal);
        case Opcode::NotEqual:
            return Compare(Operators::Equal, false);

        case Opcode::Jump:
            return JumpTo(n);
        case Opcode::Pop:
            return Pop();
        case Opcode::PopNumber:
            return Pop(n);
        case Opcode::FalseTo:
        case Opcode::TrueTo: {
            // For TrueTo and a true value both sides are false, hence equal, and it jumps. The
            // value is popped before the jump, so both paths go on with the same stack.
            const bool jumps = Operators::IsFalse(Top()) == (instruction.opcode == Opcode::FalseTo);
            Pop();
            if (jumps) JumpTo(n);
            return;
        }
        case Opcode::FalseLoadFalse:
            // When it jumps, the tested value stays as the result of the whole expression;
            // otherwise it makes room for what the next instructions compute.
            return Top().IsFalse() ? JumpTo(n) : Pop();
        case Opcode::TrueLoadTrue:
            return Top().IsTrue() ? JumpTo(n) : Pop();
        case Opcode::CallEach:
            // Takes nothing off: with a value v below the function f, the stack becomes v, f,
            // result, ready for another round.
            return Push(Top().Call(Top(1)));
        case Opcode::Call:
            return Call(n, ScriptValue::Null);
        case Opcode::CallVi:
            return Call(n, receiver);
        case Opcode::CallUnfold:
            return CallUnfold({At(loaded.data.constLong, n)}, ScriptValue::Null);
        case Opcode::CallViUnfold:
            return CallUnfold({At(loaded.data.constLong, n)}, receiver);
        case Opcode::RetNone:
            // `result` is still null here, as only Ret sets it.
            returned = true;
            return;
        case Opcode::Ret:
            result = Top();
            returned = true;
            return;
        default:
            return;
    }
}

}  // namespace

ScriptValue ScriptContext::ExecutePlain(const ScriptValue& thisObject, const ScriptValue* args, int length,
                                        const HeapRef<InternalValue>* internalValues) {
    // Must come before the Activation is made, whose constructor takes the frame at this depth
    // without a check.
    if (depth >= ValueCacheLength) FailTooDeep();
    Activation activation(*this, thisObject);
    activation.MakeCells(internalValues);
    activation.BindArguments(args, length);
    return activation.Run();
}

}  // namespace Quelba
