#pragma once

// Where script functions become delegates that host code can keep and call. The app installs the factory.

#include <memory>

#include "core/Any.h"
#include "script/Object.h"

namespace Quelba {

class IDelegateFactory {
public:
    virtual ~IDelegateFactory() = default;
    // A delegate of that type; fails for one that scripts cannot make.
    virtual core::Any CreateDelegate(const core::Type& delegateType, ScriptObject& function) = 0;
};

class QuelbaDelegateFactory {
public:
    static void SetFactory(std::unique_ptr<IDelegateFactory> factory) { m_Factory = std::move(factory); }
    // Empty while there is no factory.
    static core::Any CreateDelegate(const core::Type& delegateType, ScriptObject& function) {
        return m_Factory ? m_Factory->CreateDelegate(delegateType, function) : core::Any();
    }

private:
    static inline std::unique_ptr<IDelegateFactory> m_Factory;
};

}  // namespace Quelba
