/*
 * Checks the JSON of a book against short forms that say which members an object may have. Fits
 * splits a form into slots and hands each member to FitsSlot, which calls Fits again for an object
 * within, so one call goes down through all that has a form. Mistakes go to `tell` as they are
 * met. The result is false only for a value of the wrong shape: an unknown member or an odd time
 * is told, yet leaves it true.
 */
#include "Forms.h"

#include <fmt/core.h>

#include <algorithm>
#include <vector>

#include "core/Numbers.h"
#include "story/data/StoryNode.h"

namespace pack {

using core::Json;

namespace {

constexpr double kLongestWait = 60;  // seconds

// A name in brackets is looked up here or among the story nodes when a value is checked. One that
// is in neither gives an empty form, and then each member is told as unknown.
constexpr std::pair<std::string_view, std::string_view> kForms[] = {
    {"chapter", "info{info} download[unit] content[*]"},
    {"info", "script[] start"},
    {"unit", "n l[] down[file]"},
    {"file", "t n"},
    {"statement", "n fn p[] o"},
    {"speaker", "n f ml"},

    {"candidate", "n cost describe l b be f h c"},  // an outfit, with what else it changes (ZelCharacter.h)
    {"point", "x y"},
    {"post", "hi nn t c"},
    {"comment", "role nickname content time"},

    {"info.json",
     "characters[character] scenes[named] backGrounds[named] characterTypes[type] characterModelList[model]"},
    {"character",
     "name displayName characterDesc characterFrequency characterBody characterLeft characterFace characterHair "
     "characterClothes path type"},
    {"named", "name"},
    {"type",
     "name pos[] scale[] telPos[] telScale[] videoPos[] videoScale[] smsPos[] smsScale[] dialogPos[] dialogScale[] "
     "selectModelPos[] selectModelScale[]"},
    {"model", "name characterName partValue[]"},

    {"art.json", "size[] position[] scale[] bodies[body] partCollections[collection]"},
    {"body", "body{layer} faces[layer]"},
    {"collection", "name parts[layer] maxLayer currentPartIndex"},
    {"layer", "name part characterName body param ID position[] order cost effect description"},
};

struct Slot {
    std::string_view name, mark, inside;  // "c{speaker}" is "c", "{", "speaker"
};

// "info{info} content[*]" gives "info", "{", "info" and "content", "[", "*"; a bare "n" has an
// empty mark and inside. The slots are views into `form`, whose text must outlive them.
std::vector<Slot> SlotsOf(std::string_view form) {
    std::vector<Slot> slots;
    while (!form.empty()) {
        const std::string_view word = form.substr(0, form.find(' '));
        const std::size_t mark = std::min(word.find_first_of(":[{*"), word.size());
        const std::string_view behind = word.substr(std::min(mark + 1, word.size()));
        slots.push_back({word.substr(0, mark), word.substr(mark, 1), behind.substr(0, behind.find_first_of("]}"))});
        form.remove_prefix(std::min(word.size() + 1, form.size()));
    }
    return slots;
}

const Slot* Find(const std::vector<Slot>& slots, std::string_view name) {
    const auto found = std::ranges::find(slots, name, &Slot::name);
    return found == slots.end() ? nullptr : &*found;
}

// A key that would fit into an object beside it gets that hint: with "c{speaker}" in the form, a
// stray "n" next to a "c" is told to belong inside. Otherwise the message lists what the form
// allows.
std::string Unknown(const Json& part, const std::vector<Slot>& slots, const std::string& name, std::string_view key) {
    std::string known;
    for (const Slot& each : slots) {
        if (each.mark == "{" && part.Find(each.name) && Find(SlotsOf(FormOf(each.inside)), key))
            return fmt::format("\"{}\" does nothing beside \"{}\": it belongs inside", key, each.name);
        known += fmt::format(" {}", each.name);
    }
    return fmt::format("{} has no \"{}\"; it may have{}", name, key, known.empty() ? " nothing" : known);
}

bool FitsSlot(const Json& value, const Slot& slot, const OnMistake& tell, const IsVariable& isVariable) {
    const std::string name = fmt::format("\"{}\"", slot.name);
    const auto fail = [&](const std::string& reason) {
        tell(name + " " + reason);
        return false;
    };
    // A null passes whatever the slot asks for.
    if (value.IsNull() || slot.mark == "*") return true;
    if (slot.mark == "[") {
        if (!value.IsArray()) return fail("must be a list, between [ and ]");
        bool fits = true;
        for (const Json& each : value.Items()) {
            // Each entry is checked as an object under the name of the list, and &= goes on after
            // a bad one, so that the mistakes of the others are told too.
            if (!slot.inside.empty())
                fits &= FitsSlot(each, {slot.name, "{", slot.inside}, tell, isVariable);
            else if (each.IsArray() || each.IsObject())
                return fail("may list only texts and numbers");
        }
        return fits;
    }
    if (slot.mark == "{") {
        // Empty braces stand for a value with its seconds, which is held against "v t:s" below.
        if (slot.inside.empty() && !value.IsObject())
            return fail(fmt::format("needs a value and its seconds, {{\"v\": {}, \"t\": 1}}", value.ToJson()));
        if (!value.IsObject())
            return fail(fmt::format("holds {}, where an object belongs, between {{ and }}", value.ToJson()));
        return slot.inside == "*" ||
               Fits(value, slot.inside.empty() ? "v t:s" : FormOf(slot.inside), name, tell, isVariable);
    }
    if (value.IsArray() || value.IsObject()) return fail("must be a text or a number");
    if (slot.mark != ":") return true;
    // The value is a plain text or number by now, so what `fail` returns is dropped: a wrong time
    // is told, but the result stays true. At most one mistake is told for each time. 600 passes as
    // a number and is then told as 10 minutes.
    const std::string text = value.ToText();
    if (slot.inside == "s" && !text.empty() && !core::TryParseDouble(text))
        fail(fmt::format("must be a number of seconds, and not \"{}\"", text));
    else if (slot.inside == "v" && isVariable && !text.empty() && !core::TryParseInteger<int>(text) &&
             !isVariable(text))
        fail(fmt::format("is \"{}\", and may be whole seconds, or a variable of the scripts", text));
    else if (value.ToDouble() > kLongestWait)
        fail(fmt::format("is in seconds, and {} are {:.0f} minutes", text, value.ToDouble() / 60));
    return true;
}

}  // namespace

// Story nodes are asked first and would hide a form of the same name in kForms.
std::string_view FormOf(std::string_view part) {
    for (const StoryNode& each : kStoryNodes)
        if (each.code == part) return each.members;
    const auto* const found = std::ranges::find(kForms, part, [](const auto& each) { return each.first; });
    return found == std::end(kForms) ? "" : found->second;
}

bool Fits(const Json& part, std::string_view form, const std::string& name, const OnMistake& tell,
          const IsVariable& isVariable) {
    const std::vector<Slot> slots = SlotsOf(form);
    bool fits = true;
    for (const auto& [key, value] : part.Members()) {
        if (const Slot* const slot = Find(slots, key))
            fits &= FitsSlot(value, *slot, tell, isVariable);
        else
            tell(Unknown(part, slots, name, key));
    }
    return fits;
}

}  // namespace pack
