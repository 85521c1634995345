/*
 * Declares the loader and function table of the script array type, plus a join that the string
 * library shares.
 */
#pragma once

#include <span>

#include "script/values/Array.h"

namespace Quelba {

struct LibraryFunction;

class Script;
class ScriptType;

struct ProtoArray {
    static void Load(Script& script, ScriptType& type);
    static std::span<const LibraryFunction> Functions();
    static TextRef Join(ScriptArray& array, const ScriptValue& separator);
};

}  // namespace Quelba
