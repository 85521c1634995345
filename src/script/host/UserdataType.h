#pragma once

// The members of one host type, as scripts ask for them.

#include <memory>
#include <span>
#include <string>
#include <vector>

#include "script/host/Conversion.h"
#include "script/values/Dictionary.h"
#include "script/values/MethodFunction.h"

namespace Quelba {

using MethodRef = std::shared_ptr<UserdataMethod>;

// How every call of a host method fails, whatever went wrong in it.
class HostMethod : public UserdataMethod {
protected:
    [[noreturn]] void RaiseNoOverload(const core::Type& type) const;
    [[noreturn]] void RaiseCallError(const core::Type& type, const std::exception& error) const;
};

class UserdataType {
public:
    explicit UserdataType(const core::Type& type) : type(&type) {}
    virtual ~UserdataType() = default;
    const core::Type& Type() const { return *type; }

    // A new object, wrapped.
    virtual ScriptValue CreateInstance(const ScriptValue* parameters, int length) = 0;
    // Of a field or property; null when there is none of that name.
    virtual const core::Type* GetVariableType(ScriptText& name) = 0;
    virtual MethodRef GetMethod(ScriptText& name) = 0;
    // A static or instance member; `object` is null for reads through the type. A method comes back in `method`.
    virtual ScriptValue GetValue(HostValue* object, ScriptText& name, MethodRef& method) = 0;
    virtual void SetValue(HostValue* object, ScriptText& name, const ScriptValue& value) = 0;

    ScriptValue MakeGenericType(std::span<const core::Type* const> parameters) const;
    // By UserdataOperator::Index; null when the type has no such operator.
    UserdataMethod* GetOperator(int index);

private:
    const core::Type* type;
    MethodRef operators[UserdataOperator::OperatorCount];
    bool sought[UserdataOperator::OperatorCount] = {};
};

// Read from the registry. Names are looked up once.
class UserdataTypeReflect final : public UserdataType {
public:
    explicit UserdataTypeReflect(const core::Type& type) : UserdataType(type) {}

    ScriptValue CreateInstance(const ScriptValue* parameters, int length) override;
    const core::Type* GetVariableType(ScriptText& name) override;
    MethodRef GetMethod(ScriptText& name) override;
    ScriptValue GetValue(HostValue* object, ScriptText& name, MethodRef& method) override;
    void SetValue(HostValue* object, ScriptText& name, const ScriptValue& value) override;

private:
    // What a name stands for: a variable before a method before a nested type.
    struct Entry {
        explicit Entry(const core::Member* variable = nullptr)
            : variable(variable), conversion(variable ? variable->type() : core::TypeOf<void>()) {}
        const core::Member* variable;
        Conversion conversion;
        MethodRef method;
        ScriptValue nested;
        ScriptValue (*ofCollection)(HostValue&) = nullptr;  // a property of every list or map
    };
    Entry* Find(ScriptText& name) {
        const auto* known = entries.Find(ScriptText::FindInterned(name));
        return known ? known->get() : Seek(name);
    }
    Entry* Seek(ScriptText& name);
    // Records and maps with texts as keys: `record["title"]` arrives here like a member.
    bool IsRecord() const;

    QuelbaDictionaryString<std::unique_ptr<Entry>> entries;  // calls in progress keep theirs while new ones come
    MethodRef constructors;
};

// A table that generated code brings along in place of the registry's.
class QuelbaFastReflectClass {
public:
    virtual ~QuelbaFastReflectClass() = default;
    virtual MethodRef GetConstructor() = 0;
    virtual const core::Type* GetVariableType(ScriptText& name) = 0;
    virtual MethodRef GetMethod(ScriptText& name) = 0;
    virtual ScriptValue GetValue(HostValue* object, ScriptText& name) = 0;
    virtual void SetValue(HostValue* object, ScriptText& name, const ScriptValue& value) = 0;
};

class UserdataTypeFastReflect final : public UserdataType {
public:
    UserdataTypeFastReflect(const core::Type& type, std::shared_ptr<QuelbaFastReflectClass> table)
        : UserdataType(type), table(table), constructors(table->GetConstructor()) {}
    QuelbaFastReflectClass& FastReflectClass() const { return *table; }

    ScriptValue CreateInstance(const ScriptValue* parameters, int length) override;
    const core::Type* GetVariableType(ScriptText& name) override { return table->GetVariableType(name); }
    MethodRef GetMethod(ScriptText& name) override { return table->GetMethod(name); }
    ScriptValue GetValue(HostValue* object, ScriptText& name, MethodRef& method) override {
        method = table->GetMethod(name);
        return method ? ScriptValue() : table->GetValue(object, name);
    }
    void SetValue(HostValue* object, ScriptText& name, const ScriptValue& value) override {
        table->SetValue(object, name, value);
    }

private:
    const std::shared_ptr<QuelbaFastReflectClass> table;
    MethodRef constructors;
};

}  // namespace Quelba
