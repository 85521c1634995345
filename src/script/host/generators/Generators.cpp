/*
 * Writes C++ source text that gives scripts direct access to host types, built from the registry's
 * description of them. For one type it sorts the members into kinds, lets a filter choose, and
 * prints one class per method name followed by a class that picks among them by name. Two smaller
 * generators print a delegate factory and a class that registers types as script globals. The
 * templates are filled by fmt, so their doubled braces come out as single ones.
 */
#include "script/host/generators/Generators.h"

#include <fmt/core.h>

#include <algorithm>
#include <map>

#include "core/Utf.h"
#include "script/host/QuelbaReflectUtil.h"

namespace Quelba::QuelbaReflect {

namespace {

using fmt::arg;

constexpr std::string_view kHead = R"(// Generated; what is changed here is lost.
#include "script/host/generators/FastReflect.h"
)";

// One class per method name, with one shared group made at the first GetInstance. The methodIndex
// counts the overloads that were generated, while the overloads member is the registry's full
// list; the cases translate between the two.
constexpr std::string_view MethodTemplate = R"(
class {class} final : public Quelba::QuelbaFastReflectMethod {{
public:
    static Quelba::MethodRef GetInstance() {{
        static const auto group = std::make_shared<Quelba::UserdataMethodFastReflect>({type}(), {shown},
            std::vector<Quelba::QuelbaFastReflectMethodInfo>{{{infos}}},
            std::make_unique<{class}>(), {constructors});
        return group;
    }}
    void Call(void* obj, int methodIndex, void* const* args, void* result) override {{
        switch (methodIndex) {{{cases}
        }}
        throw Quelba::ExecutionException("{full} 找不到合适的函数 : {name}    type : " + std::to_string(methodIndex));
    }}

private:
    const std::span<const core::Member* const> overloads = {type}().{overloads};
}};
)";

// Variables go through a UserdataTypeReflect, so generated reads and writes convert just as the
// registry's do. An unknown method gives null while an unknown variable throws, so a caller has to
// try GetMethod before GetValue.
constexpr std::string_view ClassTemplate = R"(
class {class} final : public Quelba::QuelbaFastReflectClass {{
public:
    Quelba::MethodRef GetConstructor() override {{ return {class}_Constructor::GetInstance(); }}
    const core::Type* GetVariableType(Quelba::ScriptText& key) override {{
        const std::string name = key.ToUtf8();{types}
        throw Quelba::ExecutionException("{full} [GetVariableType] 找不到变量 : " + name);
    }}
    Quelba::MethodRef GetMethod(Quelba::ScriptText& key) override {{
        const std::string name = key.ToUtf8();{methods}
        return nullptr;
    }}
    Quelba::ScriptValue GetValue(Quelba::HostValue* obj, Quelba::ScriptText& key) override {{
        const std::string name = key.ToUtf8();
        [[maybe_unused]] Quelba::MethodRef none;{reads}
        throw Quelba::ExecutionException("{full} [GetValue] 找不到变量 : " + name);
    }}
    void SetValue(Quelba::HostValue* obj, Quelba::ScriptText& key, const Quelba::ScriptValue& value) override {{
        const std::string name = key.ToUtf8();{writes}
        throw Quelba::ExecutionException("{full} [SetValue] 找不到变量 : " + name);
    }}

private:
    Quelba::UserdataTypeReflect variables{{{type}()}};
}};
)";

// FailType does not return, which is why CreateDelegate may end without a value.
constexpr std::string_view kFactoryTemplate = R"(
class QuelbaDelegateFactoryGenerated final : public Quelba::GeneratedDelegateFactory {{
public:
    static void Initialize(Quelba::Script& script) {{
        Quelba::QuelbaDelegateFactory::SetFactory(std::make_unique<QuelbaDelegateFactoryGenerated>());{globals}
    }}
    core::Any CreateDelegate(const core::Type& type, Quelba::ScriptObject& function) override {{{search}
        FailType(type, function);
    }}
}};
)";

// Goes into the search slot of the factory above. The map is built at the first call and used by
// later ones.
constexpr std::string_view kTableTemplate = R"(
        static const std::map<const core::Type*, decltype(&Create)> creators{{{rows}}};
        if (const auto found = creators.find(&type); found != creators.end()) return found->second(type, function);)";

constexpr std::string_view kGlobalsTemplate = R"(
namespace {namespace} {{
class {class} {{
public:
    static void Initialize(Quelba::Script& script) {{{globals}
    }}
}};
}}
)";

// Gives the function's name without a call: a type that scripts call int64 becomes
// core::TypeOf<std::int64_t>. Users add () to get the type or & to get the function's address. A
// name that is not in the list is used as it stands.
std::string TypeFunction(const core::Type& type) {
    // The registry knows the basic types by the names that scripts use.
    static const std::map<std::string_view, std::string_view> inCpp = {
        {"string", "std::string"}, {"object", "core::Any"},   {"type", "const core::Type*"},
        {"char16", "char16_t"},    {"char32", "char32_t"},    {"int8", "std::int8_t"},
        {"uint8", "std::uint8_t"}, {"int16", "std::int16_t"}, {"uint16", "std::uint16_t"},
        {"uint", "unsigned"},      {"int64", "std::int64_t"}, {"uint64", "std::uint64_t"},
    };
    const auto basic = inCpp.find(type.CodeName());
    return fmt::format("core::TypeOf<{}>", basic == inCpp.end() ? type.CodeName() : basic->second);
}

// Makes a name fit for a C++ identifier. The closing brackets go first, so List<int> becomes
// List_int and not List_int_.
std::string FlatName(std::string name) {
    std::erase(name, '>');
    std::ranges::replace_if(
        name, [](unsigned char c) { return !std::isalnum(c); }, '_');
    return name;
}

// The values must keep the field order of QuelbaFastReflectMethodInfo, which is filled by
// position. A static overload at index 0 that takes one std::string and returns void gives true,
// its type, false, nullptr, 0 and the void type. The commas left at the ends are allowed in C++
// lists.
std::string OverloadInfo(const core::Member& overload, std::size_t index) {
    std::string types, references, collected = "nullptr";
    for (const core::Parameter& each : overload.parameters) {
        types += "&" + TypeFunction(each.type()) + ", ";
        references += each.byReference ? "true, " : "false, ";
        // The element type is noted, not the parameter's own, because it is what the single
        // collected arguments are converted to.
        if (each.variadic) collected = "&" + TypeFunction(*each.type().element);
    }
    return fmt::format("\n                {{{}, {{{}}}, {{{}}}, {}, {}, &{}}},", overload.isStatic, types, references,
                       collected, index, TypeFunction(overload.type()));
}

// Skips null and repeated types, so a type added twice is registered once.
void ListOnce(std::vector<const core::Type*>& types, const core::Type* type) {
    if (type && std::ranges::find(types, type) == types.end()) types.push_back(type);
}

// Sorts the caller's own list, not a copy, so whatever is printed from it afterwards follows the
// same order.
std::string SortedGlobals(std::vector<const core::Type*>& types) {
    QuelbaReflectUtil::SortType(types);
    std::string text;
    for (const core::Type* type : types)
        text += fmt::format("\n        script.SetGlobal(\"{}\", Quelba::TypeManager::GetUserdataType({}()));",
                            QuelbaReflectUtil::GetFullName(*type), TypeFunction(*type));
    return text;
}

}  // namespace

// --- A type's members

GenerateQuelbaClass::GenerateQuelbaClass(const core::Type& type)
    : m_Type(type),
      m_FullName(QuelbaReflectUtil::GetFullName(type)),
      m_QuelbaClassName("QuelbaClass_" + FlatName(m_FullName)) {
    // A member is kept if looking up its name on the type itself leads back to this very member,
    // compared by address. Events are told apart by the type of the variable and so come before
    // the test for fields.
    for (const core::Type* each = &type; each; each = each->base) {
        for (const core::Member& member : each->members) {
            // What a derived class hides is not offered.
            if (member.what == core::Member::Method && std::ranges::count(type.Methods(member.name), &member))
                m_AllMethods.push_back(&member);
            else if (type.Variable(member.name) == &member)
                (member.type().kind == core::Kind::Event ? m_AllEvents
                 : member.what == core::Member::Field    ? m_AllFields
                                                         : m_AllPropertys)
                    .push_back(&member);
        }
    }
    // Adds the layout's fields that the walk did not meet, and leaves out those it did.
    for (const core::Member* field : type.LayoutFields())
        if (!std::ranges::count(m_AllFields, field)) m_AllFields.push_back(field);
}

// Null keeps the filter that is there, since Choose calls through it without a test.
void GenerateQuelbaClass::SetClassFilter(std::shared_ptr<ClassFilter> filter) {
    if (filter) m_ClassFilter = std::move(filter);
}

void GenerateQuelbaClass::Choose(const Members& all, Check check, Members& chosen) const {
    for (const core::Member* member : all)
        if ((*m_ClassFilter.*check)(*this, m_Type, *member)) chosen.push_back(member);
    // Sorts the whole list, including what earlier calls put there: fields b and D followed by a
    // property a end as a, b, D. Being stable, it leaves overloads of one name in the order they
    // were collected.
    std::ranges::stable_sort(chosen, {}, [](const core::Member* member) { return core::ToLower(member->name); });
}

std::string GenerateQuelbaClass::MethodClass(std::string_view name, const Members& overloads, bool constructors) const {
    const auto all = constructors ? m_Type.Constructors() : m_Type.Methods(name);
    std::string infos, cases;
    // The two numbers differ once the filter has dropped something: if the first of three
    // overloads is gone, case 0 calls overloads[1] and case 1 calls overloads[2]. The search
    // compares addresses, so the overloads passed in must come from the same list as all.
    for (std::size_t i = 0; i < overloads.size(); ++i) {
        infos += OverloadInfo(*overloads[i], i);
        cases += fmt::format("\n            case {}: return overloads[{}]->Call(obj, args, result);", i,
                             std::ranges::find(all, overloads[i]) - all.begin());
    }
    return fmt::format(MethodTemplate, arg("class", m_QuelbaClassName + "_" + std::string(name)),
                       arg("type", TypeFunction(m_Type)), arg("full", m_FullName), arg("name", name),
                       arg("shown", fmt::format("\"{}\"", constructors ? m_FullName : name)), arg("infos", infos),
                       arg("cases", cases), arg("constructors", constructors),
                       arg("overloads", constructors ? "Constructors()" : fmt::format("Methods(\"{}\")", name)));
}

std::string GenerateQuelbaClass::Generate() const {
    Members variables, chosenMethods;
    Choose(m_AllFields, &ClassFilter::CheckField, variables);
    Choose(m_AllEvents, &ClassFilter::CheckEvent, variables);
    Choose(m_AllPropertys, &ClassFilter::CheckProperty, variables);
    Choose(m_AllMethods, &ClassFilter::CheckMethod, chosenMethods);

    // One line of the chain of name tests in the generated class; a name that matches none runs on
    // to the end of its method.
    const auto when = [](std::string_view name, std::string_view result) {
        return fmt::format("\n        if (name == \"{}\") return {};", name, result);
    };
    std::string types, methods, reads, writes;
    for (const core::Member* each : variables) {
        types += when(each->name, "&" + TypeFunction(each->type()) + "()");
        if (each->CanRead()) reads += when(each->name, "variables.GetValue(obj, key, none)");
        // Writing takes both abilities, so a variable that can be set but not read gets no line
        // here, though its type is still known.
        if (each->CanRead() && each->CanWrite()) writes += when(each->name, "variables.SetValue(obj, key, value)");
    }

    // Constructors are not put to the filter. Their class is printed even when there are none,
    // because GetConstructor in the main class names it.
    const auto constructors = m_Type.Constructors();
    std::string text =
        std::string(kHead) + MethodClass("Constructor", {constructors.begin(), constructors.end()}, true);
    // The sort ignored case, so Add and add may lie mixed in the list. Grouping by the exact name
    // puts the overloads of each together again.
    std::map<std::string_view, Members> groups;
    for (const core::Member* each : chosenMethods) groups[each->name].push_back(each);
    for (const core::Member* each : chosenMethods) {
        const Members& overloads = groups[each->name];
        // The first overload of a name prints the class for its whole group; the others would
        // define it again.
        if (each != overloads.front()) continue;
        text += MethodClass(each->name, overloads, false);
        methods += when(each->name, fmt::format("{}_{}::GetInstance()", m_QuelbaClassName, each->name));
        // A method name also answers GetVariableType, with the return type of its first overload,
        // unless that is void.
        if (each->type().kind != core::Kind::Void) types += when(each->name, "&" + TypeFunction(each->type()) + "()");
    }
    // The main class comes last because it refers to the method classes, which C++ must have seen
    // before.
    return text + fmt::format(ClassTemplate, arg("class", m_QuelbaClassName), arg("type", TypeFunction(m_Type)),
                              arg("full", m_FullName), arg("types", types), arg("methods", methods),
                              arg("reads", reads), arg("writes", writes));
}

// --- Delegates and globals

void GenerateQuelbaDelegate::AddType(const core::Type* type) {
    // A type whose full name is blank is left out, since that name becomes the global's name in
    // scripts.
    if (type && type->kind == core::Kind::Delegate && !core::Trim(QuelbaReflectUtil::GetFullName(*type)).empty())
        ListOnce(m_Delegates, type);
}

std::string GenerateQuelbaDelegate::Generate(int buildType) {
    // Must come before the loop: it sorts m_Delegates, and the rows and tests then follow that
    // order.
    const std::string globals = SortedGlobals(m_Delegates);
    std::string rows, tests;
    for (const core::Type* type : m_Delegates) {
        rows += fmt::format("\n            {{&{}(), &Create}},", TypeFunction(*type));
        tests += fmt::format("\n        if (&type == &{}()) return Create(type, function);", TypeFunction(*type));
    }
    // A buildType of 0 looks the delegate up in a map; any other value prints a chain of
    // comparisons. The include of map is printed for both.
    return std::string(kHead) + "#include <map>\n" +
           fmt::format(kFactoryTemplate, arg("globals", globals),
                       arg("search", buildType == 0 ? fmt::format(kTableTemplate, arg("rows", rows)) : tests));
}

void GenerateQuelbaType::AddType(const core::Type* type) { ListOnce(m_Types, type); }

std::string GenerateQuelbaType::Generate() {
    // A fresh object supplies the names to fall back on when Namespace or ClassName has been
    // emptied.
    const GenerateQuelbaType usual;
    return std::string(kHead) + fmt::format(kGlobalsTemplate,
                                            arg("namespace", Namespace.empty() ? usual.Namespace : Namespace),
                                            arg("class", ClassName.empty() ? usual.ClassName : ClassName),
                                            arg("globals", SortedGlobals(m_Types)));
}

}  // namespace Quelba::QuelbaReflect
