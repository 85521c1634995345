/*
 * Carries out member reads, indexers, operators and equality on a wrapped host object by means of
 * its type's table. A method that is read by name becomes a function bound to this object, which
 * is kept in `methods`, reported by Trace and let go by DropReferences. Operators are called
 * without an object and get both operands as arguments, whereas indexers are called on the object
 * itself. The list class sends index keys to HostCollection and other keys to the indexer.
 */
#include "script/host/ScriptUserdataObject.h"

#include "script/Error.h"
#include "script/host/HostCollection.h"
#include "script/host/TypeManager.h"
#include "script/values/Convert.h"

namespace Quelba {

ScriptUserdataObject::ScriptUserdataObject(const HeapRef<HostValue>& object, UserdataType& table)
    : host(object.Get()), table(&table) {
    value = host->View();
    valueType = &host->GetType();
    marks &= ~ClassMark::HostOwner;  // what the host owns has a mark of its own
}

std::string ScriptUserdataObject::ValueTypeName() { return host->TypeName(); }

// --- Members

ScriptValue ScriptUserdataObject::Read(ScriptText& key) {
    MethodRef method;
    ScriptValue found = table->GetValue(host, key, method);
    // Without a filled `method`, the result is a plain value. It is not kept, so the next read
    // asks the table again.
    if (!method) return found;
    const TextRef name = ScriptText::Intern(key);
    // The quick search in the header compares addresses, so a key with the same text at another
    // address ends up here. Searching again by the interned name avoids a second function for the
    // same method.
    for (const auto& [known, function] : methods) {
        if (known == name) return function;
    }
    return methods.emplace_back(name, new ScriptInstanceMethodFunction(std::move(method), value)).second;
}

ScriptValue ScriptUserdataObject::GetValue(const ScriptValue& key) {
    UserdataMethod* getter = table->GetOperator(UserdataOperator::GetItemIndex);
    if (!getter) {
        throw ExecutionException("类[" + std::string(host->GetType().name) + "]找不到[ [] get ]运算符重载");
    }
    const ScriptValue argument = ScriptValue::CreateValue(key);
    return ScriptValue::CreateValue(getter->Call(false, value, &argument, 1));
}

void ScriptUserdataObject::SetValue(const ScriptValue& key, const ScriptValue& item) {
    UserdataMethod* setter = table->GetOperator(UserdataOperator::SetItemIndex);
    if (!setter) {
        throw ExecutionException("类[" + std::string(host->GetType().name) + "]找不到[ [] set ]运算符重载");
    }
    const ScriptValue arguments[] = {ScriptValue::CreateValue(key), item};
    setter->Call(false, value, arguments, 2);
}

// --- Operators

UserdataMethod& ScriptUserdataObject::Operator(int index) const {
    // The position of a symbol must be its operator's index. There are 14 symbols, so an index
    // above 13 must not get here.
    static constexpr const char* symbols[] = {"+", "-", "*", "/", "%", "|", "&", "^", "<<", ">>", ">", ">=", "<", "<="};
    if (UserdataMethod* method = table->GetOperator(index)) return *method;
    throw ExecutionException("类[" + std::string(host->GetType().name) + "]找不到[" + symbols[index] + "]运算符重载");
}

ScriptValue ScriptUserdataObject::Compute(int index, const ScriptValue& other) {
    const ScriptValue operands[] = {this, other};
    return ScriptValue::CreateValue(Operator(index).Call(true, ScriptValue(), operands, 2));
}

bool ScriptUserdataObject::Compare(int index, const ScriptValue& other) {
    const ScriptValue result = Compute(index, other);
    // Only a real true or false is accepted from an overloaded comparison; other results are not
    // read as a truth value.
    if (!result.IsTrue() && !result.IsFalse()) {
        throw HostException("A " + result.ValueTypeName() + " is no result of a comparison");
    }
    return result.IsTrue();
}

bool ScriptUserdataObject::Equals(const ScriptValue& other) {
    // An object that is gone on the host's side equals null, and this is settled before an
    // overloaded operator can run.
    if (other.IsNull()) return host->IsGone();
    if (UserdataMethod* method = table->GetOperator(UserdataOperator::EqualIndex)) {
        const ScriptValue operands[] = {this, other};
        return method->Call(true, ScriptValue(), operands, 2).IsTrue();
    }
    const ScriptValue view = other.Value();
    const HostValue* object = other.IsScriptObject() ? HostValue::Of(view) : nullptr;
    if (!object) return false;
    // Two gone objects are equal, a gone and a living one are not. Targets are compared only when
    // both still live.
    if (host->IsGone() || object->IsGone()) return host->IsGone() && object->IsGone();
    return host == object || (valueType == object->Type() && host->Target() == object->Target());
}

void ScriptUserdataObject::Trace(Tracer& tracer) const {
    ScriptUserdata::Trace(tracer);
    for (const auto& [name, function] : methods) tracer.Visit(function);
}

void ScriptUserdataObject::DropReferences() {
    // The functions are released when `dropped` goes out of scope, at which point `methods` is
    // empty and the base has let go of its references too.
    const auto dropped = std::move(methods);
    methods.clear();
    ScriptUserdata::DropReferences();
}

// --- Lists

ScriptValue ScriptUserdataArray::GetValueByIndex(int32_t key) { return HostCollection::GetItem(*host, key); }

void ScriptUserdataArray::SetValueByIndex(int32_t key, const ScriptValue& item) {
    HostCollection::SetItem(*host, key, item);
}

ScriptValue ScriptUserdataArray::GetValue(const ScriptValue& key) {
    return Util::IsIndex(key) ? GetValueByIndex(key.ToInt32()) : ScriptUserdataObject::GetValue(key);
}

void ScriptUserdataArray::SetValue(const ScriptValue& key, const ScriptValue& item) {
    return Util::IsIndex(key) ? SetValueByIndex(key.ToInt32(), item) : ScriptUserdataObject::SetValue(key, item);
}

}  // namespace Quelba
