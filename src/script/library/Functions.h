#pragma once

#include <iterator>
#include <memory>
#include <string>
#include <string_view>

#include "script/Error.h"
#include "script/Script.h"
#include "script/values/Function.h"

// How libraries offer their functions to scripts: plain functions in a table with the names that scripts use.
//
//     ScriptValue Add(const LibraryCall& call) {
//         auto& array = call.This<ScriptArray>();
//         for (int i = 0; i < call.length; ++i) array.Add(call[i]);
//         return call.thisObject;
//     }
//     const LibraryFunction functions[] = {{"add", Changes<Add>}, {"push", Changes<Add>, "add"}};
//     AddFunctions(script, *script.TypeArray, "Quelba.ProtoArray", functions);
namespace Quelba {

struct LibraryCall {
    Script& script;
    const ScriptValue& thisObject;
    const ScriptValue* args;
    const int length;

    // An argument that was not given reads as null.
    const ScriptValue& operator[](int i) const { return Arg(args, length, i); }

    // The object that the function was called on, which must be of that class.
    template <class T>
    T& This() const {
        return Object<T>(thisObject);
    }
    template <class T>
    T& Argument(int i) const {
        return Object<T>((*this)[i]);
    }
    // The function given as that argument, or null.
    ScriptFunction* Function(int i) const { return (*this)[i].Get<ScriptFunction>(); }

private:
    template <class T>
    static T& Object(const ScriptValue& value) {
        T* object = value.Get<T>();
        if (!object) throw HostException("An object of another kind is needed here, not " + value.ValueTypeName());
        return *object;
    }
};

// A function with a loop over what a script gives it calls Script::KeepTime() there, for nobody else ends it.
//
// The word in front of a function says who may call it. `Handle`: only the app's own scripts, and nobody but them
// should reach files, host types or other scripts. The others are open to guests too (Guest.h): `Reads` for what only
// looks at what it is given, `Changes` and `ChangesFirst` for what does nothing but change `this` or its first
// argument.
template <ScriptValue (*function)(const LibraryCall&), QuelbaHandle::Effect declared = QuelbaHandle::Effect::Any>
std::unique_ptr<QuelbaHandle> Handle(Script& script) {
    struct FunctionHandle final : QuelbaHandle {
        explicit FunctionHandle(Script& script) : QuelbaHandle(declared), script(script) {}
        ScriptValue Call(const ScriptValue& thisObject, const ScriptValue* args, int length) override {
            return function({script, thisObject, args, length});
        }
        Script& script;
    };
    return std::make_unique<FunctionHandle>(script);
}

template <ScriptValue (*function)(const LibraryCall&)>
constexpr auto Reads = Handle<function, QuelbaHandle::Effect::None>;
template <ScriptValue (*function)(const LibraryCall&)>
constexpr auto Changes = Handle<function, QuelbaHandle::Effect::OnThis>;
template <ScriptValue (*function)(const LibraryCall&)>
constexpr auto ChangesFirst = Handle<function, QuelbaHandle::Effect::OnFirst>;

struct LibraryFunction {
    std::string_view name;
    std::unique_ptr<QuelbaHandle> (*handle)(Script&);
    std::string_view original = {};  // for a second name: the first one, which error texts show
};

template <size_t N>
void AddFunctions(Script& script, ScriptObject& target, std::string_view library,
                  const LibraryFunction (&functions)[N]) {
    for (const LibraryFunction& entry : functions) {
        const std::string name =
            std::string(library) + "+" + std::string(entry.original.empty() ? entry.name : entry.original);
        target.SetMember(entry.name, new ScriptHandleFunction(script, name, entry.handle(script)));
    }
}

}  // namespace Quelba
