/*
 * Gives HostBridge its behaviour when no host types are known. Byte arrays and lists of texts
 * become host objects that merely carry their content, and BytesOf gets the bytes out again by
 * asking for the exact class. What would need a host type throws.
 */
#include "script/HostBridge.h"

#include "script/Error.h"

namespace Quelba {
namespace {

template <class Content>
class HostArray final : public HostObject {
public:
    HostArray(const char* typeName, Content content) : content(std::move(content)), typeName(typeName) {}
    // Null, as there is no host type; only the name tells what it is.
    HostType Type() const override { return nullptr; }
    std::string TypeName() const override { return typeName; }
    TextRef ToString() const override { return ScriptText::FromUtf8(typeName); }

    const Content content;

private:
    const char* typeName;
};

using ByteArray = HostArray<std::string>;
using TextArray = HostArray<std::vector<std::string>>;

}  // namespace

ScriptValue HostBridge::CreateArray(const ScriptValue& elementType, int32_t length) {
    throw ExecutionException("createArray: no host types are available");
}

ScriptValue HostBridge::ToArray(ScriptArray& elements, const ScriptValue& elementType) {
    throw ExecutionException("toArray: no host types are available");
}

ScriptValue HostBridge::MakeBytes(std::string bytes) { return ScriptValue(new ByteArray("Byte[]", std::move(bytes))); }

std::optional<std::string> HostBridge::BytesOf(const ScriptValue& hostView) {
    // Tested first, so that hostObject() is asked only of a value that has one.
    const bool isObject =
        hostView.valueType() == ScriptValue::objectValueType && hostView.hostKind() == HostKind::Object;
    const auto* array = isObject ? dynamic_cast<const ByteArray*>(&hostView.hostObject()) : nullptr;
    // The caller gets a copy. A list of texts fails the cast and gives nothing.
    return array ? std::optional(array->content) : std::nullopt;
}

ScriptValue HostBridge::MakeTexts(std::vector<std::string> texts) {
    return ScriptValue(new TextArray("String[]", std::move(texts)));
}

ScriptValue HostBridge::ToEnum(const ScriptValue& enumType, const ScriptValue& nameOrNumber, bool ignoreCase) {
    throw ExecutionException("toEnum: no host types are available");
}

}  // namespace Quelba
