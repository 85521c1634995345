#pragma once

#include <memory>
#include <string>
#include <vector>

#include "script/Error.h"
#include "script/machine/Compiled.h"
#include "script/values/Instance.h"

// A compiled function, bound to the constants of the script it came from and to a runtime: what function objects run.
//
// There are two machines. The plain one (Machine.cpp) executes the stack instructions one by one, just as they stand;
// it is the reference and runs whatever the other refuses. The fast one links a function to register code on its first
// run. Both give the same results and the same errors, down to the instruction numbers in their texts.
namespace Quelba {

class Guest;
class Script;
class LoadedScript;

// The fast machine's form of a function.
struct LinkedFunction;
union LinkedWord;
void DestroyLinked(LinkedFunction* linked);

// Where a call enters it.
struct LinkedStart {
    int32_t exactArguments = -1;  // a call with that many needs no adjustment; -1: each call does
    uint32_t frameBytes = 0;
    LinkedWord* start = nullptr;  // null: only the plain machine runs it
};

class ScriptContext {
public:
    // Most activations at a time in all runtimes together, and the sizes of what each of them owns.
    static constexpr int ValueCacheLength = 128;
    static constexpr int StackValueLength = 256;
    static constexpr int VariableValueLength = 128;
    static constexpr int ParameterLength = 128;  // arguments of one call

    ScriptContext(LoadedScript& loaded, ScriptFunctionData& function) : loaded(loaded), function(function) {}

    // Runs the function once. `internalValues` are the cells of a closure, one per internalCount, or null; empty ones
    // are made anew for this run.
    ScriptValue Execute(const ScriptValue& thisObject, const ScriptValue* args, int length,
                        const HeapRef<InternalValue>* internalValues);

    inline void Retain();
    inline void Release();

    LoadedScript& loaded;
    ScriptFunctionData& function;
    struct DeleteLinked {
        void operator()(LinkedFunction* linked) const { DestroyLinked(linked); }
    };
    std::unique_ptr<LinkedFunction, DeleteLinked> linked;  // the fast machine's

    // A guest is called, or calls (Guest.h).
    ScriptValue ExecuteAmongGuests(const ScriptValue& thisObject, const ScriptValue* args, int length,
                                   const HeapRef<InternalValue>* internalValues);

    // --- What both machines share

    // Activations running now.
    static inline int depth = 0;
    [[noreturn]] void FailTooDeep() const;  // this function would be one too many

    ScriptValue ExecutePlain(const ScriptValue& thisObject, const ScriptValue* args, int length,
                             const HeapRef<InternalValue>* internalValues);
    ScriptValue ExecuteFast(const ScriptValue& thisObject, const ScriptValue* args, int length,
                            const HeapRef<InternalValue>* internalValues);

    // The closure that instructions NewFunction, NewLambadaFunction (with `boundTo`) and NewType make. `cells` are
    // those of the running activation.
    ScriptValue MakeFunction(int64_t index, const HeapRef<InternalValue>* cells, const ScriptValue* boundTo) const;
    ScriptValue MakeClass(int32_t index, const HeapRef<InternalValue>* cells) const;
    ScriptText& StringAt(int64_t index) const;  // a string constant; fails outside the table

    // Called from a catch block while the instruction at `index` runs: throws the error again with its place in front.
    [[noreturn]] void RethrowWithPlace(size_t index) const;

private:
    std::string CalleeAt(size_t call) const;  // the name that the script calls there; empty: it has none
};

// One load of a script: the compiled data and a context for each of its functions. It lives as long as anything refers
// to one of them.
class LoadedScript {
public:
    LoadedScript(Script& script, std::string breviary, SerializeData data, std::shared_ptr<Guest> guest = nullptr,
                 bool isOffered = false);
    LoadedScript(const LoadedScript&) = delete;

    Script& script;
    const std::shared_ptr<Guest> guest;  // whose script it is; null for the app's own
    const bool isOffered;                // guests may call its functions
    const std::string breviary;          // source name, as error texts show it
    SerializeData data;                  // its instructions change: a global named once is reached by slot afterwards
    std::vector<ScriptValue> strings;    // the string constants, interned
    std::vector<ScriptContext> functions;
    ScriptContext main;

    uint32_t refs = 0;
};

inline void ScriptContext::Retain() { ++loaded.refs; }
inline void ScriptContext::Release() {
    if (--loaded.refs == 0) delete &loaded;
}

// Keeps a context, and with it its whole script, alive.
class ContextRef {
public:
    ContextRef(ScriptContext& context) : context(&context) { context.Retain(); }
    ContextRef(const ContextRef& other) : ContextRef(*other.context) {}
    ~ContextRef() { context->Release(); }
    ContextRef& operator=(const ContextRef& other) {
        other.context->Retain();
        context->Release();
        context = other.context;
        return *this;
    }
    ScriptContext* operator->() const { return context; }
    ScriptContext& operator*() const { return *context; }

private:
    ScriptContext* context;
};

}  // namespace Quelba
