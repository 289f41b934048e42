#pragma once

#include "netbase/system/Locks.h"

namespace kivo::netbase {

// A named thread that calls its body again and again, until that answers 0 or the thread is stopped. It can then be
// started anew. Any thread.
struct ThreadRecord;
// Fires once or in a rhythm, for whoever waits for it. Any thread.
struct TimerRecord;

NETBASE_BEGIN

// Results are 0 unless said, and -1 for no record.
ThreadRecord *netbase_thread_create(int (*body)(void *user), void *user, const char *name); // 63 characters of it count
void netbase_thread_destroy(ThreadRecord *thread); // stops and joins; from the thread itself it ends the process
int netbase_thread_start(ThreadRecord *thread);    // -3: it runs already; -5: the system has refused
int netbase_thread_join(ThreadRecord *thread, uint32_t milliseconds); // -4: from the thread itself; -6: it still runs
int netbase_thread_kill(ThreadRecord *thread);                        // no thread is ended by force: -4 while it runs
// -2 while it runs. The class, 0 to 4, is only recorded.
int netbase_thread_set_priority(ThreadRecord *thread, int priority);
int netbase_thread_set_stack(ThreadRecord *thread, int bytes);
int netbase_thread_set_affinity(ThreadRecord *thread, uint32_t processors); // of a running one. -1: none; -2: refused

// For these, null is the calling thread.
ThreadRecord *netbase_thread_current(); // null on a thread that was not started here
int netbase_thread_stop(ThreadRecord *thread);
int netbase_thread_is_running(ThreadRecord *thread);
const char *netbase_thread_name(ThreadRecord *thread);
int32_t netbase_thread_get_value(ThreadRecord *thread); // a number that is the owner's
int netbase_thread_set_value(ThreadRecord *thread, int32_t value);

// Plain threads. A handle is waited for exactly once; without one, the thread is on its own.
int netbase_thread_begin(uintptr_t *handle, int32_t (*entry)(void *argument), size_t stackSize, void *argument);
void netbase_thread_end(); // the calling one
int netbase_thread_wait_handle(uintptr_t handle);
int netbase_thread_terminate_handle(uintptr_t handle); // always -1

TimerRecord *netbase_timer_create();
void netbase_timer_destroy(TimerRecord *timer);
// A single shot is kept until a wait takes it. A periodic one wakes one of those who wait at that moment.
int netbase_timer_start(TimerRecord *timer, uint32_t milliseconds, int periodic); // -1 for a period of 0
void netbase_timer_stop(TimerRecord *timer);
int netbase_timer_wait(TimerRecord *timer, uint32_t milliseconds); // 1 when it has fired
int netbase_timer_wait_forever(TimerRecord *timer);

NETBASE_END

} // namespace kivo::netbase
