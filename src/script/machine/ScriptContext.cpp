/*
 * Holds the texts and functions of a loaded script, starts their runs and words their errors.
 * Execute is the way in: it hands ordinary calls to the fast machine or the plain one, and calls
 * that involve a guest to ExecuteAmongGuests, which may come back to Execute with wrapped
 * arguments. While code runs, MakeFunction and MakeClass turn compiled data into closures and
 * types, with indexes checked against the tables of the LoadedScript. When a run fails,
 * RethrowWithPlace is called for one activation after another and lengthens the message from the
 * inside out.
 */
#include "script/machine/ScriptContext.h"

#include "script/Guest.h"
#include "script/Script.h"
#include "script/values/Convert.h"
#include "script/values/Function.h"
#include "script/values/Type.h"

namespace Quelba {

LoadedScript::LoadedScript(Script& script, std::string breviary, SerializeData compiled, std::shared_ptr<Guest> guest,
                           bool isOffered)
    : script(script),
      guest(std::move(guest)),
      isOffered(isOffered),
      breviary(std::move(breviary)),
      data(std::move(compiled)),
      main(*this, data.context) {
    strings.reserve(data.constString.size());
    for (const std::string& text : data.constString) strings.push_back(ScriptValue::Constant(text));
    // Closures are made from references to these elements, so the vector must not move them: the
    // full size is reserved before the first is added, and nothing may be added later.
    functions.reserve(data.functions.size());
    for (ScriptFunctionData& function : data.functions) functions.emplace_back(*this, function);
}

ScriptValue ScriptContext::Execute(const ScriptValue& thisObject, const ScriptValue* args, int length,
                                   const HeapRef<InternalValue>* internalValues) {
    Script& script = loaded.script;
    // Calls from within a run have a greater depth and belong to the run already begun.
    if (depth == 0) script.BeginRun();
    const Heap::Running running;
    if (loaded.guest || ScriptObject::maker) [[unlikely]]
        return ExecuteAmongGuests(thisObject, args, length, internalValues);
    return script.plain ? ExecutePlain(thisObject, args, length, internalValues)
                        : ExecuteFast(thisObject, args, length, internalValues);
}

ScriptValue ScriptContext::ExecuteAmongGuests(const ScriptValue& thisObject, const ScriptValue* args, int length,
                                              const HeapRef<InternalValue>* internalValues) {
    // Must come before Execute is entered again below, which would lead straight back here as long
    // as ScriptObject::maker is set.
    const Guest::Turn turn(loaded.guest != nullptr);
    if (!loaded.guest) {
        if (!loaded.isOffered)
            throw HostException("The functions of " + loaded.breviary + " are not for the scripts of a book");
        return Execute(Guest::Own(thisObject), Guest::Arguments(args, length).Get(), length, internalValues);
    }
    // The app's scripts may have kept a function of a book that is gone: it does nothing, and theirs go on.
    if (!loaded.guest->MayRun()) return {};
    // Stays in force until the call returns. A guest's code goes to ExecutePlain whatever
    // script.plain says.
    const Script::GuestCall limit(loaded.script, Guest::longestRun);
    return ExecutePlain(thisObject, args, length, internalValues);
}

void ScriptContext::FailTooDeep() const {
    const auto& code = function.scriptInstructions;
    // The line is that of the function's first instruction; a function without instructions gets
    // no place in the message.
    const std::string place =
        code.empty() ? "" : ", the last at " + loaded.breviary + ":" + std::to_string(code[0].line);
    throw IndexException(" More than " + std::to_string(ValueCacheLength) + " functions have called each other" +
                         place + ". Does one call itself without end?");
}

ScriptValue ScriptContext::MakeFunction(int64_t index, const HeapRef<InternalValue>* cells,
                                        const ScriptValue* boundTo) const {
    if (index < 0 || index >= static_cast<int64_t>(loaded.functions.size())) throw IndexException();
    ScriptContext& made = loaded.functions[index];
    HeapRef<ScriptScriptFunction> closure =
        boundTo ? new ScriptScriptBindFunction(made, *boundTo) : new ScriptScriptFunction(made);
    for (const int32_t link : made.function.internals) {
        // The link 0x00030002 puts cells[3] into cell 2 of the closure. A link with its top bit
        // set gives a negative `from`, which the check below refuses; the mask keeps `to` from
        // being negative.
        const int32_t from = link >> 16, to = link & 0xFFFF;
        if (from < 0 || from >= function.internalCount || to >= made.function.internalCount) throw IndexException();
        closure->SetInternal(to, cells[from]);
    }
    return closure;
}

ScriptValue ScriptContext::MakeClass(int32_t index, const HeapRef<InternalValue>* cells) const {
    if (index < 0 || index >= static_cast<int32_t>(loaded.data.classes.size())) throw IndexException();
    const ScriptClassData& made = loaded.data.classes[index];
    ScriptValue parent;
    if (made.parent >= 0) {
        ScriptText& name = StringAt(made.parent);
        parent = loaded.guest ? loaded.guest->Read(name) : loaded.script.Global->GetValue(name);
    }
    // Covers both a class that names no parent and one whose parent's name leads to null.
    if (parent.IsNull()) parent = loaded.script.TypeObjectValue;
    HeapRef<ScriptType> type = new ScriptType(&StringAt(made.name), parent);
    for (const int64_t method : made.functions) {
        // The lower half is the function, the upper half the name: 0x0000000500000002 stores
        // function 2 under text 5. The lower half can reach 4294967295, so it is checked before it
        // goes on as an index.
        const int64_t code = method & 0xFFFFFFFF;
        if (code > INT32_MAX) throw OverflowException("Arithmetic operation resulted in an overflow.");
        type->SetValue(StringAt(method >> 32), MakeFunction(code, cells, nullptr));
    }
    return type;
}

ScriptText& ScriptContext::StringAt(int64_t index) const {
    if (index < 0 || index >= static_cast<int64_t>(loaded.strings.size())) throw IndexException();
    return loaded.strings[index].stringValue();
}

// Guesses the callee's name from the instruction just before the call. If that loads neither a
// global nor a named member, or its number is out of range, the result is empty and the message
// does without a name.
std::string ScriptContext::CalleeAt(size_t call) const {
    if (call == 0) return "";
    const ScriptInstruction& before = function.scriptInstructions[call - 1];
    const auto name = static_cast<uint32_t>(before.opvalue);
    if (before.opcode == Opcode::LoadGlobal) {
        const std::vector<TextRef> globals = loaded.script.Global->GetKeys();
        return name < globals.size() ? Util::Shown(*globals[name]) : "";
    }
    const bool isNamed = before.opcode == Opcode::LoadGlobalString || before.opcode == Opcode::LoadValueString;
    return isNamed && name < loaded.strings.size() ? Util::Shown(loaded.strings[name].stringValue()) : "";
}

void ScriptContext::RethrowWithPlace(size_t index) const {
    if (function.scriptInstructions.empty()) throw;  // the step limit, at the call of a function without any place
    const std::string place = loaded.breviary + ":" + std::to_string(function.scriptInstructions[index].line) + "(" +
                              std::to_string(index + 1) + ")";
    try {
        throw;
    } catch (const NoFunctionException& error) {
        const std::string name = CalleeAt(index);
        throw ExecutionStackException(place + "\n    " + error.FullText() +
                                      (name.empty() ? "" : " (\"" + name + "\" is no function)"));
    } catch (const ExecutionException& error) {
        throw ExecutionStackException(place + "\n    " + error.FullText());
    } catch (const ExecutionStackException& error) {
        throw ExecutionStackException(place + "\n    " + error.FullText());
    } catch (const std::exception& error) {
        throw ExecutionException(place + " : " + Util::FullText(error));
    }
}

}  // namespace Quelba
