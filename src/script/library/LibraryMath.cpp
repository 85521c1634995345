/*
 * Builds the global `math` from a few constants and a table of functions. Min, max, abs, floor,
 * round and clamp work on script values and keep their kind, while the others turn their arguments
 * into doubles first. Some functions get a second, plain C++ form for calls with one or two
 * doubles, which Load attaches to the function objects that AddFunctions has made. Both forms of a
 * function have to agree in their results, so a change to one needs the same change in the other.
 */
#include "script/library/LibraryMath.h"

#include <algorithm>
#include <cmath>

#include "script/library/Functions.h"
#include "script/library/HostNumber.h"
#include "script/values/Map.h"

namespace Quelba {
namespace {

bool IsLong(const ScriptValue& value) { return value.valueType() == ScriptValue::longValueType; }
bool IsDouble(const ScriptValue& value) { return value.valueType() == ScriptValue::doubleValueType; }

// The winning argument is returned as it came, so its kind is kept: the smaller of the long 1 and
// the double 2.5 is the long 1. On a tie the earlier argument stays. Without arguments the result
// is zero.
ScriptValue Min(const LibraryCall& call) {
    ScriptValue least = call.length > 0 ? call[0] : ScriptValue::Zero;
    for (int i = 1; i < call.length; ++i) {
        if (call[i].Less(least)) least = call[i];
    }
    return least;
}

ScriptValue Max(const LibraryCall& call) {
    ScriptValue greatest = call.length > 0 ? call[0] : ScriptValue::Zero;
    for (int i = 1; i < call.length; ++i) {
        if (call[i].Greater(greatest)) greatest = call[i];
    }
    return greatest;
}

// These four keep the kind of their number, and leave alone what is none.

ScriptValue Abs(const LibraryCall& call) {
    if (IsDouble(call[0])) return std::fabs(call[0].doubleValue());
    if (!IsLong(call[0]) || call[0].longValue() >= 0) return call[0];
    // Negates in unsigned arithmetic, where wrapping round is defined; negating the smallest int64
    // as a signed number would be undefined. For -5 this is 0 - (2^64 - 5), which wraps to 5.
    return static_cast<int64_t>(0 - static_cast<uint64_t>(call[0].longValue()));  // the smallest one stays itself
}

ScriptValue Floor(const LibraryCall& call) {
    return IsDouble(call[0]) ? ScriptValue(std::floor(call[0].doubleValue())) : call[0];
}

// Scales, rounds to a whole number and scales back: 1.26 to one digit goes 12.6, 13, 1.3. Being
// halves to even, 2.5 gives 2 and 3.5 gives 4.
ScriptValue Round(const LibraryCall& call) {
    static constexpr double factors[] = {1e0, 1e1, 1e2,  1e3,  1e4,  1e5,  1e6,  1e7,
                                         1e8, 1e9, 1e10, 1e11, 1e12, 1e13, 1e14, 1e15};
    static constexpr double wholeFrom = 1e16;
    const int32_t digits = call.length < 2 ? 0 : call[1].ToInt32();
    // Comes before the check of the range, so a long is returned as it is, whatever number of
    // digits was asked for.
    if (!IsDouble(call[0])) return call[0];
    if (digits < 0 || digits > 15) throw HostException("A number is rounded to 0 to 15 digits.");
    const double value = call[0].doubleValue();
    // Doubles of this size have no fraction left, so scaling could only lose precision. The limit
    // also keeps the product below 1e31, far from overflow.
    if (std::fabs(value) >= wholeFrom) return value;
    return std::nearbyint(value * factors[digits]) / factors[digits];  // halves to even
}

// Both bounds are converted to the type of the value, so the result keeps its kind. The lower
// bound is tested first, and the upper one is converted only when the value is not below it. A NaN
// fails both comparisons and is returned.
template <class T>
ScriptValue ClampBetween(T value, const LibraryCall& call, T (*convert)(const ScriptValue&)) {
    const T least = convert(call[1]);
    if (value < least) return least;
    const T greatest = convert(call[2]);
    return value > greatest ? greatest : value;
}

ScriptValue Clamp(const LibraryCall& call) {
    if (IsLong(call[0])) return ClampBetween<int64_t>(call[0].longValue(), call, HostNumber::ToInteger<int64_t>);
    if (IsDouble(call[0])) return ClampBetween<double>(call[0].doubleValue(), call, HostNumber::ToDouble);
    return call[0];
}

// --- Always doubles

template <double (*function)(double)>
ScriptValue Of(const LibraryCall& call) {
    return function(HostNumber::ToDouble(call[0]));
}

ScriptValue Pow(const LibraryCall& call) {
    return std::pow(HostNumber::ToDouble(call[0]), HostNumber::ToDouble(call[1]));
}

// Divides the natural logarithms: for 8 and base 2 that is about 2.079 / 0.693 = 3.
ScriptValue Log(const LibraryCall& call) {
    const double value = HostNumber::ToDouble(call[0]);
    const double base = HostNumber::ToDouble(call[1]);
    // These cases would otherwise give misleading numbers: base 1 divides by log(1) = 0, and a
    // base of 0 or infinity divides by an infinity and gives zero. For the value 1 zero is right,
    // so with those two bases it is let through.
    if (base == 1 || (value != 1 && (base == 0 || base == HUGE_VAL))) return std::nan("");
    return std::log(value) / std::log(base);
}

const LibraryFunction functions[] = {
    {"min", Reads<Min>},
    {"max", Reads<Max>},
    {"abs", Reads<Abs>},
    {"floor", Reads<Floor>},
    {"round", Reads<Round>},
    {"clamp", Reads<Clamp>},
    {"sqrt", Reads<Of<std::sqrt>>},
    {"pow", Reads<Pow>},
    {"log", Reads<Log>},
    {"sin", Reads<Of<std::sin>>},
    {"sinh", Reads<Of<std::sinh>>},
    {"asin", Reads<Of<std::asin>>},
    {"cos", Reads<Of<std::cos>>},
    {"cosh", Reads<Of<std::cosh>>},
    {"acos", Reads<Of<std::acos>>},
    {"tan", Reads<Of<std::tan>>},
    {"tanh", Reads<Of<std::tanh>>},
    {"atan", Reads<Of<std::atan>>},
};

// The same for doubles alone, which is how scripts mostly call them.
constexpr std::pair<std::string_view, double (*)(double)> ofOneNumber[] = {
    {"abs", std::fabs}, {"floor", std::floor}, {"round", std::nearbyint}, {"sqrt", std::sqrt},
    {"sin", std::sin},  {"cos", std::cos},     {"tan", std::tan},         {"atan", std::atan},
};
// On a tie std::min and std::max return their first argument, just as Min and Max keep the earlier
// one.
constexpr std::pair<std::string_view, double (*)(double, double)> ofTwoNumbers[] = {
    {"min", [](double a, double b) { return std::min(a, b); }},
    {"max", [](double a, double b) { return std::max(a, b); }},
    {"pow", std::pow},
};

}  // namespace

void LibraryMath::Load(Script& script) {
    const HeapRef<ScriptMap> math = script.CreateMap();
    math->SetMember("PI", 3.141592653589793);
    // Scripts count with these short forms, not with the exact ratios.
    math->SetMember("Deg2Rad", 0.0174532924);
    math->SetMember("Rad2Deg", 57.29578);
    math->SetMember("Epsilon", 1.401298e-45);
    AddFunctions(script, *math, "Quelba.LibraryMath", functions);
    // Has to follow AddFunctions: the name is looked up in `math` and the function found there is
    // used at once. A name in these tables therefore needs an entry in `functions` too.
    for (const auto& [name, function] : ofOneNumber)
        math->Member(name).Get<ScriptHandleFunction>()->ofOneNumber = function;
    for (const auto& [name, function] : ofTwoNumbers)
        math->Member(name).Get<ScriptHandleFunction>()->ofTwoNumbers = function;
    script.OfferGlobal("math", math);
}

}  // namespace Quelba
