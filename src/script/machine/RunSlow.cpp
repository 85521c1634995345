// The less common cases of the fast machine's instructions.

#include "script/machine/FastMachine.h"

namespace Quelba::Fast {

// A whole divisor is first tried in integers: 3.0 becomes 3 and converts back to the same value,
// while 2.5 becomes 2, differs, and goes to fmod. IsWholeRemainder may still turn down the left
// side, and then fmod does the work as well.
double Remainder(double left, double right) {
    const int64_t whole = Truncated(right);
    if (double rest; static_cast<double>(whole) == right && IsWholeRemainder(left, whole, rest)) return rest;
    return std::fmod(left, right);
}

// Two operands of which neither is a number go to Operators, even if both could be read as one.
// The operands are read into l and r before the result is written, so `to` may be the same value
// as `left` or `right`.
#define SLOW(name, expression)                                                                        \
    [[gnu::noinline]] void name(ScriptValue& to, const ScriptValue& left, const ScriptValue& right) { \
        double l, r;                                                                                  \
        if ((IsNumber(left) || IsNumber(right)) && AsDouble(left, l) && AsDouble(right, r)) {         \
            PutNumber(to, expression);                                                                \
        } else {                                                                                      \
            to = Operators::name(left, right);                                                        \
        }                                                                                             \
    }

SLOW(Minus, l - r)

SLOW(Multiply, l* r)

SLOW(Divide, l / r)

SLOW(Modulo, Remainder(l, r))

#undef SLOW

void Plus(ScriptValue& to, const ScriptValue& left, const ScriptValue& right) {
    if (!left.IsString()) {
        double l, r;
        if ((IsNumber(left) || IsNumber(right)) && AsDouble(left, l) && AsDouble(right, r)) {
            PutNumber(to, l + r);
        } else {
            to = Operators::Plus(left, right);
        }
        return;
    }
    char digits[core::numberTextMax];
    // Stays 0 when the right side is text, and the code below tells the two cases apart by it: for
    // "a" + 5 the digits are "5" and the length is 1.
    size_t length = 0;
    if (right.valueType() == ScriptValue::doubleValueType) {
        length = core::WriteNumber(right.doubleValue(), digits);
    } else if (!right.IsString()) {
        to = Operators::Plus(left, right);
        return;
    }
    // Takes the text out of `owner` while it grows, so that the value does not count as a second
    // holder. Adopt takes over the count that the value had; a value without Counted had none, so
    // one is added. The destructor puts the text back even when Append throws, and writes the
    // pointer anew because Append may have exchanged it.
    struct Held {
        ScriptValue& owner;
        TextRef text;
        explicit Held(ScriptValue& owner) : owner(owner), text(TextRef::Adopt(&owner.stringValue())) {
            if (!(owner.word & ScriptValue::Counted)) text->Retain();
            owner.word = ScriptValue::nullValueType;
        }
        ~Held() {
            owner.word = ScriptValue::TextWord;
            owner.bits = std::bit_cast<uint64_t>(static_cast<HeapCell*>(text.Detach()));
        }
    };
    // Must come before `to` is touched: in a = b + a, `to` and `right` are the same value, and the
    // copy of `left` would overwrite the text still to be appended.
    const TextRef tail = length ? TextRef() : TextRef(&right.stringValue());
    if (&to != &left) to = left;
    const Held held(to);
    if (length) {
        ScriptText::Append(const_cast<TextRef&>(held.text), {digits, length});
    } else {
        ScriptText::Append(const_cast<TextRef&>(held.text), *tail);
    }
}

bool Equal(const ScriptValue& left, const ScriptValue& right) {
    // Instances without an equality operator of their own are equal just when they are the same
    // object, which needs no call. The left side alone decides which way is taken.
    if (Is(left, ClassMark::Instance) && !HasOwnEquality(left)) {
        return right.IsScriptObject() && left.Cell() == right.Cell();
    }
    return Operators::Equal(left, right);
}

// Looks a global up by name once and rewrites the instruction to use its slot. pc[1].operand first
// holds the index of the name in the strings and afterwards the slot, so the lookup has to come
// before the write.
int32_t ResolveGlobal(const Frame& frame, LinkedWord* pc, LinkedOp linked, Opcode original) {
    LoadedScript& loaded = frame.function->context.loaded;
    const int32_t slot = loaded.script.Global->GetIndex(loaded.strings[pc[1].operand].stringValue());
    pc->op = linked;
    pc[1].operand = slot;
    // The plain instruction behind this word gets the same slot, found through `places`, so both
    // forms of the code agree.
    frame.function->context.function.scriptInstructions[frame.function->places[pc - frame.function->code.data()]]
        .SetOpcode(original, slot);
    return slot;
}

// The nearest type that has the member wins. The limit of 100 steps ends the walk even if the
// prototypes form a ring. The pointer returned leads to the type's own member, not to a copy,
// which is why those who keep it also keep ScriptType::epoch.
const ScriptValue* FindInherited(const ScriptValue& prototype, const ScriptText* name) {
    ScriptType* type = prototype.Get<ScriptType>();
    for (int i = 0; type && i < 100; ++i) {
        if (const ScriptValue* member = type->FindMember(name)) return member;
        type = type->prototype.Get<ScriptType>();
    }
    return nullptr;
}

// Writes into the instruction what the next run needs to skip the lookup: the shape in pc[2], then
// either the offset of an own member in pc[3], or the inherited member there with the prototype
// and epoch it was found under in pc[4] and pc[5]. Own members are tried first because they hide
// inherited ones. On false the op is unchanged, and the caller must choose one.
bool Remember(LinkedWord* pc, const ScriptValue& object, LinkedOp own, LinkedOp inherited) {
    if (!Is(object, ClassMark::Instance)) return false;
    ScriptInstance& instance = Instance(object);
    if (!instance.shape->IsShared() || instance.shape == Shape::Elsewhere()) return false;
    const auto* name = pc[1].name;
    pc[2].pointer = instance.shape;
    const int slot = instance.shape->Find(name);
    if (slot >= 0) {
        // A distance in bytes rather than a slot number, which saves a multiplication at each
        // access: slot 3 is kept as 3 * sizeof(ScriptValue).
        pc[3].bits = slot * sizeof(ScriptValue);
        pc->op = own;
        return true;
    }
    const ScriptValue* member = FindInherited(instance.prototype, name);
    if (!member) return false;
    pc[3].value = member;
    pc[4].bits = instance.prototype.bits;
    pc[5].bits = ScriptType::epoch;
    pc->op = inherited;
    return true;
}

void GetMember(LinkedWord* pc, ScriptValue& to, const ScriptValue& object, Script& script) {
    auto* name = pc[1].name;
    // pc->c holds the op for an own member. Where nothing can be remembered the general op is set,
    // in place of a special one that did not fit this object.
    if (!Remember(pc, object, static_cast<LinkedOp>(pc->c), LinkedOp::GetInherited)) pc->op = LinkedOp::GetMember;
    to = object.GetValue(*name, script);
}

void SetMember(LinkedWord* pc, const ScriptValue& object, const ScriptValue& value) {
    auto* name = pc[1].name;
    // Set first, so that each early return below leaves the general op behind.
    pc->op = LinkedOp::SetMember;
    if (!Is(object, ClassMark::Instance) || !Instance(object).shape->IsShared()) return object.SetValue(*name, value);
    ScriptInstance& instance = Instance(object);
    const Shape* before = instance.shape;
    object.SetValue(*name, value);
    const int slot = instance.shape->Find(name);
    if (slot < 0 || !instance.shape->IsShared()) return;
    const bool map = instance.marks & ClassMark::Map;
    // A map that took on another shape through the write is not remembered; SetEntry is just for
    // entries that were already there.
    if (instance.shape != before && map) return;
    // The shapes before and after the write are both kept. If x is added to an object that has
    // only a, they differ and the op becomes SetNew; if x was there already they are the same, and
    // it becomes SetOwn, or SetEntry for a map.
    pc[2].pointer = before;
    pc[3].bits = slot * sizeof(ScriptValue);
    pc[4].pointer = instance.shape;
    pc->op = instance.shape != before ? LinkedOp::SetNew : map ? LinkedOp::SetEntry : LinkedOp::SetOwn;
}

// Expects the name in words[0] and fills in shape and offset behind it. Just own members are
// remembered; for others the two words keep their old content and GetValue does the search.
ScriptValue ReadOperand(LinkedWord* words, const ScriptValue& object, Script& script) {
    auto* name = words[0].name;
    if (Is(object, ClassMark::Instance) && Instance(object).shape->IsShared()) {
        const int slot = Instance(object).shape->Find(name);
        if (slot >= 0) {
            words[1].pointer = Instance(object).shape;
            words[2].bits = slot * sizeof(ScriptValue);
        }
    }
    return object.GetValue(*name, script);
}

void ComputeWithMembers(Frame& frame, LinkedWord* pc, Arithmetic operation, ScriptValue& to, const ScriptValue& left,
                        int leftWord, const ScriptValue& right, int rightWord) {
    Script& script = frame.function->context.loaded.script;
    const auto read = [&](const ScriptValue& operand, int word) {
        // An error is placed by the word before `next`, so this names the operand's own word: with
        // leftWord 1, next is pc + 2 and the place that of pc + 1. A word of 0 means that the
        // operand is the value itself and no member is read.
        frame.next = pc + word + 1;
        return word ? ReadOperand(pc + word, operand, script) : operand;
    };
    // Both are copies, and the left is read first: reading the right member may run code that
    // changes the left operand.
    const ScriptValue l = read(left, leftWord), r = read(right, rightWord);
    frame.next = pc + 1;
    operation(to, l, r);
}

void ChangeMember(Frame& frame, LinkedWord* pc, Arithmetic operation, const ScriptValue& object,
                  const ScriptValue& right, int storeWord) {
    // Text grows where it lies, since Plus gets the member as both target and left side and need
    // not copy it. pc[2] and pc[3] were filled by ReadOperand in an earlier run through
    // ComputeWithMembers below.
    if (operation == Plus && HasShape(object, pc[2])) {
        auto& member = Slot(object, pc[3]);
        if (member.IsString() && (right.IsString() || IsNumber(right))) {
            // The write goes past SetValue, so the change has to be counted here.
            ++Instance(object).changes;
            return Plus(member, member, right);
        }
    }
    ScriptValue result;
    ComputeWithMembers(frame, pc, operation, result, object, 1, right, 0);
    // An error in storing belongs to the word of the store, no longer to that of the operation.
    frame.next = pc + storeWord + 1;
    object.SetValue(*pc[1].name, result);
}

// The same for a value that is no object: its tag stands in the place of the shape.
static bool RememberBuiltIn(LinkedWord* pc, const ScriptValue& value, const Script& script) {
    if (!value.IsString() && !value.IsNumber() && !value.IsTrue() && !value.IsFalse()) return false;
    const ScriptValue& type = value.IsString()   ? script.TypeStringValue
                              : value.IsNumber() ? script.TypeNumberValue
                                                 : script.TypeBooleanValue;
    const ScriptValue* member = FindInherited(type, pc[1].name);
    if (!member) return false;
    // The tag is compared where an instance's shape would be. pc[4] stays unwritten, as there is
    // no prototype of the value's own to compare.
    pc[2].bits = value.valueType();
    pc[3].value = member;
    pc[5].bits = ScriptType::epoch;
    pc->op = LinkedOp::CallBuiltIn;
    return true;
}

// The value itself comes from GetValue in each case; what is remembered here serves the next run
// of the instruction.
void FindCallee(LinkedWord* pc, ScriptValue& to, const ScriptValue& object, Script& script) {
    if (!Remember(pc, object, LinkedOp::CallOwn, LinkedOp::CallInherited) && !RememberBuiltIn(pc, object, script)) {
        pc->op = LinkedOp::CallMember;
    }
    to = object.GetValue(*pc[1].name, script);
}

// Expects `count` arguments in the window with the receiver behind them, and brings them into the
// form the linked code wants: exactly its parameters, then the receiver. On null the window is
// untouched and the caller must take another way.
LinkedFunction* Prepare(ScriptScriptFunction& function, ScriptValue* window, int count) {
    ScriptContext& context = *function.context;
    if (!context.linked) context.linked.reset(Link(context).release());
    LinkedFunction* linked = context.linked.get();
    if (!linked->start || context.loaded.script.plain) return nullptr;
    function.linked = linked;
    function.entry = *linked;

    if (function.marks & ClassMark::Bound) {
        window[count] = static_cast<ScriptScriptBindFunction&>(function).bindObject;
    }
    const int wanted = context.function.parameterCount;
    HeapRef<ScriptArray> rest;
    // Gathered before anything moves. With 2 parameters and 4 arguments, window[1] to window[3] go
    // into the array; then the receiver goes from window[4] to window[2], which would have
    // destroyed the third argument.
    if (context.function.param) {
        rest = context.loaded.script.CreateArray();
        for (int i = wanted - 1; i < count; ++i) rest->Add(window[i]);
    }
    if (count != wanted) {
        // Taken out first because filling up may run over it: with 1 argument and 3 parameters it
        // lies in window[1], which is emptied along with window[2] before it goes to window[3].
        ScriptValue receiver = std::move(window[count]);
        for (int i = count; i < wanted; ++i) window[i] = ScriptValue();
        window[wanted] = std::move(receiver);
    }
    if (rest) window[wanted - 1] = rest;
    return linked;
}

void CallOther(const ScriptValue& callee, ScriptValue* window, int count) {
    if (Is(callee, ClassMark::HandleFunction) && !Is(callee, ClassMark::Bound | ClassMark::Guest)) {
        auto& function = static_cast<ScriptHandleFunction&>(callee.scriptValue());
        // Keeps the function alive during its own call, even if the script drops its last other
        // reference meanwhile.
        const HeapRef<ScriptHandleFunction> held = &function;
        try {
            const ScriptHandleFunction::Nesting nesting;
            window[0] = function.handle->Call(window[count], window, count);
            return;
        } catch (const std::exception& error) {
            function.RaiseCallError(error);
        }
    }
    const ScriptValue held = callee;  // the place where it lies may change meanwhile
    window[0] = held.Call(window[count], window, count);
}

bool NextItem(ScriptHandleFunction& function) {
    const HeapRef<ScriptHandleFunction> held = &function;
    try {
        // The cast is unchecked: the caller must have made sure that the handle is a PairsStep.
        return static_cast<PairsStep*>(function.handle)->Next();
    } catch (const std::exception& error) {
        function.RaiseCallError(error);
    }
}

// Lays the arguments out flat in a vector of its own: f(1, ...[2, 3]) passes three. A spread value
// that is no array goes in as a single argument. The limit is checked before each insertion, so a
// huge array is refused without being copied.
void CallSpread(ScriptValue* window, CallDescriptor call, const ScriptValue& callee, const ScriptValue& receiver) {
    std::vector<ScriptValue> arguments;
    for (int64_t i = 0; i < call.Count(); ++i) {
        const ScriptArray* spread = call.IsSpread(i) ? window[i].Get<ScriptArray>() : nullptr;
        const ScriptValue* first = spread ? spread->items : &window[i];
        const size_t count = spread ? spread->length : 1;
        if (arguments.size() + count > ScriptContext::ParameterLength) throw IndexException();
        arguments.insert(arguments.end(), first, first + count);
    }
    const ScriptValue function = callee;
    window[0] = function.Call(receiver, arguments.data(), static_cast<int>(arguments.size()));
}

// Picks the op that does the work of this word and the next in one step. GetOneOuter means that
// the two cannot be joined, as when a member instruction follows but pc->c is 0.
LinkedOp JoinedWithNext(const LinkedWord* pc) {
    switch (pc[1].op) {
        case LinkedOp::GetOuter:
            return LinkedOp::GetTwoOuters;
        case LinkedOp::ReturnFirst:
            return LinkedOp::ReturnOuter;
#define X(name)                   \
    case LinkedOp::name##ToOuter: \
        return pc->c ? LinkedOp::name##OuterToOuter : LinkedOp::GetOneOuter;
            QUELBA_LINKED_MEMBERS(X)
#undef X
        default:
            return LinkedOp::GetOneOuter;
    }
}

// An offset of zero or more leads to a register of this frame that holds the cell; a negative one
// means that the closure brought the cell, under the same number.
static InternalValue& CellOf(const Frame& frame, size_t number) {
    const int32_t own = frame.function->ownCells[number];
    return own < 0 ? *frame.cells[number] : CellIn(*reinterpret_cast<const ScriptValue*>(frame.base + own));
}

void NewClosure(const Frame& frame, int32_t index, ScriptValue& to, const ScriptValue* boundTo) {
    ScriptContext& made = frame.function->context.loaded.functions[index];
    ScriptScriptFunction* const closure =
        boundTo ? new ScriptScriptBindFunction(made, *boundTo) : new ScriptScriptFunction(made);
    // The upper 16 bits number the cell here, the lower 16 its place in the new closure:
    // 0x00020001 makes cell 2 of this frame cell 1 of the closure. Both then share the variable.
    for (const int32_t link : made.function.internals) closure->cells[link & 0xFFFF] = &CellOf(frame, link >> 16);
    // Code not linked yet is left to Prepare, which fills in the same two fields at the first
    // call.
    if (made.linked && made.linked->start) {
        closure->linked = made.linked.get();
        closure->entry = *closure->linked;
    }
    to = closure;
}

std::vector<HeapRef<InternalValue>> Cells(const Frame& frame) {
    std::vector<HeapRef<InternalValue>> cells;
    for (size_t i = 0; i < frame.function->ownCells.size(); ++i) cells.emplace_back(&CellOf(frame, i));
    return cells;
}

void NewArray(Script& script, ScriptValue* values, int count) {
    HeapRef<ScriptArray> array = script.CreateArray();
    // The capacity shows in walks: it is that of an array which grew by one at a time.
    if (count) array->EnsureCapacity(static_cast<int32_t>(std::bit_ceil(static_cast<uint32_t>(count))));
    // The places behind the array's length hold no values yet, so they are constructed, not
    // assigned. values[0] is both the first element and the home of the result, and so is written
    // last.
    for (int i = 0; i < count; ++i) new (array->items + i) ScriptValue(std::move(values[i]));
    array->length = count;
    values[0] = array;
}

void NewMap(Script& script, ScriptValue* values, int count, bool textKeys) {
    HeapRef<ScriptMap> map = script.CreateMap();
    for (int i = 0; i < count; ++i) {
        // The keys lie behind all the values: with a count of 3, the key of values[1] is
        // values[4].
        const ScriptValue& key = values[count + i];
        if (!textKeys) {
            map->SetValue(key.Value(), values[i]);
        } else if (key.IsString()) {
            map->SetValue(key.stringValue(), values[i]);
        } else {
            throw HostException("Value cannot be null.");
        }
    }
    values[0] = map;
}

void NewRecord(Script& script, LinkedWord* pc, ScriptValue* values, int count) {
    const HeapRef<ScriptMap> map = new ScriptMap(script);
    if (auto* shape = pc[1].shape) {
        map->Fill(*shape, values, count);
        values[0] = map;
        return;
    }
    for (int i = 0; i < count; ++i) {
        map->SetValue(*pc[2 + i].name, values[i]);
    }
    // Later runs fill the record in one go by this shape. The counts must agree, since a name that
    // occurs twice gives fewer members than values, and Fill could not match them by position.
    if (map->IsRecord() && map->shape->IsShared() && map->shape->Count() == count) pc[1].pointer = map->shape;
    values[0] = map;
}

void NewCell(ScriptValue& to) {
    HeapCell* const cell = new InternalValue;
    // Put stores the bare pointer, so the count that the register holds is added here.
    cell->Retain();
    Put(to, ScriptValue::ObjectWord, std::bit_cast<uint64_t>(cell));
}

void ComputeWithIndex(Frame& frame, LinkedWord* pc, Arithmetic operation, ScriptValue& to, const ScriptValue& object,
                      const ScriptValue& key, const ScriptValue* left, const ScriptValue* right) {
    const LinkedFunction& function = *frame.function;
    const int32_t place = function.places[pc + 1 - function.code.data()];
    const bool kept = function.context.function.scriptInstructions[place].opcode == Opcode::LoadValueObjectDup;
    const ScriptValue* const entry = EntryOf(object, key);
    // A copy, since the operation may run script code that changes or empties the container.
    const ScriptValue element = entry ? *entry
                                      : Operators::Member(object, key, function.context.loaded.script,
                                                          kept ? "LoadValueObjectDup" : "LoadValueObject");
    frame.next = pc + 1;
    if (left) {
        operation(to, *left, element);
    } else if (right) {
        operation(to, element, *right);
    } else {
        operation(to, element, pc[1].number);
    }
}

void ChangeElement(Frame& frame, LinkedWord* pc, Arithmetic operation, const ScriptValue& object,
                   const ScriptValue& key, const ScriptValue* right) {
    ScriptValue result;
    ComputeWithIndex(frame, pc, operation, result, object, key, nullptr, right);
    // Storing has its place at pc + 2, two words behind the operation.
    frame.next = pc + 3;
    Operators::SetMember(object, key, result);
}

void ChangeCell(Arithmetic operation, ScriptValue& value, const ScriptValue& right) {
    // With the variable as both target and left side, Plus can lengthen its text without copying
    // it.
    if (value.IsString()) return operation(value, value, right);
    const ScriptValue left = value;  // its own operator may change the variable
    ScriptValue result;
    operation(result, left, right);
    value = result;
}

void ChangeCellByIndex(Frame& frame, LinkedWord* pc, Arithmetic operation, ScriptValue& value,
                       const ScriptValue& object, const ScriptValue& key) {
    uint32_t index;
    const ScriptValue* const element = Is(object, ClassMark::Array) && IsIndex(key, Array(object).length, index)
                                           ? Array(object).items + index
                                           : EntryOf(object, key);
    if (element) {
        frame.next = pc + 1;
        // The element is copied because changing the variable may free the container that it lies
        // in.
        return ChangeCell(operation, value, ScriptValue(*element));
    }
    const ScriptValue left = value;  // reading what is not there may run code that changes the variable
    ScriptValue result;
    ComputeWithIndex(frame, pc, operation, result, object, key, &left, nullptr);
    value = result;
}

bool HasOwnEquality(const ScriptValue& object) {
    struct Plain {
        const Shape* shape;
        uint64_t prototype;
        uint64_t epoch;
    };
    static Plain known[64];
    static ScriptText& name = *ScriptText::Intern(ScriptOperator::Equal).Detach();
    const ScriptInstance& instance = Instance(object);
    const Shape* const shape = instance.shape;
    // Picks one of 64 entries: a shape at 0x1040 and prototype bits 0x2020 give 0x82 ^ 0x101 =
    // 0x183, and % 64 makes that entry 3. Two pairs may meet in one entry; the later one then
    // replaces the earlier, and as all three fields are compared, that costs a new search but
    // gives no wrong answer.
    Plain& plain = known[(std::bit_cast<size_t>(shape) >> 5 ^ instance.prototype.bits >> 5) % 64];
    if (plain.shape == shape && plain.prototype == instance.prototype.bits && plain.epoch == ScriptType::epoch)
        return false;
    // True is the cautious answer: Equal then goes through Operators, which copes with either
    // case. So an object whose members cannot be told from its shape counts as having its own
    // equality.
    if (!shape->IsShared() || shape == Shape::Elsewhere() || shape->Find(&name) >= 0) return true;
    ScriptType* type = instance.prototype.Get<ScriptType>();
    for (int i = 0; type && i < 100; ++i, type = type->prototype.Get<ScriptType>()) {
        if (type->FindMember(&name)) return true;
        // Just a chain that reaches a root without finding the operator is remembered. One that
        // ends earlier, or takes more than 100 steps, falls through to true.
        if (!type->IsRoot()) continue;
        plain = {shape, instance.prototype.bits, ScriptType::epoch};
        return false;
    }
    return true;
}

}  // namespace Quelba::Fast
