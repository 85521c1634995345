#pragma once

// The functions and variables of a book's scripts, as its chapters find them.

#include <map>
#include <set>
#include <string>

#include "Outline.h"
#include "core/Json.h"

namespace pack {

using Names = std::set<std::string, std::less<>>;

// The script that a chapter loads beside common; empty: none.
std::string OwnScript(const core::Json& chapter);

class StoryNames {
public:
    // --- What is there. The script of the name "" is what the publisher offers to all books.
    // Whatever a chapter names may stand in one that it loads and that was not learned, or cannot be compiled.
    void LearnScript(const std::string& script, const std::string& text);
    void LearnChapter(const core::Json& chapter);  // once all scripts are known; null: it cannot be read

    // --- What a chapter has, by its own script
    static bool IsLoaded(const std::string& script, const std::string& ownScript);
    // The script that has this function, of those that the chapter loads if possible; null: there is none.
    const std::string* ScriptOf(const std::string& function, const std::string& ownScript) const;
    bool IsVariable(const std::string& name) const { return variables.contains(name); }
    bool MayBeFunction(const std::string& name, const std::string& ownScript) const;  // that ScriptOf does not know
    // Also what readers enter, what a script computes, and what only its run would tell.
    bool MayBeVariable(const std::string& name, const std::string& ownScript) const;
    bool MayExist(const std::string& variable) const;  // in any chapter
    // Whether the variable begins in a script that this chapter loads, or a chapter that loads such a one assigns it.
    // Any other is there only for who has read a chapter with that script.
    bool HasFromBeginning(const std::string& variable, const std::string& ownScript) const;
    // It begins as a number, and is a text as soon as a chapter has changed it.
    bool IsNumberAsText(const std::string& variable) const;
    bool HasNumbersAsTexts() const;

    std::map<std::string, ScriptOperand> variables;  // with the value that they begin with
    std::map<std::string, int> commonFunctions;      // with their lines
    Names own;                                       // that a script keeps to itself, by `var`
    Names doubtful;                                  // which may be anything
    Names entered;                                   // by readers
    Names counted;                                   // variables that a chapter has set to a number
    bool hasCommonVariables = false;                 // the script that all chapters load makes their table

private:
    struct Script {
        Names functions, variables;
        bool isKnown = false, computesNames = false;  // tab["stock_" + ware] = 4
        bool MayBegin(const std::string& name) const { return !isKnown || computesNames || variables.contains(name); }
    };
    void LearnVariable(Script& script, const std::string& name, const ScriptOperand& value);
    bool Begins(const std::string& variable, const std::string& ownScript) const;

    std::map<std::string, Script> scripts;
    Names assigned;  // by chapters
    Names kept;      // by those that have the variable
    bool areChaptersKnown = true;
};

}  // namespace pack
