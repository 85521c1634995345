/*
 * Carries out the operators and computed members for values of any kind. A script object on the
 * left gets the binary operation through its own virtual method; otherwise numbers go through
 * Numbers, Bits or Compare, which choose between double and 64-bit integer work, and an unfit left
 * side ends in Unsupported. The left side leads throughout, so swapping the operands can change
 * the result or the error. The unary operators don't ask script objects at all.
 */
#include "script/values/Operators.h"

#include <cmath>
#include <functional>

#include "script/Error.h"

namespace Quelba::Operators {
namespace {

constexpr auto Double = ScriptValue::doubleValueType;
constexpr auto Long = ScriptValue::longValueType;

[[noreturn]] void Unsupported(const char* text, const ScriptValue& value) {
    throw ExecutionException(text + value.ValueTypeName());
}

// Long arithmetic wraps around, which only unsigned numbers do.
template <class Operation>
int64_t Wrapping(int64_t left, int64_t right, Operation operation) {
    // Sum, difference and product have the same low 64 bits signed or unsigned, so casting back
    // gives the wrapped result: 9223372036854775807 + 1 becomes -9223372036854775808.
    return static_cast<int64_t>(operation(static_cast<uint64_t>(left), static_cast<uint64_t>(right)));
}

// Only the integer paths come through here. Doubles divide by zero under the floating-point rules
// and give infinity or NaN without an error.
int64_t NotZero(int64_t divisor) {
    if (divisor == 0) throw ExecutionException("Division of an integer by zero.");
    return divisor;
}

// The smallest integer by -1 does not fit and would stop the program.
int64_t Quotient(int64_t left, int64_t right) {
    // Negating by wrapping turns the smallest integer into itself. Other divisors cut towards
    // zero: -7 / 2 is -3.
    return NotZero(right) == -1 ? Wrapping(0, left, std::minus<>()) : left / right;
}
// The remainder by -1 is 0 for every integer, so the shortcut loses nothing and spares the
// smallest integer the same overflow as in Quotient. The sign follows the left side: -7 % 3 is -1.
int64_t Remainder(int64_t left, int64_t right) { return NotZero(right) == -1 ? 0 : left % right; }

// The kind of the left side decides; only a double on the right turns a long into a double.
template <class OnDoubles, class OnLongs>
ScriptValue Numbers(const ScriptValue& left, const ScriptValue& right, const char* text, OnDoubles onDoubles,
                    OnLongs onLongs) {
    if (left.valueType() == Double) return onDoubles(left.doubleValue(), right.ToDouble());
    if (left.valueType() != Long) Unsupported(text, left);
    if (right.valueType() == Double) return onDoubles(static_cast<double>(left.longValue()), right.doubleValue());
    return onLongs(left.longValue(), right.ToLong());
}

template <class Operation>
ScriptValue Bits(const ScriptValue& left, const ScriptValue& right, const char* text, Operation operation) {
    // A double on the left is refused even when it is whole, such as 6.0; the right side only has
    // to pass ToLong.
    if (left.valueType() != Long) Unsupported(text, left);
    return operation(left.longValue(), right.ToLong());
}

// Shifting 64 bits by a negative count or by 64 and more is undefined in C++, so only the low six
// bits count: 65 shifts by 1, and -1 by 63.
int ShiftCount(const ScriptValue& right) { return right.ToInt32() & 63; }

template <class Operation>
bool Compare(const ScriptValue& left, const ScriptValue& right, const char* text, Operation operation) {
    // Numbers returns a ScriptValue, so the bool travels inside one and IsTrue takes it out. The
    // operation serves as both callbacks and must therefore accept doubles and integers alike.
    return Numbers(left, right, text, operation, operation).IsTrue();
}

}  // namespace

ScriptValue Plus(const ScriptValue& left, const ScriptValue& right) {
    // Text on either side makes this a concatenation, so 1 + "a" is "1a". An object on the left
    // comes before text on the right, however: its own Plus decides, and the default one throws.
    if (left.IsString()) return ScriptText::Concat(left.stringValue(), *right.ToString());
    if (ScriptObject* object = left.Get()) return object->Plus(right);
    if (right.IsString()) return ScriptText::Concat(*left.ToString(), right.stringValue());
    return Numbers(left, right, "【+】运算符不支持当前类型 : ", std::plus<double>(),
                   [](int64_t a, int64_t b) { return Wrapping(a, b, std::plus<>()); });
}

ScriptValue Minus(const ScriptValue& left, const ScriptValue& right) {
    if (ScriptObject* object = left.Get()) return object->Minus(right);
    return Numbers(left, right, "【-】运算符不支持当前类型 : ", std::minus<double>(),
                   [](int64_t a, int64_t b) { return Wrapping(a, b, std::minus<>()); });
}

ScriptValue Multiply(const ScriptValue& left, const ScriptValue& right) {
    if (ScriptObject* object = left.Get()) return object->Multiply(right);
    return Numbers(left, right, "【*】运算符不支持当前类型 : ", std::multiplies<double>(),
                   [](int64_t a, int64_t b) { return Wrapping(a, b, std::multiplies<>()); });
}

ScriptValue Divide(const ScriptValue& left, const ScriptValue& right) {
    if (ScriptObject* object = left.Get()) return object->Divide(right);
    return Numbers(left, right, "【/】运算符不支持当前类型 : ", std::divides<double>(), Quotient);
}

ScriptValue Modulo(const ScriptValue& left, const ScriptValue& right) {
    if (ScriptObject* object = left.Get()) return object->Modulo(right);
    // fmod keeps the sign of the left side, as Remainder does: -7.5 % 2 is -1.5.
    return Numbers(
        left, right, "【%】运算符不支持当前类型 : ", [](double a, double b) { return std::fmod(a, b); }, Remainder);
}

ScriptValue InclusiveOr(const ScriptValue& left, const ScriptValue& right) {
    if (ScriptObject* object = left.Get()) return object->InclusiveOr(right);
    return Bits(left, right, "【|】运算符不支持当前类型 : ", std::bit_or<int64_t>());
}

ScriptValue Combine(const ScriptValue& left, const ScriptValue& right) {
    if (ScriptObject* object = left.Get()) return object->Combine(right);
    return Bits(left, right, "【&】运算符不支持当前类型 : ", std::bit_and<int64_t>());
}

ScriptValue XOR(const ScriptValue& left, const ScriptValue& right) {
    if (ScriptObject* object = left.Get()) return object->XOR(right);
    return Bits(left, right, "【^】运算符不支持当前类型 : ", std::bit_xor<int64_t>());
}

ScriptValue Shi(const ScriptValue& left, const ScriptValue& right) {
    if (ScriptObject* object = left.Get()) return object->Shi(right);
    if (left.valueType() != Long) Unsupported("【<<】运算符不支持当前类型 : ", left);
    // Shifting as unsigned drops the bits pushed out at the top; 1 << 63 gives the smallest
    // integer.
    return static_cast<int64_t>(static_cast<uint64_t>(left.longValue()) << ShiftCount(right));
}

ScriptValue Shr(const ScriptValue& left, const ScriptValue& right) {
    if (ScriptObject* object = left.Get()) return object->Shr(right);
    if (left.valueType() != Long) Unsupported("【>>】运算符不支持当前类型 : ", left);
    // The signed shift fills with the sign bit, so -8 >> 1 is -4.
    return left.longValue() >> ShiftCount(right);
}

ScriptValue FlagNot(const ScriptValue& value) {
    // Takes true and false only. Null throws here, although IsFalse in the header counts it as
    // false.
    if (value.IsTrue()) return false;
    if (value.IsFalse()) return true;
    Unsupported("当前数据类型不支持取反操作 : ", value);
}

ScriptValue FlagMinus(const ScriptValue& value) {
    if (value.valueType() == Double) return -value.doubleValue();
    // Wraps like Minus, so the smallest integer stays as it is.
    if (value.valueType() == Long) return Wrapping(0, value.longValue(), std::minus<>());
    Unsupported("当前数据类型不支持取负操作 : ", value);
}

ScriptValue FlagNegative(const ScriptValue& value) {
    if (value.valueType() == Long) return ~value.longValue();
    Unsupported("当前数据类型不支持取非操作 : ", value);
}

// Text has no order here: with text on the left, these four comparisons end in Unsupported.
bool Greater(const ScriptValue& left, const ScriptValue& right) {
    if (ScriptObject* object = left.Get()) return object->Greater(right);
    return Compare(left, right, "【>】运算符不支持当前类型 : ", std::greater<>());
}

bool GreaterOrEqual(const ScriptValue& left, const ScriptValue& right) {
    if (ScriptObject* object = left.Get()) return object->GreaterOrEqual(right);
    // Not written as the opposite of Less, because NaN must give false for both.
    return Compare(left, right, "【>=】运算符不支持当前类型 : ", std::greater_equal<>());
}

bool Less(const ScriptValue& left, const ScriptValue& right) {
    if (ScriptObject* object = left.Get()) return object->Less(right);
    return Compare(left, right, "【<】运算符不支持当前类型 : ", std::less<>());
}

bool LessOrEqual(const ScriptValue& left, const ScriptValue& right) {
    if (ScriptObject* object = left.Get()) return object->LessOrEqual(right);
    return Compare(left, right, "【<=】运算符不支持当前类型 : ", std::less_equal<>());
}

bool Equal(const ScriptValue& left, const ScriptValue& right) {
    switch (left.valueType()) {
        case ScriptValue::scriptValueType:
            // Only the left object is asked. With a number on the left and an object on the right
            // the answer is false, whatever that object's Equals would say.
            return left.scriptValue().Equals(right);
        case Double:
            // The integer is rounded to a double first, so beyond 2^53 neighbours can match:
            // 9007199254740993 equals 9007199254740992.0.
            if (right.valueType() == Long) return left.doubleValue() == static_cast<double>(right.longValue());
            return right.valueType() == Double && left.doubleValue() == right.doubleValue();
        case Long:
            if (right.valueType() == Double) return static_cast<double>(left.longValue()) == right.doubleValue();
            return right.valueType() == Long && left.longValue() == right.longValue();
        case ScriptValue::stringValueType:
            return right.IsString() && left.stringValue().Equals(right.stringValue());
        case ScriptValue::objectValueType:
            return left.Equals(right.Value());
        default:
            // For null, true and false the kind is the whole value: null equals null but not
            // false.
            return left.valueType() == right.valueType();
    }
}

ScriptValue Member(const ScriptValue& object, const ScriptValue& key, Script& script, const char* instruction) {
    // Null and booleans are refused before the object sees them, so no kind of object can support
    // them as keys. Text takes the overload by name; numbers and other keys go on as values.
    switch (key.valueType()) {
        case ScriptValue::stringValueType:
            return object.GetValue(key.stringValue(), script);
        case ScriptValue::nullValueType:
        case ScriptValue::trueValueType:
        case ScriptValue::falseValueType:
            throw ExecutionException("不支持当前类型获取变量 " + std::string(instruction) + " : " +
                                     key.ValueTypeName());
        default:
            return object.GetValue(key);
    }
}

void SetMember(const ScriptValue& object, const ScriptValue& key, const ScriptValue& value) {
    // Keeps the same split of keys as Member, so that a key which can be written can also be
    // looked up; a change to one switch belongs in both.
    switch (key.valueType()) {
        case ScriptValue::stringValueType:
            return object.SetValue(key.stringValue(), value);
        case ScriptValue::nullValueType:
        case ScriptValue::trueValueType:
        case ScriptValue::falseValueType:
            throw ExecutionException("不支持当前类型设置变量 : " + key.ValueTypeName());
        default:
            object.SetValue(key, value);
    }
}

}  // namespace Quelba::Operators
