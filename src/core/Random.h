#pragma once

// Random numbers for play. A test gives the seed and gets the same numbers on every device.

#include <cstdint>
#include <random>
#include <string>

namespace core {

class Random {
public:
    Random() : Random((std::uint64_t{std::random_device()()} << 32) | std::random_device()()) {}
    explicit Random(std::uint64_t seed) : source(seed) {}

    // From `begin` on and below `end`; `begin` when that is nothing.
    int Between(int begin, int end) {
        if (end <= begin) return begin;
        const auto range = static_cast<std::uint64_t>(std::int64_t{end} - begin);
        return static_cast<int>(begin + static_cast<std::int64_t>(((source() >> 32) * range) >> 32));
    }
    // From 0 on and below 1.
    double Share() { return static_cast<double>(source() >> 11) * 0x1p-53; }
    double Between(double begin, double end) { return begin + Share() * (end - begin); }

    // So that std::shuffle takes it.
    using result_type = std::uint64_t;
    static constexpr result_type min() { return 0; }
    static constexpr result_type max() { return ~result_type{0}; }
    result_type operator()() { return source(); }

private:
    std::mt19937_64 source;
};

// 32 hexadecimal digits that nobody can guess.
std::string RandomId();

}  // namespace core
