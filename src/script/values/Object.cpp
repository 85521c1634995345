/*
 * Supplies the defaults of ScriptObject for kinds that don't override an operation. Member access,
 * ordering and arithmetic end in one of the Fail helpers, which put the object's ValueTypeName()
 * into an ExecutionException; Call throws NoFunctionException instead. Text and JSON do have
 * working defaults: ToJson runs WriteJson, which falls back on ToString.
 */
#include "script/values/Object.h"

#include <typeinfo>

#include "script/Error.h"
#include "script/values/Convert.h"

namespace Quelba {

namespace {

// Since this never returns, the defaults below can have a result type and yet no return statement.
// ValueTypeName() is virtual, so a kind that overrides it changes its error messages as well.
[[noreturn]] void Fail(ScriptObject& object, std::string_view reason) {
    throw ExecutionException("类型[" + object.ValueTypeName() + "]" + std::string(reason));
}

[[noreturn]] void FailMember(ScriptObject& object, std::string_view access, std::string_view kind,
                             const std::string& key) {
    Fail(object, "不支持" + std::string(access) + "变量 " + std::string(kind) + " : [" + key + "]");
}

[[noreturn]] void FailOperator(ScriptObject& object, std::string_view name) {
    Fail(object, "不支持 [" + std::string(name) + "] 运算");
}

}  // namespace

std::string ScriptObject::ValueTypeName() {
    // Indexed by ObjectType, so the order must match that enum: Map is 2 and gives "Map". A kind
    // added to the enum needs its name at the same place here, or line and kind drift apart and
    // the last kind reads past the end.
    static constexpr const char* names[] = {"Type", "Array",     "Map",      "Function", "Instance",
                                            "Enum", "Namespace", "UserData", "Global"};
    return names[objectType];
}

ScriptValue ScriptObject::GetValueByIndex(int32_t key) { FailMember(*this, "获取", "Index", std::to_string(key)); }
ScriptValue ScriptObject::GetValue(ScriptText& key) { FailMember(*this, "获取", "String", Util::Shown(key)); }
ScriptValue ScriptObject::GetValue(const ScriptValue& key) {
    FailMember(*this, "获取", "Object", Util::Shown(*key.ToString()));
}
void ScriptObject::SetValueByIndex(int32_t key, const ScriptValue&) {
    FailMember(*this, "设置", "Index", std::to_string(key));
}
void ScriptObject::SetValue(ScriptText& key, const ScriptValue&) {
    FailMember(*this, "设置", "String", Util::Shown(key));
}
void ScriptObject::SetValue(const ScriptValue& key, const ScriptValue&) {
    FailMember(*this, "设置", "Object", Util::Shown(*key.ToString()));
}

bool ScriptObject::Less(const ScriptValue&) { FailOperator(*this, ScriptOperator::Less); }
bool ScriptObject::LessOrEqual(const ScriptValue&) { FailOperator(*this, ScriptOperator::LessOrEqual); }
bool ScriptObject::Greater(const ScriptValue&) { FailOperator(*this, ScriptOperator::Greater); }
bool ScriptObject::GreaterOrEqual(const ScriptValue&) { FailOperator(*this, ScriptOperator::GreaterOrEqual); }

ScriptValue ScriptObject::Plus(const ScriptValue&) { FailOperator(*this, ScriptOperator::Plus); }
ScriptValue ScriptObject::Minus(const ScriptValue&) { FailOperator(*this, ScriptOperator::Minus); }
ScriptValue ScriptObject::Multiply(const ScriptValue&) { FailOperator(*this, ScriptOperator::Multiply); }
ScriptValue ScriptObject::Divide(const ScriptValue&) { FailOperator(*this, ScriptOperator::Divide); }
ScriptValue ScriptObject::Modulo(const ScriptValue&) { FailOperator(*this, ScriptOperator::Modulo); }
ScriptValue ScriptObject::InclusiveOr(const ScriptValue&) { FailOperator(*this, ScriptOperator::InclusiveOr); }
ScriptValue ScriptObject::Combine(const ScriptValue&) { FailOperator(*this, ScriptOperator::Combine); }
ScriptValue ScriptObject::XOR(const ScriptValue&) { FailOperator(*this, ScriptOperator::XOR); }
ScriptValue ScriptObject::Shi(const ScriptValue&) { FailOperator(*this, ScriptOperator::Shi); }
ScriptValue ScriptObject::Shr(const ScriptValue&) { FailOperator(*this, ScriptOperator::Shr); }

ScriptValue ScriptObject::Call(const ScriptValue&, const ScriptValue*, int) {
    throw NoFunctionException(ValueTypeName());
}

// typeid on a dereferenced polymorphic object gives its dynamic class, so a derived class shows
// under its own name without overriding this.
TextRef ScriptObject::ToString() { return ScriptText::FromUtf8(Util::ClassName(typeid(*this))); }

// The text goes in as it is, without quotes or escapes; a kind whose text is not valid JSON must
// override this.
void ScriptObject::WriteJson(TextBuilder& out, bool) { out.Append(*ToString()); }

TextRef ScriptObject::ToJson(bool supportKeyNumber) {
    // One builder serves the whole call: an override that writes nested objects passes `out` on,
    // and their text lands in place.
    TextBuilder out;
    WriteJson(out, supportKeyNumber);
    return out.Finish();
}

}  // namespace Quelba
