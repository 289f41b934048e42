#include "engine/framework/Thread.h"

#include "platform/Thread.h"

#include <iterator>

namespace kivo::sys {

bool Thread::Start(ThreadEntry entry, void *argument, size_t stackSize) {
    if (handle_) return false;
    handle_ = platform::StartThread(entry, argument, stackSize, &id_);
    return handle_ != 0;
}

bool Thread::Join() {
    if (!platform::JoinThread(handle_)) return false;
    handle_ = 0;
    id_ = 0;
    return true;
}

int32_t Thread::Close() {
    bool closed = platform::DetachThread(handle_);
    handle_ = 0;
    id_ = 0;
    return closed;
}

bool Thread::SetPriority(int32_t level) {
    using enum platform::ThreadPriority;
    static constexpr platform::ThreadPriority kPriorities[] = {Background, Background, Background, Normal};
    if (level < 0 || level >= int32_t(std::size(kPriorities))) return false;
    return platform::SetThreadPriority(handle_, kPriorities[level]);
}

uint32_t CurrentThreadId() { return platform::CurrentThreadId(); }

} // namespace kivo::sys
