#include "ruvoipc/RuvoEventQueue.h"

namespace kivo::ruvoipc {

constexpr size_t kMaxEvents = 500;

void RuvoEventQueue::Push(std::string text, int code) {
    std::lock_guard lock(mutex_);
    events_.emplace_back(code, std::move(text));
    if (events_.size() > kMaxEvents) events_.pop_front();
}

bool RuvoEventQueue::Pop(char *buffer, int size, int *code) {
    std::lock_guard lock(mutex_);
    if (events_.empty() || !buffer || size < 1) return false;
    buffer[events_.front().second.copy(buffer, size_t(size) - 1)] = 0;
    if (code) *code = events_.front().first;
    events_.pop_front();
    return true;
}

void RuvoEventQueue::Clear() {
    std::lock_guard lock(mutex_);
    events_.clear();
}

} // namespace kivo::ruvoipc
