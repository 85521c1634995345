#pragma once

// The library and the reader's shelf.

#include "hotfix/ScriptBase.h"

class BookLogic : public HotFix::ScriptBase {
    CLASS_TYPE(BookLogic)

public:
    static inline BookLogic* Instance = nullptr;

    bool requesting = false;  // the server is asked for the library

    void Init();
    // Asks for the library after a login.
    void Enter(bool isFirst);
    // What is known of books may have changed meanwhile.
    void NetworkConnectionFailure() {}
};
