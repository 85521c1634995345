// How C++ code enters the fast machine, and how errors leave it.

#include "script/machine/FastMachine.h"

namespace Quelba {
namespace Fast {
namespace {

// Puts the place of each activation down to `entry` in front of the error that is being handled.
[[noreturn]] void Unwind(const Frame* entry) {
    // The frames lie side by side, so counting the pointer down leads from the innermost
    // activation out to `entry`. Each pass throws the error of the pass before and keeps what
    // RethrowWithPlace makes of it, so the outermost place ends up first in the text.
    std::exception_ptr error = std::current_exception();
    for (const Frame* frame = machine.running; frame >= entry; --frame) {
        const LinkedFunction& function = *frame->function;
        try {
            try {
                std::rethrow_exception(error);
            } catch (...) {
                // `next` lies one word behind the one at work: with next at code.data() + 8 the
                // place is places[7].
                function.context.RethrowWithPlace(function.places[frame->next - 1 - function.code.data()]);
            }
        } catch (...) {
            error = std::current_exception();
        }
    }
    std::rethrow_exception(error);
}

// Empties the registers up to the highest one claimed, which lets go of what they held, then
// lowers the mark so that the next clearing covers just what is claimed from then on.
[[gnu::noinline]] void ClearRegisters() {
    for (char* at = machine.first; at < machine.behindLast; at += sizeof(ScriptValue)) {
        *reinterpret_cast<ScriptValue*>(at) = ScriptValue();
    }
    machine.behindLast = machine.first;
}

// A place for an activation behind those that run, and what a run from C++ must give back.
class Entry {
public:
    Entry(LinkedFunction& function, const HeapRef<InternalValue>* cells)
        : function(function),
          cells(cells),
          running(machine.running),
          depth(ScriptContext::depth),
          next(machine.frames[depth].next) {
        // The window starts behind the registers of the function now running, so a nested run does
        // not overwrite them; a frame without a function has none.
        base = running->function ? running->base + running->function->frameBytes : machine.first;
        if (base + function.frameBytes > machine.behindLast) machine.behindLast = base + function.frameBytes;
    }
    ~Entry() {
        Leave();
        // Nested entries leave their registers filled: behindLast still covers them, and the
        // outermost entry clears them.
        if (depth == 0) ClearRegisters();
    }
    Entry(const Entry&) = delete;

    // Parameters, and `this` behind them; the result comes to lie in the first.
    ScriptValue* Window() const { return reinterpret_cast<ScriptValue*>(base); }

    void Run() const {
        // The caller's own `next` is replaced during the run. Leave must put it back, since Unwind
        // finds the caller's place by it if an error goes on outwards.
        machine.frames[depth].next = exitCode;
        Frame* const frame = &machine.frames[depth + 1];
        frame->base = base;
        frame->function = &function;
        frame->cells = cells;
        try {
            Fast::Run(frame);
        } catch (...) {
            Unwind(frame);
        }
    }
    // After an error machine.running may still point at a deeper frame, and Unwind starts from
    // there, so this must come after it. A second call just writes the same saved values again.
    void Leave() const {
        machine.running = running;
        ScriptContext::depth = depth;
        machine.frames[depth].next = next;
    }

private:
    LinkedFunction& function;
    const HeapRef<InternalValue>* const cells;
    Frame* const running;
    const int depth;
    // Its initialiser reads `depth`, so it must stay declared behind it.
    LinkedWord* const next;
    char* base;
};

// A negative entry in ownCells marks a cell that the closure must bring along; the others lie in
// the function's own registers.
bool HasCells(const LinkedFunction& function, const HeapRef<InternalValue>* cells) {
    for (size_t i = 0; i < function.ownCells.size(); ++i) {
        if (function.ownCells[i] < 0 && !(cells && cells[i])) return false;
    }
    return true;
}

}  // namespace
}  // namespace Fast

bool ScriptScriptFunction::IsRunning() const {
    for (const Fast::Frame* frame = Fast::machine.running; frame > Fast::machine.frames; --frame) {
        // Closures of the same code share one LinkedFunction, so their cells are compared too.
        if (frame->function == context->linked.get() && frame->cells == cells) return true;
    }
    return false;
}

ScriptValue ScriptContext::ExecuteFast(const ScriptValue& thisObject, const ScriptValue* args, int length,
                                       const HeapRef<InternalValue>* internalValues) {
    if (!linked) linked.reset(Link(*this).release());
    if (!linked->start || !Fast::HasCells(*linked, internalValues)) {
        return ExecutePlain(thisObject, args, length, internalValues);
    }
    if (depth >= ValueCacheLength) FailTooDeep();

    const Fast::Entry entry(*linked, internalValues);
    ScriptValue* const window = entry.Window();
    const int parameters = function.parameterCount;
    for (int i = 0; i < parameters; ++i) window[i] = Arg(args, length, i);
    // With 2 parameters and 4 arguments, args[1] to args[3] go into the array, which replaces what
    // the loop put in window[1]; with fewer than 2 arguments the array stays empty.
    if (function.param) {
        HeapRef<ScriptArray> rest = loaded.script.CreateArray();
        for (int i = parameters - 1; i < length; ++i) rest->Add(args[i]);
        window[parameters - 1] = rest;
    }
    window[parameters] = thisObject;
    entry.Run();
    // Moved out before the entry's destructor runs, which may clear this register.
    return std::move(*window);
}

struct RepeatedCall::Prepared {
    Prepared(LinkedFunction& linked, ScriptScriptFunction& function)
        : entry(linked, function.cells),
          thisObject(function.marks & ClassMark::Bound ? static_cast<ScriptScriptBindFunction&>(function).bindObject
                                                       : ScriptValue()) {}

    const Fast::Entry entry;
    const ScriptValue thisObject;
};

RepeatedCall::RepeatedCall(ScriptFunction& called) : function(&called) {
    // Outside of any script a run also begins and ends the machine's work.
    const bool inside = ScriptContext::depth > 0 && ScriptContext::depth < ScriptContext::ValueCacheLength;
    // On behalf of a guest each call must say whose code it is.
    if (!inside || ScriptObject::maker || !(called.marks & ClassMark::ScriptFunction)) return;
    auto& code = static_cast<ScriptScriptFunction&>(called);
    ScriptContext& context = *code.context;
    if (!context.linked) context.linked.reset(Link(context).release());
    LinkedFunction& linked = *context.linked;
    // operator() writes two arguments straight into the window, without filling up missing ones or
    // gathering a rest.
    if (!linked.start || context.loaded.script.plain || linked.exactArguments != 2) return;
    if (Fast::HasCells(linked, code.cells)) prepared = std::make_unique<Prepared>(linked, code);
}

RepeatedCall::~RepeatedCall() = default;

[[gnu::noinline]] const ScriptValue& RepeatedCall::CallUsualWay(const ScriptValue& first, const ScriptValue& second) {
    const ScriptValue arguments[] = {first, second};
    return result = function->Call(ScriptValue::Null, arguments, 2);
}

// The reference leads into the registers or to `result`; the next call overwrites either, so the
// caller must be done with it by then.
const ScriptValue& RepeatedCall::operator()(const ScriptValue& first, const ScriptValue& second) {
    if (!prepared) return CallUsualWay(first, second);
    ScriptValue* const window = prepared->entry.Window();
    Fast::Copy(window[0], first);
    Fast::Copy(window[1], second);
    Fast::Copy(window[2], prepared->thisObject);
    prepared->entry.Run();
    prepared->entry.Leave();
    return window[0];
}

}  // namespace Quelba
