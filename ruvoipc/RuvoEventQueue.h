#pragma once

#include <deque>
#include <mutex>
#include <string>

namespace kivo::ruvoipc {

// Texts that wait for the game to ask; of more than 500, the oldest are dropped. Any thread.
class RuvoEventQueue {
public:
    void Push(std::string text, int code = 0);
    // The oldest, cut so that a zero fits behind it. False when there is none, or not even room for that.
    bool Pop(char *buffer, int size, int *code);
    void Clear();

private:
    std::mutex mutex_;
    std::deque<std::pair<int, std::string>> events_;
};

} // namespace kivo::ruvoipc
