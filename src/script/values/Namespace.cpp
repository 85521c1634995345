/*
 * Resolves names below a host namespace: GetValue joins its own name and the key with a dot, asks
 * the host bridge for that type, and keeps the answer in `found`, which Trace reports.
 */
#include "script/values/Namespace.h"

#include "script/HostBridge.h"

namespace Quelba {

ScriptValue ScriptNamespace::GetValue(ScriptText& key) {
    if (ScriptValue* known = found.Find(ScriptText::FindInterned(key))) return *known;
    TextBuilder fullName;
    fullName.Append(*name).Append(u'.').Append(key);
    TextRef full = fullName.Finish();
    ScriptValue value = HostBridge::Current().TypeByName(full->ToUtf8());
    // A misspelt type name ends here too: it gives a nested namespace, not an error.
    if (value.IsNull()) value = new ScriptNamespace(full);
    found.Set(key, value);
    return value;
}

TextRef ScriptNamespace::ToString() {
    TextBuilder out;
    out.Append("Namespace<").Append(*name).Append(u'>');
    return out.Finish();
}

void ScriptNamespace::Trace(Tracer& tracer) const {
    for (int i = 0; i < found.Count(); ++i) tracer.Visit(found.ValueAt(i));
}

}  // namespace Quelba
