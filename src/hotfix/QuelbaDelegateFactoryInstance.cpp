#include "hotfix/QuelbaDelegateFactoryInstance.h"

#include <algorithm>
#include <functional>

#include "app/time/TimerManager.h"
#include "engine/scene/Math.h"
#include "hotfix/ScriptManager.h"
#include "script/Error.h"
#include "script/host/TypeManager.h"
#include "script/values/Convert.h"
#include "script/values/Function.h"

using Quelba::LogCallback;
using Quelba::ScriptValue;
using Quelba::TextAction;

namespace QuelbaDelegate {

namespace {

template <class A>
ScriptValue ToScript(const A& value) {
    using Stored = core::detail::Stored<const A&>;
    if constexpr (std::is_same_v<A, bool>) {
        return value;
    } else if constexpr (std::is_arithmetic_v<A>) {
        return static_cast<double>(value);
    } else if constexpr (std::is_same_v<A, std::string>) {
        return value;
    } else {
        const Stored stored = value;
        return Quelba::TypeManager::ConversionOf(core::TypeOf<Stored>()).ToScript(&stored);
    }
}

// A script function in the hands of the host, and the owner of the delegates that call it, which tells them from those
// of the app.
class Callback : public core::Handled {
public:
    explicit Callback(Quelba::ScriptObject& function) : function(&function) {}

    template <class... A>
    void operator()(const ScriptValue& thisObject, const A&... args) const {
        Guarded([&] {
            const ScriptValue values[sizeof...(A) + 1] = {ToScript(args)...};
            function->Call(thisObject, values, sizeof...(A));
        });
    }
    void operator()(const core::Signature& signature, void* const* arguments) const {
        Guarded([&] {
            std::vector<ScriptValue> values;
            for (const core::Parameter& each : signature.parameters)
                values.push_back(Quelba::TypeManager::ConversionOf(each.type()).ToScript(arguments[values.size()]));
            function->Call(ScriptValue::Null, values.data(), static_cast<int>(values.size()));
        });
    }

private:
    static void Guarded(const auto& call) {
        if (!Quelba::ScriptManager::script) return;  // the app is ending
        const bool tells = std::exchange(Quelba::QuelbaDelegateFactory::scriptListens, false);
        try {
            call();
        } catch (const std::exception& error) {
            if (tells) throw;
            core::Log::Warning("A script function that the app called has failed: {}", Quelba::Util::FullText(error));
        }
    }

    Quelba::HeapRef<Quelba::ScriptObject> function;
};

using CallbackRef = std::shared_ptr<Callback>;
using Make = core::Any (*)(const CallbackRef& call);

template <class Type, class... A>
core::Any Passing(const CallbackRef& call) {
    return Type(call.get(), [call](A... args) { (*call)(ScriptValue::Null, args...); });
}
template <class Type, class... A>
core::Any FirstAsThis(const CallbackRef& call) {
    return Type(call.get(), [call](const std::string& text, A... args) { (*call)(text, args...); });
}

// A script may keep its timer and stop it, so it gets a share.
core::Any TimerCall(const CallbackRef& call) {
    return TimerCallBack(call.get(), [call](Timer& timer, const TimerArgs& args) {
        (*call)(ScriptValue::Null, timer.shared_from_this(), args);
    });
}

void CallAll(const std::vector<core::Any>& parts, const auto& call) {
    const bool tells = Quelba::QuelbaDelegateFactory::scriptListens;
    for (const core::Any& part : parts) {
        Quelba::QuelbaDelegateFactory::scriptListens = tells && Quelba::QuelbaDelegateFactory::CallsScripts(part);
        call(part);
    }
}

// The owner of a combined delegate, which is how its parts are found again.
struct Combination : core::Handled {
    std::vector<core::Any> parts;
};

template <class Type>
core::Any Combined(std::vector<core::Any> parts) {
    const auto combination = std::make_shared<Combination>();
    combination->parts = std::move(parts);
    return Type(combination.get(), [combination](auto&&... args) {
        const auto alive = combination;  // a part may overwrite the delegate that runs
        CallAll(alive->parts, [&](const core::Any& part) { (*part.As<Type>())(args...); });
    });
}

struct Row {
    core::TypeFn type;
    Make make;
    core::Any (*combine)(std::vector<core::Any> parts);
    core::Handled* (*owner)(const core::Any& delegate);
};

template <class Type>
constexpr Row RowOf(Make make) {
    return {&core::TypeOf<Type>, make, &Combined<Type>,
            [](const core::Any& delegate) { return delegate.As<Type>()->Owner(); }};
}

template <class... A>
constexpr Row ActionOf() {
    using Type = core::Delegate<void(A...)>;
    return RowOf<Type>(&Passing<Type, A...>);
}

constexpr Row rows[] = {
    ActionOf<>(),
    RowOf<TextAction>(&FirstAsThis<TextAction>),
    RowOf<TimerCallBack>(&TimerCall),
    RowOf<LogCallback>(&FirstAsThis<LogCallback, const std::string&, core::LogKind>),
    ActionOf<bool>(),
    ActionOf<int>(),
    ActionOf<float>(),
    ActionOf<const std::string&>(),
    ActionOf<engine::Vec2>(),
};

const Row* Find(const core::Type& type) {
    const Row* const found = std::ranges::find(rows, &type, [](const Row& row) { return &row.type(); });
    return found == std::end(rows) ? nullptr : found;
}

// Delegates without a row are made from their signature. One with a result is not: a script that fails has none.
const core::Signature* SignatureOfAction(const core::Type& type) {
    const core::Signature* const signature = type.Signature();
    return signature && signature->result().kind == core::Kind::Void ? signature : nullptr;
}

core::Any Bound(const core::Type& type, core::Signature::Body body) {
    core::Any made = core::Any::Make(type);
    type.Signature()->bind(made.Data(), std::move(body));
    return made;
}

// Null for a delegate without a row.
core::Handled* OwnerOf(const core::Any& delegate) {
    const Row* const row = Find(*delegate.GetType());
    return row ? row->owner(delegate) : nullptr;
}

std::string NotFound(const core::Type& type) {
    return "Delegate Type is not found : " + Quelba::TypeManager::NameOf(type);
}

}  // namespace

void QuelbaDelegateFactoryInstance::Initialize() {
    Quelba::QuelbaDelegateFactory::SetFactory(std::make_unique<QuelbaDelegateFactoryInstance>());
}

core::Any QuelbaDelegateFactoryInstance::CreateDelegate(const core::Type& delegateType,
                                                        Quelba::ScriptObject& function) {
    const auto call = std::make_shared<Callback>(function);
    if (const Row* row = Find(delegateType)) return row->make(call);
    if (const core::Signature* signature = SignatureOfAction(delegateType)) {
        return Bound(delegateType,
                     [call, signature](void* const* arguments, void*) { (*call)(*signature, arguments); });
    }
    throw Quelba::HostException(NotFound(delegateType) + "  func : " + function.ToString()->ToUtf8());
}

core::Any QuelbaDelegateFactoryInstance::Combine(std::vector<core::Any> parts) {
    const core::Type& type = *parts.front().GetType();
    const Row* const row = Find(type);
    if (row) return row->combine(std::move(parts));
    const core::Signature* const signature = SignatureOfAction(type);
    if (!signature) throw Quelba::HostException(NotFound(type));
    return Bound(type, [parts = std::move(parts), signature](void* const* arguments, void*) {
        CallAll(parts, [&](const core::Any& part) { signature->call(part.Data(), arguments, nullptr); });
    });
}

std::vector<core::Any> QuelbaDelegateFactoryInstance::PartsOf(const core::Any& delegate) {
    const auto* const combination = dynamic_cast<Combination*>(OwnerOf(delegate));
    return combination ? combination->parts : std::vector{delegate};
}

bool QuelbaDelegateFactoryInstance::CallsScripts(const core::Any& delegate) {
    core::Handled* const owner = OwnerOf(delegate);
    return dynamic_cast<Callback*>(owner) || dynamic_cast<Combination*>(owner);
}

}  // namespace QuelbaDelegate
