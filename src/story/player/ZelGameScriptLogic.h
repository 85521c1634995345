#pragma once

// A book's variables, and the statements by which its chapters ask and change them. The variables are the entries of
// the scripts' global table `tab`. The book's scripts give them their first values. What a statement assigns is a text,
// and goes to the server at once; what functions and scripts change goes there with the reader's next place.
// ScriptChanges.h says how.

#include <memory>
#include <string>
#include <vector>

#include "core/Type.h"
#include "script/host/HostType.h"
#include "story/player/OpenBook.h"

class SCode;
class ZelJDNode;

class ZelGameScriptLogic : public core::Object {
    CLASS_TYPE(ZelGameScriptLogic)

public:
    static inline ZelGameScriptLogic* instance = nullptr;
    // A map of the variables that the server has; null while it has none.
    static inline Quelba::ScriptValue& serverSV = openBook.serverSV;

    static void Init() {}
    static void Breathe();
    static void Exit();
    static void EndScripts();  // of the book; all that they have made is gone

    static void LoadFile(const std::string& name);  // a script of the book, if there is one
    static void RunForBook(const std::string& text, const std::string& name);
    static void SyncLocalScriptValue();  // lays the server's values over those of the scripts

    // --- The way into a chapter
    static void Enter(const std::string& ownScript, bool begins);
    static void KeepChanged();  // what scripts and functions have changed, for Enter
    // The same, for the server; with each place, and what is said there: made anew it would show such a change twice.
    static void TellChanged(const std::string& key = "", const core::Json& texts = {});
    static void RestoreChanged(const std::string& told);
    static core::Json TextsToldAt(const std::string& key);  // null when no other device needs them

    // --- Variables. Lists, maps and functions are the scripts' own, and count as not there.
    // The name itself when there is no such variable, so that a price may be written as a number or as a name.
    static std::string GetVariousValue(const std::string& paramName, bool ignoreCase = false);
    // The reader's own name for "name", else that of a character, else a variable; in capitals when asked for in them.
    static std::string GetDisplayName(const std::string& inputname);
    static std::string TextOf(const Quelba::ScriptValue& value);  // as much of it as a chapter may have in a text
    static inline unsigned changes = 0;  // counts the calls, and the assignments that made a difference
    static void SetVarious(const std::string& varName, const std::string& varVal);  // without telling the server
    static void UpdateVarious(const std::string& varName, const std::string& varVal);
    static void UpdateDefaultVarious(const std::string& varName, const std::string& varValue);  // the reader typed it

    // --- Statements. One that fails is logged and gives null.
    static Quelba::ScriptValue ExecuteSCode(const SCode& statement);
    static bool ExecFirstCode(const SCode* precondition);  // true for none
    static void ExecVarioutCode(const SCode& assignment);
    static void ExecCurrentNodeScript(ZelJDNode& node);
    static void ExecCodeList(const std::vector<std::shared_ptr<SCode>>& statements);
};
