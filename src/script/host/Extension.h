/*
 * Builds, at compile time, a core::Member that calls a plain function through untyped addresses;
 * since the function is a template argument, the wrapping lambdas capture nothing and its
 * parameter types alone decide the casts.
 */
#pragma once

// Members made of plain functions, whose first parameter is the object.

#include "core/Type.h"

namespace Quelba {

template <auto function>
struct Extra;
// Only a function whose first parameter is an lvalue reference matches; for a const T& C is const
// T.
template <class R, class C, class... A, R (*function)(C&, A...)>
struct Extra<function> {
    static constexpr core::Member Method(const char* name) {
        core::Member member{.name = name, .what = core::Member::Method, .type = &core::TypeOf<core::detail::Stored<R>>};
        member.parameters = {core::detail::parametersOf<A...>, sizeof...(A)};
        member.call = [](void* object, [[maybe_unused]] void* const* arguments, [[maybe_unused]] void* result) {
            C& self = *core::detail::SelfOf<C>(object);
            [&]<std::size_t... I>(std::index_sequence<I...>) {
                if constexpr (std::is_void_v<R>) {
                    function(self, core::detail::Pass<A>(arguments[I])...);
                } else if (result) {
                    core::detail::Keep<R>(result, function(self, core::detail::Pass<A>(arguments[I])...));
                } else {
                    // Without a place for the result the function still runs, and what it returns
                    // is dropped.
                    function(self, core::detail::Pass<A>(arguments[I])...);
                }
            }
            (std::index_sequence_for<A...>{});
        };
        return member;
    }
    static constexpr core::Member Property(const char* name) {
        core::Member member{
            .name = name, .what = core::Member::Property, .type = &core::TypeOf<core::detail::Stored<R>>};
        member.get = [](void* object, void* out) {
            core::detail::Keep<R>(out, function(*core::detail::SelfOf<C>(object)));
        };
        return member;
    }
    // Of a function that sets a property.
    static void Set(void* object, const void* in) {
        // All of A is read from the one address, so a setter takes one value after the object.
        function(*core::detail::SelfOf<C>(object), *static_cast<const core::detail::Stored<A>*>(in)...);
    }
};
template <auto function>
constexpr core::Member Method(const char* name) {
    return Extra<function>::Method(name);
}
template <auto getter, auto... setter>
constexpr core::Member Property(const char* name) {
    // Without a setter the fold below is empty and member.set keeps its default.
    core::Member member = Extra<getter>::Property(name);
    ((member.set = &Extra<setter>::Set), ...);
    return member;
}

}  // namespace Quelba
