#pragma once

// Which classes bind themselves to a script when an object of them is made, and the texts that come with a binding.

#include <map>
#include <string>

#include "core/Type.h"

namespace Quelba {
class Script;
}

namespace HotFix {

class ScriptBase;
class ScriptComponentBase;

class HotFixManager : public core::Object {
    CLASS_TYPE(HotFixManager)

public:
    static inline HotFixManager* instance = nullptr;

    void Init() {}

    // Full names of classes. That one is here counts, not its value.
    static inline std::map<std::string, bool> useScriptDict;
    // From now on, objects of exactly this class bind themselves.
    static void SetScript(const std::string& className, bool useScript) { useScriptDict[className] = useScript; }

    // What every script finds: the class GameObject, to be passed to methods that want a class.
    static void StaticBinding(Quelba::Script& script);
    static void Execute(const std::string& path) {}
    // The text named like the object's table, from the bundle "hotfix".
    static void ExecuteHotFixScript(const ScriptBase& object);
    // For components, their own texts come first.
    static void ExecuteHotFixComponentScript(const ScriptComponentBase& component);
};

}  // namespace HotFix
