#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "script/ScriptGlobal.h"
#include "script/machine/Compiled.h"

// A guest: scripts that share the runtime and its globals without being the app's own, as those of a book. They read
// and count and tell their story, and reach nothing else. Four rules see to that:
//
// - Names (this class). A guest reads what it has defined itself, and of all other globals those that were offered to
//   it. What it defines replaces nothing, and goes with it.
// - Values (Own). Nothing of the host's comes into a guest's hands, nor a function that it may not call, which it could
//   have others call: they arrive as null. That holds for what lies on its stack (Machine.cpp, Push), for what is
//   stored in an object on its behalf, and for what a function is called with.
// - Functions (MayCall, and ExecuteAmongGuests for those of scripts). Of all host callbacks it calls those that are
//   registered as harmless (QuelbaHandle::Effect), and of the app's scripts those of a text that was offered to it.
//   That holds for whatever is called on its behalf too, as by `map` or `sort`, and for what it hands to the app's
//   scripts: each function that is not its own comes into its hands lent (ScriptFunction::Lent), and a lent one acts
//   for guests whoever calls it.
// - Objects (MayChange). It changes only what guests have made, which ClassMark::Guest tells. While it runs, nobody
//   changes the built-in classes for it (ScriptBasicType).
//
// "On its behalf" is ScriptObject::maker: set while a guest's code or a callback of its own runs, and not while a
// function of the app's scripts does. Guests run on the plain machine, so the fast one knows next to nothing of this.
namespace Quelba {

class ScriptHandleFunction;

class Guest : public std::enable_shared_from_this<Guest> {
public:
    static constexpr double longestRun = 2;  // seconds of one call from outside
    static constexpr double longestOfAll = 6, noticed = 0.25;

    // One at a time in a runtime. The global of the name `shared` is everybody's.
    Guest(Script& script, std::string_view shared);
    ~Guest();

    // Runs a source text as the guest's.
    ScriptValue LoadString(std::string_view breviary, std::string_view buffer);

    // Its globals become null. Functions that it has left with the app's scripts hold nothing and give null.
    void Leave();
    bool HasLeft() const { return hasLeft; }
    bool MayRun() const { return !hasLeft && taken < longestOfAll; }
    void FailIfStopped() const;
    // A call has taken so long. What a reader notices, which is all that one frame spends, may be no more than
    // `longestOfAll` together; then none of its functions runs any more.
    void CountTime(double seconds);
    void BeginFrame() { takenInFrame = 0; }

    // Whose code runs from here on: a guest's, to whom all belongs that is made meanwhile, or the app's.
    class Turn {
    public:
        explicit Turn(bool isGuests) : before(ScriptObject::maker) {
            ScriptObject::maker = isGuests ? ClassMark::Guest : 0;
        }
        ~Turn() { ScriptObject::maker = before; }
        Turn(const Turn&) = delete;

    private:
        const uint16_t before;
    };

    // --- Globals as the guest sees them

    // Null for what nobody has defined, and for what only the app's scripts have. Fails for the rest. Of a table of the
    // library it gets a copy of its own, so that nobody can change the app's for it.
    ScriptValue Read(ScriptText& name);
    void Write(ScriptText& name, const ScriptValue& value);
    bool Defines(std::string_view name) const { return own.Find(ScriptText::Intern(name).Get()); }
    // The app's scripts take this name for themselves: the guest keeps its value, elsewhere.
    void GiveWay(ScriptText& name);

    // --- The other rules. The last two fail and say what was refused.

    // What a guest gets in the place of a foreign value: null, or a lent function.
    static ScriptValue Own(const ScriptValue& value);
    static bool IsForeign(const ScriptValue& value) {
        constexpr uint64_t ofHost =
            uint64_t{ClassMark::Userdata | ClassMark::MethodFunction | ClassMark::Namespace | ClassMark::Global}
            << ScriptValue::ClassMarkShift;
        constexpr uint64_t function = uint64_t{ClassMark::Function} << ScriptValue::ClassMarkShift;
        if (!value.IsScriptObject()) return (value.word & 0xFFFF) == ScriptValue::HostObjectWord;
        return value.word & ofHost || (value.word & function && IsForeignFunction(value));
    }
    // Of what is about to be stored in an object.
    static bool IsForeignHere(const ScriptValue& value) { return ScriptObject::maker && IsForeign(value); }
    // What a call on a guest's behalf gets of its arguments.
    class Arguments {
    public:
        Arguments(const ScriptValue* given, int length);
        const ScriptValue* Get() const { return first; }

    private:
        const ScriptValue* first;
        std::vector<ScriptValue> changed;  // mostly none has to be
    };
    static void MayChange(const ScriptValue& value);
    static void MayCall(const ScriptHandleFunction& function, const ScriptValue& thisObject, const ScriptValue* args,
                        int length);

private:
    struct Place {
        int32_t slot;  // of the global table
        bool isShown;  // it is that of the name itself, so that everybody sees the value
    };

    static bool IsForeignFunction(const ScriptValue& function);
    [[noreturn]] static void Refuse(const std::string& what);
    int32_t SlotBeside(ScriptText& name);

    Script& script;
    const TextRef shared;
    QuelbaDictionaryString<Place> own;
    bool hasLeft = false;
    double taken = 0, takenInFrame = 0;
};

}  // namespace Quelba
