/*
 * Converts values between scripts and the app: it hands over routines, exposes a held container
 * for filling, and copies lists and maps. Unsuitable values end in an exception.
 */
#include "hotfix/ForScripts.h"

#include "script/Error.h"
#include "script/host/TypeManager.h"

namespace HotFix {

engine::Routine TakeRoutine(const RoutineRef& routine) {
    if (!routine || routine->Done()) throw Quelba::HostException("A routine is needed that has not been started");
    // Moved out of the shared holder, so other references to it no longer own the routine.
    return std::move(*routine);
}

void* HeldBy(const Quelba::ScriptValue& value, const core::Type& type) {
    const Quelba::ScriptValue view = value.Value();
    const Quelba::HostValue* const host = Quelba::HostValue::Of(view);
    // The very same type is required, because the template in the header casts the returned
    // pointer without a further check.
    if (host && &host->GetType() == &type) {
        void* const place = host->ToChange();
        Quelba::HostValue::OnReplaced(place, type);
        return place;
    }
    throw Quelba::HostException("A " + value.ValueTypeName() + " is no " + Quelba::TypeManager::NameOf(type));
}

std::vector<core::Any> ItemsOf(core::Any list) {
    const core::Type* const type = list.GetType();
    // An empty Any has no type and is refused like a type without element access.
    if (!type || !type->ops.at) throw std::invalid_argument("a list of the app is needed");
    std::vector<core::Any> items;
    for (std::size_t i = 0; i < type->Count(list.Data()); ++i)
        items.push_back(core::Any::Copy(*type->element, type->At(list.Data(), i)));
    return items;
}

core::Json RecordOf(const std::map<std::string, core::Any>& values) {
    const Quelba::Conversion& toJson = Quelba::TypeManager::ConversionOf(core::TypeOf<core::Json>());
    core::Json record = core::Json::Object();
    for (const auto& [key, value] : values) record.Set(key, toJson.Converted(Quelba::FromAny(value)).Get<core::Json>());
    return record;
}

}  // namespace HotFix
