#pragma once

#include <memory>

#include "script/values/Object.h"

namespace Quelba {

// All host methods of one name and one type; a call picks the overload that fits. The host bridge makes them.
class UserdataMethod {
public:
    virtual ~UserdataMethod() = default;
    virtual std::string MethodName() const = 0;
    // `target` is the host object, null for a static method. The result is a host view.
    virtual ScriptValue Call(bool isStatic, const ScriptValue& target, const ScriptValue* parameters, int length) = 0;
};

// A host method as scripts hold it. It has no prototype and no members, and is no ScriptFunction: `isFunction` says no.
class ScriptMethodFunction : public ScriptObject {
public:
    static constexpr uint16_t Mark = ClassMark::MethodFunction;

    explicit ScriptMethodFunction(std::shared_ptr<UserdataMethod> method)
        : ScriptObject(ObjectType::Function), method(std::move(method)) {
        marks |= Mark;
    }
    UserdataMethod& Method() const { return *method; }
    std::string MethodName() const { return method->MethodName(); }

protected:
    std::shared_ptr<UserdataMethod> method;
};

class ScriptInstanceMethodFunction final : public ScriptMethodFunction {
public:
    ScriptInstanceMethodFunction(std::shared_ptr<UserdataMethod> method, ScriptValue object)
        : ScriptMethodFunction(std::move(method)), object(std::move(object)) {}
    ScriptValue Call(const ScriptValue&, const ScriptValue* parameters, int length) override {
        return ScriptValue::CreateValue(method->Call(false, object, parameters, length));
    }
    void Trace(Tracer& tracer) const override { tracer.Visit(object); }
    void DropReferences() override { object = ScriptValue(); }

private:
    ScriptValue object;
};

class ScriptStaticMethodFunction final : public ScriptMethodFunction {
public:
    using ScriptMethodFunction::ScriptMethodFunction;
    ScriptValue Call(const ScriptValue&, const ScriptValue* parameters, int length) override {
        return ScriptValue::CreateValue(method->Call(true, ScriptValue(), parameters, length));
    }
};

// A generic instance method closed over its types: the first argument is the object that it is called on.
class ScriptGenericMethodFunction final : public ScriptMethodFunction {
public:
    using ScriptMethodFunction::ScriptMethodFunction;
    ScriptValue Call(const ScriptValue&, const ScriptValue* parameters, int length) override;
};

}  // namespace Quelba
