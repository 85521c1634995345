#pragma once

#include <cstdint>
#include <deque>
#include <string>
#include <string_view>
#include <vector>

namespace Quelba {

// Gives each distinct text of a source one small number, so that the parser compares and looks up numbers only.
class SymbolTable {
public:
    SymbolTable();

    // `text` must live as long as the table.
    int32_t Intern(std::string_view text);
    int32_t InternCopy(std::string_view text);

    std::string_view Text(int32_t symbol) const { return entries[static_cast<size_t>(symbol)].text; }
    size_t Size() const { return entries.size(); }

private:
    struct Entry {
        std::string_view text;
        uint32_t hash;
    };

    uint32_t& Find(std::string_view text, uint32_t hash);
    int32_t Add(uint32_t& slot, std::string_view text, uint32_t hash);
    void Grow();

    std::vector<Entry> entries;
    std::vector<uint32_t> slots;  // entry number + 1, 0 is free; the size is a power of two
    std::deque<std::string> copies;
};

}  // namespace Quelba
