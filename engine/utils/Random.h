#pragma once

#include <cstdint>

namespace kivo::utils {

// The engine's random numbers. Like seeds give like sequences, on which recorded games and effects rely. A plain value
// of four bytes: each user keeps one of its own.
class Random {
public:
    void Seed(uint32_t seed) { state_ = seed * 65537; }
    uint32_t Next() {
        Advance();
        return state_;
    }
    // As if so many numbers had been drawn.
    void Advance(uint32_t count = 1);
    uint32_t GetState() const { return state_; }

    float NextFloat(float minimum, float maximum);
    uint32_t NextInt(uint32_t minimum, uint32_t maximum); // below the maximum, unless both are the same

private:
    uint32_t state_ = 0;
};

} // namespace kivo::utils
