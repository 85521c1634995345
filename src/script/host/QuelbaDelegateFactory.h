#pragma once

// Where script functions become delegates that host code can keep and call. The app installs the factory.

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "core/Any.h"
#include "core/Delegate.h"
#include "core/Log.h"
#include "script/values/Object.h"

namespace Quelba {

// Two callbacks of which a script gets the first text as `this`.
struct TextAction : core::Delegate<void(const std::string& text)> {
    using Delegate::Delegate;
};
struct LogCallback
    : core::Delegate<void(const std::string& message, const std::string& stackTrace, core::LogKind kind)> {
    using Delegate::Delegate;
};

class IDelegateFactory {
public:
    virtual ~IDelegateFactory() = default;
    // A delegate of that type; fails for one that scripts cannot make.
    virtual core::Any CreateDelegate(const core::Type& delegateType, ScriptObject& function) = 0;
    // One that runs these, which are of one type, in their order; and the single ones that such a one was made of,
    // wherever it has been meanwhile. Any other is its own only part.
    virtual core::Any Combine(std::vector<core::Any> parts) = 0;
    virtual std::vector<core::Any> PartsOf(const core::Any& delegate) = 0;
    // It is known to be a script function, or several joined ones.
    virtual bool CallsScripts(const core::Any& delegate) { return false; }
};

class QuelbaDelegateFactory {
public:
    // Set while a delegate that is a script function is called by somebody who listens: that one tells of its failure.
    // What the app itself calls mostly only logs one.
    static inline bool scriptListens = false;

    static void SetFactory(std::unique_ptr<IDelegateFactory> factory) { m_Factory = std::move(factory); }
    // Empty while there is no factory.
    static core::Any CreateDelegate(const core::Type& delegateType, ScriptObject& function) {
        return m_Factory ? m_Factory->CreateDelegate(delegateType, function) : core::Any();
    }
    static core::Any Combine(std::vector<core::Any> parts) {
        return m_Factory ? m_Factory->Combine(std::move(parts)) : core::Any();
    }
    static std::vector<core::Any> PartsOf(const core::Any& delegate) {
        return m_Factory ? m_Factory->PartsOf(delegate) : std::vector{delegate};
    }
    static bool CallsScripts(const core::Any& delegate) { return m_Factory && m_Factory->CallsScripts(delegate); }
    // Held while this delegate is called, by whoever wants to learn of its failure.
    class Listening {
    public:
        explicit Listening(const core::Any& called) : before(std::exchange(scriptListens, CallsScripts(called))) {}
        ~Listening() { scriptListens = before; }
        Listening(const Listening&) = delete;

    private:
        const bool before;
    };

private:
    static inline std::unique_ptr<IDelegateFactory> m_Factory;
};

}  // namespace Quelba
