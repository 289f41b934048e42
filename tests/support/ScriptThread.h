#pragma once

#include "tests/support/Script.h"

#include <poll.h>
#include <unistd.h>

namespace kivo::tests {

// A Python thread that sleeps a hundred times. It only gets on while other threads release the interpreter lock.
class ScriptThread {
public:
    ScriptThread() { EXPECT_EQ(pipe(ends_), 0); }
    ~ScriptThread() {
        for (const int end : ends_) close(end);
    }
    ScriptThread(const ScriptThread &) = delete;
    ScriptThread &operator=(const ScriptThread &) = delete;

    void Start() const {
        EXPECT_EQ(Execute("import os, thread, time\n"
                          "def work(end):\n"
                          "    for turn in range(100): time.sleep(0.001)\n"
                          "    os.write(end, 'x')\n"
                          "thread.start_new_thread(work, (" +
                          std::to_string(ends_[1]) + ",))"),
                  "");
    }
    // Waits until the Python thread ends. Returns false after 20 seconds. Can be called on any thread.
    bool IsDone() const {
        pollfd end = {ends_[0], POLLIN, 0};
        return poll(&end, 1, 20'000) == 1;
    }

private:
    int ends_[2];
};

} // namespace kivo::tests
