#pragma once

// More items of CLASS_MEMBERS, for members whose C++ form is not the one in which scripts use them.
//
//     ADAPTED(Load)                          a method with parameters that scripts do not have, see Given below
//     ADAPTED(Load, bool(int, Callback))     one of several of that name
//     EXTENSION(Find, &FindByName)           a method made of a function whose first parameter is the object
//     EXTENSION_PROPERTY(size, &Get, &Set)   the same for a property; the setter may be left out
//     STATIC_PROPERTY(all, &All)             a static property made of a function
//     NAMED_ADAPTED(Walk, &Walk)             a static method made of a function that needs adapting
//     RETYPED(Read, Bytes(const std::string&))   a static method whose types convert by themselves
//     READ_ONLY(table)                       a field that the app relies on: scripts get a copy
//
// Default values hold for RETYPED alone.

#include <functional>
#include <map>
#include <optional>
#include <span>
#include <stdexcept>
#include <vector>

#include "core/Json.h"
#include "engine/scene/Routine.h"
#include "hotfix/ScriptManager.h"
#include "script/host/Bytes.h"
#include "script/host/Conversion.h"
#include "script/host/Extension.h"

namespace HotFix {

// A routine in the hands of a script, until it is started.
using RoutineRef = std::shared_ptr<engine::Routine>;
engine::Routine TakeRoutine(const RoutineRef& routine);

// The host's list or map itself, for a method that fills it. Throws when the value is none of that type.
void* HeldBy(const Quelba::ScriptValue& value, const core::Type& type);
template <class T>
T& HeldBy(const Quelba::ScriptValue& value) {
    return *static_cast<T*>(HeldBy(value, core::TypeOf<T>()));
}

// A map of the app as a JSON record.
core::Json RecordOf(const std::map<std::string, core::Any>& values);

// Of any list of the app, as copies. Throws when it is none.
std::vector<core::Any> ItemsOf(core::Any list);

// What a script gives for a parameter of type A, and how it becomes one.
template <class A>
struct Given {
    using Type = A;
    static A Take(A value) { return std::forward<A>(value); }
};
template <class... A>
struct Given<std::function<void(A...)>> {
    using Type = core::Delegate<void(A...)>;
    static std::function<void(A...)> Take(Type call) { return call; }
};
template <>
struct Given<std::span<const core::Any>> {
    using Type = const std::vector<core::Any>&;
    static std::span<const core::Any> Take(Type list) { return list; }
};
// The records of a list: one by one, or any list of the app.
template <>
struct Given<std::vector<core::Any>> {
    using Type = const std::vector<core::Any>&;
    static std::vector<core::Any> Take(Type given) {
        const core::Type* const only = given.size() == 1 ? given[0].GetType() : nullptr;
        return only && only->kind == core::Kind::Array ? ItemsOf(given[0]) : given;
    }
};
template <class T>
struct Given<std::optional<T>> {
    using Type = const Quelba::ScriptValue&;
    static std::optional<T> Take(Type value) {
        if (value.IsNull()) return std::nullopt;
        return Quelba::Conversion(core::TypeOf<T>()).Converted(value).template Get<T>();
    }
};
// What a script has caught, or any text.
template <>
struct Given<const std::exception&> {
    using Type = const Quelba::ScriptValue&;
    static std::runtime_error Take(Type error) { return std::runtime_error(error.ToUtf8()); }
};
// There is one runtime, whatever a script names.
template <>
struct Given<Quelba::Script*> {
    using Type = const Quelba::ScriptValue&;
    static Quelba::Script* Take(Type) { return Quelba::ScriptManager::script; }
};
template <>
struct Given<Quelba::Script&> : Given<Quelba::Script*> {
    static Quelba::Script& Take(Type) { return *Quelba::ScriptManager::script; }
};
template <>
struct Given<engine::Routine> {
    using Type = const RoutineRef&;
    static engine::Routine Take(Type routine) { return TakeRoutine(routine); }
};

namespace detail {

template <class Self, auto method, class = decltype(method)>
struct Adapted;
template <class Self, auto method, class R, class... A>
struct Adapted<Self, method, R (*)(A...)> {
    static R Call(typename Given<A>::Type... given) { return method(Given<A>::Take(given)...); }
    static constexpr core::Member Make(const char* name) { return core::detail::Describe<void, &Call>(name); }
};
template <class Self, auto method, class... A>
struct Adapted<Self, method, engine::Routine (*)(A...)> {
    static RoutineRef Call(typename Given<A>::Type... given) {
        return std::make_shared<engine::Routine>(method(Given<A>::Take(given)...));
    }
    static constexpr core::Member Make(const char* name) { return core::detail::Describe<void, &Call>(name); }
};
template <class Self, auto method, class R, class C, class... A>
struct Adapted<Self, method, R (C::*)(A...)> {
    static R Call(Self& self, typename Given<A>::Type... given) { return (self.*method)(Given<A>::Take(given)...); }
    static constexpr core::Member Make(const char* name) { return Quelba::Method<&Call>(name); }
};

template <class Self, class Call, class Signature>
struct Retyped;
template <class Self, class Call, class R, class... A>
struct Retyped<Self, Call, R(A...)> {
    static R Run(A... given) { return Call()(static_cast<Self*>(nullptr), std::forward<A>(given)...); }
};

constexpr core::Member ReadOnly(core::Member field) {
    field.writable = false;
    return field;
}

}  // namespace detail

}  // namespace HotFix

#define ADAPTED(name, ...) \
    (::HotFix::detail::Adapted<Self, __VA_OPT__(::core::detail::Pick<__VA_ARGS__>)(&Self::name)>::Make(#name))
#define EXTENSION(name, ...) (::Quelba::Method<__VA_ARGS__>(#name))
#define EXTENSION_PROPERTY(name, ...) (::Quelba::Property<__VA_ARGS__>(#name))
#define STATIC_PROPERTY(name, getter) (::core::detail::DescribeAccessor<Self, getter>(#name))
#define NAMED_ADAPTED(name, function) (::HotFix::detail::Adapted<Self, function>::Make(#name))
#define RETYPED(name, ...)                                                                                          \
    (::core::detail::Describe<Self, &::HotFix::detail::Retyped<Self, decltype(CORE_CALL(name)), __VA_ARGS__>::Run>( \
        #name, CORE_CALL(name)))
#define READ_ONLY(name) (::HotFix::detail::ReadOnly(::core::detail::Describe<Self, &Self::name>(#name)))
