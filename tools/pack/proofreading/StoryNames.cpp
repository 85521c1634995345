/*
 * Gathers what a book's scripts define and what its chapters assign, and answers from that whether
 * a name may be there. LearnScript fills one entry a script; LearnChapter must come later, because
 * it asks Begins about the variables it meets, and a chapter read before its own script would keep
 * all that it assigns. Where a script cannot be compiled or computes its names, the answers lean
 * to yes, so that no name is called missing without proof.
 */
#include "StoryNames.h"

#include <algorithm>

#include "Language.h"
#include "core/Numbers.h"
#include "story/data/StoryNode.h"

namespace pack {

using core::Json;

// The first script listed beside common wins: of common, a and b it is a, and IsLoaded then takes
// b as not loaded.
std::string OwnScript(const Json& chapter) {
    for (const Json& each : chapter["info"]["script"].Items())
        if (each.ToText() != kCommonScript) return each.ToText();
    return "";
}

void StoryNames::LearnScript(const std::string& name, const std::string& text) {
    Script& script = scripts[name];
    if (name.empty()) script.functions.insert(Globals::Known().functions.begin(), Globals::Known().functions.end());
    const ScriptOutline outline = ScriptOutline::Of(name, text);
    // An outline with an error leaves the script unknown, so MayBegin says yes to any name; what
    // the outline did find is still taken in below.
    script.isKnown = !outline.error;
    for (const ScriptDeclaration& each : outline.declarations) {
        if (each.keyword == Quelba::TokenType::Var)
            own.insert(each.name);
        else if (name == kCommonScript)
            commonFunctions[each.name] = each.line;
    }
    for (const ScriptAct& act : outline.acts) {
        if (act.kind != ScriptAct::Set) continue;
        if (act.what.IsStoryTable()) {
            if (act.with.entries)
                for (const auto& [member, value] : *act.with.entries) LearnVariable(script, member, value);
            // A table assigned from something without readable entries may hold any name, so the
            // whole script counts as computing them.
            script.computesNames |= !act.with.entries;
            hasCommonVariables |= name == kCommonScript && act.with.entries && act.function == 0;
        } else if (act.what.IsStoryVariable()) {
            if (act.what.isNameComputed)
                script.computesNames = true;
            else
                LearnVariable(script, act.what.name, act.with);
        } else if (act.what.kind == ScriptOperand::Member) {
            if (act.what.owner.empty()) doubtful.insert(act.what.name);  // of what may be the table
        } else if (act.with.MayBeFunction()) {
            script.functions.insert(act.what.name);
        }
    }
}

void StoryNames::LearnVariable(Script& script, const std::string& name, const ScriptOperand& value) {
    // The first script that sets a variable decides its beginning value, by which IsNumberAsText
    // judges; a later one only adds the name to its own set.
    variables.try_emplace(name, value);
    script.variables.insert(name);
}

void StoryNames::LearnChapter(const Json& chapter) {
    // A single chapter that is no object turns this off for good, and MayExist and
    // HasFromBeginning then say yes to everything.
    areChaptersKnown &= chapter.IsObject();
    // An entry made here has isKnown false, so any variable may begin in that script.
    for (const Json& each : chapter["info"]["script"].Items()) scripts[each.ToText()];  // also one that is not there
    const std::string script = OwnScript(chapter);
    for (const Json& node : chapter["content"].Items()) {
        for (const Json& statement : node["l"].Items()) {
            if (!std::ranges::count(kAssignments, statement.GetText("n"))) continue;
            const std::string variable = statement["p"][0].ToText();
            assigned.insert(variable);
            // What one chapter keeps holds for all of them, since HasFromBeginning looks into this
            // set whatever the script.
            if (Begins(variable, script)) kept.insert(variable);
            // Only a plain "=" with a number counts: "5" does, a text or another operator does
            // not.
            if (statement.GetText("n") == "=" && core::TryParseDouble(statement["p"][1].ToText()))
                counted.insert(variable);
        }
        if (node["cmd"].GetText("m") == "open") entered.insert(node["cmd"]["p"].GetText("n"));
    }
}

bool StoryNames::IsLoaded(const std::string& script, const std::string& ownScript) {
    return script.empty() || script == kCommonScript || script == ownScript;
}

const std::string* StoryNames::ScriptOf(const std::string& function, const std::string& ownScript) const {
    const std::string* found = nullptr;
    // The map goes by name. A loaded script replaces an earlier find, so the last loaded one wins;
    // if none is loaded, the first that has the function stays. The result points to the key
    // within the map.
    for (const auto& [name, script] : scripts)
        if (script.functions.contains(function) && (!found || IsLoaded(name, ownScript))) found = &name;
    return found;
}

bool StoryNames::MayBeFunction(const std::string& name, const std::string& ownScript) const {
    return doubtful.contains(name) || std::ranges::any_of(scripts, [&](const auto& each) {
               return IsLoaded(each.first, ownScript) && !each.second.isKnown;
           });
}

bool StoryNames::Begins(const std::string& variable, const std::string& ownScript) const {
    return doubtful.contains(variable) || std::ranges::any_of(scripts, [&](const auto& each) {
               return IsLoaded(each.first, ownScript) && each.second.MayBegin(variable);
           });
}

// IsVariable and entered hold for all scripts and chapters together; only Begins looks at what
// this chapter loads.
bool StoryNames::MayBeVariable(const std::string& name, const std::string& ownScript) const {
    return IsVariable(name) || entered.contains(name) || Begins(name, ownScript);
}

bool StoryNames::MayExist(const std::string& variable) const {
    // An empty doubtful name stands for one that could not be told, so it lets every variable
    // exist.
    return !areChaptersKnown || entered.contains(variable) || doubtful.contains(variable) || doubtful.contains("") ||
           std::ranges::any_of(scripts, [&](const auto& each) { return each.second.MayBegin(variable); });
}

bool StoryNames::HasFromBeginning(const std::string& variable, const std::string& ownScript) const {
    return !areChaptersKnown || kept.contains(variable) || Begins(variable, ownScript);
}

bool StoryNames::IsNumberAsText(const std::string& variable) const {
    const auto known = variables.find(variable);
    return known != variables.end() && known->second.kind == ScriptOperand::Number && assigned.contains(variable);
}

bool StoryNames::HasNumbersAsTexts() const {
    // Going through the assigned ones is enough, since IsNumberAsText is false for all others.
    return std::ranges::any_of(assigned, [this](const std::string& each) { return IsNumberAsText(each); });
}

}  // namespace pack
