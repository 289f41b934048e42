#pragma once

#include <gtest/gtest.h>

#include <chrono>
#include <functional>
#include <thread>

namespace kivo::tests {

// Repeats `step` until it returns true. Fails only after a long time, so that slow machines pass.
inline testing::AssertionResult Eventually(const std::function<bool()> &step) {
    using namespace std::chrono;
    for (const auto end = steady_clock::now() + 2min; steady_clock::now() < end; std::this_thread::sleep_for(200us))
        if (step()) return testing::AssertionSuccess();
    return testing::AssertionFailure() << "it has not come about";
}

} // namespace kivo::tests
