#pragma once

#include <cstdint>

namespace kivo::utils {

// The engine's random number generator. The same seed must always give the same sequence, because recorded games and
// effects depend on it. The state has only four bytes, so each user can have a generator of its own.
class Random {
public:
    void Seed(uint32_t seed) { state_ = seed * 65537; }
    uint32_t Next() {
        Advance();
        return state_;
    }
    // Skips `count` numbers.
    void Advance(uint32_t count = 1);
    uint32_t GetState() const { return state_; }

    float NextFloat(float minimum, float maximum);
    uint32_t NextInt(uint32_t minimum, uint32_t maximum); // excludes the maximum, unless both are equal

private:
    uint32_t state_ = 0;
};

} // namespace kivo::utils
