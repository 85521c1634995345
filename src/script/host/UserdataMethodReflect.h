#pragma once

// All methods of one name of a host type. A call takes the first one that accepts the arguments: those with as many
// parameters as arguments, then those with default values for the others, then those whose last parameter collects the
// rest, each in the order of declaration.
//
// A last parameter that is a list takes a host list or collects any number of arguments, as the caller likes.
//
// What a method changes comes back in the `value` of the map that was given for it. A host list or map, given by itself
// or in there, is changed where it lies.

#include <span>
#include <string>
#include <vector>

#include "script/host/UserdataType.h"

namespace Quelba {

// Runs the overloads of a generated table (generators/).
class QuelbaFastReflectMethod {
public:
    virtual ~QuelbaFastReflectMethod() = default;
    virtual void Call(void* obj, int methodIndex, void* const* args, void* result) = 0;
};

// One method or constructor, with its conversions.
class FunctionData {
public:
    explicit FunctionData(const core::Member& member);

    const core::Member& Member() const { return *member; }
    void NeverCollect() { rest = nullptr; }
    void RunBy(QuelbaFastReflectMethod& method, int index) {
        fastMethod = &method;
        methodIndex = index;
    }
    bool IsGeneric(size_t types) const;  // its first parameters are that many types

    bool CheckNormalType(const ScriptValue* parameters, int length) const;
    bool CheckArgsType(const ScriptValue* parameters, int length) const;
    // The result as a host view.
    ScriptValue Invoke(void* object, const ScriptValue* parameters, int length, bool collect) const;

private:
    static constexpr int smallMax = 8;

    bool IsByReference(int index) const { return hasReferences && member->parameters[index].byReference; }
    bool Accept(const ScriptValue* parameters, int count) const;  // the first parameters, one argument each
    // What is given for a parameter that the method may change.
    ScriptValue Changeable(size_t index, const ScriptValue& argument) const;
    ScriptValue InvokeSmall(void* object, const ScriptValue* parameters) const;
    ScriptValue InvokeAny(void* object, const ScriptValue* parameters, int length, bool collect) const;
    void Run(void* object, void* const* arguments, void* returned) const;
    void Collect(const ScriptValue* parameters, int length, void* list) const;

    const core::Member* member;
    Conversion result;
    std::vector<Conversion> parameters;
    const Conversion* rest = nullptr;  // of what the last parameter collects
    QuelbaFastReflectMethod* fastMethod = nullptr;
    int methodIndex = 0;
    bool onlyCollects = false;
    bool isSmall = true;  // all arguments and the result are small
    bool hasReferences = false;
};

class UserdataMethodReflect : public HostMethod {
public:
    // `constructors`: they are called like methods without an object.
    UserdataMethodReflect(const core::Type& type, std::string_view name, std::span<const core::Member* const> methods,
                          bool constructors = false);

    std::string MethodName() const override;
    ScriptValue Call(bool isStatic, const ScriptValue& target, const ScriptValue* parameters, int length) override;
    // Fills the leading type parameters of the first method that has so many; fails when there is none.
    MethodRef MakeGenericMethod(std::vector<ScriptValue> types, bool& isStatic) const;

protected:
    FunctionData& Add(const core::Member& member) { return ListOf(member).emplace_back(member); }

private:
    std::vector<FunctionData>& ListOf(const core::Member& member) {
        return member.isStatic && !isConstructor ? staticMethods : methods;
    }
    void* TargetOf(const ScriptValue& view) const;

    const core::Type* type;
    std::string name;
    std::vector<FunctionData> methods, staticMethods;
    bool isConstructor;
};

}  // namespace Quelba
