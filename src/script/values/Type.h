#pragma once

#include "script/values/Dictionary.h"
#include "script/values/Object.h"

namespace Quelba {

// A class of the language: members (methods and static fields) in definition order, and the parent class. Calling it
// makes an instance and runs "constructor".
class ScriptType : public ScriptObject {
public:
    static constexpr uint16_t Mark = ClassMark::Type;

    ScriptType(TextRef name, ScriptValue parent)
        : ScriptObject(ObjectType::Type), prototype(std::move(parent)), typeName(std::move(name)) {
        marks |= Mark;
    }
    ~ScriptType() override { ++epoch; }

    std::string TypeName() const { return typeName->ToUtf8(); }
    const ScriptValue& Prototype() const { return prototype; }
    virtual void SetPrototype(const ScriptValue& parent);

    using ScriptObject::GetValue;
    using ScriptObject::SetValue;
    ScriptValue GetValue(ScriptText& key) override;
    void SetValue(ScriptText& key, const ScriptValue& value) override;  // null removes the member
    ScriptValue Call(const ScriptValue& thisObject, const ScriptValue* parameters, int length) override;
    TextRef ToString() override;

    // Own members in order.
    int MemberCount() const { return members.Count(); }
    ScriptText& MemberName(int i) const { return members.KeyAt(i); }
    const ScriptValue& MemberValue(int i) const { return members.ValueAt(i); }

    void Trace(Tracer& tracer) const override;
    void DropReferences() override;

    // --- For the machines

    // Own members only; `name` is interned.
    ScriptValue* FindMember(const ScriptText* name) { return members.Find(name); }
    // The end of every chain: what it lacks is null, not an error.
    bool IsRoot() const { return isRoot; }

    // Raised whenever any class gains or loses a name, moves its members, gets another parent or is freed. Who
    // remembers where a member lies asks it; a member that only gets another value stays where it is.
    static inline uint32_t epoch = 1;

    ScriptValue prototype;

protected:
    bool isRoot = false;

private:
    TextRef typeName;
    QuelbaDictionaryString<ScriptValue> members;
};

// A built-in type, which scripts cannot construct by calling it: "Number", "String", "Array" …
class ScriptBasicType : public ScriptType {
public:
    using ScriptType::ScriptType;
    // Both fail while a guest is called: a book may have handed it to a function that changes things.
    void SetPrototype(const ScriptValue& parent) override;
    using ScriptType::SetValue;
    void SetValue(ScriptText& key, const ScriptValue& value) override;
    ScriptValue Call(const ScriptValue& thisObject, const ScriptValue* parameters, int length) override;
};

// The root type "Object".
class ScriptTypeObject : public ScriptBasicType {
public:
    explicit ScriptTypeObject(TextRef name) : ScriptBasicType(std::move(name), ScriptValue()) { isRoot = true; }
    void SetPrototype(const ScriptValue& parent) override;
};

}  // namespace Quelba
