// The names under which scripts know what core and engine bring along, and what scripts can do with it besides the
// registered members. Classes of the app have their own full names: "UI.UIManager", "LoginLogic".

#include <map>

#include "core/Clock.h"
#include "core/Json.h"
#include "engine/anim/Animator.h"
#include "engine/audio/Audio.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Controls.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Label.h"
#include "engine/ui/LayoutGroup.h"
#include "engine/ui/ScrollView.h"
#include "script/Error.h"
#include "script/Script.h"
#include "script/host/Extension.h"
#include "script/host/HostCollection.h"
#include "script/host/QuelbaDelegateFactory.h"
#include "script/host/RuntimeTypes.h"
#include "script/host/TypeManager.h"
#include "script/values/Array.h"
#include "script/values/Map.h"

namespace Quelba {

namespace {

using core::Json;
using core::Member;
using engine::Color;
using engine::Component;
using engine::SceneObject;
using engine::Vec2;
using engine::Vec3;

// Operators are static.
template <auto function>
constexpr Member Static(const char* name) {
    // With void in place of a class, no parameter is set aside for an object: Add(a, b) takes both
    // operands from the script, where Method uses the first parameter of its function as the
    // object.
    return core::detail::Describe<void, function>(name);
}

// --- Scene objects and components

Component* GetComponent(SceneObject& object, const core::Type* type) { return type ? object.Get(*type) : nullptr; }
// Throws for a null type as well as for one that is no component, whereas GetComponent answers a
// null type with null.
Component* AddComponent(SceneObject& object, const core::Type* type) {
    // Asked first, because making another class only to find that out could make a second service.
    if (!type || !type->DerivesFrom(Component::StaticType()))
        throw HostException("AddComponent needs a component type");
    return &object.Add(*type);
}
SceneObject* FindChild(SceneObject& object, const std::string& name) { return object.FindDeep(name); }
engine::RectTransform* TransformOf(SceneObject& object) { return &object.Transform(); }
SceneObject* FindObject(const std::string& path) { return SceneObject::Find(path); }

// Goes through the owner, so a null type gives null here too, and the search covers the whole
// scene object and not just this component.
Component* GetSibling(Component& component, const core::Type* type) { return GetComponent(component.Owner(), type); }
SceneObject* OwnerOf(Component& component) { return &component.Owner(); }
engine::RectTransform* TransformOfComponent(Component& component) { return &component.Transform(); }

// Method and Property bind the first parameter of the function, here SceneObject&, to the object
// that the script calls on. FindObject has no such parameter, so it goes through Static and is
// called on the class.
constexpr Member objectMembers[] = {
    Method<GetComponent>("GetComponent"), Method<AddComponent>("AddComponent"), Method<FindChild>("FindDeep"),
    Property<TransformOf>("transform"),   Static<&FindObject>("Find"),
};
// GetComponent and transform have the same names as on scene objects, so scripts can use them on
// either; gameObject leads from a component to its object.
constexpr Member componentMembers[] = {
    Method<GetSibling>("GetComponent"),
    Property<OwnerOf>("gameObject"),
    Property<TransformOfComponent>("transform"),
};

// --- Vectors and colours

template <class T>
T Add(const T& a, const T& b) {
    return a + b;
}
template <class T>
T Subtract(const T& a, const T& b) {
    return a - b;
}
template <class T>
T Scale(const T& a, float by) {
    return a * by;
}
template <class T>
T Shrink(const T& a, float by) {
    // `by` is a float, so 1 / by is no integer division: 4 gives the factor 0.25. Zero does not
    // throw but gives an infinite factor, under which a component of 0 becomes NaN. Rounding can
    // differ in the last digit from a direct division.
    return a * (1 / by);
}
template <class T>
bool Equal(const T& a, const T& b) {
    return a == b;
}
// A table for each type it is used with, here Vec2 and Vec3. The names table keeps a span into it
// and no copy, so it must have static storage, as it does at namespace scope. An operator added
// here has to exist for both types.
template <class T>
constexpr Member vectorMembers[] = {
    Static<&Add<T>>("op_Addition"),    Static<&Subtract<T>>("op_Subtraction"), Static<&Scale<T>>("op_Multiply"),
    Static<&Shrink<T>>("op_Division"), Static<&Equal<T>>("op_Equality"),
};
// The right operand is another colour, where Scale takes a number, so colours need a table of
// their own instead of vectorMembers.
Color Mix(const Color& a, const Color& b) { return a * b; }
constexpr Member colorMembers[] = {Static<&Mix>("op_Multiply"), Static<&Equal<Color>>("op_Equality")};

// --- Dates: what lies between two of them, in seconds

double Seconds(const core::Time& a, const core::Time& b) { return std::chrono::duration<double>(a - b).count(); }
constexpr Member timeMembers[] = {Static<&Seconds>("op_Subtraction")};

// --- Records of the server, whose items HostCollection.cpp gives and takes

int CountOf(Json& json) { return static_cast<int>(json.Count()); }
// Tests only whether Find gives a pointer; the value stored under the key is not looked at.
bool ContainsKey(Json& json, const std::string& key) { return json.Find(key) != nullptr; }
std::string TextOf(Json& json) { return json.ToJson(); }
Json ParseJson(const std::string& text) { return Json::Parse(text); }
constexpr Member jsonMembers[] = {
    Method<ContainsKey>("ContainsKey"),
    Property<CountOf>("Count"),
    Method<TextOf>("ToJson"),
    Static<&ParseJson>("Parse"),
};

// --- The runtime, which scripts find as "_SCRIPT"

ScriptValue LoadString(Script& script, const std::string& text) { return script.LoadString(text); }
// Has a C++ name of its own, since Method<LoadString> could not tell two overloads apart. Scripts
// still see both as LoadString.
ScriptValue LoadNamed(Script& script, const std::string& name, const std::string& text) {
    return script.LoadString(name, text);
}
void LoadLibraryV1(Script& script) { script.LoadLibraryV1(); }
ScriptValue LoadFile(Script& script, const std::string& fileName) { return script.LoadFile(fileName); }
ScriptValue LoadSearchPathFile(Script& script, const std::string& fileName) {
    return script.LoadSearchPathFile(fileName);
}
void PushSearchPath(Script& script, const std::string& path) { script.PushSearchPath(path); }
ScriptValue GetGlobal(Script& script, const std::string& name) { return script.GetGlobal(name); }
void SetGlobal(Script& script, const std::string& name, const ScriptValue& value) { script.SetGlobal(name, value); }
bool HasGlobal(Script& script, const std::string& name) { return script.HasGlobal(name); }
void NewNameGlobal(Script& script, const std::string& name, const std::string& newName) {
    script.NewNameGlobal(name, newName);
}
ScriptValue CreateArray(Script& script) { return script.CreateArray(); }
ScriptValue CreateMap(Script& script) { return script.CreateMap(); }
// The two LoadString entries are overloads told apart by the number of arguments: a single string
// is the text, while of two strings the first is the name and the second the text.
constexpr Member scriptMembers[] = {
    Method<LoadString>("LoadString"),
    Method<LoadNamed>("LoadString"),
    Method<LoadFile>("LoadFile"),
    Method<CreateMap>("CreateMap"),
    Method<LoadLibraryV1>("LoadLibraryV1"),
    Method<LoadSearchPathFile>("LoadSearchPathFile"),
    Method<PushSearchPath>("PushSearchPath"),
    Method<GetGlobal>("GetGlobal"),
    Method<SetGlobal>("SetGlobal"),
    Method<HasGlobal>("HasGlobal"),
    Method<NewNameGlobal>("NewNameGlobal"),
    Method<CreateArray>("CreateArray"),
};

std::string VersionNumber() { return std::string(Version::version); }
std::string VersionDate() { return std::string(Version::date); }
// The accessors have void for their class, so version and date are read without an object.
constexpr Member versionMembers[] = {
    core::detail::DescribeAccessor<void, &VersionNumber>("version"),
    core::detail::DescribeAccessor<void, &VersionDate>("date"),
};

// The address of the function and not its result: building the names table asks for no type, and a
// type is fetched when the function of its entry is called. Functions such as HostCollection::List
// fit into the same column.
template <class T>
constexpr core::TypeFn Of = &core::TypeOf<T>;

// --- The names

const TypeName names[] = {
    {"bool", Of<bool>},
    {"byte", Of<unsigned char>},
    {"short", Of<short>},
    {"int", Of<int>},
    {"uint", Of<unsigned>},
    {"long", Of<std::int64_t>},
    {"ulong", Of<std::uint64_t>},
    {"float", Of<float>},
    {"double", Of<double>},
    {"string", Of<std::string>},
    {"object", Of<core::Any>},
    {"Type", Of<const core::Type*>},
    {"DateTime", Of<core::Time>, timeMembers},

    {"List", &HostCollection::List},
    {"Dictionary", &HostCollection::Dictionary},
    {"byte[]", Of<std::vector<unsigned char>>},
    {"int[]", Of<std::vector<int>>},
    {"long[]", Of<std::vector<std::int64_t>>},
    {"float[]", Of<std::vector<float>>},
    {"double[]", Of<std::vector<double>>},
    {"string[]", Of<std::vector<std::string>>},
    {"object[]", Of<std::vector<core::Any>>},
    {"Dictionary<string,string>", Of<std::map<std::string, std::string>>},
    {"Dictionary<string,int>", Of<std::map<std::string, int>>},
    {"Dictionary<string,object>", Of<std::map<std::string, core::Any>>},
    {"Dictionary<int,string>", Of<std::map<int, std::string>>},
    {"Dictionary<int,int>", Of<std::map<int, int>>},

    {"Json", Of<Json>, jsonMembers},
    {"Quelba.Script", &RuntimeTypes::Runtime, scriptMembers},
    {"Quelba.Version", &RuntimeTypes::LanguageVersion, versionMembers},

    {"Action", Of<core::Delegate<void()>>},
    {"YieldCallback", Of<core::Delegate<void()>>},
    {"Action<bool>", Of<core::Delegate<void(bool)>>},
    {"Action<int>", Of<core::Delegate<void(int)>>},
    {"Action<float>", Of<core::Delegate<void(float)>>},
    {"Action<string>", Of<core::Delegate<void(const std::string&)>>},
    {"Action<Vec2>", Of<core::Delegate<void(Vec2)>>},
    {"GlobalEventHandler", Of<core::Delegate<void(int, const std::vector<core::Any>&)>>},
    {"TextAction", Of<TextAction>},
    {"LogCallback", Of<LogCallback>},

    {"Vec2", Of<Vec2>, vectorMembers<Vec2>},
    {"Vec3", Of<Vec3>, vectorMembers<Vec3>},
    {"Rect", Of<engine::Rect>},
    {"Color", Of<Color>, colorMembers},
    {"SceneObject", Of<SceneObject>, objectMembers},
    {"Component", Of<Component>, componentMembers},
    {"RectTransform", Of<engine::RectTransform>},
    {"Graphic", Of<engine::Graphic>},
    {"Image", Of<engine::Image>},
    {"Label", Of<engine::Label>},
    {"Button", Of<engine::Button>},
    {"Toggle", Of<engine::Toggle>},
    {"ToggleGroup", Of<engine::ToggleGroup>},
    {"Slider", Of<engine::Slider>},
    {"InputField", Of<engine::InputField>},
    {"ScrollView", Of<engine::ScrollView>},
    {"Canvas", Of<engine::Canvas>},
    {"CanvasGroup", Of<engine::CanvasGroup>},
    {"RowGroup", Of<engine::RowGroup>},
    {"ColumnGroup", Of<engine::ColumnGroup>},
    {"GridGroup", Of<engine::GridGroup>},
    {"LayoutItem", Of<engine::LayoutItem>},
    {"Animator", Of<engine::Animator>},
    {"AudioSource", Of<engine::AudioSource>},
};

}  // namespace

// A view of the static table, valid as long as the process, in the order above. A type may stand
// there under more than one name, as Action and YieldCallback share one delegate type, so a search
// by type has to settle on one of them.
std::span<const TypeName> TypeNames() { return names; }

}  // namespace Quelba
