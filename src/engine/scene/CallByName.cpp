#include "engine/scene/CallByName.h"

#include "core/Any.h"

namespace engine {

bool CallByName(core::Object& object, std::string_view method, std::string_view text) {
    const core::Member* plain = nullptr;
    for (const core::Member* member : object.GetType().Methods(method)) {
        if (member->parameters.empty()) {
            if (!plain) plain = member;
            continue;
        }
        if (member->parameters.size() != 1 || text.empty()) continue;
        const core::Type& type = member->parameters[0].type();
        core::Any value = core::Any::Make(type);
        if (!type.FromText(value.Data(), text)) continue;
        void* argument = value.Data();
        member->Call(&object, &argument);
        return true;
    }
    if (plain) plain->Call(&object, nullptr);
    return plain != nullptr;
}

}  // namespace engine
