#pragma once

#include "script/values/Object.h"

namespace Quelba {

// Base of every wrapper around a host object, a host type or a host delegate.
class ScriptUserdata : public ScriptObject {
public:
    static constexpr uint16_t Mark = ClassMark::Userdata;

    ScriptUserdata() : ScriptObject(ObjectType::UserData) { marks |= Mark | ClassMark::HostOwner; }

    ScriptValue Value() override { return value; }
    HostType ValueType() override { return valueType; }

    void Trace(Tracer& tracer) const override { tracer.Visit(value); }
    void DropReferences() override { value = ScriptValue(); }

protected:
    ScriptValue value;             // the host object
    HostType valueType = nullptr;  // the host type that this wrapper stands for
};

}  // namespace Quelba
