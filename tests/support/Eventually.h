#pragma once

#include <gtest/gtest.h>

#include <chrono>
#include <functional>
#include <thread>

namespace kivo::tests {

// Takes the step again and again, until it answers true. Only what never comes takes all that time.
inline testing::AssertionResult Eventually(const std::function<bool()> &step) {
    using namespace std::chrono;
    for (const auto end = steady_clock::now() + 2min; steady_clock::now() < end; std::this_thread::sleep_for(200us))
        if (step()) return testing::AssertionSuccess();
    return testing::AssertionFailure() << "it has not come about";
}

} // namespace kivo::tests
