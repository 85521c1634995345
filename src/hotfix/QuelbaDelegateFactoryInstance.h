#pragma once

// Which delegates a script function can become. Host code keeps and calls them like any other; a script that fails
// there is logged, and the caller goes on.

#include "core/Delegate.h"
#include "core/Log.h"
#include "script/host/QuelbaDelegateFactory.h"

namespace QuelbaDelegate {

// Two callbacks of which a script gets the first text as `this`.
struct TextAction : core::Delegate<void(const std::string& text)> {
    using Delegate::Delegate;
};
struct LogCallback
    : core::Delegate<void(const std::string& message, const std::string& stackTrace, core::LogKind kind)> {
    using Delegate::Delegate;
};

class QuelbaDelegateFactoryInstance final : public Quelba::IDelegateFactory {
public:
    static void Initialize();
    core::Any CreateDelegate(const core::Type& delegateType, Quelba::ScriptObject& function) override;
};

}  // namespace QuelbaDelegate
