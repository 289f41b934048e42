#pragma once

#include <condition_variable>
#include <cstdint>
#include <mutex>

namespace kivo::common {

class Semaphore {
public:
    static constexpr int32_t kMaxCount = 999999;

    // The name is only for people who read the code.
    Semaphore(const char *name, int32_t initialCount);

    bool Signal(); // at the maximum, returns false and changes nothing
    bool Wait();
    int32_t WaitFor(uint32_t milliseconds); // 0: signaled, 1: timed out

private:
    std::mutex mutex_;
    std::condition_variable signal_;
    int32_t count_;
};

} // namespace kivo::common
