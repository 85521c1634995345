/*
 * Describes types at run time: names, bases, members and enumeration values, and how to copy,
 * compare and print values behind untyped pointers. Registrars chain themselves up while static
 * objects are made; Types() turns the chain into lookup maps when first asked, and again if the
 * chain has grown. A Type is made from a TypeInfo at the first request and kept. Its member tables
 * follow when they are needed, but those of an enumeration are built at once. Work on values goes
 * through the type's Ops, where a missing entry leads to a fallback, an empty answer or an
 * exception.
 */
#include "core/Type.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <deque>
#include <mutex>
#include <stdexcept>
#include <unordered_map>

#include "core/Any.h"

namespace core {

namespace {

// Filled while static objects are made, before anybody asks.
const detail::Registrar* firstRegistrar = nullptr;

// The maps are keyed by views, so the characters must stay where they are. That is why the texts
// lie in a deque: adding to it does not move the strings already there, as a growing vector would,
// short strings with their characters included.
struct Registry {
    const detail::Registrar* known = nullptr;
    std::unordered_map<std::string_view, const detail::Registrar*> byCodeName;
    std::unordered_map<std::string_view, const detail::Registrar*> byFullName;
    std::unordered_map<std::string_view, std::unique_ptr<Type>> made;  // enumerations, and classes never registered
    std::deque<std::string> texts;                                     // what the names above look at
};

// Turns a C++ name into the form used for lookups: a point after a namespace, a plus after a
// registered class. With core::Outer registered, "core::Outer::Inner" becomes "core.Outer+Inner".
// Colons inside template arguments are left as they are, and anonymous namespaces, which compilers
// spell in two ways, are dropped.
std::string FullName(const Registry& registry, std::string_view codeName) {
    std::string name;
    std::size_t start = 0;
    int depth = 0;  // inside the arguments of a template
    for (std::size_t i = 0; i < codeName.size(); ++i) {
        if (codeName[i] == '<') ++depth;
        if (codeName[i] == '>') --depth;
        if (depth > 0 || codeName.substr(i, 2) != "::") continue;
        const std::string_view part = codeName.substr(start, i - start);
        const bool anonymous = part == "{anonymous}" || part == "(anonymous namespace)";
        if (!anonymous) {
            name += part;
            name += registry.byCodeName.count(codeName.substr(0, i)) ? '+' : '.';
        }
        // The next part starts after both colons; the extra step of i passes over the second one.
        start = i + 2;
        ++i;
    }
    return name.append(codeName.substr(start));
}

// Must be called with LockTypes held, as it may rebuild the maps. New registrars go to the front
// of the chain, so a changed head is enough to tell that some were added. The texts are not
// cleared with the maps, because types made earlier still look at them.
Registry& Types() {
    static Registry registry;
    if (registry.known != firstRegistrar) {
        registry.byCodeName.clear();
        registry.byFullName.clear();
        registry.known = firstRegistrar;
        // This map must be complete before the next loop, since FullName asks it whether an
        // enclosing name is a class.
        for (auto* each = firstRegistrar; each; each = each->next) registry.byCodeName.emplace(each->codeName, each);
        for (auto* each = firstRegistrar; each; each = each->next) {
            registry.byFullName.emplace(registry.texts.emplace_back(FullName(registry, each->codeName)), each);
        }
    }
    return registry;
}

// Any thread may ask for an enumeration and its names. Nobody asks for a class while holding this: another thread may
// be making it, and wait for this.
std::unique_lock<std::recursive_mutex> LockTypes() {
    // Recursive because TypeNamed holds it while it makes a Type, whose constructor takes it
    // again.
    static std::recursive_mutex lock;
    return std::unique_lock(lock);
}

}  // namespace

// ---- Members

void Member::NeedObject(const void* object) const {
    if (!object && !isStatic) throw std::runtime_error(std::string(name) + " belongs to an object, and there is none");
}

void Member::Get(void* object, void* out) const {
    NeedObject(object);
    if (address) return type().Assign(out, address(object));
    if (!get) throw std::runtime_error(std::string(name) + " cannot be read");
    get(object, out);
}

// Avoids a copy where it can: a member with an address gives a pointer into the object itself, and
// only a getter fills the scratch value. The result is therefore good for as long as both the
// object and the scratch value are left alone.
const void* Member::Read(void* object, Any& scratch) const {
    NeedObject(object);
    if (address) return address(object);
    if (!get) throw std::runtime_error(std::string(name) + " cannot be read");
    void* value = scratch.Become(type());
    get(object, value);
    return value;
}

void Member::Set(void* object, const void* in) const {
    NeedObject(object);
    // A setter goes before the address, so whatever else it does on a change is not bypassed. The
    // writable flag counts only for the direct way.
    if (set) return set(object, in);
    if (!address || !writable) throw std::runtime_error(std::string(name) + " cannot be changed");
    type().Assign(address(object), in);
}

void Member::Call(void* object, void* const* arguments, void* result) const {
    NeedObject(object);
    if (!call) throw std::runtime_error(std::string(name) + " cannot be called");
    call(object, arguments, result);
}

std::string Member::GetText(void* object) const {
    Any scratch;
    return type().ToText(Read(object, scratch));
}

bool Member::SetText(void* object, std::string_view text) const {
    // The text is read into a value of its own first: one that cannot be read leaves the member
    // untouched, and one that can goes through Set with its checks.
    Any value = Any::Make(type());
    if (!type().FromText(value.Data(), text)) return false;
    Set(object, value.Data());
    return true;
}

// ---- Types

struct Type::Tables {
    // One name can stand for a variable and for several overloaded methods at once.
    struct Entry {
        const Member* variable = nullptr;
        std::vector<const Member*> methods;
    };
    std::unordered_map<std::string_view, Entry> byName;
    std::vector<const Member*> constructors;
    std::vector<const Member*> layoutFields;

    // The two maps below point into this vector, so it must not grow once they are filled.
    std::vector<EnumMember> enumMembers;
    std::unordered_map<std::string_view, const EnumMember*> enumByName;
    std::unordered_map<std::int64_t, const EnumMember*> enumByValue;
};

Type::Type(const TypeInfo& info)
    : kind(info.kind),
      size(static_cast<std::uint32_t>(info.size)),
      base(info.base),
      element(info.element),
      key(info.key),
      members(info.members),
      ops(info.ops ? *info.ops : detail::noOps),
      create(info.create),
      enumEntries(info.enumEntries),
      layoutFields(info.layoutFields),
      codeName(info.codeName) {
    const auto guard = LockTypes();
    Registry& registry = Types();
    // A reference has no name of its own and goes by that of its element.
    if (kind == Kind::Reference) {
        fullName = element->fullName;
        name = element->name;
    } else {
        std::string text = kind == Kind::Array ? std::string(element->fullName) + "[]" : FullName(registry, codeName);
        fullName = registry.texts.emplace_back(std::move(text));
        // Points and pluses inside template arguments must not count, so the search ends at the
        // first "<". "core.Outer+Inner" gets the short name "Inner".
        const std::size_t arguments = std::min(fullName.find('<'), fullName.size());
        const std::size_t point = fullName.substr(0, arguments).find_last_of(".+");
        name = point == std::string_view::npos ? fullName : fullName.substr(point + 1);
    }
    // ancestors[i] is the base at depth i, and the type itself comes last. If C derives from B and
    // B from A, C has depth 2 and the list A, B, C. The base must be complete before this type is
    // made, since its list is copied.
    depth = base ? base->depth + 1 : 0;
    ancestors = std::make_unique<const Type*[]>(depth + 1);
    for (std::uint32_t i = 0; i < depth; ++i) ancestors[i] = base->ancestors[i];
    ancestors[depth] = this;
    // Names takes no lock itself. Any thread may ask for an enumeration, so its tables are built
    // here, while the lock is held, and later calls find them ready.
    if (enumEntries) Names();
}

Type::~Type() = default;

// Knows registered names only: "int" or an array is not found this way.
const Type* Type::Find(std::string_view fullName) {
    auto guard = LockTypes();
    const auto& types = Types().byFullName;
    const auto found = types.find(fullName);
    if (found == types.end()) return nullptr;
    const std::string_view codeName = found->second->codeName;
    // The lock has to go before TypeNamed is called. It is recursive, so the unlocking in there
    // would undo just one level, and a class would be made with the lock still held. The code name
    // is fetched before, because another thread may rebuild the map afterwards.
    guard.unlock();
    return &detail::TypeNamed(codeName);
}

std::vector<const Type*> Type::All() {
    std::vector<const Type*> types;
    for (auto* each = firstRegistrar; each; each = each->next) types.push_back(&detail::TypeNamed(each->codeName));
    // The chain follows the order in which static objects were made, which can differ between
    // builds; sorting gives the callers a steady one.
    std::ranges::sort(types, {}, &Type::fullName);
    return types;
}

namespace {
// The declaration gives the names, the entries give the values.
std::vector<EnumMember> ReadEnum(const detail::EnumEntries& entries) {
    std::vector<EnumMember> members;
    std::string_view rest = entries.declaration;
    // After gets the value of the entry before. For the first entry that is -1, one less than the
    // 0 at which the language starts to count.
    int value = -1;
    for (const detail::EnumEntry& entry : entries.values) {
        value = entry.After(value);
        // From "Info = 0, Warning = 1" the first round takes "Info", runs on to the comma at 8 and
        // leaves " Warning = 1". Each search is cut to the length of the rest, so a missing
        // separator means its end.
        const std::size_t begin = std::min(rest.find_first_not_of(" \t\n"), rest.size());
        const std::size_t end = std::min(rest.find_first_of(" \t\n=,", begin), rest.size());
        members.push_back({rest.substr(begin, end - begin), value});
        std::size_t next = end;
        // A comma within parentheses belongs to the value, as in "A = Max(1, 2), B", and does not
        // end the entry.
        for (int depth = 0; next < rest.size() && (depth > 0 || rest[next] != ','); ++next) {
            depth += (rest[next] == '(') - (rest[next] == ')');
        }
        rest.remove_prefix(std::min(next + 1, rest.size()));
    }
    return members;
}
}  // namespace

// Builds the tables at the first call and returns the same ones from then on, so pointers and
// spans into them stay good as long as the type lives.
const Type::Tables& Type::Names() const {
    if (tables) return *tables;
    auto made = std::make_unique<Tables>();
    // Layout fields run from the outermost base down to this type. Asking the base for its list
    // builds its tables as well.
    if (base) made->layoutFields = base->Names().layoutFields;
    for (const Member& each : layoutFields) made->layoutFields.push_back(&each);
    // The walk goes from this type up to its bases, and that order decides between equal names:
    // the nearest variable wins, and the methods of a derived class stand before those of its
    // base. Within one type, layout fields go before members.
    for (const Type* type = this; type; type = type->base) {
        for (const auto& list : {type->layoutFields, type->members}) {
            for (const Member& each : list) {
                if (each.what == Member::Constructor) {
                    // Constructors are not inherited.
                    if (type == this) made->constructors.push_back(&each);
                } else if (each.what == Member::Method) {
                    made->byName[each.name].methods.push_back(&each);
                } else if (each.what != Member::Interface) {
                    const Member*& variable = made->byName[each.name].variable;
                    if (!variable) variable = &each;
                }
            }
        }
    }
    if (enumEntries) {
        made->enumMembers = ReadEnum(enumEntries());
        for (const EnumMember& each : made->enumMembers) {
            // emplace keeps what is there. When two names share a value, the one declared first is
            // the one that ToText writes.
            made->enumByName.emplace(each.name, &each);
            made->enumByValue.emplace(each.value, &each);
        }
    }
    // Set only when all is done, so an exception on the way leaves no half-filled tables behind;
    // the next call starts afresh.
    tables = std::move(made);
    return *tables;
}

// References are looked through on both sides, so a reference and its element count as the same.
// After the bases come the interfaces that the other type or one of its bases names, and through
// the recursion also the interfaces of those.
bool Type::AssignableFrom(const Type& other) const {
    if (this == &other || kind == Kind::Root) return true;
    if (kind == Kind::Reference) return element->AssignableFrom(other);
    if (other.kind == Kind::Reference) return AssignableFrom(*other.element);
    if (other.DerivesFrom(*this)) return true;
    for (const Type* type = &other; type; type = type->base) {
        for (const Member& each : type->members) {
            if (each.what == Member::Interface && AssignableFrom(each.type())) return true;
        }
    }
    return false;
}

const Member* Type::Variable(std::string_view name) const {
    const auto& names = Names().byName;
    const auto found = names.find(name);
    // Null as well when the name belongs to methods only, since the entry exists but has no
    // variable.
    return found == names.end() ? nullptr : found->second.variable;
}

std::span<const Member* const> Type::Methods(std::string_view name) const {
    const auto& names = Names().byName;
    const auto found = names.find(name);
    if (found == names.end()) return {};
    return found->second.methods;
}

std::span<const Member* const> Type::Constructors() const { return Names().constructors; }
std::span<const Member* const> Type::LayoutFields() const { return Names().layoutFields; }
std::span<const EnumMember> Type::EnumMembers() const { return Names().enumMembers; }

// A nested type of a base is found too, and one nearer to this type hides it. For "core.Outer" and
// "Inner" the name asked for is "core.Outer+Inner", which exists only if core::Outer is
// registered.
const Type* Type::NestedType(std::string_view name) const {
    for (const Type* type = this; type; type = type->base) {
        if (const Type* nested = Find(std::string(type->fullName).append("+").append(name))) return nested;
    }
    return nullptr;
}

std::unique_ptr<Object> Type::Create() const { return create ? create() : nullptr; }

// ---- Values

std::int64_t Type::ReadInteger(const void* value) const {
    std::int64_t integer = 0;
    // Fills the lowest bytes, which relies on a little-endian device, and on a size of at most 8.
    // A signed byte 0xFF arrives as 255; moved up by 56 bits and back down with its sign, it
    // becomes -1. An unsigned one stays 255.
    std::memcpy(&integer, value, size);
    const int unused = 64 - 8 * static_cast<int>(size);
    if (!ops.isSigned || unused <= 0) return integer;
    return static_cast<std::int64_t>(static_cast<std::uint64_t>(integer) << unused) >> unused;
}

void Type::WriteInteger(void* value, std::int64_t integer) const {
    // Without this, 256 would store its lowest byte, 0, and come out as false. Other kinds do keep
    // just their lowest bytes: 300 in a uint8 becomes 44.
    if (kind == Kind::Bool) integer = integer != 0;
    std::memcpy(value, &integer, size);
}

std::string Type::ToText(const void* value) const {
    if (kind == Kind::Enum) {
        const std::int64_t number = ReadInteger(value);
        const EnumMember* member = EnumMemberOf(number);
        return member ? std::string(member->name) : std::to_string(number);
    }
    // Goes by the class of the object, not the declared one. A null reference gives an empty text,
    // and an object without a text of its own gives the name of its type.
    if (kind == Kind::Reference) {
        const void* target = Target(value);
        const Type& type = TargetType(value);
        return target && type.ops.toText ? type.ops.toText(target) : std::string(target ? type.fullName : "");
    }
    return ops.toText ? ops.toText(value) : std::string(fullName);
}

bool Type::FromText(void* value, std::string_view text) const {
    if (kind == Kind::Enum) {
        // Only names are accepted here. The number that ToText writes for a value without a name
        // is not read back.
        const EnumMember* member = EnumMemberNamed(text);
        if (member) WriteInteger(value, member->value);
        return member != nullptr;
    }
    return ops.fromText && ops.fromText(value, text);
}

bool Type::Equals(const void* a, const void* b) const {
    if (a == b) return true;
    // References are equal when they lead to the same object, whatever that contains; two null
    // ones are equal too.
    if (kind == Kind::Reference) return Target(a) == Target(b);
    if (kind == Kind::Array) {
        const std::size_t count = Count(a);
        if (count != Count(b)) return false;
        for (std::size_t i = 0; i < count; ++i) {
            if (!element->Equals(At(const_cast<void*>(a), i), At(const_cast<void*>(b), i))) return false;
        }
        return true;
    }
    return ops.equals && ops.equals(a, b);
}

std::size_t Type::Hash(const void* value) const {
    // Matches Equals, which compares targets. The hash of a Ref changes when its object is
    // destroyed, because its target is null from then on.
    if (kind == Kind::Reference) return std::hash<void*>()(Target(value));
    if (ops.hash) return ops.hash(value);
    // Equal values must have equal hashes, so one that cannot tell its own gets that of its type.
    return std::hash<const void*>()(this);
}

void Type::Assign(void* to, const void* from) const {
    if (ops.bytes) {
        // memmove, unlike memcpy, also allows a value to be assigned to itself.
        std::memmove(to, from, size);
    } else if (ops.assign) {
        ops.assign(to, from);
    } else {
        throw std::runtime_error("a " + std::string(name) + " cannot be copied");
    }
}

std::size_t Type::Count(const void* list) const { return ops.count ? ops.count(list) : 0; }

void* Type::At(void* list, std::size_t index) const {
    // Comes before the test for ops.at, so a type that cannot count its elements fails here, as a
    // list of length 0.
    if (index >= Count(list)) {
        throw std::out_of_range("index " + std::to_string(index) + " is outside a list of " +
                                std::to_string(Count(list)));
    }
    if (!ops.at) throw std::runtime_error("the elements of " + std::string(name) + " cannot be reached");
    return ops.at(list, index);
}

void Type::Resize(void* list, std::size_t count) const {
    if (!ops.resize) throw std::runtime_error("the length of " + std::string(name) + " cannot be changed");
    ops.resize(list, count);
}

void* Type::Find(void* map, const void* key, bool add) const { return ops.find ? ops.find(map, key, add) : nullptr; }

void Type::ForEach(void* map, const std::function<void(const void* key, void* value)>& visit) const {
    if (ops.each) ops.each(map, visit);
}

const Signature* Type::Signature() const { return ops.signature; }

void* Type::Target(const void* reference) const {
    // A handle says nothing about an object whose class is not registered; it may not even be a core::Object.
    if (!ops.target || (&ops == &detail::refOps && element->kind != Kind::Class)) return nullptr;
    return ops.target(reference);
}

// With an object at hand this is the class that the object itself reports, which may be derived
// from the declared element. A null reference gives the declared one.
const Type& Type::TargetType(const void* reference) const {
    void* target = Target(reference);
    return target && element->kind == Kind::Class ? static_cast<Object*>(target)->GetType() : *element;
}

// Null may be put into a reference whatever type is passed along. Any other object must fit the
// element, or the result is false and the reference keeps what it had.
bool Type::Refer(void* reference, void* object, const Type& type, const std::shared_ptr<void>& owner) const {
    return ops.refer && (!object || element->AssignableFrom(type)) &&
           ops.refer(reference, object, type.kind == Kind::Class, owner);
}

const Type& Object::StaticType() {
    static const Type type(detail::ClassInfo<Object, void>({}));
    return type;
}
static const detail::Registrar objectRegistrar{"core::Object", &Object::StaticType};

// ---- The types that the language brings along

namespace {

template <class T>
constexpr Ops NumberOps() {
    Ops ops = detail::ValueOps<T>();
    ops.toText = [](const void* value) -> std::string {
        // Without a format or precision, to_chars writes the shortest text that reads back as the
        // same number, which fits well within 64 characters.
        char text[64];
        const auto end = std::to_chars(text, text + sizeof text, *static_cast<const T*>(value));
        return std::string(text, end.ptr);
    };
    ops.fromText = [](void* value, std::string_view text) -> bool {
        // from_chars takes a minus but no plus. White space and commas, which ParseDouble allows,
        // are refused here, and the value is written only after the whole text has been read.
        if (text.starts_with('+')) text.remove_prefix(1);
        T number;
        const auto read = std::from_chars(text.data(), text.data() + text.size(), number);
        if (read.ec != std::errc() || read.ptr != text.data() + text.size()) return false;
        *static_cast<T*>(value) = number;
        return true;
    };
    return ops;
}

constexpr Ops BoolOps() {
    Ops ops = detail::ValueOps<bool>();
    ops.toText = [](const void* value) -> std::string { return *static_cast<const bool*>(value) ? "True" : "False"; };
    ops.fromText = [](void* value, std::string_view text) -> bool {
        // Reads back both words that toText writes. Other spellings such as "TRUE" are refused and
        // leave the value alone.
        const bool on = text == "true" || text == "True" || text == "1";
        if (!on && text != "false" && text != "False" && text != "0") return false;
        *static_cast<bool*>(value) = on;
        return true;
    };
    return ops;
}

constexpr Ops TextOps() {
    Ops ops = detail::ValueOps<std::string>();
    ops.equals = [](const void* a, const void* b) {
        return *static_cast<const std::string*>(a) == *static_cast<const std::string*>(b);
    };
    ops.toText = [](const void* value) -> std::string { return *static_cast<const std::string*>(value); };
    ops.fromText = [](void* value, std::string_view text) -> bool {
        *static_cast<std::string*>(value) = text;
        return true;
    };
    return ops;
}

constexpr Ops AnyOps() {
    Ops ops = detail::ValueOps<Any>();
    ops.toText = [](const void* value) -> std::string { return static_cast<const Any*>(value)->ToText(); };
    return ops;
}

// There is one static Type for each pair of T and Make, so the name and kind of the first call are
// the ones that stay.
template <class T, Ops (*Make)()>
const Type& BasicType(std::string_view name, Kind kind) {
    static const Type type({.codeName = name, .kind = kind, .size = sizeof(T), .ops = &detail::opsOf<Make>});
    return type;
}

}  // namespace

// Each line below defines TypeOf for one C++ type. long and long long are distinct types even
// where both have 64 bits, so each needs its own line, and they get two Type objects with the same
// name.
#define CORE_BASIC(T, name, kind, make)               \
    template <>                                       \
    const Type& TypeOf<T>() {                         \
        return BasicType<T, &make>(name, Kind::kind); \
    }
CORE_BASIC(bool, "bool", Bool, BoolOps)
CORE_BASIC(char, "char", Char, detail::ValueOps<char>)
CORE_BASIC(char16_t, "char16", Char, detail::ValueOps<char16_t>)
CORE_BASIC(char32_t, "char32", Char, detail::ValueOps<char32_t>)
CORE_BASIC(signed char, "int8", Integer, NumberOps<signed char>)
CORE_BASIC(unsigned char, "uint8", Integer, NumberOps<unsigned char>)
CORE_BASIC(short, "int16", Integer, NumberOps<short>)
CORE_BASIC(unsigned short, "uint16", Integer, NumberOps<unsigned short>)
CORE_BASIC(int, "int", Integer, NumberOps<int>)
CORE_BASIC(unsigned, "uint", Integer, NumberOps<unsigned>)
CORE_BASIC(long, "int64", Integer, NumberOps<long>)
CORE_BASIC(unsigned long, "uint64", Integer, NumberOps<unsigned long>)
CORE_BASIC(long long, "int64", Integer, NumberOps<long long>)
CORE_BASIC(unsigned long long, "uint64", Integer, NumberOps<unsigned long long>)
CORE_BASIC(float, "float", Float, NumberOps<float>)
CORE_BASIC(double, "double", Float, NumberOps<double>)
CORE_BASIC(std::string, "string", Text, TextOps)
CORE_BASIC(Any, "object", Root, AnyOps)
CORE_BASIC(const Type*, "type", TypeObject, detail::ValueOps<const Type*>)
#undef CORE_BASIC

template <>
const Type& TypeOf<void>() {
    static const Type type({.codeName = "void", .kind = Kind::Void});
    return type;
}

namespace detail {

// Puts itself at the head of the chain. The head is null before any static constructor runs, so
// registrars may be made in any order across files. No lock is taken.
Registrar::Registrar(std::string_view codeName, TypeFn type) : codeName(codeName), type(type), next(firstRegistrar) {
    firstRegistrar = this;
}
Registrar::Registrar(std::string_view codeName, EnumEntries (*entries)())
    : codeName(codeName), entries(entries), next(firstRegistrar) {
    firstRegistrar = this;
}

// The name must outlive the registry: the map and the new Type keep a view of it, not a copy.
const Type& TypeNamed(std::string_view codeName) {
    auto guard = LockTypes();
    Registry& registry = Types();
    const auto found = registry.byCodeName.find(codeName);
    const Registrar* registrar = found == registry.byCodeName.end() ? nullptr : found->second;
    if (registrar && registrar->type) {
        guard.unlock();
        return registrar->type();
    }
    // Made under the lock, so two threads cannot make the same type twice. If making it throws,
    // the entry stays null and the next call tries again.
    std::unique_ptr<Type>& type = registry.made[codeName];
    if (!type) {
        TypeInfo info{.codeName = codeName};
        if (registrar) {
            // A registrar without a type function stands for an enumeration, whose values are
            // treated as int.
            info.kind = Kind::Enum;
            info.size = sizeof(int);
            info.ops = &opsOf<&ValueOps<int>>;
            info.enumEntries = registrar->entries;
        }
        type = std::make_unique<Type>(info);
    }
    return *type;
}

// Serves every Ref<T> as if it were a Ref<Object>, which works because the fields of a Ref, a slot
// and a generation, do not depend on T.
constexpr Ops RefOps() {
    using AnyRef = Ref<Object>;
    Ops ops = ValueOps<AnyRef>();
    ops.target = [](const void* reference) -> void* { return static_cast<const AnyRef*>(reference)->Get(); };
    // The owner is ignored, since a Ref does not keep its object alive.
    ops.refer = [](void* reference, void* object, bool, const std::shared_ptr<void>&) -> bool {
        *static_cast<AnyRef*>(reference) = static_cast<Object*>(object);
        return true;
    };
    return ops;
}
// Fixed at compile time, so both tables are ready for static constructors in other files.
// Type::Target also recognises a Ref by the address of this one.
constinit const Ops refOps = RefOps();
constinit const Ops noOps;

void FailBaseOrder(std::string_view codeName) {
    throw std::logic_error(std::string(codeName) + " must name its registered base before the others");
}

void FailNullArgument() { throw std::runtime_error("an object is needed here, and there is none"); }

std::string_view EnumName(const Type& type, std::int64_t value) {
    const EnumMember* member = type.EnumMemberOf(value);
    return member ? member->name : std::string_view();
}

const EnumMember* FindEnumMember(const Type& type, std::string_view name, bool ignoreCase) {
    return type.EnumMemberNamed(name, ignoreCase);
}

}  // namespace detail

const EnumMember* Type::EnumMemberOf(std::int64_t value) const {
    const auto& names = Names().enumByValue;
    const auto found = names.find(value);
    return found == names.end() ? nullptr : found->second;
}

const EnumMember* Type::EnumMemberNamed(std::string_view name, bool ignoreCase) const {
    const auto& names = Names().enumByName;
    const auto found = names.find(name);
    // An exact match goes first. With "On" and "ON" both declared, "ON" finds itself, while "on"
    // without regard to case finds the one declared first.
    if (found != names.end()) return found->second;
    if (!ignoreCase) return nullptr;
    const auto same = [](char a, char b) {
        // tolower is undefined for negative values, which a plain char may have beyond ASCII.
        return std::tolower(static_cast<unsigned char>(a)) == std::tolower(static_cast<unsigned char>(b));
    };
    for (const EnumMember& each : Names().enumMembers) {
        if (std::equal(each.name.begin(), each.name.end(), name.begin(), name.end(), same)) return &each;
    }
    return nullptr;
}

}  // namespace core
