/*
 * Declares the loader of the map type and access to its table.
 */
#pragma once

#include <span>

namespace Quelba {

struct LibraryFunction;

class Script;
class ScriptType;

struct ProtoMap {
    static void Load(Script& script, ScriptType& type);
    static std::span<const LibraryFunction> Functions();
};

}  // namespace Quelba
