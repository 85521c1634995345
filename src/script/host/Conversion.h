#pragma once

// How values of one C++ type and script values become each other. Each member, parameter and result has one, found
// once; numbers and truths then cost a switch and no memory.

#include <cmath>

#include "script/host/HostValue.h"

namespace engine {
class Texture;
}

namespace Quelba {

class Conversion {
public:
    explicit Conversion(const core::Type& type);

    const core::Type& Type() const { return *type; }
    // The value fits eight bytes and needs neither construction nor destruction.
    bool IsSmall() const { return isSmall; }
    // Lists, maps, signals and records: scripts change them where they are, or not at all.
    bool Stays() const { return stays; }

    // What scripts get for the value at that address.
    ScriptValue ToScript(const void* value) const {
        switch (form) {
            case Int:
                return static_cast<double>(*static_cast<const int*>(value));
            case Float:
                return static_cast<double>(*static_cast<const float*>(value));
            case Double:
                return *static_cast<const double*>(value);
            case Bool:
                return *static_cast<const bool*>(value);
            default:
                return ToScriptOther(value);
        }
    }
    // The same for a part of something that scripts hold: a list, map, signal or record stays where it is.
    ScriptValue ToScript(const void* value, const Place& place) const {
        return stays ? PartToScript(value, place) : ToScript(value);
    }
    // The same for a part that scripts cannot reach where it is, or that was made for them: it can only be read.
    ScriptValue CopyToScript(const void* value) const { return stays ? PartToScript(value) : ToScript(value); }

    // Whether the value may be passed where this type is expected.
    bool Accepts(const ScriptValue& value) const {
        if (value.IsNumber()) return form <= lastPrimitive || (form >= ScriptForm && form <= Json);
        return AcceptsOther(value);
    }

    // Puts it into an existing value of this type. Takes more than Accepts allows: a number for an enumeration, or for
    // a text. Fails when it cannot.
    void FromScript(const ScriptValue& value, void* to) const {
        if (value.valueType() == ScriptValue::doubleValueType) {
            const double number = value.doubleValue();
            if (form == Int && std::abs(number) < 1e9) {
                const int whole = static_cast<int>(number);
                if (whole == number) {
                    *static_cast<int*>(to) = whole;
                    return;
                }
            } else if (form == Float) {
                *static_cast<float*>(to) = static_cast<float>(number);
                return;
            } else if (form == Double) {
                *static_cast<double*>(to) = number;
                return;
            }
        }
        FromScriptOther(value, to);
    }
    // The same into a new value.
    core::Any Converted(const ScriptValue& value) const;
    // Of a list or map, for a new element. The app looks into its records without asking whether there is one, so a
    // null among them is an error.
    void NeedItem(const ScriptValue& value) const {
        if (records && records->form == Shared && value.IsNull()) FailNull();
    }
    // For a member or an element. A list or map of the app is always there; a null would only empty it.
    void NeedCollection(const ScriptValue& value) const {
        const bool isCollection = type->kind == core::Kind::Array || type->kind == core::Kind::Map;
        if (isCollection && value.IsNull()) FailConversion(value);
    }

private:
    enum Form : uint8_t {
        Bool,
        Int,
        Integer,  // of another width, and characters
        Float,
        Double,
        lastPrimitive = Double,
        Text,
        OptionalText,
        Binary,  // Quelba::Bytes
        Enum,
        Reference,
        Shared,
        Delegate,
        Callback,  // std::function<void()>
        TypeObject,
        ScriptForm,  // this one and the next two take every number
        Root,
        Json,
        Void,
        Value,  // everything else
    };

    static Form FormOf(const core::Type& type);
    ScriptValue ToScriptOther(const void* value) const;
    ScriptValue PartToScript(const void* value, const Place& place) const;
    ScriptValue PartToScript(const void* value) const;
    bool AcceptsOther(const ScriptValue& value) const;
    void FromScriptOther(const ScriptValue& value, void* to) const;
    bool AcceptsHost(const HostValue& value) const;
    bool IsSign(const ScriptValue& text) const;
    const std::shared_ptr<engine::Texture>* TextureFor(const HostValue& value) const;
    void FromPlain(const ScriptValue& value, void* to) const;
    void FromNumber(const ScriptValue& value, void* to) const;
    void FromInteger(const ScriptValue& value, void* to) const;
    void FromHost(const HostValue& value, void* to) const;
    [[noreturn]] void FailConversion(const ScriptValue& value) const;
    [[noreturn]] void FailNull() const;
    void NeedItems(const void* collection) const;

    const core::Type* type;
    Form form;
    bool isSmall;
    bool stays;
    const Conversion* records = nullptr;  // of a list or map of records, or of such lists
    uint32_t enumNumber = 0;
};

// Any script value as the host passes it around: numbers as double or int64, texts as std::string, objects as
// references, and objects of the language as ScriptValue.
core::Any ToAny(const ScriptValue& value);
ScriptValue FromAny(const core::Any& value);

}  // namespace Quelba
