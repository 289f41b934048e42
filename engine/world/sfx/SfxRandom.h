#pragma once

#include "engine/utils/Random.h"

// Random numbers that all effects share; a group has a generator of its own too. Equal bounds draw nothing. Main
// thread only.

namespace kivo::world {

inline utils::Random SeededRandom(uint32_t seed) {
    utils::Random random;
    random.Seed(seed);
    return random;
}

inline float RandomFloat(float min, float max) {
    static utils::Random random = SeededRandom(0x12345678);
    return min == max ? min : random.NextFloat(min, max);
}

// Below `max`.
inline int RandomInt(int min, int max) {
    static utils::Random random = SeededRandom(0x87654321);
    return min == max ? min : int(random.NextInt(uint32_t(min), uint32_t(max)));
}

} // namespace kivo::world
