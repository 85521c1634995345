#pragma once

// Records in files: an object as JSON, by the fields that a class registers. Those of its bases are left out, and so
// are those of a class that derives from it.

#include "core/Json.h"
#include "core/Type.h"

core::Json StoredFields(core::Object& record, const core::Type& type);
// A field that the JSON lacks, or for which it has no fitting value, stays as it is.
void RestoreFields(core::Object& record, const core::Type& type, const core::Json& stored);

template <class T>
core::Json StoredFields(T& record) {
    return StoredFields(record, T::StaticType());
}
template <class T>
void RestoreFields(T& record, const core::Json& stored) {
    RestoreFields(record, T::StaticType(), stored);
}
