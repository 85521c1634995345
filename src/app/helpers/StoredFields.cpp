#include "app/helpers/StoredFields.h"

#include <memory>

using core::Json;
using core::Kind;
using core::Type;

namespace {

Json Stored(const Type& type, void* value) {
    if (type.kind == Kind::Text) return *static_cast<const std::string*>(value);
    if (type.kind == Kind::Reference) {
        auto* const record = static_cast<core::Object*>(type.Target(value));
        return record ? StoredFields(*record, *type.element) : Json();
    }
    if (type.kind != Kind::Array) return type.ReadInteger(value);
    Json list = Json::Array();
    for (std::size_t i = 0; i < type.Count(value); ++i) list.Add(Stored(*type.element, type.At(value, i)));
    return list;
}

void Restore(const Type& type, void* value, const Json& stored) {
    if (type.kind == Kind::Text) {
        *static_cast<std::string*>(value) = stored.ToText();
    } else if (type.kind == Kind::Reference) {
        const std::shared_ptr<core::Object> record = type.element->Create();
        RestoreFields(*record, *type.element, stored);
        type.Refer(value, record.get(), *type.element, record);
    } else if (type.kind == Kind::Array) {
        type.Resize(value, stored.Items().size());
        for (std::size_t i = 0; const Json& each : stored.Items()) Restore(*type.element, type.At(value, i++), each);
    } else {
        const std::int64_t before = type.ReadInteger(value), integer = stored.ToLong(before);
        type.WriteInteger(value, integer);
        if (type.ReadInteger(value) != integer) type.WriteInteger(value, before);
    }
}

// With the place of each in the record.
void ForEachField(core::Object& record, const Type& type, const auto& visit) {
    for (const core::Member& member : type.members)
        if (member.what == core::Member::Field && !member.isStatic) visit(member, member.address(&record));
}

}  // namespace

Json StoredFields(core::Object& record, const Type& type) {
    Json stored = Json::Object();
    ForEachField(record, type,
                 [&](const core::Member& field, void* value) { stored.Set(field.name, Stored(field.type(), value)); });
    return stored;
}

void RestoreFields(core::Object& record, const Type& type, const Json& stored) {
    ForEachField(record, type, [&](const core::Member& field, void* value) {
        if (const Json* const found = stored.Find(field.name)) Restore(field.type(), value, *found);
    });
}
