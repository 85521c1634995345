#pragma once

#include <string>

#include "script/Error.h"

// The message of the script error that the action raises.
std::string ErrorOf(auto action) {
    try {
        action();
    } catch (const Quelba::ScriptError& error) {
        return error.Message();
    }
    return "no error";
}
