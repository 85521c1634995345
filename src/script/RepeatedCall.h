#pragma once

#include <memory>

#include "script/Function.h"

namespace Quelba {

// Calls one function many times with as many arguments each time and no `this`, as sorting does. What a call needs
// around it is set up only once.
class RepeatedCall {
public:
    RepeatedCall(ScriptFunction& function, int length);
    ~RepeatedCall();
    RepeatedCall(const RepeatedCall&) = delete;

    // The result is valid until the next call.
    const ScriptValue& operator()(const ScriptValue* args);

private:
    const HeapRef<ScriptFunction> function;
    const int length;
    struct Prepared;
    std::unique_ptr<Prepared> prepared;  // null: each call goes the usual way
    ScriptValue result;
};

}  // namespace Quelba
