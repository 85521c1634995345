/*
 * Builds a table of commands by searching the registered types for marks. The first GetCommand
 * starts the gathering: a type with a command mark becomes an entry, and the marked fields of that
 * type and of its bases become the entry's parameters. The table and its flag are static, so all
 * callers share them.
 */
#include "story/forscripts/OviCommandLibrary.h"

#include <algorithm>

namespace {

// Only the class's own counts, not that of a base.
template <class Mark>
std::optional<Mark> MarkOf(const core::Type* type, const std::string& name) {
    if (!type) return std::nullopt;
    for (const core::Member& each : type->members) {
        // The type has to match exactly, because Get writes the value straight into a variable of
        // type Mark.
        if (each.name != name || !each.isStatic || !each.CanRead() || &each.type() != &core::TypeOf<Mark>()) continue;
        Mark mark;
        each.Get(nullptr, &mark);
        return mark;
    }
    return std::nullopt;
}

}  // namespace

std::string OviCommandInfo::syntax() const {
    std::string text = name();
    for (const auto& each : parameters)
        if (each) text += ' ' + each->name();
    return text;
}

std::shared_ptr<OviCommandInfo> OviCommandLibrary::GetCommand(const std::string& name) {
    if (!gathered) GatherCommands();
    return _commands.contains(name) ? _commands[name] : nullptr;
}

void OviCommandLibrary::GatherCommands() {
    _commands.clear();
    // Stays false if a type below throws, so the next GetCommand clears the table and gathers
    // again instead of using half of it.
    gathered = false;
    for (const core::Type* each : core::Type::All()) ProcessCommand(each);
    gathered = true;
}

void OviCommandLibrary::ProcessCommand(const core::Type* type) {
    // MarkOf leaves out the bases, so a subclass of a command does not become a second command of
    // the same name.
    const auto mark = MarkOf<OviCommandAttribute>(type, "commandMark");
    if (!mark) return;
    const auto command = std::make_shared<OviCommandInfo>();
    command->attribute = *mark;
    command->type = type;
    for (const core::Type* owner = type; owner; owner = owner->base)
        for (const core::Member& each : owner->members)
            if (const auto parameter = ProcessField(owner, each.name)) command->parameters.push_back(parameter);
    // The walk went from the type up through its bases, so where two indices are equal the stable
    // sort keeps the subclass's parameter in front.
    std::ranges::stable_sort(command->parameters, {}, &OviCommandParameterInfo::index);
    if (!_commands.emplace(mark->name, command).second)
        throw std::logic_error("two classes are marked as the command \"" + mark->name + '"');
}

std::shared_ptr<OviCommandParameterInfo> OviCommandLibrary::ProcessField(const core::Type* type,
                                                                         const std::string& field) {
    // The marks themselves come through here too: "secondsMark" looks for "secondsMarkMark", finds
    // none and gives null.
    const auto mark = MarkOf<OviCommandParameterAttribute>(type, field + "Mark");
    if (!mark || !type->Variable(field)) return nullptr;
    const auto parameter = std::make_shared<OviCommandParameterInfo>();
    parameter->attribute = *mark;
    parameter->field = field;
    return parameter;
}

CLASS_MEMBERS(OviCommandAttribute, void, CONSTRUCTOR(), name, category, docs, examples)
CLASS_MEMBERS(OviCommandParameterAttribute, void, CONSTRUCTOR(), index, name, docs)
CLASS_MEMBERS(OviCommandParameterInfo, core::Object, CONSTRUCTOR(), attribute, field, PROPERTY(name), PROPERTY(index))
CLASS_MEMBERS(OviCommandInfo, core::Object, CONSTRUCTOR(), attribute, type, parameters, PROPERTY(name),
              PROPERTY(category), PROPERTY(syntax))
CLASS_MEMBERS(OviCommandLibrary, core::Object, GetCommand, GatherCommands, ProcessCommand, ProcessField, _commands)
