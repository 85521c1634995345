// Extensions as scripts call them: what C++ has as templates and as members of core::Json are functions here.

#include "app/helpers/Extensions.h"
#include "engine/anim/Animator.h"
#include "engine/ui/Controls.h"
#include "engine/ui/Label.h"
#include "hotfix/ForScripts.h"
#include "hotfix/ScriptBase.h"
#include "ui/touch/ButtonAnim.h"

namespace ScriptExtensions {

using core::Any;
using core::Json;
using Key = const std::string&;
using Quelba::ScriptValue;

// --- A server's record

int GetInt(const Json& json, Key key) { return json.GetInt(key); }
std::int64_t GetLong(const Json& json, Key key) { return json.GetLong(key); }
std::uint8_t GetByte(const Json& json, Key key) {
    const Json::Kind kind = json[key].GetKind();
    if (kind != Json::Kind::Null && kind != Json::Kind::Int && kind != Json::Kind::Long)
        throw core::JsonError("Instance of JsonData doesn't hold an int");
    return static_cast<std::uint8_t>(json.GetLong(key));
}
float GetFloat(const Json& json, Key key) { return static_cast<float>(json.GetDouble(key)); }
bool GetBool(const Json& json, Key key) { return json.GetBool(key); }
std::string GetString(const Json& json, Key key) { return json.GetText(key); }
Json GetJson(const Json& json, Key key) { return json[key]; }
Any GetEnum(const core::Type* type, const Json& json, Key key) {
    if (!type || type->kind != core::Kind::Enum) throw std::invalid_argument("GetEnum needs an enumeration");
    Any value = Any::Make(*type);
    type->WriteInteger(value.Data(), Extensions::GetEnum(*type, json[key]));
    return value;
}

// --- Lists and maps of the app

// Its values in their order, and behind them the default of their type.
std::vector<Any> ValuesOf(Any items) {
    if (!items) return {Any()};
    const core::Type& type = *items.GetType();
    std::vector<Any> values;
    if (type.kind == core::Kind::Map) {
        type.ForEach(items.Data(),
                     [&](const void*, void* value) { values.push_back(Any::Copy(*type.element, value)); });
    } else {
        values = HotFix::ItemsOf(items);
    }
    values.push_back(Any::Make(*type.element));
    return values;
}

Any GetValueByIndex(const Any& items, int index) {
    const std::vector<Any> values = ValuesOf(items);
    return index >= 0 && index < std::ssize(values) ? values[static_cast<std::size_t>(index)] : values.back();
}
Any Begin(const Any& items) { return ValuesOf(items).front(); }
Any End(const Any& items) {
    const std::vector<Any> values = ValuesOf(items);
    return values[values.size() > 1 ? values.size() - 2 : 0];
}
Any GetValue(Any map, const ScriptValue& key) {
    const core::Type* const type = map.GetType();
    if (!type || type->kind != core::Kind::Map) throw std::invalid_argument("a map of the app is needed");
    const void* const value = type->Find(map.Data(), Quelba::Conversion(*type->key).Converted(key).Data());
    return value ? Any::Copy(*type->element, value) : Any::Make(*type->element);
}

// --- The screen

using SpriteAction = core::Delegate<void(const engine::SpriteRef&)>;

void LoadForImage(engine::Image* image, Key url, Key key, SpriteAction successAction) {
    if (image) return Extensions::LoadSpriteByUrl(*image, url, key, successAction);
    Extensions::LoadSpriteByUrl(url, key, successAction);
}
void LoadSilently(engine::Image* image, Key url, Key key) { LoadForImage(image, url, key, {}); }
void LoadForSprite(const engine::SpriteRef&, Key url, Key key, SpriteAction successAction) {
    Extensions::LoadSpriteByUrl(url, key, successAction);
}

// --- Hooks in the table that is named after an object's class, or after a class

bool Hook(const Any& obj, Key method, const std::vector<Any>& args, ScriptValue* result) {
    const core::Type* const type = obj.Object() ? &obj.Object()->GetType() : obj.Get<const core::Type*>();
    return type && HotFix::CallClassHook(*type, method, args, result);
}
bool SC(const Any& obj, Key method, const std::vector<Any>& args) { return Hook(obj, method, args, nullptr); }
ScriptValue SV(const Any& obj, Key method, const std::vector<Any>& args) {
    ScriptValue result;
    Hook(obj, method, args, &result);
    return result;
}

}  // namespace ScriptExtensions

#define OWN(name) NAMED(name, &ScriptExtensions::name)
CLASS_MEMBERS(Extensions, core::Object, OWN(GetInt), OWN(GetLong), OWN(GetFloat), OWN(GetByte), OWN(GetBool),
              OWN(GetString), OWN(GetJson), OWN(GetEnum), GetStrings, GetColor, ADAPTED(GetJsonList), OWN(GetValue),
              OWN(GetValueByIndex), OWN(Begin), OWN(End), NumberToString, ToNumberList, ToStringList,
              SetTextWithEllipsis, AddButtonAnim, PlayToggleCheckAnim, GetAnimationClipByName,
              NAMED(LoadSpriteByUrl, &ScriptExtensions::LoadForImage),
              NAMED(LoadSpriteByUrl, &ScriptExtensions::LoadSilently),
              NAMED(LoadSpriteByUrl, &ScriptExtensions::LoadForSprite), OWN(SC), OWN(SV))
#undef OWN
