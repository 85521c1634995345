/*
 * Takes the key and block prefixes off written text, keeping what they say in the statement, and
 * prints dialogue back as a line.
 */
#include "story/forscripts/IstStmt.h"

std::string IstStmt::SetKey(const std::string& written) {
    constexpr std::string_view prefix = "[key&";
    const std::size_t open = written.find(prefix), close = written.find(']', open);
    // "[key&bell]Hi" has its "]" at 9, so key becomes the 4 characters from 5 and "Hi" is
    // returned. An empty or unclosed key leaves both text and key as they were.
    if (!written.starts_with('[') || close == written.npos || close == open + prefix.size()) return written;
    std::string rest = written.substr(close + 1);
    key = written.substr(open + prefix.size(), close - open - prefix.size());
    return rest;
}

std::string IstStmt::SetBlock(const std::string& written) {
    isBlock = written.starts_with('=');
    return written.substr(isBlock);
}

std::string IstDialogStmt::ToString() const {
    return character + (face.empty() ? "" : '@' + face) + ": " + (monologue ? '"' + text + '"' : text);
}

void IstDialogStmt::ReplaceTabSpace() {
    // Goes through SetSpoken, so that an "=" behind the tab still makes a block: "\t=Hi" becomes
    // "Hi".
    if (text.starts_with('\t')) SetSpoken(text.substr(1));
}

CLASS_MEMBERS(IstStmt, core::Object, CONSTRUCTOR(), key, line, firstCode, text, children, isBlock, GetKey, ToString,
              GetText, ReplaceTabSpace, SetKey, SetBlock)
CLASS_MEMBERS(IstNarrativeStmt, IstStmt, CONSTRUCTOR())
CLASS_MEMBERS(IstDialogStmt, IstStmt, CONSTRUCTOR(), character, face, monologue, ACCESSOR(text, Spoken, SetSpoken))
CLASS_MEMBERS(IstBranchStmt, IstStmt, CONSTRUCTOR(), dialog)
CLASS_MEMBERS(IstBranchOptionStmt, IstStmt, CONSTRUCTOR(), branch)
CLASS_MEMBERS(IstCommandStmt, IstStmt, CONSTRUCTOR(), name, parameters)
CLASS_MEMBERS(IstJSStmt, IstStmt, CONSTRUCTOR(), jsonData)
