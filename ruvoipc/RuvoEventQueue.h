#pragma once

#include <deque>
#include <mutex>
#include <string>

namespace kivo::ruvoipc {

// Texts that wait until the game reads them. If there are more than 500, the oldest are dropped. Thread-safe.
class RuvoEventQueue {
public:
    void Push(std::string text, int code = 0);
    // Returns the oldest text, truncated so that it fits with a final zero. Returns false if there is none, or if there
    // is no room for the zero.
    bool Pop(char *buffer, int size, int *code);
    void Clear();

private:
    std::mutex mutex_;
    std::deque<std::pair<int, std::string>> events_;
};

} // namespace kivo::ruvoipc
