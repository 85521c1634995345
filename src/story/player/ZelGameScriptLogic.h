#pragma once

// A book's variables, and the statements by which its chapters ask and change them. The variables are the entries of
// the scripts' global table `tab`. The book's scripts give them their first values; what the story assigns is a text,
// and goes to the server.

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "core/Type.h"
#include "script/host/HostType.h"

class SCode;
class ZelJDNode;

class ZelGameScriptLogic : public core::Object {
    CLASS_TYPE(ZelGameScriptLogic)

public:
    static inline ZelGameScriptLogic* instance = nullptr;
    static inline Quelba::ScriptValue serverSV;  // a map of the variables that the server has; null while it has none

    // A map of what the story has changed in the edition that was open before; null while there was none.
    static inline Quelba::ScriptValue changedBefore;

    ~ZelGameScriptLogic() override { serverSV = changedBefore = {}; }
    static void Init() {}
    static void Breathe();
    static void Exit();
    static void EndScripts();  // of the book; all that they have made is gone

    static void LoadFile(const std::string& name);  // a script of the book, if there is one
    static void RunForBook(const std::string& text, const std::string& name);
    static void SyncLocalScriptValue();  // lays the server's values over those of the scripts
    static void KeepChangedBefore();     // the same with changedBefore, under what the chapter's own script sets

    // --- Variables. Lists, maps and functions are the scripts' own, and count as not there.
    // The name itself when there is no such variable, so that a price may be written as a number or as a name.
    static std::string GetVariousValue(const std::string& paramName, bool ignoreCase = false);
    // The reader's own name for "name", else that of a character, else a variable; in capitals when asked for in them.
    static std::string GetDisplayName(const std::string& inputname);
    static std::map<std::string, std::string> Values();           // of all that are numbers or texts
    static Quelba::ScriptValue Changed();                         // a map of those that the story has changed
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
