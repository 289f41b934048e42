#pragma once

#include <condition_variable>
#include <cstdint>
#include <mutex>

namespace kivo::common {

class Semaphore {
public:
    static constexpr int32_t kMaxCount = 999999;

    // The name is for the reader of the code; nobody else finds the semaphore by it.
    Semaphore(const char *name, int32_t initialCount);

    bool Signal(); // false, and nothing changed, at the greatest count
    bool Wait();
    int32_t WaitFor(uint32_t milliseconds); // 0 signalled, 1 timed out

private:
    std::mutex mutex_;
    std::condition_variable signal_;
    int32_t count_;
};

} // namespace kivo::common
