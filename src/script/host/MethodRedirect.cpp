/*
 * Keeps a table of registered methods and what runs in their stead. ReplaceMethod looks both up by
 * name and exact parameters and writes the entry; Call in the header goes to CallReplaced as soon
 * as the table holds something.
 */
#include "script/host/MethodRedirect.h"

#include <algorithm>

#include "core/Log.h"

namespace Quelba {

namespace {

const core::Member* FindMethod(const core::Type& type, std::string_view name,
                               std::span<const core::Type* const> parameters) {
    for (const core::Member* each : type.Methods(name)) {
        const auto fits = [](const core::Parameter& parameter, const core::Type* wanted) {
            return &parameter.type() == wanted;
        };
        // Given both ends, this compares the lengths too, so a method with more or fewer
        // parameters does not fit.
        if (std::equal(each->parameters.begin(), each->parameters.end(), parameters.begin(), parameters.end(), fits)) {
            return each;
        }
    }
    return nullptr;
}

}  // namespace

bool MethodRedirect::ReplaceMethod(const core::Type& targetType, std::string_view targetMethod,
                                   const core::Type& injectType, std::string_view injectMethod,
                                   std::span<const core::Type* const> parameters) {
    const core::Member* target = FindMethod(targetType, targetMethod, parameters);
    const core::Member* inject = FindMethod(injectType, injectMethod, parameters);
    // The result is written into memory that the caller made for the target's type, so the types
    // must be the same one.
    if (!target || !inject || &target->type() != &inject->type()) return false;
    Entry entry{target, inject, nullptr};
    if (!inject->isStatic && (target->isStatic || !targetType.DerivesFrom(injectType))) {
        entry.standIn = injectType.Create();
        if (!entry.standIn) return false;
    }
    core::Log::Info(sizeof(void*) == 4 ? "Version x86 Relaese" : "Version x64 Relaese");
    // A method has one entry at most, and the latest replacement counts.
    std::erase_if(table, [&](const Entry& each) { return each.target == target; });
    table.push_back(std::move(entry));
    return true;
}

void MethodRedirect::CallReplaced(const core::Member& method, void* object, void* const* arguments, void* result) {
    const auto found = std::ranges::find(table, &method, &Entry::target);
    if (found == table.end()) return method.call(object, arguments, result);
    const Entry entry = *found;  // the call may change the table
    // Calls the method directly, so replacements do not chain: with A replaced by B and B by C, a
    // call of A runs B.
    entry.inject->call(entry.standIn ? entry.standIn.get() : object, arguments, result);
}

}  // namespace Quelba
