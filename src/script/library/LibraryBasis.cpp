/*
 * Gives scripts their basic global functions: output, type tests, conversions, prototypes, loading
 * of other scripts and access to host types. Functions reach scripts through the table near the
 * end, which pairs a name with a handle that also declares the function's effect. Work on host
 * types is passed to HostBridge::Current(), and numbers are read by HostNumber. Load first puts
 * the whole table into the globals and then offers guests the entries whose effect is not Any, so
 * the word in front of a table entry decides who can call it.
 */
#include "script/library/LibraryBasis.h"

#include <algorithm>
#include <cstdio>

#include "script/HostBridge.h"
#include "script/library/Functions.h"
#include "script/library/HostNumber.h"
#include "script/library/Pairs.h"
#include "script/library/ProtoObject.h"
#include "script/library/ProtoString.h"
#include "script/values/Array.h"
#include "script/values/Map.h"
#include "script/values/MethodFunction.h"
#include "script/values/Namespace.h"
#include "script/values/Type.h"
#include "script/values/Userdata.h"

namespace Quelba {
namespace {

// --- Output

void WriteLine(std::string line) {
    // The text and its line end go out in one call. The size is passed along, so a character 0
    // inside the text does not cut the line short.
    line += '\n';
    std::fwrite(line.data(), 1, line.size(), stdout);
}

ScriptValue Print(const LibraryCall& call) {
    std::string line;
    for (int i = 0; i < call.length; ++i) {
        // Four spaces stand between arguments and none at the ends: "a" and "b" give "a    b".
        if (i > 0) line += "    ";
        line += call[i].ToUtf8();
    }
    WriteLine(std::move(line));
    return {};
}

ScriptValue Printf(const LibraryCall& call) {
    // Without arguments there is no format to read, so only an empty line is written.
    WriteLine(call.length > 0 ? ProtoString::Format(call.args, call.length)->ToUtf8() : "");
    return {};
}

// --- What a value is

ScriptValue IsBoolean(const LibraryCall& call) { return call[0].IsTrue() || call[0].IsFalse(); }
ScriptValue IsNumber(const LibraryCall& call) { return call[0].IsNumber(); }
ScriptValue IsDouble(const LibraryCall& call) { return call[0].valueType() == ScriptValue::doubleValueType; }
ScriptValue IsLong(const LibraryCall& call) { return call[0].valueType() == ScriptValue::longValueType; }
ScriptValue IsString(const LibraryCall& call) { return call[0].IsString(); }
// An object of exactly a script class, not an array, map or function.
ScriptValue IsInstance(const LibraryCall& call) { return call[0].Get() && call[0].Get()->IsInstance(); }
template <class T>
ScriptValue IsA(const LibraryCall& call) {
    // Get gives null for a value that holds no T, so a number or a missing argument answers false
    // and is no error.
    return call[0].Get<T>() != nullptr;
}

// --- Conversions. Integers of exact width are values for host methods that expect just that width.

template <class T>
ScriptValue ToExact(const LibraryCall& call) {
    // A number outside the range of T fails and does not wrap: toInt8(200) is an error, while
    // toInt8(2.5) gives 2, as halves round to even.
    return ScriptValue::Exact(HostNumber::ToInteger<T>(call[0]));
}
ScriptValue ToInt64(const LibraryCall& call) { return HostNumber::ToInteger<int64_t>(call[0]); }
// The value is read as a double and then narrowed, so it keeps only the precision of a float:
// 16777217 becomes 16777216.
ScriptValue ToFloat(const LibraryCall& call) { return static_cast<float>(HostNumber::ToDouble(call[0])); }
ScriptValue ToDouble(const LibraryCall& call) { return HostNumber::ToDouble(call[0]); }
ScriptValue ToString(const LibraryCall& call) { return call[0].ToString(); }

ScriptValue ToEnum(const LibraryCall& call) {
    // A text is passed on as the member's name; anything else is converted to an int32_t of exact
    // width. A third argument that is missing counts as not true.
    const ScriptValue member = call[1].IsString() ? call[1] : ScriptValue::Exact(call[1].ToInt32());
    return HostBridge::Current().ToEnum(call[0], member, call[2].IsTrue());
}

// --- Prototypes, objects and classes

ScriptValue GetPrototype(const LibraryCall& call) {
    const ScriptValue& value = call[0];
    // The order matters: a map is a ScriptInstance too, so BuiltInType has to be asked before the
    // tests below. The last line dereferences the object, and thus relies on BuiltInType having
    // answered for values that hold none.
    if (ScriptType* const builtIn = ProtoObject::BuiltInType(call.script, value)) return builtIn;
    if (const auto* instance = value.Get<ScriptInstance>()) return instance->Prototype();
    if (const auto* type = value.Get<ScriptType>()) return type->Prototype();
    return HostBridge::Current().TypeValue(*value.Get());
}

ScriptValue SetPrototype(const LibraryCall& call) {
    // A value that is neither a class nor an instance is left alone without an error.
    if (auto* type = call[0].Get<ScriptType>()) {
        type->SetPrototype(call[1]);
    } else if (auto* instance = call[0].Get<ScriptInstance>()) {
        instance->SetPrototype(call[1]);
    }
    return {};
}

// Copies the members of the second object to the first; of a map, the entries that have a text as key.
ScriptValue SetPropertys(const LibraryCall& call) {
    // Both arguments must be instances, or Argument throws before anything is copied. A map passes
    // this check as well and is told apart afterwards.
    auto& target = call.Argument<ScriptInstance>(0);
    auto& source = call.Argument<ScriptInstance>(1);
    if (auto* map = call[1].Get<ScriptMap>()) {
        for (ScriptMap::Walk walk(*map); walk.Next();) {
            const ScriptValue key = walk.Key(), value = walk.Value();
            if (key.IsString()) target.SetValue(key.stringValue(), value);
        }
    } else {
        for (int i = 0; i < source.MemberCount(); ++i) {
            // Held in a local while SetValue runs, because both arguments can be the same object.
            const ScriptValue value = source.MemberValue(i);
            target.SetValue(source.MemberName(i), value);
        }
    }
    return call[0];
}

// The parent class of an object's class, or of a class.
ScriptValue Base(const LibraryCall& call) {
    // For a class one step up is enough; an object needs two, first to its class and then to the
    // parent. If B has the parent A and b is an object of B, both base(B) and base(b) give A.
    // Other values have no parent and give an empty result.
    if (const auto* type = call[0].Get<ScriptType>()) return type->Prototype();
    const auto* instance = call[0].Get<ScriptInstance>();
    if (!instance) return {};
    const auto* type = instance->Prototype().Get<ScriptType>();
    if (!type) throw HostException("The prototype of this object is no class.");
    return type->Prototype();
}

ScriptValue Clone(const LibraryCall& call) {
    // Anything but a script object is returned as it is. The flag for Clone is true when the
    // second argument is left out, but an explicit null makes it false.
    if (!call[0].IsScriptObject()) return call[0];
    return call[0].Get()->Clone(call.length < 2 || call[1].IsTrue());
}

ScriptValue Pairs(const LibraryCall& call) { return MakePairs(call.script, call[0]); }

// --- Other script files

ScriptValue Require(const LibraryCall& call) { return call.script.LoadSearchPathFile(call[0].ToUtf8()); }

ScriptValue PushSearch(const LibraryCall& call) {
    call.script.PushSearchPath(call[0].ToUtf8());
    return {};
}

// --- Host types

ScriptValue PushAssembly(const LibraryCall& call) {
    const bool isFound = HostBridge::Current().PushAssembly(call[0].Value());
    // Failure is silent only when a second argument is given and is not true: pushAssembly("X",
    // false) passes over an unknown name, pushAssembly("X") throws. An argument that is no text
    // raises no error here in either case.
    const bool mayFail = call.length > 1 && !call[1].IsTrue();
    if (!isFound && call[0].IsString() && !mayFail) {
        throw HostException("No module of this name is part of the program: " + call[0].ToUtf8());
    }
    return {};
}

ScriptValue ImportType(const LibraryCall& call) { return HostBridge::Current().TypeByName(call[0].ToUtf8()); }
ScriptValue ImportNamespace(const LibraryCall& call) { return new ScriptNamespace(call[0].ToString()); }

// From that argument on.
void RequireTypes(const LibraryCall& call, const std::string& function, int first) {
    // The upper bound is at least 1, so a generic_type call without arguments still checks
    // argument 0, which reads as null and fails. With first = 1 and one argument the loop does not
    // run, so generic_method accepts a function alone here. The error text counts arguments from
    // 1.
    for (int i = first; i < std::max(call.length, 1); ++i) {
        if (call[i].IsScriptObject()) continue;
        throw ExecutionException(function + " 第" + std::to_string(i + 1) + "个参数必须是 Type");
    }
}

ScriptValue GenericType(const LibraryCall& call) {
    RequireTypes(call, "generic_type", 0);
    return HostBridge::Current().GenericType(call.args, call.length);
}

ScriptValue GenericMethod(const LibraryCall& call) {
    if (!call[0].Get<ScriptMethodFunction>()) throw ExecutionException("generic_method 第1个参数必须是函数");
    RequireTypes(call, "generic_method", 1);
    return HostBridge::Current().GenericMethod(call.args, call.length);
}

ScriptValue CreateArray(const LibraryCall& call) {
    // Called only for its check: it throws when the first argument is no script object. The bridge
    // gets the value itself below.
    call.Argument<ScriptObject>(0);
    const int32_t length = call[1].ToInt32();
    if (length < 0) throw HostException("An array cannot have " + std::to_string(length) + " elements.");
    return HostBridge::Current().CreateArray(call[0], length);
}

ScriptValue SetFastReflectClass(const LibraryCall& call) {
    HostBridge::Current().SetFastReflectClass(call.Argument<ScriptObject>(0), call[1]);
    return {};
}

ScriptValue IsFastReflectClass(const LibraryCall& call) {
    return HostBridge::Current().IsFastReflectClass(call.Argument<ScriptObject>(0));
}

// Scripts list their globals in this order.
const LibraryFunction functions[] = {
    {"print", Reads<Print>},
    {"printf", Reads<Printf>},
    {"pairs", Reads<Pairs>},
    {"isBoolean", Reads<IsBoolean>},
    {"isNumber", Reads<IsNumber>},
    {"isDouble", Reads<IsDouble>},
    {"isLong", Reads<IsLong>},
    {"isString", Reads<IsString>},
    {"isFunction", Reads<IsA<ScriptFunction>>},
    {"isArray", Reads<IsA<ScriptArray>>},
    {"isMap", Reads<IsA<ScriptMap>>},
    {"isUserdata", Reads<IsA<ScriptUserdata>>},
    {"isType", Reads<IsA<ScriptType>>},
    {"isInstance", Reads<IsInstance>},
    {"toInt8", Reads<ToExact<int8_t>>},
    {"toUint8", Reads<ToExact<uint8_t>>},
    {"toInt16", Reads<ToExact<int16_t>>},
    {"toUint16", Reads<ToExact<uint16_t>>},
    {"toInt32", Reads<ToExact<int32_t>>},
    {"toUint32", Reads<ToExact<uint32_t>>},
    {"toInt64", Reads<ToInt64>},
    {"toUint64", Reads<ToExact<uint64_t>>},
    {"toSbyte", Reads<ToExact<int8_t>>, "toInt8"},
    {"toByte", Reads<ToExact<uint8_t>>, "toUint8"},
    {"toShort", Reads<ToExact<int16_t>>, "toInt16"},
    {"toUshort", Reads<ToExact<uint16_t>>, "toUint16"},
    {"toInt", Reads<ToExact<int32_t>>, "toInt32"},
    {"toUint", Reads<ToExact<uint32_t>>, "toUint32"},
    {"toLong", Reads<ToInt64>, "toInt64"},
    {"toUlong", Reads<ToExact<uint64_t>>, "toUint64"},
    {"toFloat", Reads<ToFloat>},
    {"toNumber", Reads<ToDouble>, "toDouble"},
    {"toDouble", Reads<ToDouble>},
    {"toEnum", Handle<ToEnum>},
    {"toString", Reads<ToString>},
    {"typeof", Reads<GetPrototype>, "getPrototype"},
    {"setPrototype", ChangesFirst<SetPrototype>},
    {"getPrototype", Reads<GetPrototype>},
    {"setPropertys", ChangesFirst<SetPropertys>},
    {"createArray", Handle<CreateArray>},
    {"base", Reads<Base>},
    {"clone", Reads<Clone>},
    {"require", Handle<Require>},
    {"pushSearch", Handle<PushSearch>},
    {"push_search", Handle<PushSearch>, "pushSearch"},
    {"pushAssembly", Handle<PushAssembly>},
    {"importType", Handle<ImportType>},
    {"importNamespace", Handle<ImportNamespace>},
    {"genericType", Handle<GenericType>},
    {"genericMethod", Handle<GenericMethod>},
    {"setFastReflectClass", Handle<SetFastReflectClass>},
    {"isFastReflectClass", Handle<IsFastReflectClass>},
    {"push_assembly", Handle<PushAssembly>, "pushAssembly"},
    {"import_type", Handle<ImportType>, "importType"},
    {"import_namespace", Handle<ImportNamespace>, "importNamespace"},
    {"generic_type", Handle<GenericType>, "genericType"},
    {"generic_method", Handle<GenericMethod>, "genericMethod"},
};

}  // namespace

void LibraryBasis::Load(Script& script) {
    AddFunctions(script, *script.Global, "Quelba.LibraryBasis", functions);
    // This pass reads the functions back from the globals, so it must follow AddFunctions. The
    // declared effect decides: print is made with Reads, has the effect None and is offered;
    // require is made with Handle, has the effect Any and stays with the app's own scripts.
    for (const LibraryFunction& each : functions) {
        const ScriptValue function = script.GetGlobal(each.name);
        if (function.Get<ScriptHandleFunction>()->handle->effect != QuelbaHandle::Effect::Any)
            script.OfferGlobal(each.name, function);
    }
}

}  // namespace Quelba
