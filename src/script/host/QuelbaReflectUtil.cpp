/*
 * Turns registry names into those of source text and sorts types by them, regardless of case.
 */
#include "script/host/QuelbaReflectUtil.h"

#include <algorithm>

#include "core/Utf.h"
#include "script/Error.h"
#include "script/host/HostCollection.h"
#include "script/host/TypeManager.h"

namespace Quelba {

std::string QuelbaReflectUtil::GetFullName(const core::Type& type) {
    std::string name = TypeManager::NameOf(type);
    if (HostCollection::GenericParameters(type) > 0) throw HostException("未声明的模板类 : " + name);
    // "UI.UIMail+Order" becomes "UI.UIMail.Order".
    std::ranges::replace(name, '+', '.');
    return name;
}

void QuelbaReflectUtil::SortType(std::vector<const core::Type*>& types) {
    // Equal names keep their order; a bare generic definition in the list makes the sort throw.
    std::ranges::stable_sort(types, {},
                             [](const core::Type* type) { return type ? core::ToLower(GetFullName(*type)) : ""; });
}

}  // namespace Quelba
