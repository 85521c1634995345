#pragma once

// The type registry. A class lists its members once, by name only; scripts reach them by these names, layouts fill the
// fields of a view with them, and texts become values and back.
//
//     class UIMail : public UIBase {                                                   // UIMail.h
//         CLASS_TYPE(UIMail)
//         CLASS_FIELDS((Ref<Label>, txt_title, txt_sender), (std::vector<Ref<Row>>, rows))   // declared, for a layout
//         static inline UIMail* instance = nullptr;
//         int index = 0;
//         void Switch(int tab);
//         void Refresh();
//         void Refresh(int id);
//     };
//     CLASS_MEMBERS(UIMail, UIBase, index, Switch, OVERLOAD(Refresh, void()), OVERLOAD(Refresh, void(int)),
//                   PROPERTY(instance), ACCESSOR(color, GetColor, SetColor))          // UIMail.cpp
//
// Enumerations have their names from core/Enum.h.
//
// Items of CLASS_MEMBERS besides bare names:
//     OVERLOAD(method, int(float) const)     one of several methods of that name
//     PROPERTY(name)                         a method without arguments, or a static, that reads like a field
//     ACCESSOR(color, GetColor, SetColor)    a property made of a getter and, if it can be changed, a setter
//     CONSTRUCTOR(float, float)
//     ALIAS(name)                            a static that is a reference, to memory that stays where it is
//     NAMED(op_Addition, &Vec2::Add)         under another name; also a free function, which is a static then
//     IMPLEMENTS(PointerHandler)             an interface of the class
// Default values of a method that is listed by its name or with OVERLOAD hold for scripts too.
// Private members may be listed. A type with a comma in its name needs an alias. A plain value, such as a vector, has
// STRUCT_TYPE(Vec2) in place of CLASS_TYPE, and void as its base.
//
// The members work on plain memory: `int index; member->Get(mail, &index)`. The object is given as core::Object* for
// classes that derive from it, and as a pointer to the value for plain ones.
//
// Only for the main thread.

#include <concepts>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "core/Each.h"
#include "core/Enum.h"
#include "core/Ref.h"

namespace core {

class Any;
class Object;
class Type;

// The type of T as memory: Ref<Label> is a reference whose `element` is Label.
template <class T>
const Type& TypeOf();

enum class Kind : std::uint8_t {
    Void,
    Bool,
    Char,
    Integer,
    Float,
    Text,  // std::string
    Enum,
    Struct,  // a plain value
    Class,   // derives from core::Object
    Interface,
    Array,      // std::vector
    Map,        // std::map, std::unordered_map
    Reference,  // Ref<T>, T*, std::shared_ptr<T>
    Delegate,
    Event,        // core::Signal; scripts add their listeners to it where it is
    TypeObject,   // const Type*
    ScriptValue,  // what a script engine declares as its own value, see core::KindOf
    Root,         // core::Any: takes every value
};

struct Parameter {
    TypeFn type;
    bool byReference = false;  // the call may change the argument
    bool variadic = false;     // the last one, a core::Params<T>: any number of T
};

struct Member {
    enum What : std::uint8_t { None, Field, Property, Method, Constructor, Interface };

    const char* name = "";
    What what = None;
    bool isStatic = false;
    TypeFn type = nullptr;  // of the value, or of what a method returns
    std::span<const Parameter> parameters{};
    // The same method without its last parameter, when that has a default value. Its name and `isStatic` are not set.
    const Member* shorter = nullptr;

    bool CanRead() const { return address || get; }
    bool CanWrite() const { return set || (address && writable); }

    // `out` and `in` are values of the member's type. Statics take no object.
    void Get(void* object, void* out) const;
    void Set(void* object, const void* in) const;
    // Looks at the value where it is, or puts it into `scratch` when it has to be computed. Allocates nothing for
    // fields.
    const void* Read(void* object, Any& scratch) const;

    // Each argument points to a value of its parameter's type. `result`, when given, is a value of the member's type.
    void Call(void* object, void* const* arguments, void* result = nullptr) const;

    std::string GetText(void* object) const;
    // False when the text is no value of the member's type; the member is left as it was.
    bool SetText(void* object, std::string_view text) const;

    bool writable = false;
    void* (*address)(void* object) = nullptr;
    void (*get)(void* object, void* out) = nullptr;
    void (*set)(void* object, const void* in) = nullptr;
    void (*call)(void* object, void* const* arguments, void* result) = nullptr;

private:
    void NeedObject(const void* object) const;
};

// How a delegate type is called and made without knowing its C++ type.
struct Signature {
    using Body = std::function<void(void* const* arguments, void* result)>;
    TypeFn result;
    std::span<const Parameter> parameters;
    void (*call)(const void* delegate, void* const* arguments, void* result);
    void (*bind)(void* delegate, Handled* owner, Body body);  // owner: null for none
    Handled* (*owner)(const void* delegate);
};

struct Ops;
struct TypeInfo;

class Type {
public:
    std::string_view fullName;  // "UI.UIMail"; a nested type is "UI.UIMail+Order"
    std::string_view name;      // "UIMail"
    Kind kind;
    std::uint32_t size;
    const Type* base = nullptr;       // of a class
    const Type* element = nullptr;    // what a list holds, a map maps to, a reference points to
    const Type* key = nullptr;        // of a map
    std::span<const Member> members;  // its own, in declaration order, without the layout fields
    const Ops& ops;

    std::string_view CodeName() const { return codeName; }  // as C++ spells it

    static const Type* Find(std::string_view fullName);
    static std::vector<const Type*> All();  // that can be found, in the order of their names

    // A value of the other type, or a reference to one, can stand where this one is asked for.
    bool AssignableFrom(const Type& other) const;
    bool DerivesFrom(const Type& ancestor) const {
        return ancestor.depth <= depth && ancestors[ancestor.depth] == &ancestor;
    }

    // Names are searched in the type and then in its bases.
    const Member* Variable(std::string_view name) const;                  // a field or property
    std::span<const Member* const> Methods(std::string_view name) const;  // every overload, in declaration order
    std::span<const Member* const> Constructors() const;
    const Type* NestedType(std::string_view name) const;
    // The fields that a layout fills, those of the bases first.
    std::span<const Member* const> LayoutFields() const;

    // A new object of a class that can be made without arguments, else null.
    std::unique_ptr<Object> Create() const;

    std::span<const EnumMember> EnumMembers() const;
    const EnumMember* EnumMemberNamed(std::string_view name, bool ignoreCase = false) const;
    const EnumMember* EnumMemberOf(std::int64_t value) const;  // the first one with that value
    // For Bool, Char, Integer and Enum of any width.
    std::int64_t ReadInteger(const void* value) const;
    void WriteInteger(void* value, std::int64_t integer) const;

    std::string ToText(const void* value) const;
    // False when the text is no value of this type; the value is left as it was.
    bool FromText(void* value, std::string_view text) const;
    bool Equals(const void* a, const void* b) const;
    std::size_t Hash(const void* value) const;
    void Assign(void* to, const void* from) const;

    // Lists and maps.
    std::size_t Count(const void* collection) const;
    void* At(void* list, std::size_t index) const;
    void Resize(void* list, std::size_t count) const;
    void* Find(void* map, const void* key, bool add = false) const;  // the value, or null
    void ForEach(void* map, const std::function<void(const void* key, void* value)>& visit) const;

    // What a delegate takes and returns; null for other types.
    const core::Signature* Signature() const;

    // References: the object as members take it, or null; and its type, which may derive from `element`.
    void* Target(const void* reference) const;
    const Type& TargetType(const void* reference) const;
    // False when this reference cannot hold it: a std::shared_ptr needs the owner, and a type must fit.
    bool Refer(void* reference, void* object, const Type& type, const std::shared_ptr<void>& owner = nullptr) const;

    explicit Type(const TypeInfo& info);
    Type(const Type&) = delete;
    Type& operator=(const Type&) = delete;
    ~Type();

private:
    struct Tables;
    const Tables& Names() const;

    std::uint32_t depth = 0;
    std::unique_ptr<const Type*[]> ancestors;  // from the root down to this type
    std::unique_ptr<Object> (*create)();
    detail::EnumEntries (*enumEntries)();
    std::span<const Member> layoutFields;
    std::string_view codeName;
    mutable std::unique_ptr<Tables> tables;
};

// Root of the classes whose objects can be reached by name.
class Object : public Handled {
public:
    using Self = Object;
    static const Type& StaticType();
    virtual const Type& GetType() const { return StaticType(); }
};

// A last parameter that takes any number of values.
template <class T>
struct Params : std::vector<T> {
    using std::vector<T>::vector;
};

// Text of a value and back, for types of other rooms: specialise it beside the type.
//     template <> struct core::TextForm<Color> {
//         static std::string To(const Color&);
//         static bool From(std::string_view, Color&);     // false and unchanged when the text is no colour
//     };
template <class T>
struct TextForm;

// Specialise it for a type that is more than a plain value to scripts.
template <class T>
inline constexpr Kind KindOf = Kind::Struct;

}  // namespace core

#include "core/TypeBuild.h"

namespace core {

// The object as a T, or null when it is none.
template <class T>
T* As(Object* object) {
    if constexpr (detail::Registered<T>) {
        return object && object->GetType().DerivesFrom(T::StaticType()) ? static_cast<T*>(object) : nullptr;
    } else {
        return dynamic_cast<T*>(object);
    }
}
template <class T>
const T* As(const Object* object) {
    return As<T>(const_cast<Object*>(object));
}

}  // namespace core

#define CLASS_TYPE(C)                        \
public:                                      \
    using Self = C;                          \
    static const ::core::Type& StaticType(); \
    const ::core::Type& GetType() const override { return StaticType(); }

#define STRUCT_TYPE(C) \
public:                \
    using Self = C;    \
    static const ::core::Type& StaticType();

#define CLASS_FIELDS(...)                                                                           \
    CORE_EACH(CORE_DECLARE, , __VA_ARGS__)                                                          \
    template <std::same_as<Self> C>                                                                 \
    static std::span<const ::core::Member> CoreFields() {                                           \
        static constexpr ::core::Member fields[] = {CORE_EACH(CORE_DESCRIBE_GROUP, , __VA_ARGS__)}; \
        return fields;                                                                              \
    }

#define CLASS_MEMBERS(C, Base, ...)                                                                            \
    const ::core::Type& C::StaticType() {                                                                      \
        static constexpr ::core::Member members[] = {CORE_EACH(CORE_ITEM, , __VA_ARGS__)::core::Member{}};     \
        static const ::core::Type type(::core::detail::ClassInfo<C, Base>({members, std::size(members) - 1})); \
        return type;                                                                                           \
    }                                                                                                          \
    static const ::core::detail::Registrar CORE_JOIN(coreRegistrar, __COUNTER__){::core::detail::NameOf<C>(),  \
                                                                                 &C::StaticType};

// Items of CLASS_MEMBERS besides bare names.
#define OVERLOAD(method, ...) \
    (::core::detail::Describe<Self, ::core::detail::Pick<__VA_ARGS__>(&Self::method)>(#method, CORE_CALL(method)))
#define PROPERTY(name) (::core::detail::DescribeProperty<Self, &Self::name>(#name))
#define ACCESSOR(name, getter, ...) \
    (::core::detail::DescribeAccessor<Self, &Self::getter __VA_OPT__(, &Self::__VA_ARGS__)>(#name))
#define ALIAS(name) \
    (::core::detail::DescribeAlias<decltype(Self::name)>(#name, [](void*) -> void* { return &Self::name; }))
#define NAMED(name, ...) (::core::detail::Describe<Self, __VA_ARGS__>(#name))
#define CONSTRUCTOR(...) (::core::detail::DescribeConstructor<Self __VA_OPT__(, ) __VA_ARGS__>())
#define IMPLEMENTS(I) (::core::detail::DescribeInterface<I>())
