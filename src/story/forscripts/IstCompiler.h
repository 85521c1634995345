#pragma once

// The stricter parser of story text (docs/story-text.md). It makes a tree of statements, and lists what is wrong with
// the text in place of logging it. No line stops it.
//
//     IstCompiler compiler;
//     compiler.CompileLines({"mira@calm: Coming?", "- Yes", "\t>game.jumpKey ferry", "- No"});
//     compiler.stmts;      // one IstBranchStmt with two options
//     compiler.errors;     // "[Error] Ln 2: …"

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "core/Any.h"
#include "story/data/ZelConfig.h"
#include "story/data/text/IstCompilerSettings.h"
#include "story/forscripts/IstStmt.h"

class IstLanguageConsts : public core::Object {
    CLASS_TYPE(IstLanguageConsts)

public:
    static constexpr char16_t BranchOptionPrefix = ZelConfig::BranchOptionPrefix,
                              CommandPrefix = ZelConfig::CommandPrefix, CommentPrefix = ZelConfig::CommentPrefix,
                              FacePrefix = ZelConfig::FacePrefix, BestDialogPrefix = ZelConfig::BestDialogPrefix;
    static inline const std::vector<char16_t> DialogPrefixes = ZelConfig::DialogPrefixes,
                                              MonologuePrefixes = ZelConfig::MonologuePrefixes,
                                              MonologueSuffixes = ZelConfig::MonologueSuffixes;
};

ENUM_TYPE(IstCompilerErrorType, Error = 0, Warning = 1, Info = 2)

class IstCompilerError : public core::Object {
    CLASS_TYPE(IstCompilerError)

public:
    int line = 0;
    std::string message;
    IstCompilerErrorType type = IstCompilerErrorType::Error;

    std::string ToString() const;
};

class IstCompiler : public core::Object {
    CLASS_TYPE(IstCompiler)

public:
    using Stmts = std::vector<IstStmtRef>;
    using Args = core::Params<core::Any>;

    // A second call adds to what the first has made, and goes on with its indentation and its speaker.
    void CompileLines(const std::vector<std::string>& lines);
    void Clear();  // only the two lists

    Stmts stmts;
    std::vector<std::shared_ptr<IstCompilerError>> errors;
    const std::shared_ptr<IstCompilerSettings> settings = IstCompilerSettings::instance();

    // --- One line
    void CompileLine(const std::string& text, int line);
    int GetIndent(const std::string& text, int line);
    void CheckIndent(int line);
    bool CompileJS(const std::string& trimmed, int line);  // false: the line is more than one block
    bool CompileCode(const std::string& trimmed, int line);
    void CompileCommand(const std::string& text, int line, const std::string& firstCode);
    void CompileBranchOption(const std::string& text, int line, const std::string& firstCode);
    void CompileNarrative(const std::string& text, int line, const std::string& firstCode);
    void CompileDialog(const std::string& text, int line, const std::string& firstCode);
    void AddStmt(const IstStmtRef& stmt);  // below the last block of the level above; without one it is left out
    void AddError(int line, const std::string& format, const Args& args);
    void AddWarning(int line, const std::string& format, const Args& args);

    // --- Pieces of a line
    std::string GetFirstCode(const std::string& trimmed, std::string& surplusstr) const;
    std::string CompileCommandName(const std::string& text) const;
    bool IsNarrative(const std::string& text) const;
    int FindFirstDialogIndex(const std::string& text) const;
    std::string CompileBackslashString(const std::string& text) const;
    int GetActualTextLength(const std::string& text) const;

    // --- Afterwards: options move below the nearest line before them, which becomes their question.
    void ReplaceBranchForOptionsRoot(Stmts& list);  // at every level
    void ReplaceBranchForOptions(Stmts& list, int startIndex);

private:
    void Report(IstCompilerErrorType type, int line, std::string message);
    void WarnWhenLonger(const std::string& text, int limit, int line, const char* format);

    int currentIndent = 0, previousIndent = 0;
    IstStmtRef previousStmt;
    std::map<int, IstStmtRef> lastStmts;  // by level
    std::string frontCharacterName, frontCharacterFace;
};
