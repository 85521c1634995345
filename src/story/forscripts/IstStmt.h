#pragma once

// The statements that IstCompiler makes of story text.

#include <memory>
#include <string>
#include <vector>

#include "core/Json.h"
#include "core/Type.h"

class IstStmt;
using IstStmtRef = std::shared_ptr<IstStmt>;

class IstStmt : public core::Object {
    CLASS_TYPE(IstStmt)

public:
    std::string key;
    int line = 0;           // from 0
    std::string firstCode;  // its precondition; empty: none
    std::string text;
    std::vector<IstStmtRef> children;
    bool isBlock = false;  // the indented lines that follow are its children

    std::string GetKey() const { return key.empty() ? std::to_string(line) : key; }
    virtual std::string ToString() const { return std::string(GetType().fullName); }
    virtual std::string GetText() const { return {}; }
    virtual void ReplaceTabSpace() {}

    // Each takes its prefix off the text and returns the rest: "[key&bell]" names the key, "=" makes a block.
    std::string SetKey(const std::string& text);
    std::string SetBlock(const std::string& text);
};

class IstNarrativeStmt : public IstStmt {
    CLASS_TYPE(IstNarrativeStmt)

public:
    std::string ToString() const override { return text; }
    void ReplaceTabSpace() override { text.erase(0, text.starts_with('\t')); }
};

class IstDialogStmt : public IstStmt {
    CLASS_TYPE(IstDialogStmt)

public:
    std::string character, face;
    bool monologue = false;

    const std::string& Spoken() const { return text; }
    void SetSpoken(const std::string& spoken) { text = SetBlock(spoken); }
    std::string ToString() const override;
    void ReplaceTabSpace() override;
};

// A question. Its children are its options.
class IstBranchStmt : public IstStmt {
    CLASS_TYPE(IstBranchStmt)

public:
    IstBranchStmt() { isBlock = true; }
    std::shared_ptr<IstDialogStmt> dialog;  // null when nobody asks it

    std::string ToString() const override { return text; }
};

class IstBranchOptionStmt : public IstStmt {
    CLASS_TYPE(IstBranchOptionStmt)

public:
    IstBranchOptionStmt() { isBlock = true; }
    core::Ref<IstBranchStmt> branch;  // for its users; the compiler leaves it empty

    std::string ToString() const override { return "- " + text; }
};

class IstCommandStmt : public IstStmt {
    CLASS_TYPE(IstCommandStmt)

public:
    std::string name;
    std::vector<std::string> parameters;
};

// A line that is one block in braces: JSON, or else code, which is then its text.
class IstJSStmt : public IstStmt {
    CLASS_TYPE(IstJSStmt)

public:
    core::Json jsonData;

    std::string ToString() const override { return jsonData.IsNull() ? "JS: " + text : jsonData.ToJson() + '\n'; }
};
