#pragma once

// What a script does with the app's names and the story's, read from its compiled form.
//
//     const ScriptOutline outline = ScriptOutline::Of("common", text);
//     for (const ScriptAct& act : outline.acts)
//         if (act.kind == ScriptAct::Set && act.what.IsStoryVariable()) Know(act.what.name);

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "script/compiler/Token.h"
#include "script/machine/Opcode.h"
#include "story/data/StoryWords.h"

namespace pack {

// A value, as far as the code tells what it will be.
struct ScriptOperand {
    enum Kind { Computed, Null, Boolean, Number, Text, Map, Function, Local, Global, Member, Result };
    using Entries = std::vector<std::pair<std::string, ScriptOperand>>;

    Kind kind = Computed;
    int line = 0;
    std::string name = {};        // of a global or a member, the text of a Text, the function that gave a Result
    std::string owner = {};       // of a member: the global that it belongs to; empty for any other object
    bool isNameComputed = false;  // so it is not known
    bool isAssigned = false;      // the value of an assignment
    std::shared_ptr<Entries> entries = {};  // of a map that is written out

    bool IsStoryVariable() const { return kind == Member && owner == kStoryVariables; }
    bool IsStoryTable() const { return kind == Global && name == kStoryVariables; }
    // Also where only a run would tell.
    bool MayBeFunction() const { return kind == Computed || kind >= Function; }
    std::string Shown() const;  // "tab.brave"
};

struct ScriptAct {
    enum Kind {
        Read,     // `what`, a global or a member
        Set,      // `what`, a global or a member, to `with`
        Call,     // `what`
        Compute,  // `what` and `with`, by the instruction `sign`
        Test,     // `what`, as a condition
    };
    Kind kind;
    int line;
    ScriptOperand what, with = {};
    Quelba::Opcode sign = Quelba::Opcode::None;
    int function = 0;       // in which it stands, counted from 1; 0: outside of all
    bool isInLoop = false;  // for the condition of one
};

// Outside of all braces. What `var` gives is the script's own.
struct ScriptDeclaration {
    Quelba::TokenType keyword;  // Var, Function or Class
    std::string name;
    int line;
};

struct ScriptOutline {
    std::optional<std::string> error;  // of the compiler; all else is empty then
    std::vector<ScriptAct> acts;       // those outside of functions first
    std::vector<ScriptDeclaration> declarations;

    static ScriptOutline Of(std::string_view name, std::string_view text);
};

}  // namespace pack
