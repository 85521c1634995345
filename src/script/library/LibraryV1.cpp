/*
 * Rebuilds the older interface on top of the current one. The basic functions just get second
 * names, while the modules `array`, `string` and `table` are filled with wrappers round the
 * built-in prototype functions. Fill makes an OldHandle for each old name; when called, it passes
 * the call to its Adapter, which moves the first argument into the place of `this` and calls the
 * prototype's handle. The adapters differ in what they check or convert on the way.
 */
#include "script/library/LibraryV1.h"

#include <algorithm>

#include "script/library/Functions.h"
#include "script/library/ProtoArray.h"
#include "script/library/ProtoMap.h"
#include "script/library/ProtoString.h"
#include "script/values/Array.h"
#include "script/values/Map.h"
#include "script/values/Type.h"

namespace Quelba::LibraryV1 {

namespace {

// How a function of a module calls the prototype's: its first argument becomes `this`.
using Adapter = ScriptValue (*)(QuelbaHandle& member, const LibraryCall& call);

// For `array.add(list, 1, 2)` the member is called on `list` with the two arguments 1 and 2.
// Without arguments the pointer is not moved and the length stays 0 instead of becoming -1.
ScriptValue Shifted(QuelbaHandle& member, const LibraryCall& call) {
    return member.Call(call[0], call.args + (call.length > 0), std::max(0, call.length - 1));
}

// The array prototype gives its length as an int64; through this adapter the old functions give a
// double.
ScriptValue AsDouble(QuelbaHandle& member, const LibraryCall& call) { return Shifted(member, call).ToDouble(); }

// Checks the first argument before the call, so the error speaks of the text that is needed and
// not of a wrong `this`.
ScriptValue OfText(QuelbaHandle& member, const LibraryCall& call) {
    if (!call[0].IsString()) throw HostException("A text is needed here, not " + call[0].ValueTypeName());
    return Shifted(member, call);
}

// An empty separator cuts nowhere, where none at all would cut at white space.
ScriptValue SplitWhereAsked(QuelbaHandle& member, const LibraryCall& call) {
    // Stands in for the argument list when only the text was given, so `split(text)` runs as
    // `split(text, "")`. It lives on the stack, which is enough because the call ends before this
    // function returns.
    const ScriptValue nowhere[] = {call[0], ""};
    return OfText(member, call.length > 1 ? call : LibraryCall{call.script, call.thisObject, nowhere, 2});
}

// One line of a module's table: the old name, the prototype function behind it and the way to call
// it.
struct OldFunction {
    std::string_view name, member;
    Adapter adapter = Shifted;
    std::string_view handler = {};  // what error texts call it, where that is not its name
};

// Owns the prototype's handle and calls it through the adapter. A member that changes its `this`
// is declared here as changing its first argument, because that is where the same object now
// arrives. The base class is initialised first, so the effect is read before the pointer is moved
// away.
class OldHandle final : public QuelbaHandle {
public:
    OldHandle(Script& script, std::unique_ptr<QuelbaHandle> member, Adapter adapter)
        : QuelbaHandle(member->effect == Effect::OnThis ? Effect::OnFirst : member->effect),
          script(script),
          member(std::move(member)),
          adapter(adapter) {}
    ScriptValue Call(const ScriptValue& thisObject, const ScriptValue* args, int length) override {
        return adapter(*member, {script, thisObject, args, length});
    }

private:
    Script& script;
    const std::unique_ptr<QuelbaHandle> member;
    const Adapter adapter;
};

// From the built-in functions, whatever scripts have done to the prototypes since.
void Fill(Script& script, ScriptMap& module, std::string_view library, std::span<const LibraryFunction> members,
          std::initializer_list<OldFunction> functions) {
    for (const OldFunction& each : functions) {
        // The search result is used without a check, so each `member` in the tables below has to
        // be the name of an entry in `members`. Renaming a prototype function means changing these
        // tables as well.
        const LibraryFunction& member = *std::ranges::find(members, each.member, &LibraryFunction::name);
        // Gives names such as `Quelba.LibraryV1.LibraryArray+count`, which the array's `length`
        // shares with its `count` because its handler says so.
        const std::string name = "Quelba.LibraryV1." + std::string(library) + "+" +
                                 std::string(each.handler.empty() ? each.name : each.handler);
        // Each old name gets a handle of its own, also where two of them lead to the same member.
        auto handle = std::make_unique<OldHandle>(script, member.handle(script), each.adapter);
        module.SetMember(each.name, new ScriptHandleFunction(script, name, std::move(handle)));
    }
}

using Names = std::pair<std::string_view, std::string_view>;  // the current one, the old one

}  // namespace

void LibraryBasis::Load(Script& script) {
    constexpr Names globals[] = {{"isBoolean", "is_bool"}, {"isNumber", "is_number"}, {"isDouble", "is_double"},
                                 {"isLong", "is_long"},    {"isString", "is_string"}, {"isFunction", "is_function"},
                                 {"isArray", "is_array"},  {"isMap", "is_table"},     {"isUserdata", "is_userdata"},
                                 {"toString", "tostring"}, {"toInt8", "tosbyte"},     {"toUint8", "tobyte"},
                                 {"toInt16", "toshort"},   {"toUint16", "toushort"},  {"toInt32", "toint"},
                                 {"toUint32", "touint"},   {"toInt64", "tolong"},     {"toUint64", "toulong"},
                                 {"toFloat", "tofloat"},   {"toNumber", "todouble"},  {"toNumber", "tonumber"},
                                 {"toEnum", "toenum"},     {"typeof", "typeOf"}};
    for (const auto& [current, old] : globals) script.NewNameGlobal(current, old);
}

void LibraryArray::Load(Script& script) {
    const HeapRef<ScriptMap> module = script.CreateMap();
    // Old and current names do not always match in meaning: `pop` takes the first element, like
    // `popfirst`, and not the last. The optional fourth entry is given where the handler's name
    // differs from the old name.
    Fill(script, *module, "LibraryArray", ProtoArray::Functions(),
         {{"count", "length", AsDouble},
          {"length", "length", AsDouble, "count"},
          {"insert", "insert"},
          {"add", "add"},
          {"push", "add", Shifted, "add"},
          {"remove", "remove"},
          {"removeat", "removeAt"},
          {"clear", "clear"},
          {"contains", "contains"},
          {"sort", "sort"},
          {"indexof", "indexOf"},
          {"lastindexof", "lastIndexOf"},
          {"first", "first"},
          {"last", "last"},
          {"pop", "popFirst", Shifted, "popfirst"},
          {"safepop", "safePopFirst", Shifted, "safepopfirst"},
          {"popfirst", "popFirst"},
          {"safepopfirst", "safePopFirst"},
          {"poplast", "popLast"},
          {"safepoplast", "safePopLast"},
          {"toObjectArr", "toObjectArr"}});
    script.OfferGlobal("array", module);
}

void LibraryString::Load(Script& script) {
    const HeapRef<ScriptMap> module = script.CreateMap();
    constexpr Names shared[] = {{"format", "format"},
                                {"csFormat", "csFormat"},
                                {"csFormat", "cs_format"},
                                {"isNullOrEmpty", "isNullOrEmpty"},
                                {"isNullOrEmpty", "isnullorempty"},
                                {"join", "join"}};
    // These do not work on a text given as `this`, so they need no adapter, and the module shares
    // the very members of TypeString. They are looked up now, so TypeString has to be set up
    // before this runs.
    for (const auto& [current, old] : shared) module->SetMember(old, script.TypeString->Member(current));
    // Each of these insists on a text as its first argument, `split` included, since
    // SplitWhereAsked ends in OfText.
    Fill(script, *module, "LibraryString", ProtoString::Functions(),
         {{"length", "length", OfText},
          {"substring", "sub", OfText},
          {"tolower", "toLower", OfText, "toLower"},
          {"toupper", "toUpper", OfText, "toUpper"},
          {"trim", "trim", OfText},
          {"replace", "replace", OfText},
          {"indexof", "indexOf", OfText, "indexOf"},
          {"lastindexof", "lastIndexOf", OfText, "lastIndexOf"},
          {"startswith", "startsWith", OfText, "startsWith"},
          {"endswith", "endsWith", OfText, "endsWith"},
          {"contains", "contains", OfText},
          {"split", "split", SplitWhereAsked},
          {"at", "at", OfText}});
    script.OfferGlobal("string", module);
}

void LibraryTable::Load(Script& script) {
    const HeapRef<ScriptMap> module = script.CreateMap();
    // All of these use the plain Shifted, so `count` passes on what the prototype's `length`
    // returns, without the conversion to double that the array module makes.
    Fill(script, *module, "LibraryTable", ProtoMap::Functions(),
         {{"count", "length"},
          {"clear", "clear"},
          {"remove", "remove"},
          {"containskey", "containsKey"},
          {"keys", "keys"},
          {"values", "values"}});
    script.OfferGlobal("table", module);
}

}  // namespace Quelba::LibraryV1

void Quelba::Script::LoadLibraryV1() {
    LibraryV1::LibraryBasis::Load(*this);
    LibraryV1::LibraryArray::Load(*this);
    LibraryV1::LibraryString::Load(*this);
    LibraryV1::LibraryTable::Load(*this);
}
