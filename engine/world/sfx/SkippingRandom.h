#pragma once

#include "engine/utils/Random.h"

#include <utility>

namespace kivo::world {

// A random number generator that can skip many numbers for free: the generator only catches up when the next number is
// drawn. That may happen on another thread, or never.
class SkippingRandom {
public:
    void Seed(uint32_t seed) {
        random_.Seed(seed);
        skipped_ = 0;
    }
    void Skip(uint32_t count) { skipped_ += count; }
    utils::Random &Get() {
        if (skipped_ > 0) [[unlikely]]
            random_.Advance(std::exchange(skipped_, 0));
        return random_;
    }

private:
    utils::Random random_;
    uint32_t skipped_ = 0;
};

} // namespace kivo::world
