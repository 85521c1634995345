#include "hotfix/QuelbaDelegateFactoryInstance.h"

#include <functional>

#include "app/TimerManager.h"
#include "engine/scene/Math.h"
#include "hotfix/ScriptManager.h"
#include "script/Convert.h"
#include "script/Error.h"
#include "script/Function.h"
#include "script/host/TypeManager.h"

using Quelba::ScriptValue;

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

// A script function in the hands of the host.
class Callback {
public:
    explicit Callback(Quelba::ScriptObject& function) : function(&function) {}

    template <class... A>
    void operator()(const ScriptValue& thisObject, const A&... args) const {
        if (!Quelba::ScriptManager::script) return;  // the app is ending
        try {
            const ScriptValue values[sizeof...(A) + 1] = {ToScript(args)...};
            function->Call(thisObject, values, sizeof...(A));
        } catch (const std::exception& error) {
            core::Log::Error("A script function that the app called has failed: {}", Quelba::Util::FullText(error));
        }
    }

private:
    Quelba::HeapRef<Quelba::ScriptObject> function;
};

using Make = core::Any (*)(const Callback& call);

template <class Type, class... A>
core::Any Passing(const Callback& call) {
    return Type([call](A... args) { call(ScriptValue::Null, args...); });
}
template <class Type, class... A>
core::Any FirstAsThis(const Callback& call) {
    return Type([call](const std::string& text, A... args) { call(text, args...); });
}

// A script may keep its timer and stop it, so it gets a share.
core::Any TimerCall(const Callback& call) {
    return TimerCallBack(
        [call](Timer& timer, const TimerArgs& args) { call(ScriptValue::Null, timer.shared_from_this(), args); });
}

struct Row {
    core::TypeFn type;
    Make make;
};
template <class... A>
using Action = core::Delegate<void(A...)>;

constexpr Row rows[] = {
    {&core::TypeOf<Action<>>, &Passing<Action<>>},
    {&core::TypeOf<TextAction>, &FirstAsThis<TextAction>},
    {&core::TypeOf<TimerCallBack>, &TimerCall},
    {&core::TypeOf<LogCallback>, &FirstAsThis<LogCallback, const std::string&, core::LogKind>},
    {&core::TypeOf<Action<bool>>, &Passing<Action<bool>, bool>},
    {&core::TypeOf<Action<int>>, &Passing<Action<int>, int>},
    {&core::TypeOf<Action<float>>, &Passing<Action<float>, float>},
    {&core::TypeOf<Action<const std::string&>>, &Passing<Action<const std::string&>, const std::string&>},
    {&core::TypeOf<Action<engine::Vec2>>, &Passing<Action<engine::Vec2>, engine::Vec2>},
    {&core::TypeOf<std::function<void()>>, &Passing<std::function<void()>>},
};

}  // namespace

void QuelbaDelegateFactoryInstance::Initialize() {
    Quelba::QuelbaDelegateFactory::SetFactory(std::make_unique<QuelbaDelegateFactoryInstance>());
}

core::Any QuelbaDelegateFactoryInstance::CreateDelegate(const core::Type& delegateType,
                                                        Quelba::ScriptObject& function) {
    for (const Row& row : rows) {
        if (&row.type() == &delegateType) return row.make(Callback(function));
    }
    throw Quelba::HostException("Delegate Type is not found : " + Quelba::TypeManager::NameOf(delegateType) +
                                "  func : " + function.ToString()->ToUtf8());
}

}  // namespace QuelbaDelegate
