/*
 * Wraps a host object so that scripts can use its members, indexer, comparisons and operators. The
 * wrapper holds the host value and points to the table of its type, which does the lookups; what
 * it stores itself are the method functions it has made. A read by name tries those first and then
 * falls back to Read, while a write goes straight to the table. Arithmetic and ordering both pass
 * through Compute, and Equals has rules of its own.
 */
#pragma once

#include <vector>

#include "script/host/UserdataType.h"
#include "script/values/Userdata.h"

namespace Quelba {

// A host object in a script: its fields, properties, methods, operators and indexer.
class ScriptUserdataObject : public ScriptUserdata {
public:
    ScriptUserdataObject(const HeapRef<HostValue>& object, UserdataType& table);
    // The reference is good only as long as this wrapper, or another holder, keeps the host value.
    HostValue& Host() const { return *host; }

    using ScriptObject::GetValue;
    using ScriptObject::SetValue;
    ScriptValue GetValue(ScriptText& key) override {
        // Its methods are made once; one that was called before is likely to be called again.
        for (const auto& [name, function] : methods) {
            // Comparing addresses avoids comparing text. A miss proves nothing about the name, as
            // an equal key may lie elsewhere, so Read has to check again.
            if (name.Get() == &key) return function;
        }
        return Read(key);
    }
    void SetValue(ScriptText& key, const ScriptValue& value) override { table->SetValue(host, key, value); }
    ScriptValue GetValue(const ScriptValue& key) override;
    void SetValue(const ScriptValue& key, const ScriptValue& value) override;

    // The four orderings are looked up separately and none is derived from another, so having "<"
    // does not by itself give a type ">=".
    bool Less(const ScriptValue& other) override { return Compare(UserdataOperator::LessIndex, other); }
    bool LessOrEqual(const ScriptValue& other) override { return Compare(UserdataOperator::LessOrEqualIndex, other); }
    bool Greater(const ScriptValue& other) override { return Compare(UserdataOperator::GreaterIndex, other); }
    bool GreaterOrEqual(const ScriptValue& other) override {
        return Compare(UserdataOperator::GreaterOrEqualIndex, other);
    }
    bool Equals(const ScriptValue& other) override;
    ScriptValue Plus(const ScriptValue& other) override { return Compute(UserdataOperator::PlusIndex, other); }
    ScriptValue Minus(const ScriptValue& other) override { return Compute(UserdataOperator::MinusIndex, other); }
    ScriptValue Multiply(const ScriptValue& other) override { return Compute(UserdataOperator::MultiplyIndex, other); }
    ScriptValue Divide(const ScriptValue& other) override { return Compute(UserdataOperator::DivideIndex, other); }
    ScriptValue Modulo(const ScriptValue& other) override { return Compute(UserdataOperator::ModuloIndex, other); }
    ScriptValue InclusiveOr(const ScriptValue& other) override {
        return Compute(UserdataOperator::InclusiveOrIndex, other);
    }
    ScriptValue Combine(const ScriptValue& other) override { return Compute(UserdataOperator::CombineIndex, other); }
    ScriptValue XOR(const ScriptValue& other) override { return Compute(UserdataOperator::XORIndex, other); }
    ScriptValue Shi(const ScriptValue& other) override { return Compute(UserdataOperator::ShiIndex, other); }
    ScriptValue Shr(const ScriptValue& other) override { return Compute(UserdataOperator::ShrIndex, other); }

    std::string ValueTypeName() override;
    TextRef ToString() override { return host->ToString(); }
    void Trace(Tracer& tracer) const override;
    void DropReferences() override;

protected:
    HostValue* host;  // held by `value`
    // Not owned. The table has to outlive the wrapper, which is why TypeManager keeps a table it
    // has replaced.
    UserdataType* table;

private:
    ScriptValue Read(ScriptText& key);
    // Throws when the type lacks the operator, so callers can use the reference without a check.
    UserdataMethod& Operator(int index) const;
    ScriptValue Compute(int index, const ScriptValue& other);
    bool Compare(int index, const ScriptValue& other);

    // Each function is bound to this wrapper's `value`, so it cannot be shared with other objects
    // of the type. The list grows by one for each method name first read here.
    std::vector<std::pair<TextRef, ScriptValue>> methods;  // by interned name
};

// A host list: also its elements by number.
class ScriptUserdataArray final : public ScriptUserdataObject {
public:
    using ScriptUserdataObject::ScriptUserdataObject;

    using ScriptUserdataObject::GetValue;
    using ScriptUserdataObject::SetValue;
    ScriptValue GetValueByIndex(int32_t key) override;
    void SetValueByIndex(int32_t key, const ScriptValue& value) override;
    // A key that counts as an index picks an element. Another key needs an indexer on the type,
    // and without one the base class throws.
    ScriptValue GetValue(const ScriptValue& key) override;
    void SetValue(const ScriptValue& key, const ScriptValue& value) override;
};

}  // namespace Quelba
