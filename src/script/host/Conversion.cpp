/*
 * Carries values between scripts and the host, guided by the run-time description of the host
 * type. The constructor sorts that type into a form once, and the methods for both directions then
 * switch on the form. Towards scripts, simple values become script values and the rest is wrapped
 * in a HostValue, as a copy or as a part at its place. From scripts, a value is first checked
 * against the form and then written into an existing host value. FromAny and ToAny serve callers
 * who learn the host type only from the value itself.
 */
#include "script/host/Conversion.h"

#include <optional>

#include "core/Clock.h"
#include "core/Json.h"
#include "core/Numbers.h"
#include "engine/render/Sprite.h"
#include "script/Error.h"
#include "script/host/Bytes.h"
#include "script/host/QuelbaDelegateFactory.h"
#include "script/host/ScriptUserdataDelegate.h"
#include "script/host/TypeManager.h"
#include "script/values/Convert.h"
#include "script/values/Function.h"

namespace Quelba {

namespace {

using OptionalString = std::optional<std::string>;
using Action = core::Delegate<void()>;
using ByteArray = std::vector<unsigned char>;

// The tables of operations are compared by address: a reference counts as shared if it is neither
// copied as mere bytes nor served by refOps.
bool IsSharedReference(const core::Type& type) {
    return type.kind == core::Kind::Reference && !type.ops.bytes && &type.ops != &core::detail::refOps;
}

// Null and whatever is no number, text or truth give an empty Json.
core::Json ToJson(const ScriptValue& value) {
    switch (value.valueType()) {
        case ScriptValue::trueValueType:
        case ScriptValue::falseValueType:
            return value.IsTrue();
        case ScriptValue::doubleValueType: {
            // Scripts write 5 and mean the integer, which is what a server reads.
            const double number = value.doubleValue();
            // Up to 2^53 a double holds each integer exactly. The limit also guards the cast
            // below, which is undefined for numbers beyond int64: 5.0 becomes the integer 5, while
            // 2.5, 1e300, infinity and NaN stay doubles.
            constexpr double exact = int64_t{1} << 53;
            const bool isWhole = std::trunc(number) == number && std::abs(number) <= exact;
            return isWhole ? core::Json(static_cast<int64_t>(number)) : core::Json(number);
        }
        case ScriptValue::longValueType:
            return value.longValue();
        case ScriptValue::stringValueType:
            return value.ToUtf8();
        default:
            return {};
    }
}

// Of a number, a text or a truth.
ScriptValue FromJson(const core::Json& json) {
    switch (json.GetKind()) {
        case core::Json::Kind::Bool:
            return json.ToBool();
        // Both become a script's ordinary number, a double; only Long keeps an integer type of its
        // own.
        case core::Json::Kind::Int:
        case core::Json::Kind::Double:
            return json.ToDouble();
        case core::Json::Kind::Long:
            return json.ToLong();
        case core::Json::Kind::Text:
            return json.TextView();
        default:
            return {};
    }
}

bool IsPlain(const core::Json& json) { return !json.IsArray() && !json.IsObject(); }

// Vectors, colours and whatever else is written as one text are one value to scripts too.
bool IsRecord(const core::Type& type) {
    return type.kind == core::Kind::Struct && !type.members.empty() && !type.ops.toText;
}

// Assigns and does not construct, so `to` must already hold a live T. T is deduced from the
// argument and the cast checks nothing: callers must pass exactly the type behind `to`, hence
// wrappers such as OptionalString(...) at the calls.
template <class T>
void Put(void* to, T value) {
    *static_cast<T*>(to) = std::move(value);
}

// The cast gives the Any the C++ type that the script's number stands for, instead of the wide one
// hostNumber returns.
template <class T>
core::Any Exact(const ScriptValue& value) {
    return static_cast<T>(value.hostNumber());
}

}  // namespace

// The types compared by address come first, because the switch over kinds would file them under
// something more general. Arrays, maps, events, structs and classes all end up as Value; where
// they differ, later code asks for the kind again.
Conversion::Form Conversion::FormOf(const core::Type& type) {
    if (&type == &core::TypeOf<OptionalString>()) return OptionalText;
    if (&type == &core::TypeOf<Bytes>()) return Binary;
    if (&type == &core::TypeOf<core::Json>()) return Json;
    if (&type == &core::TypeOf<std::function<void()>>()) return Callback;
    switch (type.kind) {
        case core::Kind::Void:
            return Void;
        case core::Kind::Bool:
            return Bool;
        case core::Kind::Char:
            return Integer;
        case core::Kind::Integer:
            return &type == &core::TypeOf<int>() ? Int : Integer;
        case core::Kind::Float:
            return type.size == sizeof(float) ? Float : Double;
        case core::Kind::Text:
            return Text;
        case core::Kind::Enum:
            return Enum;
        case core::Kind::Reference:
            return IsSharedReference(type) ? Shared : Reference;
        case core::Kind::Delegate:
            return Delegate;
        case core::Kind::TypeObject:
            return TypeObject;
        case core::Kind::ScriptValue:
            return ScriptForm;
        case core::Kind::Root:
            return Root;
        default:
            return Value;
    }
}

Conversion::Conversion(const core::Type& type)
    : type(&type), form(FormOf(type)), isSmall(type.ops.bytes && type.size <= sizeof(uint64_t)) {
    stays = form == Root || form == Json || type.kind == core::Kind::Array || type.kind == core::Kind::Map ||
            type.kind == core::Kind::Event || IsRecord(type);
    if (form == Enum) enumNumber = TypeManager::EnumNumber(type);
    // Set when shared references lie at any depth below. For a list of lists of them, the outer
    // `records` is the conversion of the inner list, whose own `records` is that of the reference.
    // NeedItems follows this chain; null means there is nothing to check. The address is kept, so
    // the conversion of the elements must stay alive.
    if (type.kind == core::Kind::Array || type.kind == core::Kind::Map) {
        const Conversion& elements = TypeManager::ConversionOf(*type.element);
        if (elements.form == Shared || elements.records) records = &elements;
    }
}

void Conversion::FailConversion(const ScriptValue& value) const {
    throw HostException("A " + value.ValueTypeName() + " cannot become a " + TypeManager::NameOf(*type));
}

// --- To scripts

ScriptValue Conversion::ToScriptOther(const void* value) const {
    // A case that breaks instead of returning ends at the last line, which wraps a copy of the
    // value under its own type.
    switch (form) {
        case Integer:
            // A letter stays a wrapped letter and does not turn into a number. Integers below 64
            // bits fit a double exactly and signed 64-bit ones go as a long; unsigned 64-bit ones
            // stay wrapped, since 2^63 and above would come out negative.
            if (type->kind == core::Kind::Char) break;
            if (type->size < sizeof(int64_t)) return static_cast<double>(type->ReadInteger(value));
            if (type->ops.isSigned) return type->ReadInteger(value);
            break;
        case Text:
            return *static_cast<const std::string*>(value);
        case OptionalText: {
            const auto& text = *static_cast<const OptionalString*>(value);
            return text ? ScriptValue(*text) : ScriptValue();
        }
        case Binary: {
            const auto& bytes = *static_cast<const Bytes*>(value);
            return TypeManager::Wrap(new HostValue(ByteArray(bytes.begin(), bytes.end())));
        }
        case Enum:
            return ScriptValue::Enum(enumNumber, type->ReadInteger(value));
        case Reference: {
            // An object of a class is wrapped itself, without a copy, and a null pointer becomes
            // the script's null.
            void* target = type->Target(value);
            if (!target) return {};
            if (type->element->kind == core::Kind::Class) {
                return TypeManager::Wrap(new HostValue(*static_cast<core::Object*>(target)));
            }
            // Nobody says how long a plain value behind a pointer lives.
            return TypeManager::ConversionOf(*type->element).CopyToScript(target);
        }
        // Null must become the script's null and not a wrapper around nothing. Otherwise the
        // reference is copied below, not what it refers to.
        case Shared:
            if (!type->Target(value)) return {};
            break;
        case Delegate:
            return ScriptUserdataDelegate::Make(*type, value);
        case Callback: {
            const auto& function = *static_cast<const std::function<void()>*>(value);
            // FromScriptOther stores an Action inside the std::function. Taking it out again keeps
            // a callback from gaining another layer each time it passes through a script. Any
            // other function is wrapped in an Action, and an empty one gives an empty Action.
            const Action* const held = function.target<Action>();
            const Action action = held ? *held : function ? Action(function) : Action();
            return ScriptUserdataDelegate::Make(core::TypeOf<Action>(), &action);
        }
        case TypeObject: {
            const auto* named = *static_cast<const core::Type* const*>(value);
            return named ? TypeManager::GetUserdataType(*named) : ScriptValue();
        }
        case ScriptForm:
            return *static_cast<const ScriptValue*>(value);
        case Root:
            return FromAny(*static_cast<const core::Any*>(value));
        case Json:
            if (IsPlain(*static_cast<const core::Json*>(value)))
                return FromJson(*static_cast<const core::Json*>(value));
            break;
        case Void:
            return {};
        default:
            // Of the remaining types only an optional time is unpacked, with null for an empty
            // one.
            if (type != &core::TypeOf<std::optional<core::Time>>()) break;
            const auto& time = *static_cast<const std::optional<core::Time>*>(value);
            return time ? FromAny(*time) : ScriptValue();
    }
    return TypeManager::Wrap(new HostValue(core::Any::Copy(*type, value)));
}

// For a part of a larger value. An Any is converted as what it holds at the moment, a plain Json
// as its value; anything else is wrapped by its place alone, without a copy.
ScriptValue Conversion::PartToScript(const void* value, const Place& place) const {
    if (form == Root) {
        const auto& any = *static_cast<const core::Any*>(value);
        return any ? TypeManager::ConversionOf(*any.GetType()).ToScript(any.Data(), place) : ScriptValue();
    }
    if (form == Json && IsPlain(*static_cast<const core::Json*>(value))) return ToScriptOther(value);
    return TypeManager::Wrap(new HostValue(*type, place));
}

// The same for a part without a place: the wrapper gets a copy and is marked as one.
ScriptValue Conversion::PartToScript(const void* value) const {
    if (form == Root) {
        const auto& any = *static_cast<const core::Any*>(value);
        return any ? TypeManager::ConversionOf(*any.GetType()).CopyToScript(any.Data()) : ScriptValue();
    }
    if (form == Json && IsPlain(*static_cast<const core::Json*>(value))) return ToScriptOther(value);
    return TypeManager::Wrap(new HostValue(core::Any::Copy(*type, value), HostValue::Copy));
}

// --- From scripts

bool Conversion::AcceptsOther(const ScriptValue& value) const {
    if (form == ScriptForm || form == Root) return true;
    switch (value.valueType()) {
        case ScriptValue::nullValueType:
            // Arrays and maps have the form Value, which refuses null, so they are let in by their
            // kind.
            return (form > lastPrimitive && form != Enum && form != Value) || type->kind == core::Kind::Array ||
                   type->kind == core::Kind::Map;
        case ScriptValue::trueValueType:
        case ScriptValue::falseValueType:
            return form == Bool || form == Json;
        case ScriptValue::stringValueType:
            return form == Text || form == OptionalText || form == Binary || form == Json ||
                   type == &core::TypeOf<ByteArray>() || IsSign(value);
        case ScriptValue::objectValueType:
            // An enum fits only the same enum type. The other host kinds, such as Int8, fit only
            // the one type they stand for and are not widened.
            if (value.hostKind() == HostKind::Enum) return form == Enum && value.enumType() == enumNumber;
            if (value.hostKind() != HostKind::Object) return &TypeManager::ExactType(value.hostKind()) == type;
            break;
        case ScriptValue::scriptValueType:
            if ((form == Delegate || form == Callback) && value.Get<ScriptFunction>()) return true;
            break;
        // Numbers end here too; FromScriptOther deals with them before it asks.
        default:
            return false;
    }
    const ScriptValue view = value.Value();
    const HostValue* host = HostValue::Of(view);
    return host && AcceptsHost(*host);
}

bool Conversion::AcceptsHost(const HostValue& value) const {
    const core::Type& given = value.GetType();
    switch (form) {
        case Reference:
            return type->element->AssignableFrom(given);
        case Shared:
            if (TextureFor(value)) return true;
            // Sharing needs an owner to share with: an object of the right class is refused unless
            // the wrapper itself holds a reference to it.
            return type->element->AssignableFrom(given) && value.Held() &&
                   value.Held().GetType()->kind == core::Kind::Reference;
        case Callback:
            return &given == &core::TypeOf<Action>();
        case Binary:
            return &given == &core::TypeOf<ByteArray>();
        default:
            // The form Value also takes types derived from the wanted one, the remaining forms
            // only the very same type.
            return type == &given || (form == Value && given.DerivesFrom(*type));
    }
}

// A text of one letter, where a letter is wanted.
bool Conversion::IsSign(const ScriptValue& text) const {
    return type->kind == core::Kind::Char && text.stringValue().Length() == 1;
}

// Where a picture is wanted, a texture is one: the whole of it.
const engine::TextureRef* Conversion::TextureFor(const HostValue& value) const {
    return type == &core::TypeOf<engine::SpriteRef>() ? value.Held().As<engine::TextureRef>() : nullptr;
}

core::Any Conversion::Converted(const ScriptValue& value) const {
    // FromScript assigns to what is there, so a default value has to exist first.
    core::Any made = core::Any::Make(*type);
    FromScript(value, made.Data());
    return made;
}

void Conversion::FromScriptOther(const ScriptValue& value, void* to) const {
    if (form == ScriptForm) return Put(to, value);
    if (form == Root) return Put(to, ToAny(value));
    // Has to come before the check, because AcceptsOther refuses numbers.
    if (value.IsNumber()) return FromNumber(value, to);
    // As layouts write it: nobody can make a curve otherwise.
    if (value.IsString() && form == Value && type->FromText(to, value.ToUtf8())) return;
    // The steps below rely on this check and do not repeat it.
    if (!Accepts(value)) FailConversion(value);
    // Null writes the default of the type, which for an array or a map is an empty one.
    if (value.IsNull()) return type->Assign(to, core::Any::Make(*type).Data());

    if (ScriptFunction* function = value.Get<ScriptFunction>()) {
        // A std::function is no delegate type that the factory could be given, so a callback is
        // made as an Action and then packed.
        const core::Any made =
            QuelbaDelegateFactory::CreateDelegate(form == Callback ? core::TypeOf<Action>() : *type, *function);
        if (!made) FailConversion(value);
        if (form == Callback) return Put(to, std::function<void()>(*made.As<Action>()));
        return type->Assign(to, made.Data());
    }
    const ScriptValue view = value.Value();
    if (const HostValue* host = HostValue::Of(view)) return FromHost(*host, to);
    // Enums and numbers of a fixed width are left here. Their type matched exactly, so the number
    // fits and needs no range check.
    if (view.valueType() == ScriptValue::objectValueType) return type->WriteInteger(to, view.hostNumber());
    FromPlain(value, to);
}

void Conversion::FailNull() const { throw HostException("There is no null in a " + TypeManager::NameOf(*type)); }

// Throws at the first null among shared references, going down through nested collections: in
// [[a], [b, null]] the second inner list fails. `records` must be set. Of a map only the values
// are checked.
void Conversion::NeedItems(const void* collection) const {
    const auto need = [&](const void* element) {
        if (records->form != Shared) return records->NeedItems(element);
        if (!records->type->Target(element)) FailNull();
    };
    // The functions that walk a collection take a mutable pointer; nothing is changed through it.
    void* const place = const_cast<void*>(collection);
    if (type->kind == core::Kind::Map) return type->ForEach(place, [&](const void*, void* value) { need(value); });
    for (std::size_t i = 0; i < type->Count(place); ++i) need(type->At(place, i));
}

// A number, a text or a truth.
void Conversion::FromPlain(const ScriptValue& value, void* to) const {
    switch (form) {
        case Bool:
            // Any number but 0 is true, so -1 and 0.5 are as well.
            return Put(to, value.IsNumber() ? value.ToDouble() != 0 : value.IsTrue());
        case Text:
            return Put(to, value.ToUtf8());
        case OptionalText:
            return Put(to, OptionalString(value.ToUtf8()));
        case Binary:
            return Put(to, Bytes(value.ToUtf8()));
        case Json:
            return Put(to, ToJson(value));
        case Integer:
            // Only a text of one letter gets this far, since numbers went to FromInteger and
            // Accepts lets no other text through for this form.
            return type->WriteInteger(to, value.stringValue().At(0));
        default:
            break;
    }
    // Catches numbers that no form wants. What passes is a text for a byte array, stored as its
    // UTF-8 bytes, so "é" gives two.
    if (!value.IsString() || type != &core::TypeOf<ByteArray>()) FailConversion(value);
    const std::string text = value.ToUtf8();
    Put(to, ByteArray(text.begin(), text.end()));
}

void Conversion::FromNumber(const ScriptValue& value, void* to) const {
    switch (form) {
        case Enum:
            return type->WriteInteger(to, value.ToInt32());
        case Float:
            return Put(to, static_cast<float>(value.ToDouble()));
        case Double:
            return Put(to, value.ToDouble());
        case Int:
        case Integer:
            return FromInteger(value, to);
        default:
            return FromPlain(value, to);
    }
}

void Conversion::FromInteger(const ScriptValue& value, void* to) const {
    const bool isSigned = type->ops.isSigned;
    // An int64 cannot hold the upper half of this range, so it is converted apart, and
    // WriteInteger gets the same 64 bits as a signed number.
    if (type->size == sizeof(uint64_t) && !isSigned) {
        const bool isLong = value.valueType() == ScriptValue::longValueType;
        const uint64_t number =
            isLong ? core::ToInteger<uint64_t>(value.longValue()) : core::ToInteger<uint64_t>(value.doubleValue());
        return type->WriteInteger(to, static_cast<int64_t>(number));
    }
    const int64_t number = value.ToLong();
    // The bits left for the value: 7 for a signed byte, which allows -128 to 127, and 8 for an
    // unsigned one, which allows 0 to 255. So 200 fits the second and throws for the first. With
    // 63 bits the shift would overflow, hence INT64_MAX.
    const int bits = static_cast<int>(type->size) * 8 - isSigned;
    const int64_t highest = bits >= 63 ? INT64_MAX : (int64_t{1} << bits) - 1;
    if (number > highest || number < (isSigned ? -highest - 1 : 0)) {
        throw OverflowException("The number " + value.ToUtf8() + " does not fit a " + TypeManager::NameOf(*type));
    }
    type->WriteInteger(to, number);
}

void Conversion::FromHost(const HostValue& value, void* to) const {
    if (form == Callback) return Put(to, std::function<void()>(*static_cast<const Action*>(value.Target())));
    if (form == Binary) {
        const auto& bytes = *static_cast<const ByteArray*>(value.Target());
        return Put(to, Bytes(std::string(bytes.begin(), bytes.end())));
    }
    if (const engine::TextureRef* const texture = TextureFor(value)) return Put(to, engine::Sprite::Whole(*texture));
    // All but references are assigned by value, so the host gets its own copy.
    if (form != Reference && form != Shared) {
        if (records && value.Held()) NeedItems(value.Target());  // the app may have nulls in its own
        return type->Assign(to, value.Target());
    }
    // An object that no longer exists is passed on as null.
    void* const target = value.IsGone() ? nullptr : value.Target();
    // With identical reference types the held reference is copied as it is. Otherwise Refer has to
    // make one of the wanted type from the target, and for the form Shared it is also given the
    // owner.
    if (target && form == Shared && value.Held().GetType() == type) return type->Assign(to, value.Held().Data());
    if (!type->Refer(to, target, value.GetType(), form == Shared ? value.Share() : nullptr)) {
        throw HostException("A " + value.TypeName() + " cannot become a " + TypeManager::NameOf(*type));
    }
}

ScriptValue FromAny(const core::Any& value) {
    return value ? TypeManager::ConversionOf(*value.GetType()).ToScript(value.Data()) : ScriptValue();
}

ScriptValue ScriptValue::call(const ScriptValue& thisObject, std::span<const core::Any> args) const {
    std::vector<ScriptValue> values;
    values.reserve(args.size());
    // Converted in full before the call, which takes the arguments as one array; `values` keeps
    // them alive until it returns.
    for (const core::Any& each : args) values.push_back(FromAny(each));
    return Call(thisObject, values.data(), static_cast<int>(values.size()));
}

// The way back from FromAny, without a wanted type: the value alone decides what the Any holds,
// and null gives an empty one.
core::Any ToAny(const ScriptValue& value) {
    switch (value.valueType()) {
        case ScriptValue::nullValueType:
            return {};
        case ScriptValue::doubleValueType:
            return value.doubleValue();
        case ScriptValue::longValueType:
            return value.longValue();
        case ScriptValue::trueValueType:
        case ScriptValue::falseValueType:
            return value.IsTrue();
        case ScriptValue::stringValueType:
            return value.ToUtf8();
        default:
            break;
    }
    const ScriptValue view = value.Value();
    // Functions and other values that live in the script stay script values inside the Any.
    if (view.valueType() != ScriptValue::objectValueType) return view;
    switch (view.hostKind()) {
        case HostKind::Int8:
            return Exact<signed char>(view);
        case HostKind::UInt8:
            return Exact<unsigned char>(view);
        case HostKind::Int16:
            return Exact<short>(view);
        case HostKind::UInt16:
            return Exact<unsigned short>(view);
        case HostKind::Int32:
            return Exact<int>(view);
        case HostKind::UInt32:
            return Exact<unsigned>(view);
        case HostKind::UInt64:
            return Exact<uint64_t>(view);
        case HostKind::Enum: {
            // Made from the enum's own type, so that the receiver gets that enum and not a bare
            // integer.
            core::Any made = core::Any::Make(TypeManager::EnumType(view.enumType()));
            made.GetType()->WriteInteger(made.Data(), view.hostNumber());
            return made;
        }
        default:
            break;
    }
    const HostValue* host = HostValue::Of(view);
    if (!host) return view;
    // A held value is handed on as it is, so a shared reference stays one. Without it, plain
    // values are copied away from their place, while an object of a class is passed as a reference
    // to the object itself.
    if (host->Held() && !host->IsGone()) return host->Held();
    if (host->GetType().kind != core::Kind::Class) return core::Any::Copy(host->GetType(), host->Target());
    return core::Ref<core::Object>(host->Object());
}

}  // namespace Quelba
