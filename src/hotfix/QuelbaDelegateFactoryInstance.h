#pragma once

// Which delegates a script function can become. Host code keeps and calls them like any other; a script that fails
// there is logged, and the caller goes on.

#include "script/host/QuelbaDelegateFactory.h"

namespace QuelbaDelegate {

class QuelbaDelegateFactoryInstance final : public Quelba::IDelegateFactory {
public:
    static void Initialize();
    core::Any CreateDelegate(const core::Type& delegateType, Quelba::ScriptObject& function) override;
    core::Any Combine(std::vector<core::Any> parts) override;
    std::vector<core::Any> PartsOf(const core::Any& delegate) override;
    bool CallsScripts(const core::Any& delegate) override;
};

}  // namespace QuelbaDelegate
