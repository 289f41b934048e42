#pragma once

#include "engine/utils/Random.h"

// Random numbers shared by all effects; each group also has a generator of its own. If both bounds are equal, no number
// is drawn. Main thread only.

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

// `max` is exclusive.
inline int RandomInt(int min, int max) {
    static utils::Random random = SeededRandom(0x87654321);
    return min == max ? min : int(random.NextInt(uint32_t(min), uint32_t(max)));
}

} // namespace kivo::world
