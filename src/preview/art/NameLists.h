#pragma once

// The lists of names that an artist chooses from.

#include <algorithm>
#include <memory>
#include <optional>
#include <string>
#include <vector>

// What the records have in that field: in their order, each once, and none empty.
template <class Record>
std::vector<std::string> DistinctNames(const std::vector<std::shared_ptr<Record>>& records,
                                       std::string Record::*field) {
    std::vector<std::string> names;
    for (const auto& each : records)
        if (each && !(*each.*field).empty() && !std::ranges::count(names, *each.*field)) names.push_back(*each.*field);
    return names;
}

// The name after or before this one, round the ends of the list. Nothing when it is not in the list.
inline std::optional<std::string> NameBeside(const std::vector<std::string>& names, const std::string& name,
                                             bool isNext) {
    const auto found = std::ranges::find(names, name);
    if (found == names.end()) return std::nullopt;
    const auto index = static_cast<std::size_t>(found - names.begin());
    return names[(index + (isNext ? 1 : names.size() - 1)) % names.size()];
}
