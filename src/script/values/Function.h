#pragma once

#include <exception>
#include <memory>

#include "script/Error.h"
#include "script/Script.h"
#include "script/machine/ScriptContext.h"
#include "script/values/Instance.h"

namespace Quelba {

// What scripts call and pass around as a function: compiled code or a host callback. It is a full object: it finds
// `bind`, `call` and the like through its prototype, the runtime's type "Function", and can hold members of its own.
class ScriptFunction : public ScriptInstance {
public:
    static constexpr uint16_t Mark = ClassMark::Function;

    ScriptFunction(Script& script, TextRef name)  // compiled code has no name
        : ScriptInstance(ObjectType::Function, script.TypeFunctionValue), script(script), name(std::move(name)) {
        marks |= Mark;
    }
    Script& getScript() const { return script; }
    std::string FunctionName() const { return name ? name->ToUtf8() : ""; }

    // A copy that always runs with this `this`, whatever its caller says. The function itself stays as it is.
    virtual HeapRef<ScriptFunction> SetBindObject(const ScriptValue& object) = 0;
    virtual ScriptValue BindObject() const { return {}; }

    TextRef ToString() override;

    // This function in the hands of guests (Guest.h), always the same one.
    ScriptValue Lent();
    void TakeBack() { lent = nullptr; }
    void Trace(Tracer& tracer) const override;
    void DropReferences() override;

protected:
    virtual HeapRef<ScriptFunction> NewLent() = 0;

    Script& script;
    TextRef name;

private:
    HeapRef<ScriptFunction> lent;
};

// --- Compiled code

class ScriptScriptFunction : public ScriptFunction {
public:
    static constexpr uint16_t Mark = ClassMark::ScriptFunction;

    explicit ScriptScriptFunction(ScriptContext& context)
        : ScriptFunction(context.loaded.script, nullptr), context(context) {
        marks |= Mark;
        const int32_t count = context.function.internalCount;
        if (count <= 0) return;
        cells = static_cast<HeapRef<InternalValue>*>(Heap::Allocate(static_cast<size_t>(count) * sizeof(*cells)));
        std::uninitialized_value_construct_n(cells, count);
    }
    ~ScriptScriptFunction() override;

    // Hands over a variable of the function in which this one is made.
    void SetInternal(int32_t index, const HeapRef<InternalValue>& cell) { cells[index] = cell; }

    ScriptValue Call(const ScriptValue& thisObject, const ScriptValue* parameters, int length) override;
    HeapRef<ScriptFunction> SetBindObject(const ScriptValue& object) override;
    HeapRef<ScriptFunction> NewLent() override;
    void Trace(Tracer& tracer) const override;
    void DropReferences() override;

    // For the machines. An activation of this code may be under way.
    bool IsRunning() const;
    // One per internalCount of the context. Those that nobody handed over are null.
    ContextRef context;
    HeapRef<InternalValue>* cells = nullptr;
    LinkedFunction* linked = nullptr;  // the context's, once a script has called this function
    LinkedStart entry;                 // a copy, so that a call need not look further
};

class ScriptScriptBindFunction final : public ScriptScriptFunction {
public:
    ScriptScriptBindFunction(ScriptContext& context, ScriptValue bindObject)
        : ScriptScriptFunction(context), bindObject(std::move(bindObject)) {
        marks |= ClassMark::Bound;
    }

    ScriptValue BindObject() const override { return bindObject; }
    ScriptValue Call(const ScriptValue&, const ScriptValue* parameters, int length) override {
        return ScriptScriptFunction::Call(bindObject, parameters, length);
    }
    void Trace(Tracer& tracer) const override;
    void DropReferences() override;

    ScriptValue bindObject;
};

// --- Host callbacks

class ScriptHandleFunction : public ScriptFunction {
public:
    static constexpr uint16_t Mark = ClassMark::HandleFunction;

    // Without a name it is called after the handle's class.
    ScriptHandleFunction(Script& script, std::unique_ptr<QuelbaHandle> handle);
    ScriptHandleFunction(Script& script, std::string_view name, std::unique_ptr<QuelbaHandle> handle);

    // An error of the callback reaches the caller as "CallFunction [name] is error : …".
    ScriptValue Call(const ScriptValue& thisObject, const ScriptValue* parameters, int length) override;
    [[noreturn]] void RaiseCallError(const std::exception& error) const;

    HeapRef<ScriptFunction> SetBindObject(const ScriptValue& object) override;
    HeapRef<ScriptFunction> NewLent() override;
    void Trace(Tracer& tracer) const override;
    void DropReferences() override;

    // Callbacks can call each other without any script between them, so their nesting has a limit of its own. Whoever
    // calls a handle itself holds one of these meanwhile.
    static constexpr char tooDeep[] = "Functions of the host call each other too deeply";
    using Nesting = NestingLimit<tooDeep>;

    QuelbaHandle* handle;

    // What the handle gives for exactly one double, or two, where that is a double again and cannot fail. The fast
    // machine calls these in its place.
    double (*ofOneNumber)(double) = nullptr;
    double (*ofTwoNumbers)(double, double) = nullptr;
    bool isArrayLength = false;  // the fast machine reads that itself

protected:
    // Shares the handle of another function.
    explicit ScriptHandleFunction(ScriptHandleFunction& source);

private:
    ScriptValue CallForGuest(const ScriptValue& thisObject, const ScriptValue* parameters, int length);
    ScriptValue CallHandle(const ScriptValue& thisObject, const ScriptValue* parameters, int length);

    std::unique_ptr<QuelbaHandle> owned;
    HeapRef<ScriptHandleFunction> owner;  // of `handle`, when this function does not own it
};

class ScriptHandleBindFunction final : public ScriptHandleFunction {
public:
    ScriptHandleBindFunction(ScriptHandleFunction& source, ScriptValue bindObject)
        : ScriptHandleFunction(source), bindObject(std::move(bindObject)) {
        marks |= ClassMark::Bound;
    }

    ScriptValue BindObject() const override { return bindObject; }
    ScriptValue Call(const ScriptValue&, const ScriptValue* parameters, int length) override {
        return ScriptHandleFunction::Call(bindObject, parameters, length);
    }
    void Trace(Tracer& tracer) const override;
    void DropReferences() override;

    ScriptValue bindObject;
};

}  // namespace Quelba
