/*
 * Checks that Signal fails at kMaxCount and that WaitFor gives 1 on timeout and 0 once it takes a
 * count.
 */
#include "engine/common/Semaphore.h"

#include <gtest/gtest.h>

#include <thread>

namespace kivo::common {
namespace {

TEST(Semaphore, CountsUpToItsLimit) {
    Semaphore semaphore("", Semaphore::kMaxCount - 1);
    EXPECT_TRUE(semaphore.Signal());
    EXPECT_FALSE(semaphore.Signal());

    Semaphore empty("", 0);
    EXPECT_EQ(empty.WaitFor(1), 1);
    std::thread signaller([&] { empty.Signal(), empty.Signal(); });
    EXPECT_TRUE(empty.Wait());
    // The second signal may still be on its way.
    EXPECT_EQ(empty.WaitFor(10000), 0);
    signaller.join();
}

} // namespace
} // namespace kivo::common
