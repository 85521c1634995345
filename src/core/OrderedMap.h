#pragma once

// A map that is walked in the order in which its keys were first added. Finding and adding take constant time, erasing
// takes longer. Like a vector, it moves its values when it grows.

#include <cstddef>
#include <unordered_map>
#include <utility>
#include <vector>

namespace core {

template <class Key, class Value>
class OrderedMap {
public:
    using key_type = Key;
    using mapped_type = Value;
    using value_type = std::pair<Key, Value>;
    using iterator = typename std::vector<value_type>::iterator;
    using const_iterator = typename std::vector<value_type>::const_iterator;

    iterator begin() { return entries.begin(); }
    iterator end() { return entries.end(); }
    const_iterator begin() const { return entries.begin(); }
    const_iterator end() const { return entries.end(); }
    std::size_t size() const { return entries.size(); }
    bool empty() const { return entries.empty(); }

    iterator find(const Key& key) { return begin() + PlaceOf(key); }
    const_iterator find(const Key& key) const { return begin() + PlaceOf(key); }
    bool contains(const Key& key) const { return places.contains(key); }

    // A key that is there already keeps its value.
    std::pair<iterator, bool> emplace(const Key& key, Value value) {
        const auto [place, added] = places.try_emplace(key, std::ssize(entries));
        if (added) entries.emplace_back(key, std::move(value));
        return {begin() + place->second, added};
    }
    Value& operator[](const Key& key) { return emplace(key, {}).first->second; }

    bool erase(const Key& key) {
        const auto erased = places.extract(key);
        if (!erased) return false;
        for (auto each = entries.erase(begin() + erased.mapped()); each != end(); ++each) --places[each->first];
        return true;
    }
    void clear() {
        places.clear();
        entries.clear();
    }
    void reserve(std::size_t count) {
        places.reserve(count);
        entries.reserve(count);
    }

private:
    std::ptrdiff_t PlaceOf(const Key& key) const {
        const auto found = places.find(key);
        return found == places.end() ? std::ssize(entries) : found->second;
    }

    std::vector<value_type> entries;
    std::unordered_map<Key, std::ptrdiff_t> places;
};

}  // namespace core
