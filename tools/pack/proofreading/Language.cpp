/*
 * Sorts the global names of a new script into functions, classes, libraries and those that books
 * are not offered, once for the whole run.
 */
#include "Language.h"

#include "script/Guest.h"
#include "script/Script.h"
#include "script/values/Function.h"
#include "script/values/Map.h"
#include "script/values/Type.h"

namespace pack {

const Globals& Globals::Known() {
    static const Globals globals = [] {
        // Whoever makes the first call must not hold `language` already, as one thread cannot lock
        // it twice.
        const std::lock_guard guard(language);
        Globals found;
        Quelba::Script script;
        for (const Quelba::TextRef& name : script.Global->GetKeys()) {
            const Quelba::ScriptValue value = script.Global->GetValue(*name);
            // Asked first, so that a name that is not offered lands in `ofApp` whatever its value
            // is.
            if (!script.Global->IsOffered(*name))
                found.ofApp.insert(name->ToUtf8());
            else if (value.Get<Quelba::ScriptFunction>())
                found.functions.insert(name->ToUtf8());
            else if (value.Get<Quelba::ScriptType>())
                found.classes.insert(name->ToUtf8());
            else if (auto* const library = value.Get<Quelba::ScriptMap>())
                for (Quelba::ScriptMap::Walk walk(*library); walk.Next();)
                    if (!Quelba::Guest::Own(walk.Value()).IsNull())
                        found.libraries[name->ToUtf8()].insert(walk.Key().ToUtf8());
        }
        return found;
    }();
    return globals;
}

}  // namespace pack
