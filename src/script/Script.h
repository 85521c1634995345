#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "script/ScriptGlobal.h"
#include "script/machine/Compiled.h"

// One runtime of the language: compiles and runs scripts, holds their global variables, and lets the host call them.
//
//     Script script;
//     script.SetGlobal("player", "Ada");
//     script.LoadString("intro", "function greet() { return 'Hello, ' + player }");
//     script.Call("greet", nullptr, 0).ToUtf8();      // Hello, Ada
//
// Errors of scripts arrive as ScriptError (Error.h), with the places that they passed in their text.
namespace Quelba {

class ScriptArray;
class ScriptMap;
class ScriptType;

class Script {
public:
    struct Options {
        size_t byteLimit = size_t(1) << 30;  // memory of all script values together
        uint64_t stepLimit = 0;              // calls and rounds of loops in one run from outside; 0: no limit
        bool plain = false;                  // only the plain machine
        bool files = true;                   // the `io` library
        // Where `require` finds a text: its name, in one of the places that `pushSearch` has named; empty: not there.
        // Without it the places are folders.
        std::function<std::string(const std::string& place, const std::string& name)> texts = {};
    };

    Script() : Script(Options()) {}
    explicit Script(const Options& options);
    // Values that are left over may be destroyed later, but their functions cannot run any more.
    ~Script();
    Script(const Script&) = delete;
    Script& operator=(const Script&) = delete;

    // --- Running. The result is what the script returns; an empty text gives null. `breviary` is the source name in
    // error texts. Texts are UTF-8.

    ScriptValue LoadString(std::string_view buffer) { return LoadString(Undefined, buffer); }
    ScriptValue LoadString(std::string_view breviary, std::string_view buffer);
    // Source text, or a compiled form, which begins with a zero byte.
    ScriptValue LoadBuffer(std::string_view buffer) { return LoadBuffer(Undefined, buffer); }
    ScriptValue LoadBuffer(std::string_view breviary, std::string_view buffer);
    ScriptValue LoadFile(const std::string& fileName);
    // Source text whose globals and functions are for guests, too (Guest.h).
    ScriptValue LoadOffered(std::string_view breviary, std::string_view buffer);
    static std::string ReadFile(const std::string& fileName);
    ScriptValue Execute(std::string_view breviary, SerializeData data, std::shared_ptr<Guest> guest = nullptr,
                        bool isOffered = false);

    // Places in which `require` looks for a text.
    void PushSearchPath(std::string_view path);
    ScriptValue LoadSearchPathFile(std::string_view fileName);

    // The older interface (library/LibraryV1.h).
    void LoadLibraryV1();

    // --- Global variables

    void SetGlobal(std::string_view key, const ScriptValue& value) { Global->SetMember(key, value); }
    ScriptValue GetGlobal(std::string_view key) { return Global->Member(key); }
    bool HasGlobal(std::string_view key) { return Global->HasValue(*ScriptText::Intern(key)); }
    void NewNameGlobal(std::string_view name, std::string_view newName);
    // What guests may read.
    void OfferGlobal(std::string_view key, const ScriptValue& value);
    // For names under which the host looks for what the app's own scripts have put there: never a guest's value.
    ScriptValue GetOwnGlobal(std::string_view key);

    // Calls the global function of that name.
    ScriptValue Call(std::string_view name, const ScriptValue* args, int length);
    template <class... Arguments>
    ScriptValue call(std::string_view name, const Arguments&... arguments) {
        const ScriptValue values[sizeof...(arguments) + 1] = {ScriptValue(arguments)...};
        return Call(name, values, sizeof...(arguments));
    }

    // While one lives, a guest's scripts are called (Guest.h). They end with an error once they have taken so many
    // seconds of the processor's time, which is counted as the guest's; they have a share of the memory; and nobody
    // changes the built-in classes. One that is made inside another changes nothing.
    class GuestCall {
    public:
        GuestCall(Script& script, double seconds);
        ~GuestCall();
        GuestCall(const GuestCall&) = delete;

        double Taken() const;  // seconds so far; 0 inside another one

    private:
        friend class Script;
        void Check();

        Script& script;
        const double seconds;
        double end;   // of the thread's time
        double next;  // not before this moment can it be over
    };

    // --- Making objects

    HeapRef<ScriptArray> CreateArray();
    HeapRef<ScriptMap> CreateMap();
    HeapRef<ScriptType> CreateType(std::string_view typeName, const ScriptValue& parentType);
    ScriptValue CreateFunction(std::unique_ptr<QuelbaHandle> value);

    // --- The built-in types, in which values of each kind look for their members

    ScriptValue TypeObjectValue, TypeBooleanValue, TypeNumberValue, TypeStringValue, TypeArrayValue, TypeMapValue,
        TypeFunctionValue;
    ScriptType *TypeObject, *TypeBoolean, *TypeNumber, *TypeString, *TypeArray, *TypeMap, *TypeFunction;

    HeapRef<ScriptGlobal> Global;

    static constexpr std::string_view Undefined = "Undefined";
    static constexpr std::string_view GLOBAL_NAME = "_G";
    static constexpr std::string_view GLOBAL_SCRIPT = "_SCRIPT";
    static constexpr std::string_view GLOBAL_VERSION = "_VERSION";

    // --- For the machines

    const bool plain;
    void BeginRun() { steps = 0; }
    // Called at the start of a function's first instruction and at each jump backwards while Heap::attention is set.
    void Attend();
    // Called by what takes long without running any script, to end it when its time is over.
    static void KeepTime() {
        if (Heap::attention & (Heap::GuestCall | Heap::LongRun)) [[unlikely]]
            CheckTime();
    }

private:
    ScriptType* AddBasicType(const char* name, ScriptValue& value);
    void LoadLibrary();
    static void CheckTime();

    std::vector<std::string> searchPath;
    const bool files;
    const decltype(Options::texts) texts;
    const uint64_t stepLimit;
    uint64_t steps = 0;
    static inline GuestCall* guestCall = nullptr;
};

// The language's version, as scripts find it under "_VERSION".
struct Version {
    static constexpr std::string_view version = "2.0.0";
    static constexpr std::string_view date = "2019-09-06";
};

}  // namespace Quelba
