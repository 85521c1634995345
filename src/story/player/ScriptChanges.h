#pragma once

// What scripts and functions have changed of a book's variables: how it is found, told to the server and brought back.
// The functions for that are among those of ZelGameScriptLogic, and the state lies in openBook.
//
// All ways lead into a chapter through Enter: from the chapter before, from the home screen and after a crash. First
// "common" runs, then the variables are what the reader's story has made of them, and then the chapter's own script
// runs. What that sets holds from there on, but for variables that a statement has assigned: they keep their values.
// Whoever comes back into the middle of a chapter has its own script run once more, under the values with which the
// chapter began, and then all is as they left it.
//
// So there are two lists of changes, `began` and `now`. One alone, against what "common" makes, would tell a wrong
// story: a chapter's own script must find the values with which the chapter began. Under those of now it adds a second
// time, and decides by what has come later.

#include <string>

#include "story/player/OpenBook.h"

namespace Quelba {
class ScriptMap;
}

namespace scripts {

// What a statement assigns is newer, also by a device whose app knows nothing of these changes.
void ForgetChange(const std::string& name);

// --- The open book's scripts and variables (ZelGameScriptLogic.cpp)
Quelba::Script& Runtime();
Quelba::Guest& Book();
Quelba::ScriptValue NewVariables();                      // a table that the book's scripts may change
Quelba::HeapRef<Quelba::ScriptMap> Variables();          // null while no script has made it
Quelba::HeapRef<Quelba::ScriptMap> VariablesToChange();  // made when missing
bool IsPlain(const Quelba::ScriptValue& value);          // neither null nor an object

}  // namespace scripts
