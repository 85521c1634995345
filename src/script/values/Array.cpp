/*
 * Implements the script array on one heap block, in which the slots below the length are live
 * values and the rest is raw memory. Appending and writing past the end go through the same growth
 * step, which first gives running walks a copy to go on with, since the block may move. Comparing
 * or releasing an element can run other code that changes this very array. The methods therefore
 * hold copies, take values out first and look at the length again afterwards.
 */
#include "script/values/Array.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <vector>

#include "script/Error.h"
#include "script/Guest.h"
#include "script/Script.h"
#include "script/machine/RepeatedCall.h"
#include "script/values/Convert.h"
#include "script/values/Function.h"
#include "script/values/Map.h"

namespace Quelba {

namespace {

constexpr int64_t capacityMax = 2146435071;

[[noreturn]] void Fail(const char* reason, int64_t number) {
    throw ExecutionException(reason + std::to_string(number));
}

}  // namespace

ScriptArray::ScriptArray(Script& script) : ScriptInstance(ObjectType::Array, script.TypeArrayValue), script(script) {
    marks |= Mark;
}

ScriptArray::ScriptArray(Script& script, std::initializer_list<ScriptValue> elements) : ScriptArray(script) {
    for (const ScriptValue& element : elements) Add(element);
}

// Only slots below the length hold values to destroy, but the block is given back with its full
// capacity.
ScriptArray::~ScriptArray() {
    if (!items) return;
    for (int32_t i = 0; i < length; ++i) items[i].~ScriptValue();
    Heap::Free(items, static_cast<size_t>(capacity) * sizeof(ScriptValue));
}

// --- Storage

void ScriptArray::SetCapacity(int32_t newCapacity) {
    // This must come before the resize, because the copy for the walks is read from the old block.
    if (walks) LeaveWalks();
    // Values may be moved as bytes.
    items = static_cast<ScriptValue*>(Heap::Resize(items, static_cast<size_t>(capacity) * sizeof(ScriptValue),
                                                   static_cast<size_t>(newCapacity) * sizeof(ScriptValue)));
    capacity = newCapacity;
}

void ScriptArray::EnsureCapacity(int32_t least) {
    if (capacity >= least) return;
    // Doubling is done in 64 bits, where it cannot overflow. Capacities run 0, 4, 8, 16; a larger
    // request is met exactly, so 100 asked of a capacity of 4 gives 100.
    const int64_t doubled = capacity ? std::min(int64_t{capacity} * 2, capacityMax) : 4;
    SetCapacity(static_cast<int32_t>(std::max(doubled, int64_t{least})));
}

// Only for growing: a new length below the present one would make the byte count wrap around to a
// huge number.
void ScriptArray::AddNulls(int32_t newLength) {
    EnsureCapacity(newLength);
    // A null is all zeros.
    std::memset(static_cast<void*>(items + length), 0, static_cast<size_t>(newLength - length) * sizeof(ScriptValue));
    length = newLength;
}

// --- Elements

ScriptValue ScriptArray::Get(int32_t index) const {
    if (index < 0) Fail("数组获取变量索引小于0 index : ", index);
    return index < length ? items[index] : ScriptValue();
}

void ScriptArray::Set(int32_t index, const ScriptValue& value) {
    if (index < 0) Fail("数组设置变量索引小于0 index : ", index);
    if (Guest::IsForeignHere(value)) return Set(index, Guest::Own(value));
    if (index < length) {
        items[index] = value;
        return;
    }
    // The new length is index + 1, which would overflow here.
    if (index == INT32_MAX) throw ExecutionException("The array would be too long");
    ScriptValue hold = value;  // it may be an element, and those move
    // With a length of 2 and index 5, places 2 to 5 become nulls, the length becomes 6, and the
    // value then replaces the last null.
    AddNulls(index + 1);
    items[index] = std::move(hold);
}

// The value is passed by copy, so it stays valid when it was an element of this array and growing
// moves the block.
void ScriptArray::Add(ScriptValue value) {
    if (Guest::IsForeignHere(value)) value = Guest::Own(value);
    if (length == capacity) EnsureCapacity(length + 1);
    // The slot is raw memory, so the value is constructed there; an assignment would try to
    // release whatever bytes it holds.
    new (items + length++) ScriptValue(std::move(value));
}

void ScriptArray::AddUnique(const ScriptValue& value) {
    if (!Contains(value)) Add(value);
}

void ScriptArray::Insert(int32_t index, const ScriptValue& value) {
    if (index < 0 || index >= length) Fail("Insert 索引小于0或超过最大值 index : ", index);
    // Appending first takes care of growth and foreign values. Inserting x at 1 into a, b, c gives
    // a, b, c, x; x is taken out, b and c move up as bytes, and x is constructed in slot 1, whose
    // old bytes now belong to slot 2.
    Add(value);
    ScriptValue inserted = std::move(items[length - 1]);
    std::memmove(static_cast<void*>(items + index + 1), static_cast<void*>(items + index),
                 static_cast<size_t>(length - 1 - index) * sizeof(ScriptValue));
    new (items + index) ScriptValue(std::move(inserted));
}

bool ScriptArray::Remove(const ScriptValue& value) {
    const int32_t index = IndexOf(value);
    // A comparison written in script may have shortened the array, so the place found can lie
    // behind the end by now.
    if (index < 0 || index >= length) return false;
    RemoveAt(index);
    return true;
}

void ScriptArray::RemoveAt(int32_t index) {
    if (index < 0 || index >= length) Fail("RemoveAt 索引小于0或超过最大值 index : ", index);
    // Held until the method returns: the value is released only when the gap is closed and the
    // length is right again, so code that this runs finds a consistent array.
    ScriptValue removed = std::move(items[index]);
    --length;
    std::memmove(static_cast<void*>(items + index), static_cast<void*>(items + index + 1),
                 static_cast<size_t>(length - index) * sizeof(ScriptValue));
}

void ScriptArray::Resize(int32_t newLength) {
    if (newLength < 0) Fail("Resize长度小于0 length:", newLength);
    if (newLength > length) return AddNulls(newLength);
    while (length > newLength) PopLast();
}

void ScriptArray::Clear() { Resize(0); }

ScriptValue ScriptArray::PopFirst() {
    if (!length) throw ExecutionException("Array PopFirst 数组长度为0");
    ScriptValue first = items[0];
    RemoveAt(0);
    return first;
}

ScriptValue ScriptArray::PopLast() {
    if (!length) throw ExecutionException("Array PopLast 数组长度为0");
    // The length drops first, and the emptied slot then counts as raw memory, with nothing left to
    // destroy.
    return std::move(items[--length]);
}

// --- Searching

namespace {

// A class may define "==" in the script, which may change the array while it looks at an element.
bool IsEqual(const ScriptValue& value, const ScriptValue& element) {
    if (!value.IsScriptObject()) return value.Equals(element);
    const ScriptValue hold = element;
    return value.Equals(hold);
}

}  // namespace

int32_t ScriptArray::IndexOf(const ScriptValue& value) const {
    for (int32_t i = 0; i < length; ++i) {
        Script::KeepTime();
        if (IsEqual(value, items[i])) return i;
    }
    return -1;
}

int32_t ScriptArray::LastIndexOf(const ScriptValue& value) const {
    for (int32_t i = length - 1; i >= 0; --i) {
        Script::KeepTime();
        // The comparison may have shortened the array; places that no longer exist are passed over
        // until the index is in range again.
        if (i < length && IsEqual(value, items[i])) return i;
    }
    return -1;
}

// --- Sorting

namespace {

// Merge sort on elements of its own, so that nothing that the comparison does can reach them. Each is at all times in
// one of the two lists, and a null holds its place in the other.
class Sorter {
public:
    // The spare list needs to hold only the left half, which is the smaller one: 3 places for 7
    // elements.
    Sorter(ScriptFunction& comparison, const ScriptValue* elements, int32_t count)
        : comparison(comparison), values(elements, elements + count), spare(values.size() / 2) {}

    std::vector<ScriptValue>& Sort() {
        try {
            Sort(values.data(), values.data() + values.size());
        } catch (const std::exception& error) {
            throw HostException("Failed to compare two elements in the array. ---> " + Util::FullText(error));
        }
        return values;
    }

private:
    // Expects at least two elements. The left half moves to the spare list and is merged back with
    // the right one. The gap before `right` is as wide as what remains of the left half, so no
    // unread element is overwritten.
    void Sort(ScriptValue* begin, ScriptValue* end) {
        ScriptValue* const middle = begin + (end - begin) / 2;
        if (middle - begin > 1) Sort(begin, middle);
        if (end - middle > 1) Sort(middle, end);
        // Often the halves are in order already; for short ones it is not worth asking.
        if (end - begin >= 16 && !Before(*middle, middle[-1])) return;

        ScriptValue *left = spare.data(), *right = middle, *out = begin;
        ScriptValue* const leftEnd = std::uninitialized_move(begin, middle, left);
        while (left != leftEnd && right != end) {
            // Without a branch, which would be guessed wrong half of the time.
            const bool takesRight = Before(*right, *left);
            ScriptValue* const sides[] = {left, right};
            new (out++) ScriptValue(std::move(*sides[takesRight]));
            right += takesRight;
            left += !takesRight;
        }
        // If the left half ran out first, this moves nothing: the rest of the right half is
        // already in place.
        std::uninitialized_move(left, leftEnd, out);
    }

    // Only the low half of an integer counts, and a fraction is cut off.
    bool Before(const ScriptValue& a, const ScriptValue& b) {
        const ScriptValue& result = comparison(a, b);
        // So -0.5 counts as equal and -1.5 as before; among integers, 4294967295 has the low half
        // -1 and counts as before.
        if (result.valueType() == ScriptValue::doubleValueType) return result.doubleValue() <= -1;
        if (result.valueType() == ScriptValue::longValueType) return static_cast<int32_t>(result.longValue()) < 0;
        FailResult();
    }
    [[noreturn]] static void FailResult() { throw ExecutionException("数组排序返回值必须是Number类型"); }

    RepeatedCall comparison;
    std::vector<ScriptValue> values;
    std::vector<ScriptValue> spare;
};

}  // namespace

void ScriptArray::Sort(ScriptFunction* comparison) {
    if (length < 2) return;
    if (!comparison) throw HostException("sort needs a comparison function");
    Sorter sorter(*comparison, items, length);
    std::vector<ScriptValue>& sorted = sorter.Sort();
    const auto count = static_cast<int32_t>(sorted.size());
    // The comparison may have removed elements from the array. It is brought back to the old
    // count; any it added beyond that stay behind the sorted ones.
    if (length < count) Resize(count);
    // The former values end up in the sorter's list and are released with it, after every place is
    // written.
    for (int32_t i = 0; i < count; ++i) items[i].Swap(sorted[static_cast<size_t>(i)]);
}

// --- Walking

ScriptArray::Walk::Walk(ScriptArray& array) : array(&array), end(array.length), next(array.walks), back(&array.walks) {
    if (next) next->back = &next;
    array.walks = this;
}

ScriptArray::Walk::~Walk() {
    // A walk that was cut loose must not touch its neighbours, which may be gone already.
    if (!back) return;
    *back = next;
    if (next) next->back = back;
}

void ScriptArray::LeaveWalks() {
    const HeapRef<ScriptArray> before = NewCopy();
    // All walks share the one copy. Their `next` pointers still serve to go through the list,
    // while a null `back` tells each destructor that there is nothing to unlink.
    for (Walk* walk = std::exchange(walks, nullptr); walk; walk = walk->next) {
        walk->back = nullptr;
        walk->array = before;
    }
}

// --- Copies

HeapRef<ScriptArray> ScriptArray::NewCopy() const {
    HeapRef<ScriptArray> copy = new ScriptArray(script);
    if (length) copy->SetCapacity(length);
    std::uninitialized_copy_n(items, length, copy->items);
    // Set before foreign values are exchanged, so that the copy would destroy its elements if that
    // threw.
    copy->length = length;
    for (int32_t i = 0; ScriptObject::maker && i < length; ++i)
        if (Guest::IsForeign(items[i])) copy->items[i] = Guest::Own(items[i]);
    return copy;
}

HeapRef<ScriptObject> ScriptArray::Clone(bool deep) {
    HeapRef<ScriptArray> copy = NewCopy();
    if (!deep) return copy;
    const Util::Nesting nesting(this);
    for (int32_t i = 0; i < copy->length; ++i) {
        ScriptObject* object = copy->items[i].Get();
        // An array that directly contains itself keeps the reference to the original here; longer
        // circles are left to the nesting guard. Objects other than arrays and maps stay shared.
        if (object && object != this && object->marks & (ClassMark::Array | ClassMark::Map)) {
            copy->items[i] = object->Clone(true);
        }
    }
    return copy;
}

// --- ScriptObject

ScriptValue ScriptArray::GetValue(const ScriptValue& index) {
    return Util::IsIndex(index) ? Get(index.ToInt32()) : ScriptObject::GetValue(index);
}

void ScriptArray::SetValue(const ScriptValue& index, const ScriptValue& value) {
    if (!Util::IsIndex(index)) return ScriptObject::SetValue(index, value);
    Set(index.ToInt32(), value);
}

void ScriptArray::WriteJson(TextBuilder& out, bool supportKeyNumber) {
    const Util::Nesting nesting(this);
    out.Append(u'[');
    for (int32_t i = 0; i < length && !Util::Excerpt::IsFull(out); ++i) {
        Script::KeepTime();
        if (i) out.Append(u',');
        // The copy keeps the element alive while it is written, even if the array changes
        // meanwhile.
        const ScriptValue element = items[i];
        element.WriteJson(out, supportKeyNumber);
    }
    out.Append(u']');
}

void ScriptArray::Trace(Tracer& tracer) const {
    ScriptInstance::Trace(tracer);
    tracer.Visit(items, static_cast<size_t>(length));
}

void ScriptArray::DropReferences() {
    // Releases the elements but keeps the block, which the destructor frees.
    Clear();
    ScriptInstance::DropReferences();
}

}  // namespace Quelba
