/*
 * Turns script functions into host delegates, and joins several delegates into one. A function is
 * wrapped in a Callback, which becomes the owner of the delegate made from a row of the table or,
 * for other types without a result, from their signature. Joined delegates are owned by a
 * Combination instead, and by the kind of owner the later questions about a delegate are answered.
 * The flag scriptListens travels from the caller through a Combination to the guard in Callback,
 * where it decides whether a failure is thrown on or logged.
 */
#include "hotfix/QuelbaDelegateFactoryInstance.h"

#include <algorithm>
#include <deque>
#include <functional>

#include "app/EventManager.h"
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

// The test for bool must stand before the one for numbers, because bool counts as arithmetic too:
// true would otherwise reach the script as the number 1.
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
        // The conversion takes the address of a Stored, so the value is first put into a local of
        // that type.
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
            // The array has one element more than there are arguments, since C++ allows no array
            // of length zero. The count passed on leaves the spare one out.
            const ScriptValue values[sizeof...(A) + 1] = {ToScript(args)...};
            function->Call(thisObject, values, sizeof...(A));
        });
    }
    void operator()(const core::Signature& signature, void* const* arguments) const {
        Guarded([&] {
            std::vector<ScriptValue> values;
            // The size before the push is the index of the argument to convert: 0 for the first, 1
            // for the second.
            for (const core::Parameter& each : signature.parameters)
                values.push_back(Quelba::TypeManager::ConversionOf(each.type()).ToScript(arguments[values.size()]));
            function->Call(ScriptValue::Null, values.data(), static_cast<int>(values.size()));
        });
    }

private:
    static void Guarded(const auto& call) {
        if (!Quelba::ScriptManager::script) return;  // the app is ending
        // The flag is taken and cleared in one step, so that callbacks set off inside the function
        // log their own failures. If it was set, a script is waiting for this call and gets the
        // exception; otherwise the caller is host code, which must go on.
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

// The owner is handed over as a plain pointer, so it is the shared pointer captured by the lambda
// that keeps the Callback alive.
template <class Type, class... A>
core::Any Passing(const CallbackRef& call) {
    return Type(call.get(), [call](A... args) { (*call)(ScriptValue::Null, args...); });
}
// The text becomes the function's this value and not an argument. For a LogCallback, the second
// text and the kind are therefore arguments 0 and 1.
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

// The script gets the shared arguments, and MakeIntegers runs on that same object afterwards, so
// it also covers what the script changed there. It is reached after a logged failure, but not
// after one that is thrown on.
core::Any EventCall(const CallbackRef& call) {
    return GlobalEventHandler(call.get(), [call](int event, const EventArgs& args) {
        const std::shared_ptr<EventArgs> shared = EventManager::ShareArguments(args);
        (*call)(ScriptValue::Null, event, shared);
        EventManager::MakeIntegers(*shared);
    });
}

// The owner of a combined delegate, which is how its parts are found again. One that was joined to another goes on in
// the same list, so that a script may join thousands one by one; each has only the first `count` of it.
struct Combination : core::Handled {
    static constexpr std::size_t countMax = 100'000;
    using Parts = std::deque<core::Any>;  // a part that runs may join more

    std::shared_ptr<Parts> parts = std::make_shared<Parts>();
    // How many parts from the front belong to this combination. The list may be longer, once
    // another combination that shares it has added to it.
    std::size_t count = 0;

    void Add(const core::Any& delegate);
    void Call(const core::Signature& signature, void* const* arguments) const {
        // Read once before the loop, because the guard of each script function clears the flag. It
        // is set anew for every part, and only for parts that call scripts, so an app function
        // does not pass it on to scripts it happens to set off. A failure that is thrown on ends
        // the loop, and later parts do not run.
        const bool tells = Quelba::QuelbaDelegateFactory::scriptListens;
        for (std::size_t i = 0; i < count; ++i) {
            // The reference stays valid if the running part appends to this list, since push_back
            // on a deque moves no elements. What is appended lies beyond `count` and is not called
            // here.
            const core::Any& part = (*parts)[i];
            Quelba::QuelbaDelegateFactory::scriptListens = tells && Quelba::QuelbaDelegateFactory::CallsScripts(part);
            signature.call(part.Data(), arguments, nullptr);
        }
    }
};

struct Row {
    core::TypeFn type;
    Make make;
};

// A row holds the function that yields the type, not the type itself, so the whole table can be
// constexpr.
template <class Type>
constexpr Row RowOf(Make make) {
    return {&core::TypeOf<Type>, make};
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
    RowOf<GlobalEventHandler>(&EventCall),
    RowOf<LogCallback>(&FirstAsThis<LogCallback, const std::string&, core::LogKind>),
    ActionOf<bool>(),
    ActionOf<int>(),
    ActionOf<float>(),
    ActionOf<const std::string&>(),
    ActionOf<engine::Vec2>(),
};

// Types are compared by address. Null means that the delegate has to be made from its signature.
const Row* Find(const core::Type& type) {
    const Row* const found = std::ranges::find(rows, &type, [](const Row& row) { return &row.type(); });
    return found == std::end(rows) ? nullptr : found;
}

// Delegates without a row are made from their signature. One with a result is not: a script that fails has none.
const core::Signature* SignatureOfAction(const core::Type& type) {
    const core::Signature* const signature = type.Signature();
    return signature && signature->result().kind == core::Kind::Void ? signature : nullptr;
}

// Makes a delegate whose type is known only at run time and binds it in place. The body has to
// keep the owner alive, as both callers see to by capturing a shared pointer to it.
core::Any Bound(const core::Type& type, core::Handled& owner, core::Signature::Body body) {
    core::Any made = core::Any::Make(type);
    type.Signature()->bind(made.Data(), &owner, std::move(body));
    return made;
}

core::Handled* OwnerOf(const core::Any& delegate) { return delegate.GetType()->Signature()->owner(delegate.Data()); }

// Suppose a has 3 parts. Joining x to it shares a's list and appends x: the new combination counts
// 4, while a still counts 3. Joining y to a after that finds 3 against a list of 4, so a's three
// parts are copied to a new list before y is added.
void Combination::Add(const core::Any& delegate) {
    const auto* const other = dynamic_cast<Combination*>(OwnerOf(delegate));
    const std::size_t added = other ? other->count : 1;
    // Tested before anything is appended, so a refused part leaves the list as it was. Exactly
    // countMax functions are still allowed.
    if (count + added > countMax) {
        throw Quelba::HostException("More than " + std::to_string(countMax) + " functions are joined to one callback");
    }
    if (other && count == 0 && other->count == other->parts->size()) {
        parts = other->parts;
    } else if (other) {
        // `added` is fixed beforehand, so the loop ends even when both sides use the same list, as
        // when a combination is joined to itself.
        for (std::size_t i = 0; i < added; ++i) parts->push_back((*other->parts)[i]);
    } else {
        parts->push_back(delegate);
    }
    count += added;
}

std::string NotFound(const core::Type& type) {
    return "Delegate Type is not found : " + Quelba::TypeManager::NameOf(type);
}

}  // namespace

void QuelbaDelegateFactoryInstance::Initialize() {
    static constexpr Quelba::TypeName timerCallBack{"TimerCallBack", &core::TypeOf<TimerCallBack>};
    Quelba::TypeManager::Add(timerCallBack);
    Quelba::QuelbaDelegateFactory::SetFactory(std::make_unique<QuelbaDelegateFactoryInstance>());
}

core::Any QuelbaDelegateFactoryInstance::CreateDelegate(const core::Type& delegateType,
                                                        Quelba::ScriptObject& function) {
    const auto call = std::make_shared<Callback>(function);
    if (const Row* row = Find(delegateType)) return row->make(call);
    if (const core::Signature* signature = SignatureOfAction(delegateType)) {
        return Bound(delegateType, *call,
                     [call, signature](void* const* arguments, void*) { (*call)(*signature, arguments); });
    }
    throw Quelba::HostException(NotFound(delegateType) + "  func : " + function.ToString()->ToUtf8());
}

// Needs at least one part. The type of the first is taken for all of them.
core::Any QuelbaDelegateFactoryInstance::Combine(std::vector<core::Any> parts) {
    const core::Type& type = *parts.front().GetType();
    const core::Signature* const signature = SignatureOfAction(type);
    if (!signature) throw Quelba::HostException(NotFound(type));
    const auto combination = std::make_shared<Combination>();
    for (const core::Any& part : parts) combination->Add(part);
    return Bound(type, *combination,
                 [combination, signature](void* const* arguments, void*) { combination->Call(*signature, arguments); });
}

// Only the first `count` parts are given, as the rest of a shared list belongs to others. A
// delegate that is no combination is its own single part.
std::vector<core::Any> QuelbaDelegateFactoryInstance::PartsOf(const core::Any& delegate) {
    const auto* const combination = dynamic_cast<Combination*>(OwnerOf(delegate));
    if (!combination) return {delegate};
    const auto first = combination->parts->begin();
    return std::vector<core::Any>(first, first + static_cast<std::ptrdiff_t>(combination->count));
}

// A combination answers true whatever it holds; its Call then asks again for each part.
bool QuelbaDelegateFactoryInstance::CallsScripts(const core::Any& delegate) {
    core::Handled* const owner = OwnerOf(delegate);
    return dynamic_cast<Callback*>(owner) || dynamic_cast<Combination*>(owner);
}

}  // namespace QuelbaDelegate
