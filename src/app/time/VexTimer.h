#pragma once

// Stopwatches by name: how long a step of the start or of opening a book took.

#include <cstdint>
#include <string>

#include "core/Type.h"

class VexTimer : public core::Object {
    CLASS_TYPE(VexTimer)

public:
    static void Begin(const std::string& key);  // starts it, or starts it again and keeps its marks
    static bool IsHas(const std::string& key);
    static void Remove(const std::string& key);
    static double End(const std::string& key);  // milliseconds since its start; it runs on. 0 when there is none

    static void AddNowTick(const std::string& key, const std::string& key2);  // a mark at this moment
    // Local times as ticks of 100 ns since the year 1; 0 when there is none.
    static std::int64_t GetBeginTicks(const std::string& key);
    static std::int64_t GetTickTicks(const std::string& key, const std::string& key2);
};
