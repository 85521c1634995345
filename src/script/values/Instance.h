#pragma once

#include <memory>

#include "script/values/Object.h"
#include "script/values/Shape.h"

namespace Quelba {

class ScriptArray;

// An object of a script class, and the base of arrays, maps and functions: members in definition order, and a prototype
// that is asked for what the object lacks.
class ScriptInstance : public ScriptObject {
public:
    static constexpr uint16_t Mark = ClassMark::Instance;

    ScriptInstance(ObjectType type, ScriptValue prototype)
        : ScriptObject(type), shape(Shape::Empty()), prototype(std::move(prototype)) {
        marks |= Mark | ClassMark::Record;
    }
    ~ScriptInstance() override;

    const ScriptValue& Prototype() const { return prototype; }
    void SetPrototype(const ScriptValue& value) { prototype = value; }

    using ScriptObject::GetValue;
    using ScriptObject::SetValue;
    ScriptValue GetValue(ScriptText& key) override;
    void SetValue(ScriptText& key, const ScriptValue& value) override;
    virtual bool HasValue(ScriptText& key);
    virtual HeapRef<ScriptArray> GetKeys(Script& script);

    // Own members in order: for (int i = 0; i < MemberCount(); ++i) MemberName(i), MemberValue(i).
    int MemberCount() const { return shape->Count(); }
    ScriptText& MemberName(int i) const { return shape->NameAt(i); }
    ScriptValue& MemberValue(int i) const { return slots[i]; }

    std::string ValueTypeName() override;
    bool Less(const ScriptValue& other) override;
    bool LessOrEqual(const ScriptValue& other) override;
    bool Greater(const ScriptValue& other) override;
    bool GreaterOrEqual(const ScriptValue& other) override;
    bool Equals(const ScriptValue& other) override;
    ScriptValue Plus(const ScriptValue& other) override;
    ScriptValue Minus(const ScriptValue& other) override;
    ScriptValue Multiply(const ScriptValue& other) override;
    ScriptValue Divide(const ScriptValue& other) override;
    ScriptValue Modulo(const ScriptValue& other) override;
    ScriptValue InclusiveOr(const ScriptValue& other) override;
    ScriptValue Combine(const ScriptValue& other) override;
    ScriptValue XOR(const ScriptValue& other) override;
    ScriptValue Shi(const ScriptValue& other) override;
    ScriptValue Shr(const ScriptValue& other) override;
    ScriptValue Call(const ScriptValue& thisObject, const ScriptValue* parameters, int length) override;
    TextRef ToString() override;
    void WriteJson(TextBuilder& out, bool supportKeyNumber) override;

    void Trace(Tracer& tracer) const override;
    void DropReferences() override;

    // --- Storage, open to the machines. `slots` has room for slotCapacity values, of which shape->Count() exist.

    // Own members only, `name` interned: null when there is none. Add puts a new one behind the others.
    ScriptValue* FindMember(const ScriptText* name) const {
        const int slot = shape->Find(name);
        return slot < 0 ? nullptr : slots + slot;
    }
    void AddMember(ScriptText& name, const ScriptValue& value);
    // Gives an object without members those of a shape, taking the values away from `values`.
    void Fill(Shape& filled, ScriptValue* values, int count) {
        slots = static_cast<ScriptValue*>(Heap::Allocate(static_cast<size_t>(count) * sizeof(ScriptValue)));
        slotCapacity = static_cast<uint32_t>(count);
        std::uninitialized_move_n(values, count, slots);
        shape = &filled;
    }
    uint32_t SlotCapacity() const { return slotCapacity; }

    Shape* shape;
    ScriptValue* slots = nullptr;
    ScriptValue prototype;
    uint32_t changes = 0;  // raised by every write of a map's entry; a walk that finds it changed fails

protected:
    void DropMembers();
};

// A variable that an inner function captures. The function that declares it and every closure made there hold the same
// cell.
class InternalValue final : public Container {
public:
    void Trace(Tracer& tracer) const override { tracer.Visit(value); }
    void DropReferences() override { value = ScriptValue(); }

    ScriptValue value;
};

}  // namespace Quelba
