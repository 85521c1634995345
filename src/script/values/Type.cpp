/*
 * Gives script classes their members, parent and instances. Changes that may move or hide a member
 * raise `epoch`, which tells the machines to drop the places they remember. The built-in classes
 * run the same code after checking that no guest is being called, and the root class refuses a
 * parent.
 */
#include "script/values/Type.h"

#include "script/Error.h"
#include "script/Guest.h"
#include "script/values/Function.h"
#include "script/values/Members.h"

namespace Quelba {

namespace {

TextRef Named(std::string_view kind, const ScriptText& name) {
    TextBuilder out;
    out.Append(kind).Append(u'<').Append(name).Append(u'>');
    return out.Finish();
}

}  // namespace

void ScriptType::SetPrototype(const ScriptValue& parent) {
    ++epoch;
    prototype = parent;
}

ScriptValue ScriptType::GetValue(ScriptText& key) { return ReadMember(*this, key); }

void ScriptType::SetValue(ScriptText& key, const ScriptValue& value) {
    // Makes the value this side's own first and starts again with it, so the members do not get
    // the foreign one.
    if (Guest::IsForeignHere(value)) return SetValue(key, Guest::Own(value));
    // The epoch follows the result of Remove or Set, so a plain change of value need not raise it.
    if (value.IsNull() ? members.Remove(ScriptText::FindInterned(key)) : members.Set(key, value)) ++epoch;
}

ScriptValue ScriptType::Call(const ScriptValue&, const ScriptValue* parameters, int length) {
    const Guest::Turn turn(maker || marks & ClassMark::Guest);
    static TextRef* const name = new TextRef(ScriptText::Intern(ScriptOperator::Constructor));
    ScriptValue instance = new ScriptInstance(ObjectType::Instance, this);
    const ScriptValue constructor = GetValue(**name);
    // The constructor's result is ignored; without a constructor the bare instance is returned.
    if (auto* function = constructor.Get<ScriptFunction>()) function->Call(instance, parameters, length);
    return instance;
}

TextRef ScriptType::ToString() { return Named("Class", *typeName); }

void ScriptType::Trace(Tracer& tracer) const {
    for (int i = 0; i < members.Count(); ++i) tracer.Visit(members.ValueAt(i));
    tracer.Visit(prototype);
}

void ScriptType::DropReferences() {
    // Clearing the members makes their remembered places invalid.
    ++epoch;
    members.Clear();
    prototype = ScriptValue();
}

static void FailDuringBooks(const ScriptType& type) {
    // Runs before any change, so a refused call leaves the class as it was.
    if (Heap::attention & Heap::GuestCall)
        throw ExecutionException("The scripts of a book have no class changed that is the language's: " +
                                 type.TypeName());
}

void ScriptBasicType::SetPrototype(const ScriptValue& parent) {
    FailDuringBooks(*this);
    ScriptType::SetPrototype(parent);
}

void ScriptBasicType::SetValue(ScriptText& key, const ScriptValue& value) {
    FailDuringBooks(*this);
    ScriptType::SetValue(key, value);
}

ScriptValue ScriptBasicType::Call(const ScriptValue&, const ScriptValue*, int) {
    throw ExecutionException("Class<" + TypeName() + ">不支持自定义构造");
}

void ScriptTypeObject::SetPrototype(const ScriptValue&) {
    throw ExecutionException("Class<Object>不支持设置 Prototype");
}

}  // namespace Quelba
