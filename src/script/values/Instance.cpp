/*
 * Gives script instances their members, operators, texts and memory handling. A read starts at the
 * object and goes up its prototypes in ReadMember, while a write touches the object's own members
 * alone. Names live in a Shape and values in the slots beside it, value i belonging to name i, so
 * the two have to change together. Operators are found by the same read path as other members, and
 * ScriptObject answers when there is none.
 */
#include "script/values/Instance.h"

#include <cstring>

#include "script/Error.h"
#include "script/Guest.h"
#include "script/Script.h"
#include "script/values/Array.h"
#include "script/values/Convert.h"
#include "script/values/Function.h"
#include "script/values/Map.h"
#include "script/values/Members.h"
#include "script/values/Type.h"

namespace Quelba {

void FailEndlessChain() { throw ExecutionException("The chain of prototypes does not end"); }

// Each turn looks at one object and returns the first hit, so a nearer member hides one further
// up. A chain that leads back into itself uses up its prototypeChainMax turns and then throws.
ScriptValue ReadMember(ScriptObject& start, ScriptText& key) {
    // Instances and types keep their members under interned names, so null means that none of them
    // can have this one. Maps are asked all the same, since their entries may have keys that were
    // never interned.
    const ScriptText* name = ScriptText::FindInterned(key);
    ScriptObject* object = &start;
    for (int i = 0; i < prototypeChainMax; ++i) {
        const ScriptValue* found = nullptr;
        const ScriptValue* prototype = nullptr;
        if (object->marks & ClassMark::Instance) {
            auto& instance = static_cast<ScriptInstance&>(*object);
            // A map carries the Instance mark too, so this test has to come first: its entries may
            // lie outside the slots, where FindMember does not look.
            if (instance.marks & ClassMark::Map) {
                found = static_cast<ScriptMap&>(instance).FindText(key);
            } else if (name) {
                found = instance.FindMember(name);
            }
            prototype = &instance.prototype;
        } else if (object->marks & ClassMark::Type) {
            auto& type = static_cast<ScriptType&>(*object);
            found = name ? type.FindMember(name) : nullptr;
            // The root type ends the chain, and a name that it lacks as well reads as an empty
            // value.
            if (!found && type.IsRoot()) return {};
            prototype = &type.prototype;
        } else {
            if (Guest::IsForeignHere(object)) return {};  // a class may have such a parent
            return object->GetValue(key);
        }
        if (found) return *found;
        object = prototype->Get();
        if (!object) return prototype->GetValue(key);  // fails, naming what stands there instead of a prototype
    }
    FailEndlessChain();
}

// For callers that have already searched the object itself, as ScriptMap::GetValue has: the walk
// begins at the prototype.
ScriptValue ReadInherited(const ScriptValue& prototype, ScriptText& key) {
    ScriptObject* object = prototype.Get();
    return object ? ReadMember(*object, key) : prototype.GetValue(key);
}

namespace {

// The shape tells how many values to destroy, the capacity how many bytes to give back; slots
// beyond the count hold no values. Without slots nothing happens, and the shape is not dropped
// either.
inline void FreeMembers(Shape& shape, ScriptValue* slots, uint32_t capacity) {
    if (!slots) return;
    std::destroy_n(slots, shape.Count());
    Heap::Free(slots, capacity * sizeof(ScriptValue));
    shape.Drop();
}

// The function with which an object or its class defines the operator of that name, or null.
template <const std::string_view& name>
HeapRef<ScriptFunction> FindOperator(ScriptInstance& object) {
    // Each operator name has its own instantiation, so its text is interned at the first use and
    // then kept for good.
    static ScriptText& key = *ScriptText::Intern(name).Detach();
    // This read is virtual and goes up the prototypes, so an instance finds the operator of its
    // class, and an entry of a map can serve as one too.
    return object.GetValue(key).template Get<ScriptFunction>();
}

}  // namespace

ScriptInstance::~ScriptInstance() { FreeMembers(*shape, slots, slotCapacity); }

// --- Members

ScriptValue ScriptInstance::GetValue(ScriptText& key) { return ReadMember(*this, key); }

void ScriptInstance::SetValue(ScriptText& key, const ScriptValue& value) {
    // A foreign value is exchanged for what Guest::Own returns, and the write starts again with
    // that.
    if (Guest::IsForeignHere(value)) return SetValue(key, Guest::Own(value));
    TextRef name = ScriptText::Intern(key);
    // Only own members are sought. A name that just the prototype knows is added here and hides
    // the prototype's member from then on.
    if (ScriptValue* member = FindMember(name.Get())) {
        *member = value;
    } else {
        AddMember(*name, value);
    }
}

bool ScriptInstance::HasValue(ScriptText& key) {
    const ScriptText* name = ScriptText::FindInterned(key);
    return name && FindMember(name);
}

// The name must be interned and not yet a member. Room doubles from 3: the fourth member finds
// count 3 equal to capacity 3 and gets 6 slots, the seventh gets 12.
void ScriptInstance::AddMember(ScriptText& name, const ScriptValue& value) {
    const auto count = static_cast<uint32_t>(shape->Count());
    ScriptValue added = value;  // it may lie in the old slots
    if (count == slotCapacity) {
        const uint32_t newCapacity = slotCapacity ? slotCapacity * 2 : 3;
        auto* grown = static_cast<ScriptValue*>(Heap::Allocate(newCapacity * sizeof(ScriptValue)));
        if (slots) {
            // Values may be moved as bytes.
            std::memcpy(static_cast<void*>(grown), static_cast<void*>(slots), count * sizeof(ScriptValue));
            // Given back as mere memory: the values live on in the new block, so their destructors
            // must not run here.
            Heap::Free(slots, slotCapacity * sizeof(ScriptValue));
        }
        // Stored before the shape changes. Should With throw, the object owns the larger block and
        // still has just its old members.
        slots = grown;
        slotCapacity = newCapacity;
    }
    shape = shape->With(name);  // the last step that may fail
    new (slots + count) ScriptValue(std::move(added));
}

HeapRef<ScriptArray> ScriptInstance::GetKeys(Script& script) {
    HeapRef<ScriptArray> keys = new ScriptArray(script);
    for (int i = 0; i < MemberCount(); ++i) keys->Add(&MemberName(i));
    return keys;
}

// --- Operators. Those of a guest's object act for the guest, whoever uses them.

#define QUELBA_COMPARISON(Operation, name)                                                           \
    bool ScriptInstance::Operation(const ScriptValue& other) {                                       \
        const Guest::Turn turn(maker || marks & ClassMark::Guest);                                   \
        const auto function = FindOperator<ScriptOperator::name>(*this);                             \
        return function ? function->Call(this, &other, 1).IsTrue() : ScriptObject::Operation(other); \
    }
// The turn begins before the lookup and lasts until the return, so it covers finding the function
// as well as calling it. The instance is the function's this, the right operand its one parameter.
QUELBA_COMPARISON(Less, Less)
QUELBA_COMPARISON(LessOrEqual, LessOrEqual)
QUELBA_COMPARISON(Greater, Greater)
QUELBA_COMPARISON(GreaterOrEqual, GreaterOrEqual)
QUELBA_COMPARISON(Equals, Equal)
#undef QUELBA_COMPARISON

#define QUELBA_ARITHMETIC(Operation)                                                        \
    ScriptValue ScriptInstance::Operation(const ScriptValue& other) {                       \
        const Guest::Turn turn(maker || marks & ClassMark::Guest);                          \
        const auto function = FindOperator<ScriptOperator::Operation>(*this);               \
        return function ? function->Call(this, &other, 1) : ScriptObject::Operation(other); \
    }
QUELBA_ARITHMETIC(Plus)
QUELBA_ARITHMETIC(Minus)
QUELBA_ARITHMETIC(Multiply)
QUELBA_ARITHMETIC(Divide)
QUELBA_ARITHMETIC(Modulo)
QUELBA_ARITHMETIC(InclusiveOr)
QUELBA_ARITHMETIC(Combine)
QUELBA_ARITHMETIC(XOR)
QUELBA_ARITHMETIC(Shi)
QUELBA_ARITHMETIC(Shr)
#undef QUELBA_ARITHMETIC

ScriptValue ScriptInstance::Call(const ScriptValue& thisObject, const ScriptValue* parameters, int length) {
    const Guest::Turn turn(maker || marks & ClassMark::Guest);
    const auto function = FindOperator<ScriptOperator::Invoke>(*this);
    // The function gets the called instance as its this; thisObject matters only to the fallback.
    return function ? function->Call(this, parameters, length) : ScriptObject::Call(thisObject, parameters, length);
}

// --- Texts

std::string ScriptInstance::ValueTypeName() {
    // It stands in error messages, so it must not fail itself.
    const Util::Excerpt excerpt;
    // Only a ScriptError is replaced by the plain type name; other exceptions pass through.
    try {
        return Util::Shown(*ToString());
    } catch (const ScriptError&) {
        return ScriptObject::ValueTypeName();
    }
}

TextRef ScriptInstance::ToString() {
    Script::KeepTime();
    const Util::Nesting nesting(this);
    TextBuilder out;
    out.Append("Object<").Append(*prototype.ToString()).Append(u'>');
    return out.Finish();
}

void ScriptInstance::WriteJson(TextBuilder& out, bool supportKeyNumber) {
    const Util::Nesting nesting(this);
    // It gains its comma once a member has been written, so members skipped at the start leave no
    // stray one.
    const char* before = "\"";
    out.Append(u'{');
    for (int i = 0; i < MemberCount() && !Util::Excerpt::IsFull(out); ++i) {
        Script::KeepTime();
        const ScriptValue value = MemberValue(i);
        ScriptObject* object = value.Get();
        // Functions are left out, and so is a direct reference to the object itself, which would
        // be written without end.
        if (object && (object->IsFunction() || object == this)) continue;
        out.Append(before).Append(MemberName(i)).Append("\":");
        value.WriteJson(out, supportKeyNumber);
        before = ",\"";
    }
    out.Append(u'}');
}

// --- Memory

void ScriptInstance::Trace(Tracer& tracer) const {
    tracer.Visit(slots, static_cast<size_t>(shape->Count()));
    tracer.Visit(prototype);
}

// The fields are emptied before FreeMembers runs. Code that is set off by destroying a value thus
// meets an object without members, not one with half of them gone.
void ScriptInstance::DropMembers() {
    FreeMembers(*std::exchange(shape, Shape::Empty()), std::exchange(slots, nullptr), std::exchange(slotCapacity, 0));
}

void ScriptInstance::DropReferences() {
    DropMembers();
    prototype = ScriptValue();
}

}  // namespace Quelba
