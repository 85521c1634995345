/*
 * Turns `&Class::name`, C++ types and function signatures into the `Member`, `Ops`, `Signature`
 * and `TypeInfo` values that the registry works with. `Describe` matches a pointer's type to a
 * `Shape`, whose `Make` fills a constant `Member` with captureless lambdas; `Info` and `ClassInfo`
 * gather what a `Type` is built from. At a call, arguments and results travel as untyped memory:
 * `Stored` decides how a C++ type lies there, `Pass` turns that memory into an argument, and
 * `Keep` writes a result back. Descriptions hold the address of `TypeOf<T>` and not its result, so
 * they stay constants and classes may mention each other before any `Type` exists.
 */
#pragma once

// What the macros of core/Type.h stand on: descriptions of types and members, deduced from `&Class::name`. Every class
// pays for what is instantiated here, so what does not need a template lies in Type.cpp, and one description of a type
// serves all members that have it.

#include <functional>
#include <tuple>

#include "core/Delegate.h"
#include "core/Type.h"

namespace core {

// How to handle values of a type. A null function means that plain bytes will do, or that the type has no such thing.
struct Ops {
    // An enumeration shares the table of its underlying type, so this tells how that integer is
    // widened.
    bool isSigned = false;               // of integers and enumerations
    // When this is set, the functions for making, copying, moving, assigning and destroying stay
    // null and the size of the type is all that is needed. When it is not set, a null one means
    // that the type cannot do it.
    bool bytes = false;                  // make, copy, move and destroy are those of plain memory
    void (*make)(void* room) = nullptr;  // default value
    // `room` is raw memory without a live value. This is what sets `copy` apart from `assign`,
    // whose target must already hold one.
    void (*copy)(void* room, const void* from) = nullptr;
    void (*move)(void* room, void* from) = nullptr;
    void (*destroy)(void* value) = nullptr;
    void (*assign)(void* to, const void* from) = nullptr;
    bool (*equals)(const void* a, const void* b) = nullptr;
    std::size_t (*hash)(const void* value) = nullptr;
    std::string (*toText)(const void* value) = nullptr;
    bool (*fromText)(void* value, std::string_view text) = nullptr;

    // Array and Map
    std::size_t (*count)(const void* list) = nullptr;
    // Null for std::vector<bool>, so a list may have a count without element addresses.
    void* (*at)(void* list, std::size_t index) = nullptr;
    void (*resize)(void* list, std::size_t count) = nullptr;

    // Map
    void* (*find)(void* map, const void* key, bool add) = nullptr;  // the value, or null
    void (*each)(void* map, const std::function<void(const void* key, void* value)>& visit) = nullptr;

    // Reference
    void* (*target)(const void* reference) = nullptr;
    // `isObject` tells that `object` is the address of a core::Object, which decides how it may be
    // cast. False means that the reference was left alone.
    bool (*refer)(void* reference, void* object, bool isObject, const std::shared_ptr<void>& owner) = nullptr;

    // Delegate
    const Signature* signature = nullptr;
};

// What a `Type` is constructed from. `ops` stays null for classes that derive from core::Object
// and for signals, while `Type::ops` is a reference, so this pointer must not be followed without
// a check.
struct TypeInfo {
    std::string_view codeName;  // as C++ spells it
    Kind kind = Kind::Struct;
    std::size_t size = 0;
    const Ops* ops = nullptr;
    const Type* base = nullptr;
    const Type* element = nullptr;
    const Type* key = nullptr;
    std::span<const Member> members{};
    std::span<const Member> layoutFields{};
    std::unique_ptr<Object> (*create)() = nullptr;
    detail::EnumEntries (*enumEntries)() = nullptr;
};

// These are described once, in Type.cpp.
#define CORE_BASIC(T) \
    template <>       \
    const Type& TypeOf<T>();
// An explicit specialisation has to be declared before its first use, or the general template at
// the end would be instantiated in its place. For void that one could not even compile, since it
// asks for the size.
CORE_BASIC(bool)
CORE_BASIC(char)
CORE_BASIC(char16_t)
CORE_BASIC(char32_t)
CORE_BASIC(signed char)
CORE_BASIC(unsigned char)
CORE_BASIC(short)
CORE_BASIC(unsigned short)
CORE_BASIC(int)
CORE_BASIC(unsigned)
CORE_BASIC(long)
CORE_BASIC(unsigned long)
CORE_BASIC(long long)
CORE_BASIC(unsigned long long)
CORE_BASIC(float)
CORE_BASIC(double)
CORE_BASIC(std::string)
CORE_BASIC(void)
CORE_BASIC(Any)
CORE_BASIC(const Type*)
#undef CORE_BASIC

namespace detail {

// A class that derives from a registered one without naming itself inherits the `Self` of its
// base. Comparing with T keeps it from being taken for that base.
template <class T>
concept Registered = std::is_same_v<typename T::Self, T>;

template <class T>
inline constexpr bool IsObject = std::is_base_of_v<Object, T>;

// Members get the address of the core::Object for classes that derive from it, so that one address serves all bases.
template <class C>
C* SelfOf(void* object) {
    // A void* may only be turned back into the type that it came from. It came from an Object*, so
    // the way to C leads through Object; a direct cast would miss by the offset when Object is not
    // at the start of C.
    if constexpr (IsObject<C>) {
        return static_cast<C*>(static_cast<Object*>(object));
    } else {
        return static_cast<C*>(object);
    }
}
// The same for an address that may be that of a core::Object although C is an interface beside it.
template <class C>
C* Reach(void* object, [[maybe_unused]] bool isObject) {
    // An interface does not derive from Object, so no static cast leads there from an Object*. The
    // dynamic_cast finds it beside Object in the complete object, and gives null when the class
    // does not implement it.
    if constexpr (!IsObject<C> && std::is_polymorphic_v<C>) {
        if (isObject) return dynamic_cast<C*>(static_cast<Object*>(object));
    }
    return object ? SelfOf<C>(object) : nullptr;
}
template <class C>
void* AddressOf(C* object) {
    using Plain = std::remove_const_t<C>;
    // The reverse of `SelfOf`: both must take the same branch for the same class, or addresses
    // stop matching. Null stays null, and const is dropped because members take a plain void*.
    if constexpr (IsObject<Plain>) {
        return static_cast<Object*>(const_cast<Plain*>(object));
    } else {
        return const_cast<Plain*>(object);
    }
}

// ---- Values

template <class T>
concept Container = requires {
    typename T::value_type;
    typename T::iterator;
};
template <class T>
concept MapLike = Container<T> && requires {
    typename T::mapped_type;
};
// Deduction also accepts classes that derive from std::vector, so a `Params<T>` is described as a
// list too.
template <class T>
concept ListLike = requires(const T& list) {
    []<class E>(const std::vector<E>&) {}(list);
};
// Containers are left out because their == is declared for every element type. The test would pass
// for a vector of values that cannot be compared, and the error would only come when the
// comparison is instantiated.
template <class T>
concept HasEquals = !Container<T> && requires(const T& a, const T& b) {
    static_cast<bool>(a == b);
};
template <class T>
concept HasHash = requires(const T& value) {
    static_cast<std::size_t>(std::hash<T>{}(value));
};
// `TextForm` is only declared in general, so for a type without a specialisation the expression is
// invalid and the concept is false, without an error.
template <class T>
concept HasText = requires(const T& value) {
    std::string(TextForm<T>::To(value));
};
template <class T>
concept ReadsText = requires(T& value, std::string_view text) {
    static_cast<bool>(TextForm<T>::From(text, value));
};

// Builds the table at compile time from what T can do. An int gets `bytes` plus equality and hash;
// a struct with a default such as `float x = 1` is not trivially default constructible, so it gets
// a real `make` that sets x to 1 where plain bytes would lose it.
template <class T>
constexpr Ops ValueOps() {
    Ops ops;
    ops.isSigned = std::is_signed_v<T>;
    if constexpr (std::is_trivially_copyable_v<T> && std::is_trivially_default_constructible_v<T>) {
        ops.bytes = true;
    } else {
        if constexpr (std::is_default_constructible_v<T>) ops.make = [](void* room) { new (room) T(); };
        if constexpr (std::is_copy_constructible_v<T>) {
            ops.copy = [](void* room, const void* from) { new (room) T(*static_cast<const T*>(from)); };
        }
        // Only a move that cannot throw is offered; otherwise `move` stays null although the type
        // might be movable.
        if constexpr (std::is_nothrow_move_constructible_v<T>) {
            ops.move = [](void* room, void* from) { new (room) T(std::move(*static_cast<T*>(from))); };
        }
        if constexpr (std::is_copy_assignable_v<T>) {
            ops.assign = [](void* to, const void* from) { *static_cast<T*>(to) = *static_cast<const T*>(from); };
        }
        ops.destroy = [](void* value) { static_cast<T*>(value)->~T(); };
    }
    if constexpr (HasEquals<T>) {
        ops.equals = [](const void* a, const void* b) -> bool {
            return *static_cast<const T*>(a) == *static_cast<const T*>(b);
        };
    }
    if constexpr (HasHash<T>) {
        ops.hash = [](const void* value) -> std::size_t { return std::hash<T>{}(*static_cast<const T*>(value)); };
    }
    if constexpr (HasText<T>) {
        ops.toText = [](const void* value) -> std::string { return TextForm<T>::To(*static_cast<const T*>(value)); };
    }
    if constexpr (ReadsText<T>) {
        ops.fromText = [](void* value, std::string_view text) -> bool {
            return TextForm<T>::From(text, *static_cast<T*>(value));
        };
    }
    return ops;
}

template <class T>
constexpr Ops ListOps() {
    Ops ops = ValueOps<T>();
    ops.count = [](const void* list) -> std::size_t { return static_cast<const T*>(list)->size(); };
    // std::vector<bool> packs its elements into bits, so there is no bool whose address could be
    // given. For other lists the index is not checked here and must be below the count; a later
    // `resize` may move the elements and leave the address stale.
    if constexpr (!std::is_same_v<typename T::value_type, bool>) {
        ops.at = [](void* list, std::size_t index) -> void* { return &(*static_cast<T*>(list))[index]; };
    }
    // Growing a list fills it with default values, so an element type without a default
    // constructor leaves `resize` null.
    if constexpr (std::is_default_constructible_v<typename T::value_type>) {
        ops.resize = [](void* list, std::size_t count) { static_cast<T*>(list)->resize(count); };
    }
    return ops;
}

template <class T>
constexpr Ops MapOps() {
    Ops ops = ValueOps<T>();
    ops.count = [](const void* map) -> std::size_t { return static_cast<const T*>(map)->size(); };
    ops.find = [](void* map, const void* key, bool add) -> void* {
        T& values = *static_cast<T*>(map);
        const auto& wanted = *static_cast<const typename T::key_type*>(key);
        // Adds a default value when the key is missing and returns the present one otherwise, so
        // the mapped type has to be default constructible for a map to be described at all.
        // Without `add` the map is never changed.
        if (add) return &values[wanted];
        const auto found = values.find(wanted);
        return found == values.end() ? nullptr : &found->second;
    };
    ops.each = [](void* map, const std::function<void(const void* key, void* value)>& visit) {
        // The key is handed out as const, since changing it in place would break the order or the
        // buckets of the map.
        for (auto& [key, value] : *static_cast<T*>(map)) visit(&key, &value);
    };
    return ops;
}

// All handles have one shape, so these need not know the class, which may be declared only.
extern const Ops refOps;
extern const Ops noOps;

template <class T>
constexpr Ops PointerOps() {
    Ops ops;
    // A raw pointer owns nothing, so copying its bytes is a full copy.
    ops.bytes = true;
    ops.target = [](const void* reference) -> void* { return AddressOf(*static_cast<T* const*>(reference)); };
    // The owner is ignored and a null object clears the pointer. Nothing here keeps the object
    // alive.
    ops.refer = [](void* reference, void* object, bool isObject, const std::shared_ptr<void>&) -> bool {
        *static_cast<T**>(reference) = Reach<std::remove_const_t<T>>(object, isObject);
        return true;
    };
    return ops;
}

template <class T>
constexpr Ops SharedOps() {
    using Pointer = std::shared_ptr<T>;
    Ops ops = ValueOps<Pointer>();
    ops.target = [](const void* reference) -> void* {
        return AddressOf(static_cast<const Pointer*>(reference)->get());
    };
    ops.refer = [](void* reference, void* object, bool isObject, const std::shared_ptr<void>& owner) -> bool {
        // A std::shared_ptr made from a bare address would start a second count and destroy the
        // object twice. Clearing needs no owner. Otherwise the new pointer shares the count of
        // `owner` while pointing at the object as a T, which may be another address than the one
        // the owner holds.
        if (object && !owner) return false;
        *static_cast<Pointer*>(reference) =
            object ? Pointer(owner, Reach<std::remove_const_t<T>>(object, isObject)) : nullptr;
        return true;
    };
    return ops;
}

// One table for each Make function, with a fixed address. Two enumerations over int both refer to
// `opsOf<&ValueOps<int>>`.
template <Ops (*Make)()>
inline constexpr Ops opsOf = Make();

template <class T>
struct Pointee {
    static constexpr Kind kind = Kind::Struct;
};
// The element is looked up by its name and not with `TypeOf`, which needs a complete type. This
// lets a header hold a Ref to a class that it only declares; the pointers below do need the full
// class.
template <class T>
struct Pointee<Ref<T>> {
    static constexpr Kind kind = Kind::Reference;
    static const Ops* GetOps() { return &refOps; }
    static const Type& Element() { return TypeNamed(NameOf<std::remove_const_t<T>>()); }
};
template <class T>
struct Pointee<T*> {
    static constexpr Kind kind = Kind::Reference;
    static const Ops* GetOps() { return &opsOf<&PointerOps<T>>; }
    static const Type& Element() { return TypeOf<std::remove_const_t<T>>(); }
};
template <class T>
struct Pointee<std::shared_ptr<T>> {
    static constexpr Kind kind = Kind::Reference;
    static const Ops* GetOps() { return &opsOf<&SharedOps<T>>; }
    static const Type& Element() { return TypeOf<std::remove_const_t<T>>(); }
};

// ---- Arguments and results

template <class T>
inline constexpr bool IsTextView = std::is_same_v<T, std::string_view> || std::is_same_v<T, const char*>;
template <class T>
inline constexpr bool IsParams = false;
template <class T>
inline constexpr bool IsParams<Params<T>> = true;

// How a parameter or result lies in plain memory: values as themselves, objects passed by reference as a pointer, views
// of a text as a text.
template <class A>
struct StoredAs {
    using Bare = std::remove_cvref_t<A>;
    // Never called, only its return type is read. `std::string_view` gives std::string, `const
    // std::string&` gives std::string, `int&` gives int, and `Label&` gives Label* when Label
    // derives from Object.
    static auto Find() {
        if constexpr (IsTextView<Bare>) {
            // A view owns no characters, so the memory holds a std::string that the view can point
            // into for the time of the call.
            return std::type_identity<std::string>();
        } else if constexpr (std::is_reference_v<A> && std::is_class_v<Bare>) {
            // Objects are not copied into argument memory; their address stands for them. Other
            // classes passed by reference lie there as themselves.
            return std::type_identity<std::conditional_t<IsObject<Bare>, Bare*, Bare>>();
        } else {
            return std::type_identity<Bare>();
        }
    }
    using Type = typename decltype(Find())::type;
};
template <>
struct StoredAs<void> {
    using Type = void;
};
template <class A>
using Stored = typename StoredAs<A>::Type;

[[noreturn]] void FailNullArgument();

// A is the declared parameter type with its reference, and `argument` must point to a live
// `Stored<A>`. What is returned may refer into that memory, so it has to outlive the call.
template <class A>
A Pass(void* argument) {
    using Bare = std::remove_cvref_t<A>;
    using S = Stored<A>;
    S& value = *static_cast<S*>(argument);
    if constexpr (std::is_same_v<Bare, const char*>) {
        return value.c_str();
    } else if constexpr (std::is_same_v<S, Bare*> && !std::is_same_v<S, Bare>) {
        // A reference cannot be null but the stored pointer can, so this has to be tested before
        // it is followed.
        if (!value) FailNullArgument();
        return static_cast<A>(*value);
    } else if constexpr (std::is_rvalue_reference_v<A> ||
                         !(std::is_reference_v<A> || std::is_copy_constructible_v<Bare>)) {
        // Values that can only be moved are taken out of the argument memory, as are those asked
        // for by `&&`; the caller's value is left moved from.
        return std::move(value);
    } else {
        // For a parameter such as `int&` this binds to the argument memory itself, so what the
        // method writes is seen by the caller. That is what `byReference` announces.
        return value;
    }
}

// Puts what a call or a getter returned into a value of its stored type.
template <class R>
void Keep(void* to, R&& value) {
    using S = Stored<R>;
    // An object returned by reference is kept as its address, so it must live on after the call.
    // Everything else is converted to its stored type, which copies the text of a returned view
    // before it can go away.
    if constexpr (std::is_same_v<S, std::remove_cvref_t<R>*>) {
        *static_cast<S*>(to) = const_cast<S>(&value);
    } else {
        *static_cast<S*>(to) = S(std::forward<R>(value));
    }
}

template <class A>
constexpr Parameter DescribeParameter() {
    using Bare = std::remove_cvref_t<A>;
    // `byReference` is true for `int&`, but false for `const int&` and also for `Label&` of an
    // object class: there the stored value is a pointer, and the call may change the object but
    // not which object it is.
    return {&TypeOf<Stored<A>>,
            std::is_lvalue_reference_v<A> && !std::is_const_v<std::remove_reference_t<A>> &&
                std::is_same_v<Stored<A>, Bare>,
            IsParams<Bare>};
}
// The extra empty entry keeps the array from having size zero, which C++ does not allow. The spans
// made from it are given `sizeof...(A)`, so it is not seen.
template <class... A>
inline constexpr Parameter parametersOf[sizeof...(A) + 1] = {DescribeParameter<A>()..., {}};

// ---- Delegates

template <class T>
concept DelegateLike = requires(const T& value) {
    []<class R, class... A>(const Delegate<R(A...)>&) {}(value);
};

// An argument that was passed to a delegate, as plain memory: where it is, if it already has its stored type.
template <class A>
class Argument {
public:
    // Keeps an address for a value that lies in memory in its stored form and for an object passed
    // by reference, and a copy of the text for a view. It must not outlive the argument.
    explicit Argument(A& argument) : value(Take(argument)) {}
    // For `int& n` this is the address of n itself, so a body can change the caller's variable.
    // For an object reference it is the address of the pointer in `value`, and for a view that of
    // the std::string there; both belong to this Argument and end with it.
    void* Memory() {
        if constexpr (inPlace) {
            return value;
        } else {
            return &value;
        }
    }

private:
    using Bare = std::remove_cvref_t<A>;
    static constexpr bool inPlace = std::is_same_v<Stored<A>, Bare>;
    using Held = std::conditional_t<inPlace || std::is_same_v<Stored<A>, Bare*>, Bare*, Stored<A>>;
    static Held Take(A& argument) {
        if constexpr (std::is_same_v<Held, Bare*>) {
            return const_cast<Bare*>(&argument);
        } else {
            return Held(argument);
        }
    }
    Held value;
};

// The fields follow the order of `Signature`: result, parameters, call, bind, owner. Calling
// unpacks plain memory with `Pass`; binding goes the other way and packs typed arguments with
// `Argument`.
template <class R, class... A>
inline constexpr Signature signatureOf = {
    &TypeOf<Stored<R>>,
    {parametersOf<A...>, sizeof...(A)},
    [](const void* delegate, void* const* arguments, void* result) {
        const auto& call = *static_cast<const Delegate<R(A...)>*>(delegate);
        [&]<std::size_t... I>(std::index_sequence<I...>) {
            if constexpr (std::is_void_v<R>) {
                call(Pass<A>(arguments[I])...);
            } else if (result) {
                // A caller who does not want the result passes null; the delegate still runs.
                Keep<R>(result, call(Pass<A>(arguments[I])...));
            } else {
                call(Pass<A>(arguments[I])...);
            }
        }
        (std::index_sequence_for<A...>{});
    },
    [](void* delegate, Handled* owner, Signature::Body body) {
        auto call = [body = std::move(body)](A... args) -> R {
            // The tuple must be complete before addresses are taken, because `Memory` may point
            // into its elements, and it must live until the body returns.
            std::tuple<Argument<A>...> values{Argument<A>(args)...};
            void* memory[sizeof...(A) + 1] = {};
            [&]<std::size_t... I>(std::index_sequence<I...>) { ((memory[I] = std::get<I>(values).Memory()), ...); }
            (std::index_sequence_for<A...>{});
            if constexpr (std::is_void_v<R>) {
                body(memory, nullptr);
            } else {
                // Starts as a default value, so a body that writes nothing makes a delegate
                // returning int give 0. One that returns an object by reference starts with null
                // and ends in `FailNullArgument`.
                Stored<R> result{};
                body(memory, &result);
                return Pass<R>(&result);
            }
        };
        using Made = Delegate<R(A...)>;
        *static_cast<Made*>(delegate) = owner ? Made(owner, std::move(call)) : Made(std::move(call));
    },
    [](const void* delegate) { return static_cast<const Delegate<R(A...)>*>(delegate)->Owner(); }};

template <class T>
constexpr Ops DelegateOps() {
    Ops ops = ValueOps<T>();
    // The lambda is only there to deduce R and A from the delegate's plain type; the argument
    // carries no data.
    ops.signature = []<class R, class... A>(std::type_identity<Delegate<R(A...)>>) {
        return &signatureOf<R, A...>;
    }(std::type_identity<typename T::Plain>());
    return ops;
}

// ---- Members

template <class... A>
struct TypeList {};
// Without arguments this general form is chosen. It is no `TypeList`, so `FindShorter` ends in its
// fallback and the chain stops.
template <class Kept, class... A>
struct WithoutLast {};
template <class... Kept, class Last>
struct WithoutLast<TypeList<Kept...>, Last> : TypeList<Kept...> {};
// Moves the first type over to the kept ones until one is left, which is dropped: `<TypeList<>,
// int, float>` becomes `<TypeList<int>, float>`, and that derives from `TypeList<int>`.
template <class... Kept, class First, class... More>
struct WithoutLast<TypeList<Kept...>, First, More...> : WithoutLast<TypeList<Kept..., First>, More...> {};

// A pointer to a method does not tell which parameters have default values, but a call by its name with fewer arguments
// compiles only with them. `Call` is such a call, see CORE_CALL.
template <class C, class Call, class R, class... A>
struct Shorter {
    // Passes only the arguments in A; the compiler adds the default values where `Call` names the
    // method. A call through a pointer to the method could not do that.
    static void Run(void* object, [[maybe_unused]] void* const* arguments, [[maybe_unused]] void* result) {
        auto run = [&]<std::size_t... I>(std::index_sequence<I...>)->R {
            return Call{}(SelfOf<C>(object), Pass<A>(arguments[I])...);
        };
        if constexpr (std::is_void_v<R>) {
            run(std::index_sequence_for<A...>{});
        } else if (result) {
            Keep<R>(result, run(std::index_sequence_for<A...>{}));
        } else {
            run(std::index_sequence_for<A...>{});
        }
    }
    // Only declared here: its value needs `FindShorter`, which in turn needs the address of this
    // member.
    static const Member member;
};
// Chosen only if the call compiles with these arguments and returns exactly R; otherwise the
// overload with `...` gives null. For `f(int, float = 1, bool = true)` the chain is (int, float),
// then (int), and then it ends because `f()` does not compile.
template <class C, class Call, class R, class... A>
requires std::is_same_v<decltype(Call{}(std::declval<C*>(), std::declval<A>()...)), R>
constexpr const Member* FindShorter(TypeList<A...>) { return &Shorter<C, Call, R, A...>::member; }
template <class C, class Call, class R>
constexpr const Member* FindShorter(...) {
    return nullptr;
}

// `constinit` demands a compile-time value, so a chain of defaults is usable during the start of
// the program, whatever the order of initialisation. Each link points to the one with one argument
// less.
template <class C, class Call, class R, class... A>
constinit const Member Shorter<C, Call, R, A...>::member = {
    .what = Member::Method,
    .type = &TypeOf<Stored<R>>,
    .parameters = {parametersOf<A...>, sizeof...(A)},
    .shorter = FindShorter<C, Call, R>(WithoutLast<TypeList<>, A...>{}),
    .call = &Run};

template <class C, auto P, class R, class... A>
struct Function {
    // `&C::name` of a static is an ordinary pointer, so its type alone tells whether an object is
    // needed.
    static constexpr bool isStatic = !std::is_member_pointer_v<decltype(P)>;
    static constexpr bool hasParameters = sizeof...(A) > 0;
    using Result = R;
    using Fewer = WithoutLast<TypeList<>, A...>;

    template <std::size_t... I>
    static void Run(void* object, [[maybe_unused]] void* const* arguments, [[maybe_unused]] void* result,
                    std::index_sequence<I...>) {
        // The explicit `-> R` keeps a returned reference a reference; `auto` would copy, and
        // `Keep` would then store the address of a temporary object.
        auto run = [&]() -> R {
            if constexpr (isStatic) {
                return P(Pass<A>(arguments[I])...);
            } else {
                return (SelfOf<C>(object)->*P)(Pass<A>(arguments[I])...);
            }
        };
        if constexpr (std::is_void_v<R>) {
            run();
        } else if (result) {
            Keep<R>(result, run());
        } else {
            run();
        }
    }

    static constexpr Member Make(const char* name) {
        Member member{.name = name, .what = Member::Method, .isStatic = isStatic, .type = &TypeOf<Stored<R>>};
        member.parameters = {parametersOf<A...>, sizeof...(A)};
        member.call = [](void* object, void* const* arguments, void* result) {
            Run(object, arguments, result, std::index_sequence_for<A...>{});
        };
        return member;
    }
};

template <class C, auto P, class T>
struct Variable {
    static constexpr bool isStatic = !std::is_member_pointer_v<decltype(P)>;
    static constexpr bool hasParameters = false;

    static constexpr Member Make(const char* name) {
        using Bare = std::remove_const_t<T>;
        Member member{.name = name, .what = Member::Field, .isStatic = isStatic, .type = &TypeOf<Stored<Bare>>};
        // A field whose type is its own stored form is reached by address, for reading and, unless
        // const, for writing. A `const char*` or string_view field has no std::string to point at,
        // so it only gets a getter that copies the text, and cannot be written.
        if constexpr (std::is_same_v<Stored<Bare>, Bare>) {
            member.writable = !std::is_const_v<T>;
            // The const is cast away to fit the signature; `writable` is what keeps such a field
            // from being changed.
            member.address = [](void* object) -> void* { return const_cast<Bare*>(&Value(object)); };
        } else {
            member.get = [](void* object, void* out) { Keep<const Bare&>(out, Value(object)); };
        }
        return member;
    }

private:
    // For a static, `object` is not looked at and may be null.
    static T& Value([[maybe_unused]] void* object) {
        if constexpr (isStatic) {
            return *P;
        } else {
            return SelfOf<C>(object)->*P;
        }
    }
};

// What kind of thing `&Class::name` is.
template <class C, auto P, class F>
struct Shape;
template <class C, auto P, class T>
struct Shape<C, P, T*> : Variable<C, P, T> {};
// B is the class that declares the member and may be a base of C. The object is still cast to C
// first, and `->*` finds the base from there.
template <class C, auto P, class B, class T>
struct Shape<C, P, T B::*> : Variable<C, P, T> {};
// Qualifiers and noexcept are part of a method's type, so each combination needs its own
// specialisation. These are more specialised than the one for fields above, which would match a
// method as well.
#define CORE_SHAPES(qualifiers)                              \
    template <class C, auto P, class B, class R, class... A> \
    struct Shape<C, P, R (B::*)(A...) qualifiers> : Function<C, P, R, A...> {};
CORE_SHAPES()
CORE_SHAPES(const)
CORE_SHAPES(noexcept)
CORE_SHAPES(const noexcept)
#undef CORE_SHAPES
template <class C, auto P, class R, class... A>
struct Shape<C, P, R (*)(A...)> : Function<C, P, R, A...> {};
template <class C, auto P, class R, class... A>
struct Shape<C, P, R (*)(A...) noexcept> : Function<C, P, R, A...> {};

template <class C, auto P>
constexpr Member Describe(const char* name) {
    return Shape<C, P, decltype(P)>::Make(name);
}
// `Call` is given for fields too. It is a generic lambda, so its `self->n(...)` is never
// instantiated for them and need not compile.
template <class C, auto P, class Call>
constexpr Member Describe(const char* name, Call) {
    using S = Shape<C, P, decltype(P)>;
    Member member = S::Make(name);
    if constexpr (S::hasParameters) member.shorter = FindShorter<C, Call, typename S::Result>(typename S::Fewer{});
    return member;
}

template <class Reference>
constexpr Member DescribeAlias(const char* name, void* (*address)(void*)) {
    using T = std::remove_reference_t<Reference>;
    // `writable` needs no test: the lambda in ALIAS returns the address as void*, which does not
    // compile for a reference to const. The address comes from a function because where a
    // reference leads need not be a constant expression.
    return {.name = name,
            .what = Member::Field,
            .isStatic = true,
            .type = &TypeOf<T>,
            .writable = true,
            .address = address};
}

template <class S>
concept FunctionType = std::is_function_v<S>;
// S is written out and C is deduced. `Pick<void(int)>(&Self::Refresh)` therefore selects the one
// `Refresh` of that type, and its result can be used as a template argument.
template <class S, class C>
constexpr auto Pick(S C::*method) {
    return method;
}
template <FunctionType S>
constexpr auto Pick(S* function) {
    return function;
}

template <class C, auto Getter, auto Setter = nullptr>
constexpr Member DescribeAccessor(const char* name) {
    Member member{.name = name, .what = Member::Property};
    // The getter decides the type of the property and whether it is static; the setter has to be
    // of the same sort.
    if constexpr (std::is_member_pointer_v<decltype(Getter)>) {
        using R = std::invoke_result_t<decltype(Getter), C&>;
        member.type = &TypeOf<Stored<R>>;
        member.get = [](void* object, void* out) { Keep<R>(out, (SelfOf<C>(object)->*Getter)()); };
        // Without a setter `set` stays null, and `CanWrite` is false. The setter gets a const
        // value of the getter's stored type, so a getter returning `const std::string&` goes with
        // a setter that takes a string_view.
        if constexpr (!std::is_null_pointer_v<decltype(Setter)>) {
            member.set = [](void* object, const void* in) {
                using Value = Stored<R>;
                (SelfOf<C>(object)->*Setter)(*static_cast<const Value*>(in));
            };
        }
    } else {
        using R = std::invoke_result_t<decltype(Getter)>;
        member.isStatic = true;
        member.type = &TypeOf<Stored<R>>;
        member.get = [](void*, void* out) { Keep<R>(out, Getter()); };
        if constexpr (!std::is_null_pointer_v<decltype(Setter)>) {
            member.set = [](void*, const void* in) { Setter(*static_cast<const Stored<R>*>(in)); };
        }
    }
    return member;
}

template <class C, auto P>
constexpr Member DescribeProperty(const char* name) {
    using Pointer = decltype(P);
    // A function is called as a getter without a setter, so it can only be read. A variable is
    // described as a field and merely renamed to a property, which keeps its address and with it
    // the right to write.
    if constexpr (std::is_member_function_pointer_v<Pointer> || std::is_function_v<std::remove_pointer_t<Pointer>>) {
        return DescribeAccessor<C, P>(name);
    } else {
        Member member = Describe<C, P>(name);
        member.what = Member::Property;
        return member;
    }
}

template <class C, class... A>
constexpr Member DescribeConstructor() {
    using Made = std::conditional_t<IsObject<C>, std::shared_ptr<C>, C>;
    Member member{.name = "constructor", .what = Member::Constructor, .isStatic = true, .type = &TypeOf<Made>};
    member.parameters = {parametersOf<A...>, sizeof...(A)};
    member.call = [](void*, void* const* arguments, void* result) {
        // Unlike with methods, `result` is not optional here: it has to point to a live `Made`,
        // which is assigned to.
        [&]<std::size_t... I>(std::index_sequence<I...>) {
            // An aggregate has no constructor to call, so its fields are filled in order from
            // braces.
            if constexpr (IsObject<C>) {
                *static_cast<Made*>(result) = std::make_shared<C>(Pass<A>(arguments[I])...);
            } else if constexpr (std::is_aggregate_v<C>) {
                *static_cast<Made*>(result) = C{Pass<A>(arguments[I])...};
            } else {
                *static_cast<Made*>(result) = C(Pass<A>(arguments[I])...);
            }
        }
        (std::index_sequence_for<A...>{});
    };
    return member;
}

template <class I>
constexpr Member DescribeInterface() {
    // Only `what` and `type` carry meaning in this entry; it can be neither read nor called.
    return {.name = "", .what = Member::Interface, .isStatic = true, .type = &TypeOf<I>};
}

template <class T>
concept SignalLike = requires(const T& value) {
    []<class... A>(const Signal<A...>&) {}(value);
};

// The cast picks the `Add` that takes a bare listener. The array has no closing empty entry, so
// all of it is used as the members.
template <class S>
inline constexpr Member signalMembers[] = {
    Describe<S, static_cast<void (S::*)(typename S::Listener)>(&S::Add)>("AddListener"),
    Describe<S, &S::Remove>("RemoveListener"),
    Describe<S, &S::ClearCode>("RemoveAllListeners"),
    Describe<S, &S::Emit>("Invoke"),
};

// ---- Descriptions of types

template <class T>
TypeInfo Info() {
    TypeInfo info{.codeName = NameOf<T>(), .size = sizeof(T)};
    // The value is handled as its underlying integer. `enumEntries` stays null, since an
    // enumeration with registered names takes another way in `TypeOf`.
    if constexpr (std::is_enum_v<T>) {
        info.kind = Kind::Enum;
        info.ops = &opsOf<&ValueOps<std::underlying_type_t<T>>>;
    } else if constexpr (Pointee<T>::kind == Kind::Reference) {
        info.kind = Kind::Reference;
        info.ops = Pointee<T>::GetOps();
        // The element's type is built right here, before this one is finished. This does not run
        // in circles for a class that holds references or lists of itself, because members keep
        // the address of `TypeOf` and do not call it.
        info.element = &Pointee<T>::Element();
    } else if constexpr (ListLike<T>) {
        info.kind = Kind::Array;
        info.ops = &opsOf<&ListOps<T>>;
        info.element = &TypeOf<typename T::value_type>();
    } else if constexpr (MapLike<T>) {
        info.kind = Kind::Map;
        info.ops = &opsOf<&MapOps<T>>;
        info.key = &TypeOf<typename T::key_type>();
        info.element = &TypeOf<typename T::mapped_type>();
    } else if constexpr (DelegateLike<T>) {
        info.kind = Kind::Delegate;
        info.ops = &opsOf<&DelegateOps<T>>;
    } else if constexpr (SignalLike<T>) {
        info.kind = Kind::Event;
        info.members = signalMembers<T>;
    } else if constexpr (IsObject<T>) {
        // Reached by a class that derives from Object but is not registered itself; it gets
        // neither a base nor members.
        info.kind = Kind::Class;
    } else {
        info.kind = std::is_abstract_v<T> ? Kind::Interface : KindOf<T>;
        info.ops = &opsOf<&ValueOps<T>>;
    }
    return info;
}

[[noreturn]] void FailBaseOrder(std::string_view codeName);
// Members of a plain value's base get the address of the value.
template <class C, class Base>
void NeedSameAddress() {
    // The address is only computed with and never read. It must not be null, because casting null
    // gives null and would hide an offset. With an alignment of 16 it is 1024; a base that lies 8
    // bytes into C gives 1032, and the check fails.
    C* const address = reinterpret_cast<C*>(alignof(std::max_align_t) * 64);
    if (static_cast<void*>(static_cast<Base*>(address)) != address) FailBaseOrder(NameOf<C>());
}

template <class C, class Base>
TypeInfo ClassInfo(std::span<const Member> members) {
    TypeInfo info{.codeName = NameOf<C>(), .size = sizeof(C), .members = members};
    if constexpr (!std::is_void_v<Base>) {
        static_assert(std::is_base_of_v<Base, C>,
                      "the second name in CLASS_MEMBERS is the class that this one derives from");
        // Calls the function, so the base is complete before the class that derives from it,
        // whichever of the two is asked for first.
        info.base = &TypeOf<Base>();
        // Objects need no such check, since `SelfOf` goes through Object and adjusts the address.
        if constexpr (!IsObject<C>) NeedSameAddress<C, Base>();
    }
    // A class without CLASS_FIELDS inherits `CoreFields` from its base, but that accepts only the
    // base as C, so the test fails and the inherited fields are not listed a second time.
    if constexpr (requires { C::template CoreFields<C>(); }) info.layoutFields = C::template CoreFields<C>();
    if constexpr (IsObject<C>) {
        info.kind = Kind::Class;
        // An abstract class, or one that needs arguments, leaves `create` null.
        if constexpr (std::is_default_constructible_v<C> && !std::is_abstract_v<C>) {
            info.create = []() -> std::unique_ptr<Object> { return std::make_unique<C>(); };
        }
    } else if constexpr (std::is_abstract_v<C>) {
        info.kind = Kind::Interface;
    } else {
        info.kind = KindOf<C>;
        info.ops = &opsOf<&ValueOps<C>>;
    }
    return info;
}

}  // namespace detail

template <class T>
const Type& TypeOf() {
    static_assert(sizeof(T) > 0, "include the header of a type that a registered member uses");
    // Types are compared by address, so each needs a single `Type`. A registered class keeps it in
    // its own `StaticType`; the others get a local static, built at the first call and thus
    // independent of the order in which globals are initialised.
    if constexpr (detail::Registered<T>) {
        return T::StaticType();
    } else if constexpr (detail::NamedEnum<T>) {
        return detail::EnumType<T>();
    } else {
        static const Type type(detail::Info<T>());
        return type;
    }
}

}  // namespace core

// The second step lets arguments expand before they are joined; with ## used directly, the word
// __COUNTER__ itself would be pasted.
#define CORE_JOIN(a, b) CORE_JOIN_(a, b)
#define CORE_JOIN_(a, b) a##b

// `group` brings its own parentheses, so setting it behind a macro name turns it into that macro's
// arguments: `(Ref<Label>, txt_title)` ends up as `Ref<Label> txt_title{};`.
#define CORE_DECLARE(c, group) CORE_DECLARE_ group
#define CORE_DECLARE_(T, ...) CORE_EACH_INNER(CORE_DECLARE_FIELD, T, __VA_ARGS__)
#define CORE_DECLARE_FIELD(T, n) T n{};
#define CORE_DESCRIBE_GROUP(c, group) CORE_DESCRIBE_GROUP_ group
#define CORE_DESCRIBE_GROUP_(T, ...) CORE_EACH_INNER(CORE_DESCRIBE_FIELD, , __VA_ARGS__)
// C is the template parameter of `CoreFields`. The comma at the end separates the entries, and an
// initialiser list allows it after the last.
#define CORE_DESCRIBE_FIELD(c, n) ::core::detail::Describe<C, &C::n>(#n),

// An item is a bare name, or an expression in parentheses, which is what OVERLOAD and its like expand to.
#define CORE_ITEM(c, item) CORE_JOIN(CORE_ITEM_, CORE_IN_PARENS(item))(item),
#define CORE_ITEM_0(n) ::core::detail::Describe<Self, &Self::n>(#n, CORE_CALL(n))
// The return type repeats the call, so a call with too few arguments makes the lambda not callable
// instead of stopping the compiler. `FindShorter` relies on this. The casts with decltype forward
// each argument as it was given.
#define CORE_CALL(n)                                                                  \
    [](auto* self, auto&&... given) -> decltype(self->n(decltype(given)(given)...)) { \
        return self->n(decltype(given)(given)...);                                    \
    }
#define CORE_ITEM_1(expression) expression
// For `(x)` the probe becomes a macro call and gives `~, 1`, so the second item is 1. For a bare
// `index` nothing expands, the items are `CORE_PROBE index, 0`, and the second is 0.
#define CORE_IN_PARENS(x) CORE_SECOND(CORE_PROBE x, 0)
#define CORE_PROBE(...) ~, 1
// The detour splits the expanded `~, 1` into two arguments, and the added 0 keeps the `...` of the
// inner macro from being empty.
#define CORE_SECOND(...) CORE_SECOND_(__VA_ARGS__, 0)
#define CORE_SECOND_(a, b, ...) b
