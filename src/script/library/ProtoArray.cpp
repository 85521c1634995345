/*
 * Holds the built-in methods of script arrays, as free functions listed in one table. Load puts
 * them on the array type, and Functions lends the same table to the older library, which finds its
 * entries by name. Each function gets its array through `call.This` and its other values by
 * position. Those that call back into the script have to expect that the callback changes the
 * array under them, which is why they copy elements before the call and fix or recheck the length
 * on purpose.
 */
#include "script/library/ProtoArray.h"

#include "script/HostBridge.h"
#include "script/library/Functions.h"
#include "script/values/Array.h"
#include "script/values/Type.h"

namespace Quelba {

namespace {

// --- Changing the array

ScriptValue Length(const LibraryCall& call) { return int64_t{call.This<ScriptArray>().Length()}; }

// Several values come to lie in reverse order, each being inserted at the same index.
ScriptValue Insert(const LibraryCall& call) {
    auto& array = call.This<ScriptArray>();
    const int32_t index = call[0].ToInt32();
    // On [x, y], inserting a and b at index 1 gives first [x, a, y] and then [x, b, a, y].
    for (int i = 1; i < call.length; ++i) array.Insert(index, call[i]);
    return call.thisObject;
}

// Takes any number of values and returns the array itself, so calls can be chained. The other
// changing functions do the same, except for the four that pop and return the element.
ScriptValue Add(const LibraryCall& call) {
    auto& array = call.This<ScriptArray>();
    for (int i = 0; i < call.length; ++i) array.Add(call[i]);
    return call.thisObject;
}

ScriptValue AddUnique(const LibraryCall& call) {
    auto& array = call.This<ScriptArray>();
    for (int i = 0; i < call.length; ++i) array.AddUnique(call[i]);
    return call.thisObject;
}

ScriptValue Remove(const LibraryCall& call) {
    auto& array = call.This<ScriptArray>();
    for (int i = 0; i < call.length; ++i) array.Remove(call[i]);
    return call.thisObject;
}

ScriptValue RemoveAt(const LibraryCall& call) {
    call.This<ScriptArray>().RemoveAt(call[0].ToInt32());
    return call.thisObject;
}

ScriptValue Clear(const LibraryCall& call) {
    call.This<ScriptArray>().Clear();
    return call.thisObject;
}

ScriptValue Sort(const LibraryCall& call) {
    call.This<ScriptArray>().Sort(call.Function(0));
    return call.thisObject;
}

ScriptValue PopFirst(const LibraryCall& call) { return call.This<ScriptArray>().PopFirst(); }
ScriptValue SafePopFirst(const LibraryCall& call) { return call.This<ScriptArray>().SafePopFirst(); }
ScriptValue PopLast(const LibraryCall& call) { return call.This<ScriptArray>().PopLast(); }
ScriptValue SafePopLast(const LibraryCall& call) { return call.This<ScriptArray>().SafePopLast(); }

// --- Reading it

ScriptValue Contains(const LibraryCall& call) { return call.This<ScriptArray>().Contains(call[0]); }
// Indexes go out as doubles, here and in the searches, while the length is an int64.
ScriptValue IndexOf(const LibraryCall& call) { return double(call.This<ScriptArray>().IndexOf(call[0])); }
ScriptValue LastIndexOf(const LibraryCall& call) { return double(call.This<ScriptArray>().LastIndexOf(call[0])); }
ScriptValue First(const LibraryCall& call) { return call.This<ScriptArray>().First(); }
ScriptValue Last(const LibraryCall& call) { return call.This<ScriptArray>().Last(); }

// --- Searching with a function. It may change the array: the places to visit are fixed at the start, and one that is
// gone reads as null.

enum class Order { Forwards, Backwards };

// Calls `found(element, index)` for each element that the function accepts, until that returns false.
template <Order order>
void Search(const LibraryCall& call, ScriptFunction& accepts, auto found) {
    auto& array = call.This<ScriptArray>();
    const int32_t count = array.Length();
    for (int32_t i = 0; i < count; ++i) {
        // Backwards with three elements, i = 0, 1, 2 visits the indexes 2, 1, 0.
        const int32_t index = order == Order::Forwards ? i : count - 1 - i;
        // A copy, so that the element survives when the function removes it from the array;
        // `found` still needs it after the call.
        const ScriptValue element = array.Get(index);
        // `found` is asked only about accepted elements; its false ends the search, which Find
        // uses to stop at the first hit.
        if (accepts.Call(ScriptValue::Null, &element, 1).IsTrue() && !found(element, index)) return;
    }
}

// The result stays null when nothing is accepted or no function is given. An accepted element that
// is null itself looks the same; FindIndex can tell the two apart.
template <Order order>
ScriptValue Find(const LibraryCall& call) {
    ScriptValue result;
    ScriptFunction* accepts = call.Function(0);
    if (accepts) {
        Search<order>(call, *accepts, [&](const ScriptValue& element, int32_t) {
            result = element;
            return false;
        });
    }
    return result;
}

// Like Find, but gives the position: InvalidIndex without a hit or a function, else the index
// counted from the front, whatever the order of the search.
template <Order order>
ScriptValue FindIndex(const LibraryCall& call) {
    ScriptValue result = ScriptValue::InvalidIndex;
    ScriptFunction* accepts = call.Function(0);
    if (accepts) {
        Search<order>(call, *accepts, [&](const ScriptValue&, int32_t index) {
            result = double(index);
            return false;
        });
    }
    return result;
}

// Results are in the order of the visit. If the function accepts the odd numbers of [5, 6, 7], the
// backwards search for indexes gives [2, 0]. Without a function the result is an empty array, not
// null.
template <Order order, bool indexes>
ScriptValue FindAll(const LibraryCall& call) {
    HeapRef<ScriptArray> result = new ScriptArray(call.This<ScriptArray>().getScript());
    ScriptFunction* accepts = call.Function(0);
    if (accepts) {
        Search<order>(call, *accepts, [&](const ScriptValue& element, int32_t index) {
            result->Add(indexes ? ScriptValue(double(index)) : element);
            return true;
        });
    }
    return result;
}

// --- Walking

// Until the function returns false; the result is then the number of elements visited.
ScriptValue ForEach(const LibraryCall& call) {
    ScriptFunction* function = call.Function(0);
    // Zero also stands for a walk that was not stopped, so a missing function looks like a
    // complete walk.
    if (!function) return 0.0;
    auto& array = call.This<ScriptArray>();
    // The length is read again each time, unlike in the searches and in Map: elements that the
    // function appends are visited too, and a function that keeps on appending keeps the loop
    // going.
    for (int32_t i = 0; i < array.Length(); ++i) {
        const ScriptValue pair[] = {array.Get(i), double(i)};
        // Only false stops the walk, so a function that returns nothing goes through to the end.
        // Stopped at index 2, the result is 3.
        if (function->Call(ScriptValue::Null, pair, 2).IsFalse()) return double(i + 1);
    }
    return 0.0;
}

// The mirror image of ForEach, with the length fixed at the start. Of five elements, stopping at
// index 3 means that 4 and 3 were visited, and the result is 5 - 3 = 2.
ScriptValue ForEachLast(const LibraryCall& call) {
    ScriptFunction* function = call.Function(0);
    if (!function) return 0.0;
    auto& array = call.This<ScriptArray>();
    const int32_t count = array.Length();
    for (int32_t i = count - 1; i >= 0; --i) {
        const ScriptValue pair[] = {array.Get(i), double(i)};
        if (function->Call(ScriptValue::Null, pair, 2).IsFalse()) return double(count - i);
    }
    return 0.0;
}

// Collects what the function returns for each element, nulls included, so results and elements
// match by index. Elements appended meanwhile are not visited, and without a function the count is
// 0 and the result empty.
ScriptValue Map(const LibraryCall& call) {
    auto& array = call.This<ScriptArray>();
    HeapRef<ScriptArray> result = new ScriptArray(array.getScript());
    ScriptFunction* function = call.Function(0);
    const int32_t count = function ? array.Length() : 0;
    for (int32_t i = 0; i < count; ++i) {
        const ScriptValue element = array.Get(i);
        result->Add(function->Call(ScriptValue::Null, &element, 1));
    }
    return result;
}

// --- New values from it

ScriptValue Reverse(const LibraryCall& call) {
    // Builds a new array and leaves this one as it is, which is why the table lists it among the
    // readers.
    auto& array = call.This<ScriptArray>();
    HeapRef<ScriptArray> result = new ScriptArray(array.getScript());
    for (int32_t i = array.Length() - 1; i >= 0; --i) result->Add(array.Get(i));
    return result;
}

ScriptValue Join(const LibraryCall& call) { return ProtoArray::Join(call.This<ScriptArray>(), call[0]); }

// An array on the right is added element by element, anything else as one value: [1] + [2, 3] is
// [1, 2, 3], and [1] + 4 is [1, 4]. An array nested in the right one stays nested, since only the
// outer level is opened.
ScriptValue Plus(const LibraryCall& call) {
    HeapRef<ScriptArray> result = call.This<ScriptArray>().NewCopy();
    if (auto* more = call[0].Get<ScriptArray>()) {
        const int32_t count = more->Length();
        // Reads from `more` while adding to the copy, so an array can be added to itself.
        for (int32_t i = 0; i < count; ++i) result->Add(more->Get(i));
    } else {
        result->Add(call[0]);
    }
    return result;
}

// The counterpart of Plus: it works on a copy and calls Remove once for each element on the right,
// or once for a single value.
ScriptValue Minus(const LibraryCall& call) {
    HeapRef<ScriptArray> result = call.This<ScriptArray>().NewCopy();
    if (auto* less = call[0].Get<ScriptArray>()) {
        const int32_t count = less->Length();
        for (int32_t i = 0; i < count; ++i) result->Remove(less->Get(i));
    } else {
        result->Remove(call[0]);
    }
    return result;
}

// A host array of host values, for host methods that want one.
ScriptValue ToObjectArr(const LibraryCall& call) {
    // Stands in when `this` is no array, so the host gets an empty array instead of an exception.
    const HeapRef<ScriptArray> empty = new ScriptArray(call.script);
    auto* array = call.thisObject.Get<ScriptArray>();
    return HostBridge::Current().ToArray(array ? *array : *empty, ScriptValue());
}

// Functions that alter the array themselves are listed with Changes, those that leave it alone
// with Reads, and the one that goes to the host bridge with Handle. A new entry needs the right
// one of these. The older library looks entries up by name, so its tables have to follow when one
// is renamed.
const LibraryFunction functions[] = {
    {"length", Reads<Length>},
    {"count", Reads<Length>, "length"},
    {"insert", Changes<Insert>},
    {"add", Changes<Add>},
    {"push", Changes<Add>, "add"},
    {"addUnique", Changes<AddUnique>},
    {"remove", Changes<Remove>},
    {"removeAt", Changes<RemoveAt>},
    {"clear", Changes<Clear>},
    {"contains", Reads<Contains>},
    {"sort", Changes<Sort>},
    {"indexOf", Reads<IndexOf>},
    {"lastIndexOf", Reads<LastIndexOf>},
    {"find", Reads<Find<Order::Forwards>>},
    {"findIndex", Reads<FindIndex<Order::Forwards>>},
    {"findLast", Reads<Find<Order::Backwards>>},
    {"findLastIndex", Reads<FindIndex<Order::Backwards>>},
    {"findAll", Reads<FindAll<Order::Forwards, false>>},
    {"findAllIndex", Reads<FindAll<Order::Forwards, true>>},
    {"findAllLast", Reads<FindAll<Order::Backwards, false>>},
    {"findAllLastIndex", Reads<FindAll<Order::Backwards, true>>},
    {"forEach", Reads<ForEach>},
    {"forEachLast", Reads<ForEachLast>},
    {"map", Reads<Map>},
    {"reverse", Reads<Reverse>},
    {"first", Reads<First>},
    {"last", Reads<Last>},
    {"popFirst", Changes<PopFirst>},
    {"safePopFirst", Changes<SafePopFirst>},
    {"popLast", Changes<PopLast>},
    {"safePopLast", Changes<SafePopLast>},
    {"join", Reads<Join>},
    {"+", Reads<Plus>, "plus"},
    {"-", Reads<Minus>, "minus"},
    {"toObjectArr", Handle<ToObjectArr>},
};

}  // namespace

// The separator is turned into text once, before the loop, and goes in front of each element but
// the first: "a" and "b" with "-" give "a-b". An empty array gives an empty text and a single
// element no separator.
TextRef ProtoArray::Join(ScriptArray& array, const ScriptValue& separator) {
    const TextRef between = separator.ToString();
    TextBuilder out;
    const int32_t count = array.Length();
    for (int32_t i = 0; i < count; ++i) {
        if (i) out.Append(*between);
        out.Append(*array.Get(i).ToString());
    }
    return out.Finish();
}

// The span refers to the static table, so it stays valid for the whole run of the program.
std::span<const LibraryFunction> ProtoArray::Functions() { return functions; }

void ProtoArray::Load(Script& script, ScriptType& type) {
    AddFunctions(script, type, "Quelba.ProtoArray", functions);
    // Has to come after AddFunctions, since it looks up the members that were just added. Both
    // names are marked, as both stand for Length.
    for (const char* name : {"length", "count"}) type.Member(name).Get<ScriptHandleFunction>()->isArrayLength = true;
}

}  // namespace Quelba
