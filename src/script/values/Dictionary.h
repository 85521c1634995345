#pragma once

#include <utility>
#include <vector>

#include "script/values/Text.h"

namespace Quelba {

// Names to values in the order in which the names first came: members of classes, of namespaces, of the global table.
// Keys are interned texts, so that two keys are compared by address. Replacing a value keeps its place; removing a name
// closes the gap. A search is linear in a small dictionary and goes through an index in a larger one.
template <class V>
class QuelbaDictionaryString {
public:
    int Count() const { return static_cast<int>(keys.size()); }
    ScriptText& KeyAt(int i) const { return *keys[static_cast<size_t>(i)]; }
    V& ValueAt(int i) { return values[static_cast<size_t>(i)]; }
    const V& ValueAt(int i) const { return values[static_cast<size_t>(i)]; }

    // The place of that name, or -1. `key` is interned or null.
    int IndexOf(const ScriptText* key) const {
        if (!key) return -1;
        if (index.empty()) {
            for (size_t i = 0; i < keys.size(); ++i) {
                if (keys[i].Get() == key) return static_cast<int>(i);
            }
            return -1;
        }
        for (size_t i = Home(key);; i = (i + 1) & (index.size() - 1)) {
            if (index[i] < 0) return -1;
            if (keys[static_cast<size_t>(index[i])].Get() == key) return index[i];
        }
    }
    V* Find(const ScriptText* key) {
        int i = IndexOf(key);
        return i < 0 ? nullptr : &ValueAt(i);
    }
    const V* Find(const ScriptText* key) const { return const_cast<QuelbaDictionaryString*>(this)->Find(key); }

    // Any text may be the key. True when the name is new.
    bool Set(ScriptText& key, V value) {
        TextRef name = ScriptText::Intern(key);
        if (V* old = Find(name.Get())) {
            *old = std::move(value);
            return false;
        }
        keys.push_back(std::move(name));
        values.push_back(std::move(value));
        if (keys.size() * 2 > index.size()) {
            Reindex();
        } else {
            Place(Count() - 1);
        }
        return true;
    }

    bool Remove(const ScriptText* key) {
        int i = IndexOf(key);
        if (i < 0) return false;
        // The value goes last: freeing it may run code that reads this dictionary.
        V removed = std::move(ValueAt(i));
        keys.erase(keys.begin() + i);
        values.erase(values.begin() + i);
        Reindex();
        return true;
    }

    void Clear() {
        std::vector<V> removed = std::move(values);
        values.clear();
        keys.clear();
        index.clear();
    }

private:
    static constexpr size_t linearMax = 8;

    size_t Home(const ScriptText* key) const { return key->Hash() & (index.size() - 1); }
    void Place(int i) {
        size_t place = Home(keys[static_cast<size_t>(i)].Get());
        while (index[place] >= 0) place = (place + 1) & (index.size() - 1);
        index[place] = i;
    }
    void Reindex() {
        index.clear();
        if (keys.size() <= linearMax) return;
        size_t size = linearMax * 4;
        while (size < keys.size() * 3) size *= 2;
        index.assign(size, -1);
        for (int i = 0; i < Count(); ++i) Place(i);
    }

    std::vector<TextRef> keys;
    std::vector<V> values;
    std::vector<int32_t> index;  // places of `keys`, -1 where free; empty while the search is linear
};

}  // namespace Quelba
