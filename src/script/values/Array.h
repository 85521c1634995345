#pragma once

#include <initializer_list>

#include "script/values/Instance.h"

namespace Quelba {

class ScriptFunction;

// The array of the language: elements in one piece of memory, with a length apart from the capacity. It also carries
// named members, and finds its methods through its prototype, the runtime's type "Array".
class ScriptArray : public ScriptInstance {
public:
    static constexpr uint16_t Mark = ClassMark::Array;

    explicit ScriptArray(Script& script);
    ScriptArray(Script& script, std::initializer_list<ScriptValue> elements);
    ~ScriptArray() override;
    Script& getScript() const { return script; }

    // --- Elements. Reading behind the end gives null, writing there grows the array; a negative index fails.

    int32_t Length() const { return length; }
    ScriptValue Get(int32_t index) const;
    void Set(int32_t index, const ScriptValue& value);
    ScriptValue First() const { return length ? items[0] : ScriptValue(); }
    ScriptValue Last() const { return length ? items[length - 1] : ScriptValue(); }

    void Add(ScriptValue value);
    void AddUnique(const ScriptValue& value);
    void Insert(int32_t index, const ScriptValue& value);  // below the length: Add appends
    bool Remove(const ScriptValue& value);                 // the first equal element
    void RemoveAt(int32_t index);
    void Resize(int32_t newLength);
    void Clear();

    // An empty array fails, or gives null in the safe forms.
    ScriptValue PopFirst();
    ScriptValue PopLast();
    ScriptValue SafePopFirst() { return length ? PopFirst() : ScriptValue(); }
    ScriptValue SafePopLast() { return length ? PopLast() : ScriptValue(); }

    // --- Searching. Elements are equal as ScriptValue::Equals says, the searched value being asked.

    int32_t IndexOf(const ScriptValue& value) const;
    int32_t LastIndexOf(const ScriptValue& value) const;
    bool Contains(const ScriptValue& value) const { return IndexOf(value) >= 0; }

    // By a script function (a, b) that gives a number: negative when a comes first. A comparison that contradicts
    // itself leaves some order, one that changes the array is overwritten; no element is ever lost.
    void Sort(ScriptFunction* comparison);

    // --- Walking, as `pairs` does:  for (ScriptArray::Walk walk(array); walk.Next();) Use(walk.Index(), walk.Value());
    // It visits the places that exist at its start. What is written to them meanwhile is seen, but only until the array
    // moves to larger storage: the walk then goes on over what the array held before.

    class Walk {
    public:
        explicit Walk(ScriptArray& array);
        ~Walk();
        Walk(const Walk&) = delete;
        bool Next() { return place < end && ++place; }
        int32_t Index() const { return place - 1; }
        const ScriptValue& Value() const {
            return place <= array->length ? array->items[place - 1] : ScriptValue::Null;
        }
        void Trace(Tracer& tracer) const { tracer.Visit(array); }

    private:
        friend class ScriptArray;
        HeapRef<ScriptArray> array;
        const int32_t end;
        int32_t place = 0;
        Walk* next;             // in the array's list
        Walk** back = nullptr;  // what points here in that list; null when the walk has left it
    };

    // --- Copies

    HeapRef<ScriptArray> NewCopy() const;
    HeapRef<ScriptObject> Clone(bool deep) override;  // deep: arrays and maps inside are copied too

    // --- ScriptObject

    using ScriptInstance::GetValue;
    using ScriptInstance::SetValue;
    ScriptValue GetValue(const ScriptValue& index) override;
    void SetValue(const ScriptValue& index, const ScriptValue& value) override;
    TextRef ToString() override { return ToJson(false); }
    void WriteJson(TextBuilder& out, bool supportKeyNumber) override;
    void Trace(Tracer& tracer) const override;
    void DropReferences() override;

    // --- Storage, open to the machines. What lies behind the length is raw memory.

    void EnsureCapacity(int32_t least);

    ScriptValue* items = nullptr;
    int32_t length = 0;
    int32_t capacity = 0;

private:
    void SetCapacity(int32_t newCapacity);
    void AddNulls(int32_t newLength);
    void LeaveWalks();

    Script& script;
    Walk* walks = nullptr;  // those that read this storage
};

}  // namespace Quelba
