/*
 * Runs calls on function values: compiled closures, host callbacks and generic host methods. A
 * compiled call goes to its context together with the captured cells, while a host call goes to a
 * handle, whose exceptions are turned into script errors. Binding and lending make new function
 * objects that share the cells or the handle with their source. Trace and DropReferences describe
 * these shared references to the cycle pass, and each override calls its base first.
 */
#include "script/values/Function.h"

#include <algorithm>
#include <typeinfo>

#include "script/Error.h"
#include "script/Guest.h"
#include "script/Script.h"
#include "script/machine/LongRuns.h"
#include "script/values/Convert.h"
#include "script/values/MethodFunction.h"

namespace Quelba {

// Compiled code has no name and gives "Function<>".
TextRef ScriptFunction::ToString() { return ScriptText::FromUtf8("Function<" + FunctionName() + ">"); }

// Made at the first request and then kept. Once TakeBack or DropReferences has cleared it, the
// next request makes a new one.
ScriptValue ScriptFunction::Lent() {
    if (!lent) {
        const Guest::Turn turn(true);
        lent = NewLent();
    }
    return lent.Get();
}

void ScriptFunction::Trace(Tracer& tracer) const {
    ScriptInstance::Trace(tracer);
    // Compiled code and its lent function refer to each other, so their counts alone never reach
    // zero. Without this visit the cycle pass would take the lent one for held from outside.
    tracer.Visit(lent);
}

void ScriptFunction::DropReferences() {
    ScriptInstance::DropReferences();
    lent = nullptr;
}

// --- Compiled code

ScriptScriptFunction::~ScriptScriptFunction() {
    if (!cells) return;
    const int32_t count = context->function.internalCount;
    for (int32_t i = 0; i < count; ++i) {
        InternalValue* const cell = cells[i].Detach();
        if (!cell) continue;
        // Mostly nobody else has it, and it holds nothing that must be freed in turn.
        if (cell->refs == 1 && !(cell->value.word & ScriptValue::Counted)) {
            delete cell;
        } else {
            // A counted value may start a chain of further frees. Release leads to Heap::Destroy,
            // which limits how deeply they nest.
            cell->Release();
        }
    }
    // All cells are detached by now, so only the array is left. The size must match the
    // constructor's, as it selects the free list.
    Heap::Free(cells, static_cast<size_t>(count) * sizeof(*cells));
}

ScriptValue ScriptScriptFunction::Call(const ScriptValue& thisObject, const ScriptValue* parameters, int length) {
    const HeapRef<ScriptObject> alive = this;  // the script may overwrite the last reference to what runs
    if (ScriptContext::depth == 0) [[unlikely]] {
        // Without captured variables or a bound object nothing sets this function apart from
        // others of the same code, and null is passed in its place.
        const bool isLikeOthers = context->function.internals.empty() && BindObject().IsNull();
        LongRuns::Begin(*context, isLikeOthers ? nullptr : this);
    }
    return context->Execute(thisObject, parameters, length, cells);
}

HeapRef<ScriptFunction> ScriptScriptFunction::SetBindObject(const ScriptValue& object) {
    // Built from the context, not from this function's own binding: bound to a and then to b, it
    // runs with b.
    HeapRef<ScriptScriptFunction> bound = new ScriptScriptBindFunction(*context, object);
    // It is the same closure: what it captured is shared.
    if (cells) std::copy_n(cells, context->function.internalCount, bound->cells);
    return bound;
}

HeapRef<ScriptFunction> ScriptScriptFunction::NewLent() {
    struct Lender final : QuelbaHandle {
        explicit Lender(ScriptFunction& function) : QuelbaHandle(Effect::None), function(&function) {}
        ScriptValue Call(const ScriptValue& thisObject, const ScriptValue* args, int length) override {
            return function.Call(thisObject, args, length);
        }
        void Trace(Tracer& tracer) const override { tracer.Visit(function); }
        void DropReferences() override { function = {}; }
        ScriptValue function;
    };
    // A wrapper, not a second closure. Its Lender holds this function by a counted reference, so a
    // bound one keeps its object.
    return new ScriptHandleFunction(script, context->loaded.breviary, std::make_unique<Lender>(*this));
}

void ScriptScriptFunction::Trace(Tracer& tracer) const {
    ScriptFunction::Trace(tracer);
    if (!cells) return;
    for (int32_t i = 0; i < context->function.internalCount; ++i) tracer.Visit(cells[i]);
}

void ScriptScriptFunction::DropReferences() {
    ScriptFunction::DropReferences();
    // Only the references go. The array stays for the destructor, which skips null cells and frees
    // it.
    if (cells) std::fill_n(cells, context->function.internalCount, nullptr);
}

void ScriptScriptBindFunction::Trace(Tracer& tracer) const {
    ScriptScriptFunction::Trace(tracer);
    tracer.Visit(bindObject);
}

void ScriptScriptBindFunction::DropReferences() {
    ScriptScriptFunction::DropReferences();
    bindObject = ScriptValue();
}

// --- Host callbacks

static TextRef NameOf(const QuelbaHandle& handle) { return ScriptText::Intern(Util::ClassName(typeid(handle))); }

ScriptHandleFunction::ScriptHandleFunction(Script& script, std::unique_ptr<QuelbaHandle> handle)
    : ScriptFunction(script, NameOf(*handle)), handle(handle.get()), owned(std::move(handle)) {
    marks |= Mark;
}

ScriptHandleFunction::ScriptHandleFunction(Script& script, std::string_view name, std::unique_ptr<QuelbaHandle> handle)
    : ScriptFunction(script, ScriptText::Intern(name)), handle(handle.get()), owned(std::move(handle)) {
    marks |= Mark;
}

// `owner` is the function that really owns the handle, not a copy in between: if B is copied from
// A and C from B, C holds A, and B can go. The number shortcuts and the source's own members are
// not copied.
ScriptHandleFunction::ScriptHandleFunction(ScriptHandleFunction& source)
    : ScriptFunction(source.script, source.name),
      handle(source.handle),
      owner(source.owner ? source.owner : HeapRef<ScriptHandleFunction>(&source)) {
    marks |= Mark | (source.marks & ClassMark::Guest);  // a copy of a lent function is lent
}

ScriptValue ScriptHandleFunction::Call(const ScriptValue& thisObject, const ScriptValue* parameters, int length) {
    return (maker | marks) & ClassMark::Guest ? CallForGuest(thisObject, parameters, length)
                                              : CallHandle(thisObject, parameters, length);
}

ScriptValue ScriptHandleFunction::CallForGuest(const ScriptValue& thisObject, const ScriptValue* parameters,
                                               int length) {
    const Script::GuestCall limit(script, Guest::longestRun);
    const Guest::Turn turn(true);
    Script::KeepTime();
    const ScriptValue receiver = Guest::Own(thisObject);
    const Guest::Arguments arguments(parameters, length);
    // Checks the same converted values that the handle receives. The result is not used, so only
    // an exception stops the call, and it leaves without the "CallFunction" wording.
    Guest::MayCall(*this, receiver, arguments.Get(), length);
    return CallHandle(receiver, arguments.Get(), length);
}

ScriptValue ScriptHandleFunction::CallHandle(const ScriptValue& thisObject, const ScriptValue* parameters, int length) {
    // Stands outside the try, because the handler still reads this function's name.
    const HeapRef<ScriptObject> alive = this;
    try {
        Nesting nesting;
        return handle->Call(thisObject, parameters, length);
    } catch (const std::exception& error) {
        RaiseCallError(error);
    }
}

void ScriptHandleFunction::RaiseCallError(const std::exception& error) const {
    throw ExecutionException("CallFunction [" + FunctionName() + "] is error : " + Util::FullText(error));
}

HeapRef<ScriptFunction> ScriptHandleFunction::SetBindObject(const ScriptValue& object) {
    return new ScriptHandleBindFunction(*this, object);
}

HeapRef<ScriptFunction> ScriptHandleFunction::NewLent() {
    // A plain copy would lose the bound object and run with the caller's `this`.
    return marks & ClassMark::Bound ? SetBindObject(BindObject()) : new ScriptHandleFunction(*this);
}

void ScriptHandleFunction::Trace(Tracer& tracer) const {
    ScriptFunction::Trace(tracer);
    tracer.Visit(owner);
    // Only the owner traces the handle. If a copy did too, an object with two references, one from
    // the handle and one from outside, would be counted down to zero and emptied while in use.
    if (owned) owned->Trace(tracer);
}

void ScriptHandleFunction::DropReferences() {
    // `owner` stays: it keeps the handle for a call that may be running. It holds nothing any more itself.
    ScriptFunction::DropReferences();
    if (owned) owned->DropReferences();
}

void ScriptHandleBindFunction::Trace(Tracer& tracer) const {
    ScriptHandleFunction::Trace(tracer);
    tracer.Visit(bindObject);
}

void ScriptHandleBindFunction::DropReferences() {
    ScriptHandleFunction::DropReferences();
    bindObject = ScriptValue();
}

// --- Host methods

ScriptValue ScriptGenericMethodFunction::Call(const ScriptValue&, const ScriptValue* parameters, int length) {
    if (length < 1) throw HostException("A generic method needs the object that it is called on");
    // The first parameter serves as the object and the others move down by one: of three, the
    // method gets the last two and a length of 2.
    return ScriptValue::CreateValue(method->Call(false, parameters[0].Value(), parameters + 1, length - 1));
}

}  // namespace Quelba
