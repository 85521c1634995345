#pragma once

#include "script/values/Dictionary.h"
#include "script/values/Object.h"

namespace Quelba {

// A host namespace as scripts see it: reading a member finds a host type, or else a nested namespace.
class ScriptNamespace : public ScriptObject {
public:
    static constexpr uint16_t Mark = ClassMark::Namespace;

    explicit ScriptNamespace(TextRef name) : ScriptObject(ObjectType::Namespace), name(std::move(name)) {
        marks |= Mark;
    }

    ScriptValue Value() override { return name; }
    using ScriptObject::GetValue;
    ScriptValue GetValue(ScriptText& key) override;
    TextRef ToString() override;
    void Trace(Tracer& tracer) const override;
    void DropReferences() override { found.Clear(); }

private:
    TextRef name;
    QuelbaDictionaryString<ScriptValue> found;  // a second read gives the same object
};

}  // namespace Quelba
