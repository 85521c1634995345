/*
 * Turns the names that scripts use on one host type into reads, writes, calls and new objects. A
 * name goes through Find in the header; on a miss Seek builds an entry from the registry and
 * stores it, so later uses of that name share one conversion and one method group. GetValue and
 * SetValue work from that entry, and a name without one goes to the index operators if the type
 * acts as a record. The generated kind leaves its members to a table and adds construction here.
 */
#include "script/host/UserdataType.h"

#include "core/Json.h"
#include "script/Error.h"
#include "script/host/HostCollection.h"
#include "script/host/TypeManager.h"
#include "script/host/UserdataMethodReflect.h"
#include "script/values/Convert.h"

namespace Quelba {

void HostMethod::RaiseNoOverload(const core::Type& type) const {
    throw ExecutionException("类[" + TypeManager::NameOf(type) + "] 找不到合适的函数 [" + MethodName() + "]");
}

void HostMethod::RaiseCallError(const core::Type& type, const std::exception& error) const {
    throw ExecutionException("类[" + TypeManager::NameOf(type) + "] 调用函数出错 [" + MethodName() +
                             "] : " + Util::FullText(error));
}

// --- Every table

UserdataMethod* UserdataType::GetOperator(int index) {
    // The flag, not the pointer, tells whether the search was made: a type without this operator
    // keeps a null and is not searched again. The index must be below OperatorCount.
    if (!sought[index]) {
        sought[index] = true;
        operators[index] = GetMethod(*ScriptText::Intern(UserdataOperator::Names[index]));
    }
    return operators[index].get();
}

ScriptValue UserdataType::MakeGenericType(std::span<const core::Type* const> parameters) const {
    const std::string name = TypeManager::NameOf(*type);
    const int wanted = HostCollection::GenericParameters(*type);
    if (wanted == 0) throw ExecutionException("类 " + name + " 不是未定义的泛型类");
    // A type that wants 2 parameters and gets 1 fails here with both counts in the message. Past
    // this check the list has at least one element, which parameters.back() below relies on.
    if (parameters.size() != static_cast<size_t>(wanted)) {
        throw ExecutionException(name + " 传入的泛型参数个数错误 需要:" + std::to_string(wanted) +
                                 " 传入:" + std::to_string(parameters.size()));
    }
    const core::Type* closed = HostCollection::Close(*type, parameters);
    if (!closed) throw ExecutionException("No " + name + " of " + TypeManager::NameOf(*parameters.back()) + " exists");
    return TypeManager::GetUserdataType(*closed);
}

// --- The registry's

namespace {

// Fields and properties of the type and its bases, then those that only scripts have.
const core::Member* FindVariable(const core::Type& type, std::string_view name) {
    if (const core::Member* member = type.Variable(name)) return member;
    // The walk starts at the type itself, so an extra variable of a derived class wins over one of
    // the same name in its base. The pointer returned ends up in a stored entry, so the member has
    // to outlive it.
    for (const core::Type* each = &type; each; each = each->base) {
        for (const core::Member& member : ExtraMembers(*each)) {
            if (member.what != core::Member::Method && member.name == name) return &member;
        }
    }
    return nullptr;
}

// Unlike variables, methods of one name add up: the registered overloads come first, then the
// extra ones from the type up to its bases, and a call chooses among them all.
std::vector<const core::Member*> FindMethods(const core::Type& type, std::string_view name) {
    const auto registered = type.Methods(name);
    std::vector<const core::Member*> methods(registered.begin(), registered.end());
    for (const core::Type* each = &type; each; each = each->base) {
        for (const core::Member& member : ExtraMembers(*each)) {
            if (member.what == core::Member::Method && member.name == name) methods.push_back(&member);
        }
    }
    return methods;
}

// The object that is meant when a variable which is not static is named through its class.
HeapRef<HostValue> ServiceWith(const core::Type& type, const core::Member& variable) {
    core::Object* const service = TypeManager::ServiceOf(type);
    if (!service) throw HostException(std::string(variable.name) + " belongs to an object, and there is none");
    return new HostValue(*service);
}

// Since this does not return, callers may use the entry right after their check.
[[noreturn]] void FailMember(const core::Type& type, const char* access, ScriptText& name) {
    throw ExecutionException(std::string(access) + " 类[" + TypeManager::NameOf(type) + "] 变量 [" + Util::Shown(name) +
                             "] 不存在");
}

}  // namespace

UserdataTypeReflect::Entry* UserdataTypeReflect::Seek(ScriptText& name) {
    const std::string text = name.ToUtf8();
    auto entry = std::make_unique<Entry>(FindVariable(Type(), text));
    // The order of the tests decides what a name means when it fits several things; a variable
    // hides all the others.
    if (!entry->variable) {
        if (const auto methods = FindMethods(Type(), text); !methods.empty()) {
            entry->method = std::make_shared<UserdataMethodReflect>(Type(), text, methods);
        } else if (const auto getter = HostCollection::Property(Type(), text)) {
            entry->ofCollection = getter;
        } else if (MethodRef method = HostCollection::Method(Type(), text)) {
            entry->method = std::move(method);
        } else if (const core::Type* nested = Type().NestedType(text)) {
            entry->nested = TypeManager::GetUserdataType(*nested);
        } else {
            // A name that stands for nothing is not stored. Keys of records come through here too,
            // and would otherwise fill the table with one entry per key.
            return nullptr;
        }
    }
    // Taken before the move empties the unique_ptr. The entry itself stays where it is when the
    // table grows, so the pointer remains good.
    Entry* const made = entry.get();
    entries.Set(name, std::move(entry));
    return made;
}

bool UserdataTypeReflect::IsRecord() const {
    // The key alone decides for maps: one with integers as keys is no record, even if it has the
    // two methods that the last line asks for.
    if (Type().kind == core::Kind::Map) return Type().key->kind == core::Kind::Text;
    if (&Type() == &core::TypeOf<core::Json>()) return true;
    return !Type().Methods("ContainsKey").empty() && !Type().Methods("get_Item").empty();
}

ScriptValue UserdataTypeReflect::CreateInstance(const ScriptValue* parameters, int length) {
    // The group is built at the first construction and then kept, so a type that scripts never
    // construct does not pay for it.
    if (!constructors) {
        constructors =
            std::make_shared<UserdataMethodReflect>(Type(), TypeManager::NameOf(Type()), Type().Constructors(), true);
    }
    return ScriptValue::CreateValue(constructors->Call(false, ScriptValue(), parameters, length));
}

const core::Type* UserdataTypeReflect::GetVariableType(ScriptText& name) {
    const Entry* entry = Find(name);
    return entry && entry->variable ? &entry->conversion.Type() : nullptr;
}

MethodRef UserdataTypeReflect::GetMethod(ScriptText& name) {
    const Entry* entry = Find(name);
    return entry ? entry->method : nullptr;
}

ScriptValue UserdataTypeReflect::GetValue(HostValue* object, ScriptText& name, MethodRef& method) {
    const Entry* entry = Find(name);
    // A member comes before a key: only a name that Seek could not place is handed to the index
    // operator, with the name itself as the key.
    if (!entry && object && IsRecord()) {
        const ScriptValue key = &name;
        return GetOperator(UserdataOperator::GetItemIndex)->Call(false, object->View(), &key, 1);
    }
    if (!entry) FailMember(Type(), "GetValue", name);
    if (!entry->variable) {
        if (entry->ofCollection && object) return entry->ofCollection(*object);
        // Both results are set: for a method the returned value is empty, for a nested type the
        // method becomes null. The caller has to look at the method first.
        method = entry->method;
        return entry->nested;
    }
    const core::Member& variable = *entry->variable;
    // This recurses once at most, because the second round has an object. The temporary reference
    // holds the wrapper until that round is done.
    if (!object && !variable.isStatic) return GetValue(ServiceWith(Type(), variable).Get(), name, method);
    void* const target = variable.isStatic ? nullptr : object->Target();
    // Variables with an address are read in place, without a getter. A writable one is converted
    // along with its owner and member; a static one has no owner to pass.
    if (variable.address) {
        const void* const value = variable.address(target);
        if (!variable.writable) return entry->conversion.CopyToScript(value);
        return entry->conversion.ToScript(value, {variable.isStatic ? nullptr : object, &variable});
    }
    const HeapRef<HostValue> alive = object;  // the getter may run scripts that let it go
    if (!variable.get) throw ExecutionException("Property [" + std::string(variable.name) + "] 不支持 GetValue");
    // Small values fit into these eight bytes, which saves making an Any. They start as zero
    // because a getter may fill fewer, as with a bool.
    if (entry->conversion.IsSmall()) {
        uint64_t value = 0;
        variable.get(target, &value);
        return entry->conversion.ToScript(&value);
    }
    // The Any dies when this returns, so the script must get a copy and nothing that points into
    // it.
    core::Any value;
    variable.get(target, value.Become(entry->conversion.Type()));
    return entry->conversion.CopyToScript(value.Data());
}

void UserdataTypeReflect::SetValue(HostValue* object, ScriptText& name, const ScriptValue& value) {
    const Entry* entry = Find(name);
    // Some records can only be read.
    if (UserdataMethod* setter =
            !entry && object && IsRecord() ? GetOperator(UserdataOperator::SetItemIndex) : nullptr) {
        const ScriptValue arguments[] = {&name, value};
        setter->Call(false, object->View(), arguments, 2);
        return;
    }
    if (!entry || !entry->variable) FailMember(Type(), "SetValue", name);
    const core::Member& variable = *entry->variable;
    // Whatever fails from here on, the refusal to write included, is reported once more with the
    // types of source and target around the first message.
    try {
        const HeapRef<HostValue> service = object || variable.isStatic ? nullptr : ServiceWith(Type(), variable);
        if (service) object = service.Get();
        // T::instance: the app could not go on without its services.
        const bool isService = variable.isStatic && variable.what == core::Member::Property &&
                               variable.type().kind == core::Kind::Reference;
        if (!variable.CanWrite() || isService) {
            throw ExecutionException("Property [" + std::string(variable.name) + "] 不支持 SetValue");
        }
        void* const target = variable.isStatic ? nullptr : object->ToChange();
        if (entry->conversion.IsSmall()) {
            uint64_t converted = 0;
            entry->conversion.FromScript(value, &converted);
            return variable.Set(target, &converted);
        }
        entry->conversion.NeedCollection(value);
        // Converted in full before the variable is touched, so a value that does not fit leaves
        // the old one as it was.
        const core::Any converted = entry->conversion.Converted(value);
        // Has to come before Set, while the old value is still at that address. Variables without
        // an address have no place to report.
        if (variable.address) HostValue::OnReplaced(variable.address(target), variable.type());
        variable.Set(target, converted.Data());
    } catch (const std::exception& error) {
        throw ExecutionException("SetValue 出错 源类型:" + value.ValueTypeName() + " 目标类型:" +
                                 std::string(entry->conversion.Type().name) + " : " + Util::FullText(error));
    }
}

// --- Generated ones

ScriptValue UserdataTypeFastReflect::CreateInstance(const ScriptValue* parameters, int length) {
    // The group was taken from the table when this type was set up, so nothing is looked up here.
    return ScriptValue::CreateValue(constructors->Call(false, ScriptValue(), parameters, length));
}

}  // namespace Quelba
