/*
 * Turns script values into JSON text and back, and carries saved values over to a new edition of
 * the scripts. Write sends a value through a Writer, and Read rebuilds it from the parsed JSON.
 * Renewed works on JSON alone and merges three states of one map or object entry by entry.
 * Functions and classes don't survive Write, so TakeFunctions fetches them from freshly made
 * values into the ones that were read.
 */
#include "story/data/state/ScriptData.h"

#include <fmt/core.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <utility>

#include "script/Script.h"
#include "script/values/Array.h"
#include "script/values/Function.h"
#include "script/values/Map.h"
#include "script/values/Type.h"

using core::Json;
using Quelba::ScriptValue;

namespace ScriptData {
namespace {

constexpr const char *kMap = "map", *kClass = "class", *kLong = "long";
// A value that contains itself would recurse without end, so depth is the test for it. A number
// inside 59 lists is the 60th level and passes; inside 60 lists it throws.
constexpr int kDeepest = 60;

bool IsCode(const ScriptValue& value) { return value.Get<Quelba::ScriptFunction>() || value.Get<Quelba::ScriptType>(); }

// Appends to the caller's string as it goes, so after a throw the part written so far is still in
// it. The depth isn't lowered by a throw either; Write takes a new Writer for each call.
class Writer {
public:
    Writer(std::string& text, std::size_t most) : text(text), most(most) {}

    void Put(const ScriptValue& value) {
        if (++depth > kDeepest) throw TooMuch("it is nested too deeply, or contains itself");
        PutKind(value);
        --depth;
    }

private:
    // Longs get a wrapper because Read makes a double of every plain number. Infinity and NaN have
    // no form in JSON and become null. Whatever matches no branch ends as null, which keeps the
    // place of a function in a list, so the items after it keep their index.
    void PutKind(const ScriptValue& value) {
        if (value.IsString())
            Append(Json(value.ToUtf8()).ToJson());
        else if (value.valueType() == ScriptValue::doubleValueType)
            Append(std::isfinite(value.doubleValue()) ? fmt::format("{}", value.doubleValue()) : "null");
        else if (value.valueType() == ScriptValue::longValueType)
            Append(fmt::format("{{\"{}\":{}}}", kLong, value.longValue()));
        else if (value.valueType() == ScriptValue::objectValueType && value.hostKind() != Quelba::HostKind::Object)
            Append(fmt::format("{}", value.hostNumber()));  // what toInt gives
        else if (value.IsTrue() || value.IsFalse())
            Append(value.IsTrue() ? "true" : "false");
        else if (const auto* const list = value.Get<Quelba::ScriptArray>())
            PutList(*list);
        else if (auto* const map = value.Get<Quelba::ScriptMap>())
            PutMap(*map);
        else if (auto* const object = value.Get<Quelba::ScriptInstance>(); object && object->IsInstance())
            PutObject(*object);
        else
            Append("null");
    }

    void Append(std::string_view more) {
        // Tested before the text grows, so it never passes the limit; a text of exactly that
        // length is allowed. What the string held before the call counts too.
        if (text.size() + more.size() > most) throw TooMuch("it is too large");
        text += more;
    }

    void PutList(const Quelba::ScriptArray& list) {
        Append("[");
        for (int i = 0; i < list.Length(); ++i) {
            if (i > 0) Append(",");
            Put(list.Get(i));
        }
        Append("]");
    }

    void PutEntry(const ScriptValue& key, const ScriptValue& value, bool& isFirst) {
        // Left before isFirst is touched: when the first entry is skipped, the next one still goes
        // without a comma in front.
        if (IsCode(value) || key.IsScriptObject()) return;
        if (!std::exchange(isFirst, false)) Append(",");
        Put(key);
        Append(",");
        Put(value);
    }

    void PutMap(Quelba::ScriptMap& map) {
        Append(fmt::format("{{\"{}\":[", kMap));
        bool isFirst = true;
        for (Quelba::ScriptMap::Walk walk(map); walk.Next();) PutEntry(walk.Key(), walk.Value(), isFirst);
        Append("]}");
    }

    void PutObject(Quelba::ScriptInstance& object) {
        const auto* const type = object.Prototype().Get<Quelba::ScriptType>();
        // A member hp of 0.5 in an object of class Hero gives {"class":"Hero","map":["hp",0.5]}.
        // Without a class as its prototype the name is empty.
        Append(fmt::format("{{\"{}\":{},\"{}\":[", kClass, Json(type ? type->TypeName() : "").ToJson(), kMap));
        bool isFirst = true;
        for (int i = 0; i < object.MemberCount(); ++i)
            PutEntry(Quelba::TextRef(&object.MemberName(i)), object.MemberValue(i), isFirst);
        Append("]}");
    }

    std::string& text;
    const std::size_t most;
    int depth = 0;
};

using Entries = std::map<std::string, Json>;

Entries EntriesOf(const Json& map) {
    Entries entries;
    const auto items = map[kMap].Items();
    // The key is its JSON text, quotes included, so the number 1 and the text "1" stay two
    // entries. Of equal keys the first counts, and a last key without a value is dropped.
    for (std::size_t i = 0; i + 1 < items.size(); i += 2) entries.emplace(items[i].ToJson(), items[i + 1]);
    return entries;
}

const Json* Find(const Entries& entries, const std::string& key) {
    const auto found = entries.find(key);
    return found == entries.end() ? nullptr : &found->second;
}

// Null stands for an entry that is not there.
std::optional<Json> RenewedEntry(const Json* left, const Json* first, const Json* made) {
    const auto given = [](const Json* entry) { return entry ? std::optional(*entry) : std::nullopt; };
    // Unchanged since it was first made, so the new edition decides, even if that removes the
    // entry. With first 5 and made 7, a left 5 becomes 7, but a left 6 stays 6. Absence compares
    // like a value: an entry that was deleted stays deleted, and one that only the new edition has
    // is added.
    if (given(left) == given(first)) return given(made);
    return left && first && made ? Renewed(*left, *first, *made) : given(left);
}

}  // namespace

void Write(const ScriptValue& value, std::string& text, std::size_t most) { Writer(text, most).Put(value); }

ScriptValue Read(const Json& json, Quelba::Script& script,
                 const std::function<ScriptValue(std::string_view name)>& classes) {
    switch (json.GetKind()) {
        case Json::Kind::Null:
            return {};
        case Json::Kind::Bool:
            return json.ToBool();
        case Json::Kind::Text:
            return json.TextView();
        case Json::Kind::Array: {
            const Quelba::HeapRef<Quelba::ScriptArray> list = script.CreateArray();
            for (const Json& each : json.Items()) list->Add(Read(each, script, classes));
            return list;
        }
        case Json::Kind::Object:
            break;
        default:
            return json.ToDouble();
    }
    if (const Json* const number = json.Find(kLong)) return number->ToLong();
    const auto entries = json[kMap].Items();
    const auto value = [&](std::size_t i) { return Read(entries[i], script, classes); };
    if (const Json* const name = json.Find(kClass)) {
        ScriptValue type = classes(name->TextView());
        // Keeps the saved members and the class name even when the class can't be had.
        if (!type.Get<Quelba::ScriptType>()) type = script.CreateType(name->TextView(), script.TypeObjectValue);
        const Quelba::HeapRef<Quelba::ScriptInstance> object =
            new Quelba::ScriptInstance(Quelba::ObjectType::Instance, type);
        // Member names are taken as text, while the keys of a map below are read as values, so
        // that a long key is a long again.
        for (std::size_t i = 0; i + 1 < entries.size(); i += 2) object->SetMember(entries[i].TextView(), value(i + 1));
        return object;
    }
    const Quelba::HeapRef<Quelba::ScriptMap> map = script.CreateMap();
    for (std::size_t i = 0; i + 1 < entries.size(); i += 2) map->SetValue(value(i), value(i + 1));
    return map;
}

Json Renewed(const Json& left, const Json& first, const Json& made) {
    const auto isLike = [&left](const Json& other) {
        return other.Find(kMap) && !other.Find(kClass) == !left.Find(kClass);
    };
    // Only a map with maps, or an object with objects, can be merged. The class must be the same
    // in left and first, but made may name another.
    if (!isLike(left) || !isLike(first) || !isLike(made) || left[kClass] != first[kClass]) return left;
    const Entries entries = EntriesOf(left), before = EntriesOf(first), now = EntriesOf(made);
    Json renewed = Json::Array();
    const auto add = [&](const Json& key) {
        const std::string name = key.ToJson();
        if (const auto value = RenewedEntry(Find(entries, name), Find(before, name), Find(now, name)))
            renewed.Add(key).Add(*value);
    };
    // Entries keep the order in which they were left; those that only the new edition has follow
    // after them.
    for (std::size_t i = 0; i < left[kMap].Count(); i += 2) add(left[kMap][i]);
    for (std::size_t i = 0; i < made[kMap].Count(); i += 2)
        if (!entries.contains(made[kMap][i].ToJson())) add(made[kMap][i]);
    return Json(made).Set(kMap, renewed);  // its class may have another name now
}

void TakeFunctions(const ScriptValue& from, const ScriptValue& into) {
    if (from.Get() == into.Get()) return;
    auto *const made = from.Get<Quelba::ScriptMap>(), *const map = into.Get<Quelba::ScriptMap>();
    if (made && map) {
        for (Quelba::ScriptMap::Walk walk(*made); walk.Next();) {
            // What is already there is kept and only searched further. A missing entry is set only
            // when it is code, so plain data that was deleted doesn't come back.
            if (const ScriptValue* const there = map->Find(walk.Key()))
                TakeFunctions(walk.Value(), *there);
            else if (IsCode(walk.Value()))
                map->SetValue(walk.Key(), walk.Value());
        }
    }
    const auto* const first = from.Get<Quelba::ScriptInstance>();
    auto* const object = into.Get<Quelba::ScriptInstance>();
    const bool areAlike =
        first && object && first->IsInstance() && first->Prototype().Get() == object->Prototype().Get();
    for (int i = 0; areAlike && i < first->MemberCount(); ++i) {
        const ScriptValue& member = first->MemberValue(i);
        auto* const function = member.Get<Quelba::ScriptFunction>();
        if (const ScriptValue* const there = object->FindMember(&first->MemberName(i)))
            TakeFunctions(member, *there);
        else if (function && function->BindObject().Get() == first)  // one with => that was made in the constructor
            object->SetValue(first->MemberName(i), function->SetBindObject(into));
        else if (IsCode(member))
            object->SetValue(first->MemberName(i), member);
    }
    // Items are paired by index up to the shorter list, and none are added.
    const auto *const items = from.Get<Quelba::ScriptArray>(), *const list = into.Get<Quelba::ScriptArray>();
    for (int i = 0; items && list && i < std::min(items->Length(), list->Length()); ++i)
        TakeFunctions(items->Get(i), list->Get(i));
}

}  // namespace ScriptData
