/*
 * Turns the lines of a story script into a tree of statements. Each line is trimmed, measured for
 * indentation and sorted by its first characters into code, command, option, narrative or dialog;
 * `AddStmt` then hangs it under the statement one level up. That level is looked up in state
 * carried from line to line, so lines must come in script order. When all lines are in, a last
 * pass moves options under the line that asks their question. Faults in a script are collected in
 * `errors` and compiling goes on.
 */
#include "story/forscripts/IstCompiler.h"

#include <algorithm>
#include <set>

#include "app/DL.h"
#include "core/Log.h"
#include "core/Utf.h"
#include "story/data/text/StoryLine.h"

namespace {

template <class Stmt>
std::shared_ptr<Stmt> NewStmt(int line, const std::string& firstCode = {}) {
    auto stmt = std::make_shared<Stmt>();
    stmt->line = line;
    stmt->firstCode = firstCode;
    return stmt;
}

bool IsOptionStmt(const IstStmtRef& stmt) { return core::As<IstBranchOptionStmt>(stmt.get()); }

// White space divides them, but not between single quotes: 'the old ferry' is one, and '' an empty one.
std::vector<std::string> QuotedParameters(std::string_view text) {
    // `go 'the old ferry' ''` gives three parameters: go, the old ferry, and an empty one. Text
    // between quotes is trimmed too, and a quote also ends an unquoted word before it, so `a'b'`
    // gives a and b.
    std::vector<std::string> parameters;
    std::string pending;
    const auto finish = [&](bool evenWhenEmpty) {
        const std::string_view trimmed = core::Trim(pending);
        // The trimmed view points into `pending`, so it must be copied out before the clearing.
        if (evenWhenEmpty || !trimmed.empty()) parameters.emplace_back(trimmed);
        pending.clear();
    };
    bool quoted = false;
    for (std::size_t at = 0; at < text.size();) {
        const char32_t character = core::NextCharacter(text, at);
        // The old value of `quoted` is passed on: false at an opening quote, where an empty word
        // is dropped, and true at a closing one, where it is kept.
        if (character == '\'')
            finish(std::exchange(quoted, !quoted));
        else if (!quoted && core::IsWhiteSpace(character))
            finish(false);
        else
            core::AppendUtf8(pending, character);
    }
    // Ends the last word. After a quote that is never closed, everything up to the end is one
    // parameter.
    finish(false);
    return parameters;
}

// The question for the option at `place`: the nearest line before it, which becomes a branch if it is none yet.
IstStmtRef QuestionBefore(IstCompiler::Stmts& list, std::size_t place) {
    // Searches from `place` - 1 down to 0. Commands, code and other options on the way are passed
    // over, and null means no line can ask.
    while (place-- > 0) {
        const IstStmtRef asking = list[place];
        if (core::As<IstBranchStmt>(asking.get())) return asking;
        const auto dialog = std::dynamic_pointer_cast<IstDialogStmt>(asking);
        if (!dialog && !core::As<IstNarrativeStmt>(asking.get())) continue;
        const auto branch = NewStmt<IstBranchStmt>(asking->line, asking->firstCode);
        branch->text = branch->SetKey(asking->text);
        branch->dialog = dialog;
        // The branch takes the line's own slot, so the list keeps its length and the caller's
        // index stays valid.
        return list[place] = branch;
    }
    return nullptr;
}

}  // namespace

std::string IstCompilerError::ToString() const {
    return fmt::format("[{}] Ln {}: {}", core::EnumName(type), line, message);
}

// Line numbers count from 0. Questions are sorted out only after the last line, when the lists of
// siblings are complete.
void IstCompiler::CompileLines(const std::vector<std::string>& lines) {
    for (int line = 0; line < std::ssize(lines); ++line) CompileLine(lines[line], line);
    ReplaceBranchForOptionsRoot(stmts);
}

void IstCompiler::Clear() {
    stmts.clear();
    errors.clear();
}

// --- One line

void IstCompiler::CompileLine(const std::string& text, int line) {
    std::string rest(core::Trim(text)), firstCode;
    // A blank line returns before the indentation is updated, so it does not break the nesting
    // around it. A `#` line does update it and is checked like others.
    if (rest.empty()) return;
    previousIndent = std::exchange(currentIndent, GetIndent(text, line));
    CheckIndent(line);
    if (rest.starts_with('#')) return;
    // A line that is code as a whole ends here. Otherwise the leading code is split off into
    // `firstCode`, `rest` receives what follows, and that decides the kind of statement.
    if (rest.starts_with('{')) {
        if (CompileJS(rest, line)) return;
        firstCode = GetFirstCode(text, rest);
    }
    if (rest.starts_with('>')) return CompileCommand(rest, line, firstCode);
    if (rest.starts_with('-')) return CompileBranchOption(rest, line, firstCode);
    if (IsNarrative(rest)) return CompileNarrative(rest, line, firstCode);
    // Whatever no earlier test has claimed is dialog, so the order of these tests matters.
    CompileDialog(rest, line, firstCode);
}

int IstCompiler::GetIndent(const std::string& text, int line) {
    std::string_view rest = text;
    const int level = StoryLine::TakeIndentation(rest);
    // A space left over once the levels are taken is an error, yet the line is still compiled at
    // the level counted.
    if (rest.starts_with(' ')) AddError(line, "Error indentation. Only tab and 4-spaces are allowed.", {});
    return level;
}

void IstCompiler::CheckIndent(int line) {
    // After an option at level 1, a line at level 2 is right and one at level 3 is an error. Going
    // back to a shallower level is fine.
    if (IsOptionStmt(previousStmt) && currentIndent > previousIndent + 1)
        AddError(line, "Exactly 1 indentation should be added following a branch option.", {});
}

// Returns whether the line was used up. JSON is tried first, then plain code.
bool IstCompiler::CompileJS(const std::string& trimmed, int line) {
    const std::optional<core::Json> json = StoryLine::AsJson(trimmed);
    if (!json) return CompileCode(trimmed, line);
    const auto stmt = NewStmt<IstJSStmt>(line);
    stmt->jsonData = *json;
    AddStmt(stmt);
    return true;
}

bool IstCompiler::CompileCode(const std::string& trimmed, int line) {
    // Exactly one opening brace, and the first closing one as the last character: `{a=1}` passes,
    // while `{a} text` and `{a}{b}` are left to the caller.
    if (std::ranges::count(trimmed, '{') != 1 || trimmed.find('}') != trimmed.size() - 1) return false;
    const auto stmt = NewStmt<IstJSStmt>(line);
    stmt->text = trimmed;
    AddStmt(stmt);
    return true;
}

void IstCompiler::CompileCommand(const std::string& text, int line, const std::string& firstCode) {
    // `starts_with` serves as 0 or 1 here, so the mark is cut off only if it is there.
    const std::string command(core::Trim(text.substr(text.starts_with('>'))));
    const auto stmt = NewStmt<IstCommandStmt>(line, firstCode);
    stmt->name = CompileCommandName(command);
    // The name is the very beginning of `command`, so its size is where the parameters start.
    stmt->parameters = QuotedParameters(command.substr(stmt->name.size()));
    AddStmt(stmt);
}

void IstCompiler::CompileBranchOption(const std::string& text, int line, const std::string& firstCode) {
    const auto stmt = NewStmt<IstBranchOptionStmt>(line, firstCode);
    stmt->text = core::Trim(text.substr(text.starts_with('-')));
    WarnWhenLonger(stmt->text, settings->branchOptionCharacterLimit, line,
                   "Branch option exceeds character limit: {0}, which should not be greater than {1}.");
    AddStmt(stmt);
}

void IstCompiler::CompileNarrative(const std::string& text, int line, const std::string& firstCode) {
    WarnWhenLonger(text, settings->narrativeCharacterLimit, line,
                   "Narrative exceeds character limit: {0}, which should not be greater than {1}.");
    const auto stmt = NewStmt<IstNarrativeStmt>(line, firstCode);
    // Narrative is unescaped before the block and key are taken from it. Dialog does it the other
    // way round and unescapes just the spoken part, after the speaker is split off.
    stmt->text = stmt->SetKey(stmt->SetBlock(CompileBackslashString(text)));
    AddStmt(stmt);
}

void IstCompiler::CompileDialog(const std::string& text, int line, const std::string& firstCode) {
    const auto stmt = NewStmt<IstDialogStmt>(line, firstCode);
    const StoryLine::Dialog dialog =
        StoryLine::ReadDialog(stmt->SetKey(stmt->SetBlock(text)), frontCharacterName, frontCharacterFace);
    stmt->character = dialog.speaker;
    stmt->face = dialog.face.value_or("");
    stmt->monologue = dialog.monologue;
    stmt->SetSpoken(CompileBackslashString(dialog.spoken));
    // Read from the raw text. It lets `AddStmt` hang deeper lines under this one.
    stmt->isBlock = text.starts_with('=');
    if (stmt->monologue)
        WarnWhenLonger(stmt->text, settings->monologueCharacterLimit, line,
                       "Monologue exceeds character limit: {0}, which should not be greater than {1}");
    else
        WarnWhenLonger(stmt->text, settings->dialogCharacterLimit, line,
                       "Dialog exceeds character limit: {0}, which should not be greater than {1}");
    AddStmt(stmt);
}

// `lastStmts` holds the latest statement of each level. One at level 2 looks for its parent at
// level 1, while level 0 goes straight into `stmts`.
void IstCompiler::AddStmt(const IstStmtRef& stmt) {
    if (!stmt) throw std::invalid_argument("there is no statement to add");
    for (int level = currentIndent + 1; level < previousIndent; ++level) lastStmts.erase(level);
    previousStmt = lastStmts[currentIndent] = stmt;
    if (currentIndent == 0) return stmts.push_back(stmt);

    const IstStmtRef above = lastStmts[currentIndent - 1];
    // Only options and block lines take children. Below anything else the statement is remembered
    // for its level but joins no list. A statement is also kept from becoming its own child.
    if (!above || above == stmt || !(IsOptionStmt(above) || above->isBlock)) return;
    if (!IsOptionStmt(above)) stmt->ReplaceTabSpace();
    above->children.push_back(stmt);
}

// --- What is wrong

void IstCompiler::AddError(int line, const std::string& format, const Args& args) {
    Report(IstCompilerErrorType::Error, line, FormatText(format, args));
}

void IstCompiler::AddWarning(int line, const std::string& format, const Args& args) {
    Report(IstCompilerErrorType::Warning, line, FormatText(format, args));
}

void IstCompiler::Report(IstCompilerErrorType type, int line, std::string message) {
    IstCompilerError& error = *errors.emplace_back(std::make_shared<IstCompilerError>());
    error.type = type;
    error.line = line;
    error.message = std::move(message);
}

void IstCompiler::WarnWhenLonger(const std::string& text, int limit, int line, const char* format) {
    // A text exactly as long as the limit passes. The length shown in the message is counted in
    // UTF-16 units, in which many emoji take two.
    if (GetActualTextLength(text) > limit) AddWarning(line, format, {static_cast<int>(core::Utf16Length(text)), limit});
}

// --- Pieces of a line

std::string IstCompiler::CompileCommandName(const std::string& text) const {
    std::size_t end = 0;
    // `NextCharacter` moves `at` past the character it reads, so `end` follows one step behind and
    // stops before the white space: 4 for `goto x`.
    for (std::size_t at = 0; at < text.size() && !core::IsWhiteSpace(core::NextCharacter(text, at));) end = at;
    return text.substr(0, end);
}

std::string IstCompiler::GetFirstCode(const std::string& trimmed, std::string& surplusstr) const {
    return StoryLine::FirstCode(trimmed, surplusstr);
}
bool IstCompiler::IsNarrative(const std::string& text) const { return StoryLine::IsNarrative(text); }
int IstCompiler::FindFirstDialogIndex(const std::string& text) const { return StoryLine::FirstDialogIndex(text); }
std::string IstCompiler::CompileBackslashString(const std::string& text) const { return StoryLine::Unescaped(text); }
int IstCompiler::GetActualTextLength(const std::string& text) const { return StoryLine::ActualLength(text); }

// --- Questions

void IstCompiler::ReplaceBranchForOptionsRoot(Stmts& list) {
    // Without recursion, and each statement once: a script may have made one its own child.
    std::vector<IstStmtRef> open(list), parents;
    for (std::set<IstStmtRef> seen; !open.empty();) {
        const IstStmtRef stmt = std::move(open.back());
        open.pop_back();
        if (!stmt || !seen.insert(stmt).second) continue;
        // The options of a branch that an earlier call has made are where they belong.
        if (!core::As<IstBranchStmt>(stmt.get())) parents.push_back(stmt);
        open.insert(open.end(), stmt->children.begin(), stmt->children.end());
    }
    // Parents were gathered from the top down and are worked off from the back, so inner lists are
    // regrouped before the outer ones that hold them. The top list comes last.
    for (; !parents.empty(); parents.pop_back()) ReplaceBranchForOptions(parents.back()->children, 0);
    ReplaceBranchForOptions(list, 0);
}

// Works in two passes: options are first added to their branches, then removed from `list`, so
// places stay valid during the search. From narrative, option, option, command, option comes
// branch, command, with all three options under the branch. The question may lie before
// `startIndex`.
void IstCompiler::ReplaceBranchForOptions(Stmts& list, int startIndex) {
    struct Group {
        IstStmtRef branch;
        std::size_t firstChild;
    };
    std::vector<Group> groups;
    for (std::size_t place = std::max(startIndex, 0); place < list.size(); ++place) {
        if (!IsOptionStmt(list[place])) continue;
        const IstStmtRef branch = QuestionBefore(list, place);
        if (!branch) {
            AddError(list[place]->line, "Previous narrative cannot be found as a branch for this option.", {});
            // If this option has no question before it, the search ends here, and the option stays
            // in the list.
            break;
        }
        // The size is noted before the options are added, so it marks where this group begins
        // among the branch's children.
        groups.push_back({branch, branch->children.size()});
        for (; place < list.size() && IsOptionStmt(list[place]); ++place) branch->children.push_back(list[place]);
    }

    // A group takes with it the later ones of its branch, and so finds their options gone.
    for (; !groups.empty(); groups.pop_back()) {
        // A copy, so the loops below hold even if a nested call changes the branch's children.
        const Stmts options = groups.back().branch->children;
        for (std::size_t i = options.size(); i-- > groups.back().firstChild;)
            if (std::erase(list, options[i]) == 0) core::Log::Error("Index = -1[{}]", options[i]->ToString());
        // Options hold lists of their own, where further questions may wait.
        for (const IstStmtRef& each : options)
            if (each) ReplaceBranchForOptions(each->children, 0);
    }
}

CLASS_MEMBERS(IstLanguageConsts, core::Object, BranchOptionPrefix, CommandPrefix, CommentPrefix, FacePrefix,
              BestDialogPrefix, DialogPrefixes, MonologuePrefixes, MonologueSuffixes)
CLASS_MEMBERS(IstCompilerError, core::Object, CONSTRUCTOR(), line, message, type, ToString)
CLASS_MEMBERS(IstCompiler, core::Object, CONSTRUCTOR(), CompileLines, Clear, stmts, errors, settings, CompileLine,
              GetIndent, CheckIndent, CompileJS, CompileCode, CompileCommand, CompileBranchOption, CompileNarrative,
              CompileDialog, AddStmt, AddError, AddWarning, GetFirstCode, CompileCommandName, IsNarrative,
              FindFirstDialogIndex, CompileBackslashString, GetActualTextLength, ReplaceBranchForOptionsRoot,
              ReplaceBranchForOptions)
