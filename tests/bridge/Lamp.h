/*
 * Gives the generators a small class to work on: Lamp inherits a field and a method from Thing and
 * adds its own fields, accessors, overloads and methods that take delegates. The bodies are
 * simple, so a caller can tell from the result which member ran.
 */
#pragma once

// A class with one member of each kind, for the generators.

#include "core/Delegate.h"
#include "core/Type.h"

namespace Hall {

using Question = core::Delegate<bool(int)>;
using Naming = core::Delegate<std::string(const std::string&, double)>;
using Counting = core::Delegate<int()>;
using Unlisted = core::Delegate<void(char)>;

class Thing : public core::Object {
    CLASS_TYPE(Thing)
    std::string name = "lamp";
    std::string Owner() const { return "Mira"; }
};

class Lamp : public Thing {
    CLASS_TYPE(Lamp)
    explicit Lamp(int oil = 3) : oil(oil) {}

    int oil, secret = 7;
    const int wicks = 1;
    static inline int made = 2;
    std::vector<int> hours{1, 2};
    core::Signal<> onLit{"Lamp.onLit"};

    int Light() const { return oil * 10; }
    // Whole-number division drops the rest: 25 sets oil to 2, and Light then gives 20.
    void SetLight(int value) { oil = value / 10; }
    std::string Fill(int) { return "number"; }
    std::string Fill(const std::string&) { return "text"; }
    int Sum(core::Params<int> parts) { return static_cast<int>(parts.size()); }
    // The result goes back through the caller's own variable: 7 becomes 3.
    void Halve(int& number) { number /= 2; }
    void Drop() { throw std::runtime_error("it broke"); }
    static int Plus(Lamp& a, Lamp& b) { return a.oil + b.oil; }
    bool Ask(Question question) { return question(oil); }
    std::string Call(Naming naming) { return naming(name, 0.5); }
    int Count(Counting counting) { return counting(); }
    void Never(Unlisted) {}
};

}  // namespace Hall
