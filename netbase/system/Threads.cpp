#include "netbase/system/Threads.h"

#include "netbase/Inside.h"
#include "netbase/system/Deadline.h"
#include "platform/Thread.h"

#include <atomic>
#include <condition_variable>
#include <mutex>

namespace kivo::netbase {

using Clock = std::chrono::steady_clock;

struct ThreadRecord {
    int (*body)(void *);
    void *user;
    char name[64];
    std::atomic<bool> goesOn = true;
    std::atomic<int32_t> value = 0;

    std::mutex lock; // protects the members below
    std::condition_variable ended;
    bool isRunning = false;
    int priority = 1;
    int stackSize = 0x100000;
    // Last started thread; joined before the next start, or when the record is destroyed.
    platform::ThreadHandle handle = 0;
};

// There is no timer thread. Waiting threads check the clock.
struct TimerRecord {
    std::mutex lock;
    std::condition_variable changed;
    Clock::time_point due = Clock::time_point::max();
    Clock::duration period{}; // 0: fires only once
    bool isSet = false;
    int waiters = 0;
};

namespace {

thread_local ThreadRecord *t_current = nullptr;

int32_t Run(void *record) {
    // This must be a destructor, because the body may end the thread with netbase_thread_end.
    struct End {
        ~End() {
            std::lock_guard lock(t_current->lock);
            t_current->isRunning = false;
            t_current->ended.notify_all();
        }
    } end;
    t_current = static_cast<ThreadRecord *>(record);
    while (t_current->goesOn && t_current->body(t_current->user) != 0) {
    }
    return 0;
}

int SetWhileIdle(ThreadRecord *thread, int ThreadRecord::*field, int value) {
    if (!thread) return -1;
    std::lock_guard lock(thread->lock);
    if (thread->isRunning) return -2;
    thread->*field = value;
    return 0;
}

bool OrCurrent(ThreadRecord *&thread) { return thread || (thread = t_current); }

// Updates the timer if it should have fired by now.
void CatchUp(TimerRecord &timer) {
    const Clock::time_point now = Clock::now();
    if (now < timer.due) return;
    const bool isPeriodic = timer.period.count() != 0;
    timer.isSet |= !isPeriodic || timer.waiters > 0;
    timer.due = isPeriodic ? now + timer.period - (now - timer.due) % timer.period : Clock::time_point::max();
}

void Schedule(TimerRecord &timer, Clock::time_point due, Clock::duration period) {
    std::lock_guard lock(timer.lock);
    CatchUp(timer);
    timer.due = due;
    timer.period = period;
    timer.changed.notify_all();
}

} // namespace

ThreadRecord *netbase_thread_create(int (*body)(void *), void *user, const char *name) {
    ThreadRecord *thread = body ? NetNew<ThreadRecord>() : nullptr;
    if (!thread) return nullptr;
    thread->body = body;
    thread->user = user;
    WriteText(thread->name, TextOf(name ? name : "NonameThread").substr(0, sizeof thread->name - 1));
    return thread;
}

void netbase_thread_destroy(ThreadRecord *thread) {
    if (!thread) return;
    netbase_thread_stop(thread);
    if (netbase_thread_join(thread, kForever) != 0) std::abort();
    platform::JoinThread(thread->handle);
    NetDelete(thread);
}

int netbase_thread_start(ThreadRecord *thread) {
    if (!thread) return -1;
    std::lock_guard lock(thread->lock); // if the body ends immediately, its thread waits for this lock
    if (thread->isRunning) return -3;
    platform::JoinThread(thread->handle);
    thread->goesOn = true;
    thread->handle = platform::StartThread(Run, thread, size_t(std::max(thread->stackSize, 0)));
    thread->isRunning = thread->handle != 0;
    return thread->isRunning ? 0 : -5;
}

int netbase_thread_join(ThreadRecord *thread, uint32_t milliseconds) {
    if (!thread) return -1;
    if (thread == t_current) return -4;
    std::unique_lock lock(thread->lock);
    return thread->ended.wait_until(lock, DeadlineIn(milliseconds), [&] { return !thread->isRunning; }) ? 0 : -6;
}

int netbase_thread_kill(ThreadRecord *thread) { return !thread ? -1 : netbase_thread_is_running(thread) ? -4 : 0; }
int netbase_thread_set_priority(ThreadRecord *thread, int priority) {
    return SetWhileIdle(thread, &ThreadRecord::priority, priority);
}
int netbase_thread_set_stack(ThreadRecord *thread, int bytes) {
    return SetWhileIdle(thread, &ThreadRecord::stackSize, bytes);
}

int netbase_thread_set_affinity(ThreadRecord *thread, uint32_t processors) {
    if (!thread || !processors) return -1;
    std::lock_guard lock(thread->lock);
    return !thread->isRunning || platform::SetThreadAffinity(thread->handle, processors) ? 0 : -2;
}

ThreadRecord *netbase_thread_current() { return t_current; }

int netbase_thread_stop(ThreadRecord *thread) {
    if (!OrCurrent(thread)) return -1;
    thread->goesOn = false;
    return 0;
}

int netbase_thread_is_running(ThreadRecord *thread) {
    if (!OrCurrent(thread)) return 0;
    std::lock_guard lock(thread->lock);
    return thread->isRunning;
}

const char *netbase_thread_name(ThreadRecord *thread) { return OrCurrent(thread) ? thread->name : nullptr; }
int32_t netbase_thread_get_value(ThreadRecord *thread) { return OrCurrent(thread) ? thread->value.load() : -1; }

int netbase_thread_set_value(ThreadRecord *thread, int32_t value) {
    if (!OrCurrent(thread)) return -1;
    thread->value = value;
    return 0;
}

int netbase_thread_begin(uintptr_t *handle, int32_t (*entry)(void *), size_t stackSize, void *argument) {
    const platform::ThreadHandle started = entry ? platform::StartThread(entry, argument, stackSize) : 0;
    StoreResult(handle, started);
    if (!handle) platform::DetachThread(started);
    return started ? 0 : -1;
}

void netbase_thread_end() { platform::EndThread(); }
int netbase_thread_wait_handle(uintptr_t handle) { return platform::JoinThread(handle) ? 0 : -1; }
int netbase_thread_terminate_handle(uintptr_t) { return -1; }

TimerRecord *netbase_timer_create() { return NetNew<TimerRecord>(); }
void netbase_timer_destroy(TimerRecord *timer) { NetDelete(timer); }

int netbase_timer_start(TimerRecord *timer, uint32_t milliseconds, int periodic) {
    if (!timer || milliseconds == 0) return netbase_timer_stop(timer), -1;
    Schedule(*timer, DeadlineIn(milliseconds), std::chrono::milliseconds(periodic ? milliseconds : 0));
    return 0;
}

void netbase_timer_stop(TimerRecord *timer) {
    if (timer) Schedule(*timer, Clock::time_point::max(), {});
}

int netbase_timer_wait(TimerRecord *timer, uint32_t milliseconds) {
    if (!timer) return 0;
    const Clock::time_point deadline = DeadlineIn(milliseconds);
    std::unique_lock lock(timer->lock);
    CatchUp(*timer);
    ++timer->waiters;
    while (!timer->isSet && Clock::now() < deadline) {
        timer->changed.wait_until(lock, Clock::time_point(std::min(deadline, timer->due)));
        CatchUp(*timer);
    }
    --timer->waiters;
    return std::exchange(timer->isSet, false);
}

int netbase_timer_wait_forever(TimerRecord *timer) { return netbase_timer_wait(timer, kForever); }

} // namespace kivo::netbase
