#pragma once

// Delegate<R(A...)>: a method of an object, a function or a lambda, to be called later.
//
//     Delegate<void(int)>(this, &UIMail::OnTab)             equal to every other one of this object and method
//     Delegate<void(int)>(&OnTab)                           a free function
//     Delegate<void(int)>(this, [=](int tab) { ... })       ends with its owner; equal to its own copies only
//     Delegate<void(int)>([](int tab) { ... })
//
// One that is empty, or whose object is gone, does nothing when called and returns R{}.
//
// Signal<A...>: a list of delegates that are called together. Listeners may be added, removed and destroyed while they
// are called, and so may the signal itself.

#include <algorithm>
#include <cstddef>
#include <cstring>
#include <memory>
#include <type_traits>
#include <utility>
#include <vector>

#include "core/Ref.h"

namespace core {

template <class Signature>
class Delegate;

namespace detail {
template <class F, class C>
std::type_identity<C> ClassOf(F C::*);
template <class M, class T, class... A>
concept MethodOf = std::is_member_function_pointer_v<M> && std::is_invocable_v<M, T*, A...>;
template <class F, class... A>
concept PlainFunction = std::is_function_v<F> && std::is_invocable_v<F*, A...>;
template <class F, class... A>
concept Functor = std::is_class_v<F> && std::is_invocable_v<F&, A...>;
}  // namespace detail

template <class R, class... A>
class Delegate<R(A...)> {
public:
    using Plain = Delegate;  // of a type that derives from this one to have a name of its own

    Delegate() = default;
    Delegate(std::nullptr_t) {}

    template <class T, detail::MethodOf<T, A...> M>
    Delegate(T* object, M method) {
        Bind(object, method);
    }
    // Picks the overload that has exactly these parameters.
    template <class T>
    Delegate(T* object, R (T::*method)(A...)) {
        Bind(object, method);
    }

    template <detail::PlainFunction<A...> F>
    Delegate(F* function) {
        if (!function) return;
        std::memcpy(code, &function, sizeof function);
        invoke = [](const Delegate& self, A... args) -> R {
            F* function;
            std::memcpy(&function, self.code, sizeof function);
            return Return([&]() -> decltype(auto) { return function(std::forward<A>(args)...); });
        };
    }

    template <detail::Functor<A...> F>
    Delegate(F function) : functor(std::make_shared<F>(std::move(function))) {
        target = functor.get();
        invoke = [](const Delegate& self, A... args) -> R {
            const std::shared_ptr<void> held = self.functor;  // it may clear or replace the delegate that calls it
            return Return([&]() -> decltype(auto) { return (*static_cast<F*>(held.get()))(std::forward<A>(args)...); });
        };
    }

    template <class T, detail::Functor<A...> F>
    Delegate(T* owner, F function) : Delegate(std::move(function)) {
        this->owner = owner;
        hasOwner = true;
    }

    R operator()(A... args) const {
        if (!*this) {
            if constexpr (std::is_void_v<R>) {
                return;
            } else {
                return R{};
            }
        }
        return invoke(*this, std::forward<A>(args)...);
    }

    // False when there is nothing to call: it is empty, or its object is gone.
    explicit operator bool() const { return invoke && (!hasOwner || owner); }

    // The object that it ends with; null for functions and for lambdas without an owner.
    Handled* Owner() const { return owner.Get(); }

    friend bool operator==(const Delegate& a, const Delegate& b) {
        return a.invoke == b.invoke && a.target == b.target && a.owner == b.owner &&
               std::memcmp(a.code, b.code, sizeof a.code) == 0;
    }

private:
    template <class T, class M>
    void Bind(T* object, M method) {
        // The class that declares the method, so that the same method is equal whatever class it was named through.
        using C = typename decltype(detail::ClassOf(method))::type;
        if (!object || !method) return;
        static_assert(sizeof method <= sizeof code);
        owner = object;
        hasOwner = true;
        target = static_cast<C*>(object);
        std::memcpy(code, &method, sizeof method);
        invoke = [](const Delegate& self, A... args) -> R {
            M method;
            std::memcpy(&method, self.code, sizeof method);
            return Return(
                [&]() -> decltype(auto) { return (static_cast<C*>(self.target)->*method)(std::forward<A>(args)...); });
        };
    }

    template <class Call>
    static R Return(Call call) {
        if constexpr (std::is_void_v<R>) {
            call();
        } else {
            return call();
        }
    }

    R (*invoke)(const Delegate&, A...) = nullptr;
    void* target = nullptr;
    std::byte code[2 * sizeof(void*)] = {};  // the method or function; zero for lambdas
    Ref<Handled> owner;
    bool hasOwner = false;
    std::shared_ptr<void> functor;
};

// Logs the exception being handled as the failure of a listener of the named signal.
void ReportListenerError(const char* signal);

template <class... A>
class Signal {
public:
    using Listener = Delegate<void(A...)>;

    // The name is what the log calls it when a listener fails: Signal<> onClick{"Button.onClick"};
    constexpr Signal(const char* name = "signal") : name(name) {}
    Signal(const Signal&) = delete;
    Signal& operator=(const Signal&) = delete;
    ~Signal() {
        for (Emission* each = emission; each; each = each->outer) each->signalGone = true;
    }

    // Runs from the next Emit on.
    void Add(Listener listener) { Append(std::move(listener), false); }
    template <class T, class F>
    void Add(T* owner, F function) {
        Append(Listener(owner, std::move(function)), false);
    }
    // A listener that the layout file named; ClearCode keeps it.
    void AddWired(Listener listener) { Append(std::move(listener), true); }
    // The same, but it runs before all others: they may end the object that it belongs to.
    void AddFirst(Listener listener) {
        if (listener) entries.insert(emission ? entries.end() : entries.begin(), {std::move(listener), true});
    }

    // Takes out the one of its equals that was added last.
    void Remove(const Listener& listener) {
        for (std::size_t i = entries.size(); i-- > 0;) {
            if (!entries[i].removed && entries[i].listener == listener) {
                entries[i].removed = true;
                return Tidy();
            }
        }
    }
    void Clear() {
        for (Entry& each : entries) each.removed = true;
        Tidy();
    }
    void ClearCode() {
        for (Entry& each : entries) each.removed |= !each.wired;
        Tidy();
    }

    bool Empty() const {
        return std::none_of(entries.begin(), entries.end(), [](const Entry& e) { return !e.removed && e.listener; });
    }

    void Emit(A... args) {
        if (entries.empty()) return;
        Emission current{emission};
        emission = &current;
        const std::size_t count = entries.size();
        for (std::size_t i = 0; i < count; ++i) {
            if (entries[i].removed) continue;
            // A copy, because the call may move the entries or end the signal.
            const Listener listener = entries[i].listener;
            const char* const signal = name;
            try {
                listener(args...);
            } catch (...) {
                ReportListenerError(signal);
            }
            if (current.signalGone) return;
        }
        emission = current.outer;
        Tidy();
    }
    void operator()(A... args) { Emit(std::forward<A>(args)...); }

private:
    struct Entry {
        Listener listener;
        bool wired;
        bool removed = false;
    };
    struct Emission {
        Emission* outer;
        bool signalGone = false;
    };

    void Append(Listener listener, bool wired) {
        if (listener) entries.push_back({std::move(listener), wired});
    }
    void Tidy() {
        if (emission) return;
        std::erase_if(entries, [](const Entry& each) { return each.removed || !each.listener; });
    }

    std::vector<Entry> entries;
    Emission* emission = nullptr;
    const char* name;
};

}  // namespace core
