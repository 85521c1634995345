// The scripts of a book.

#include <fmt/core.h>

#include <algorithm>

#include "Language.h"
#include "Outline.h"
#include "Proofreading.h"

namespace pack {

namespace {

// Goes through one outline several times, once or more for each kind of mistake. The searches
// share nothing but `found`, so their order decides just the order of the messages.
class ScriptReading {
public:
    ScriptReading(std::string_view name, const ScriptOutline& script, const StoryNames& story)
        : isCommon(name == kCommonScript), script(script), story(story) {}

    // Moves the mistakes out at the end, so an object is good for one reading.
    Proofreader::Mistakes Read() {
        FindWhatIsTheApps();
        FindConditionsThatSet();
        FindTextsAsNumbers();
        FindNamesGivenTwice();
        FindLostVariables();
        FindUnknownVariables();
        return std::move(found);
    }

private:
    template <class... T>
    void Tell(int line, fmt::format_string<T...> format, T&&... values) {
        found.push_back(fmt::format("line {}: ", line) + fmt::format(format, std::forward<T>(values)...));
    }

    // What fails when a book's script runs, and would be nobody's mistake in one of the app's.
    void FindWhatIsTheApps() {
        const Globals& globals = Globals::Known();
        Names own;  // globals, and members that it adds to the libraries
        for (const ScriptAct& act : script.acts)
            if (act.kind == ScriptAct::Set) own.insert(act.what.Shown());
        // A set, so that a name read twice in one line is told once. Its messages come after the
        // others of this search, in the order of their lines.
        std::set<std::pair<int, std::string>> refused;
        for (const ScriptAct& act : script.acts) {
            const ScriptOperand& what = act.what;
            if (act.kind == ScriptAct::Read && what.kind == ScriptOperand::Global &&
                globals.ofApp.contains(what.name) && !own.contains(what.name))
                refused.emplace(act.line, what.name);
            // From here on it is about members. If the script has set the owner itself, that is no
            // longer the app's class or library, and its members are the script's affair.
            if (what.kind != ScriptOperand::Member || own.contains(what.owner)) continue;
            if (act.kind == ScriptAct::Set && globals.classes.contains(what.owner))
                Tell(act.line,
                     "a book cannot change the class \"{}\", so the script fails here: write a function of your own, "
                     "which takes the value",
                     what.owner);
            // A library can be added to: a call passes if the book's library has the name or the
            // script sets that member somewhere. A computed name cannot be looked up and is let
            // through.
            const auto library = globals.libraries.find(what.owner);
            if (act.kind == ScriptAct::Call && library != globals.libraries.end() && !what.isNameComputed &&
                !library->second.contains(what.name) && !own.contains(what.Shown()))
                Tell(act.line, "books have no \"{}\", so the script fails here", what.Shown());
        }
        for (const auto& [line, name] : refused) Tell(line, "\"{}\" is the app's own, so the script fails here", name);
    }

    // if (tab.brave = 1). What a call gives may be kept on purpose, and so may what ends a loop: while (each =
    // each.next)
    void FindConditionsThatSet() {
        for (const ScriptAct& act : script.acts) {
            const ScriptOperand& value = act.what;
            const bool isRead = value.kind == ScriptOperand::Local || value.kind == ScriptOperand::Global ||
                                value.kind == ScriptOperand::Member;
            // A number is told even in a loop: while (a = 1) is a mistake, while (a = b) is not.
            // In an "if", a = b is told too, since `isInLoop` is false there.
            if (act.kind == ScriptAct::Test && value.isAssigned && value.kind != ScriptOperand::Result &&
                !(act.isInLoop && isRead))
                Tell(value.line, "\"=\" sets, \"==\" compares");
        }
    }

    // tab.brave > 0 holds until the first += of a chapter. A function that has set the variable itself knows better.
    void FindTextsAsNumbers() {
        // Counts on the acts of a function standing together in the list: `own` is emptied
        // whenever the function changes. Within one, a variable is excused only from its first Set
        // onwards. Code outside of functions is not told, but its sets pass through `own` all the
        // same.
        int function = 0;
        Names own;
        for (const ScriptAct& act : script.acts) {
            if (std::exchange(function, act.function) != act.function) own.clear();
            if (act.kind == ScriptAct::Set) own.insert(act.what.Shown());
            if (act.kind != ScriptAct::Compute || function == 0) continue;
            // Either side may be the variable, so the pair is tried both ways round. For tab.brave
            // < tab.luck that can give two messages. Where the name is computed, it is enough that
            // the story has any such variable.
            for (const auto& [value, other] : {std::pair(&act.what, &act.with), std::pair(&act.with, &act.what)})
                if (value->IsStoryVariable() && !own.contains(value->Shown()) && CountsWith(act.sign, *other) &&
                    (value->isNameComputed ? story.HasNumbersAsTexts() : story.IsNumberAsText(value->name)))
                    Tell(act.line, "\"{0}\" is a text once a chapter has changed it: write toNumber({0})",
                         value->Shown());
        }
    }
    // These three take texts too, and then do something else.
    static bool CountsWith(Quelba::Opcode sign, const ScriptOperand& other) {
        using enum Quelba::Opcode;
        // tab.brave + 1 counts because of the number, and tab.brave + toNumber(x) because of the
        // call. tab.brave + "!" joins texts and is left alone, while tab.brave - x counts whatever
        // x is.
        const bool isNumber =
            other.kind == ScriptOperand::Number || (other.kind == ScriptOperand::Result && other.name == "toNumber");
        return isNumber || (sign != Plus && sign != Equal && sign != NotEqual);
    }

    void FindNamesGivenTwice() {
        std::map<std::string, std::string> functions, variables;  // with their places
        const auto give = [this](std::string& place, const std::string& name, int line) {
            if (!place.empty()) Tell(line, "\"{}\" stands in {} already, and this one replaces it", name, place);
            place = fmt::format("line {}", line);
        };
        // The functions of common are there before a chapter's own. For common itself they are
        // left out, or each would be told as standing there already.
        if (!isCommon)
            for (const auto& [name, line] : story.commonFunctions)
                functions[name] = fmt::format("line {} of common", line);
        for (const ScriptDeclaration& each : script.declarations)
            if (each.keyword != Quelba::TokenType::Var) give(functions[each.name], each.name, each.line);
        for (const ScriptAct* const table : NewTables())
            for (const auto& [name, value] : *table->with.entries) give(variables[name], name, value.line);
    }

    void FindLostVariables() {
        for (const ScriptDeclaration& each : script.declarations)
            if (each.keyword == Quelba::TokenType::Var && each.name == kStoryVariables)
                Tell(each.line, "\"var\" keeps this \"tab\" from the story: leave it out, and write tab =");
        const auto tables = NewTables();
        if (!tables.empty() && !isCommon && story.hasCommonVariables)
            Tell(tables.back()->line, "this new \"tab\" wipes the variables of common: write tab.name = 0 for each");
        else if (tables.size() > 1)
            Tell(tables.back()->line, "this new \"tab\" wipes the one of line {}: write tab.name = 0 for each",
                 tables.front()->line);
    }

    void FindUnknownVariables() {
        // Calls are gathered beforehand, so that a member which is called anywhere in the script
        // is not taken for a variable without a value.
        Names called;  // the functions of the table itself
        for (const ScriptAct& act : script.acts)
            if (act.kind == ScriptAct::Call) called.insert(act.what.Shown());
        for (const ScriptAct& act : script.acts)
            if (act.kind == ScriptAct::Read && act.what.IsStoryVariable() && !called.contains(act.what.Shown()) &&
                !story.MayExist(act.what.name))
                Tell(act.line, "nothing gives \"{}\" a value: let it begin in common", act.what.Shown());
    }

    // Where it makes the table of the story's variables.
    std::vector<const ScriptAct*> NewTables() const {
        std::vector<const ScriptAct*> tables;
        // Requires a map that is written out, so callers may follow `with.entries` without asking.
        // A table made inside a function does not count. The pointers lead into `script.acts` and
        // hold as long as the outline does.
        for (const ScriptAct& act : script.acts)
            if (act.kind == ScriptAct::Set && act.what.IsStoryTable() && act.with.entries && act.function == 0)
                tables.push_back(&act);
        return tables;
    }

    const bool isCommon;
    // Both are references: the outline and the names must outlive the reading.
    const ScriptOutline& script;
    const StoryNames& story;
    Proofreader::Mistakes found;
};

}  // namespace

// A script that does not compile gives no list but an exception with the compiler's words, as its
// outline is empty then and would seem to have no mistakes.
Proofreader::Mistakes Proofreader::InScript(std::string_view name, std::string_view text) const {
    const ScriptOutline script = ScriptOutline::Of(name, text);
    if (script.error) throw std::runtime_error(*script.error);
    return ScriptReading(name, script, names.story).Read();
}

}  // namespace pack
