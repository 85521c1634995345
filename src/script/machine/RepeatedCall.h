#pragma once

#include <memory>

#include "script/values/Function.h"

namespace Quelba {

// Calls one function many times with two arguments and no `this`, as sorting does. What a call needs
// around it is set up only once.
class RepeatedCall {
public:
    explicit RepeatedCall(ScriptFunction& function);
    ~RepeatedCall();
    RepeatedCall(const RepeatedCall&) = delete;

    // The result is valid until the next call.
    const ScriptValue& operator()(const ScriptValue& first, const ScriptValue& second);

private:
    const ScriptValue& CallUsualWay(const ScriptValue& first, const ScriptValue& second);

    const HeapRef<ScriptFunction> function;
    struct Prepared;
    std::unique_ptr<Prepared> prepared;  // null: each call goes the usual way
    ScriptValue result;
};

}  // namespace Quelba
