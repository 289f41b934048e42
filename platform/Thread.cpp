#include "platform/Thread.h"

#include "platform/Signals.h"

#include <algorithm>
#include <future>
#include <limits.h>
#include <memory>
#include <pthread.h>
#include <sched.h>
#include <unistd.h>

namespace platform {
namespace {

static_assert(sizeof(pthread_t) == sizeof(ThreadHandle));

struct ThreadStart {
    ThreadEntry entry;
    void *argument;
    std::promise<uint32_t> id;
};

void *RunThread(void *parameter) {
    std::unique_ptr<ThreadStart> start(static_cast<ThreadStart *>(parameter));
    ThreadEntry entry = start->entry;
    void *argument = start->argument;
    // Needed to report stack overflows of this thread. UseSignalStack would not do: its stack is thread-local, and to
    // register the destructor, the thread would need the loader's lock here. If a library waits for a new thread while
    // it is being unloaded, it has that lock, and both would wait forever.
    const SignalStack signalStack;
    start->id.set_value(CurrentThreadId());
    start.reset();
    return reinterpret_cast<void *>(intptr_t(entry(argument)));
}

} // namespace

ThreadHandle StartThread(ThreadEntry entry, void *argument, size_t stackSize, uint32_t *id) {
    auto start = std::make_unique<ThreadStart>(entry, argument);
    std::future<uint32_t> idFuture = start->id.get_future();

    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    if (stackSize) pthread_attr_setstacksize(&attributes, std::max<size_t>(stackSize, PTHREAD_STACK_MIN));
    pthread_t thread;
    int error = pthread_create(&thread, &attributes, RunThread, start.get());
    pthread_attr_destroy(&attributes);
    if (error) return 0;

    start.release(); // now owned by the new thread
    if (id) *id = idFuture.get();
    return ThreadHandle(thread);
}

bool JoinThread(ThreadHandle thread, int32_t *exitCode) {
    void *result;
    if (!thread || pthread_equal(pthread_t(thread), pthread_self()) || pthread_join(pthread_t(thread), &result))
        return false;
    if (exitCode) *exitCode = int32_t(reinterpret_cast<intptr_t>(result));
    return true;
}

bool DetachThread(ThreadHandle thread) { return thread && !pthread_detach(pthread_t(thread)); }

bool SetThreadPriority(ThreadHandle thread, ThreadPriority priority) {
    // Without privileges a raised nice value or the idle policy cannot be undone; the batch policy can.
    sched_param none = {};
    return thread && !pthread_setschedparam(pthread_t(thread),
                                            priority == ThreadPriority::Normal ? SCHED_OTHER : SCHED_BATCH, &none);
}

bool SetThreadAffinity(ThreadHandle thread, uint32_t processors) {
    cpu_set_t set;
    CPU_ZERO(&set);
    for (int i = 0; i < 32; ++i)
        if (processors >> i & 1) CPU_SET(i, &set);
    return thread && !pthread_setaffinity_np(pthread_t(thread), sizeof set, &set);
}

void EndThread() { pthread_exit(nullptr); }

uint32_t CurrentThreadId() {
    thread_local const uint32_t id = uint32_t(gettid());
    return id;
}

} // namespace platform
