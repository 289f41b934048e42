#pragma once

#include "netbase/system/Locks.h"

namespace kivo::netbase {

// A named thread that calls its body repeatedly, until the body returns 0 or the thread is stopped. It can be started
// again afterwards. Thread-safe.
struct ThreadRecord;
// A timer for threads that wait for it. Fires once or periodically. Thread-safe.
struct TimerRecord;

NETBASE_BEGIN

// Functions return 0 unless noted otherwise, and -1 if the record is null.

// Only the first 63 characters of `name` are used.
ThreadRecord *netbase_thread_create(int (*body)(void *user), void *user, const char *name);
// Stops and joins the thread; aborts the process if called on the thread itself.
void netbase_thread_destroy(ThreadRecord *thread);
// Returns -3 if it is already running, and -5 if the system cannot start it.
int netbase_thread_start(ThreadRecord *thread);
// Returns -4 if called on the thread itself, and -6 if the time is up.
int netbase_thread_join(ThreadRecord *thread, uint32_t milliseconds);
int netbase_thread_kill(ThreadRecord *thread); // never ends a thread by force: returns -4 if it is running
// These return -2 if the thread is running. The priority (0 to 4) is only stored.
int netbase_thread_set_priority(ThreadRecord *thread, int priority);
int netbase_thread_set_stack(ThreadRecord *thread, int bytes);
// Only affects a running thread; returns -1 if `processors` is 0, -2 if it fails.
int netbase_thread_set_affinity(ThreadRecord *thread, uint32_t processors);

// In these functions, null means the calling thread.
ThreadRecord *netbase_thread_current(); // null if the thread was not started by this library
int netbase_thread_stop(ThreadRecord *thread);
int netbase_thread_is_running(ThreadRecord *thread);
const char *netbase_thread_name(ThreadRecord *thread);
int32_t netbase_thread_get_value(ThreadRecord *thread); // a number for the owner's use
int netbase_thread_set_value(ThreadRecord *thread, int32_t value);

// Threads without a record. Each handle must be waited for exactly once. If `handle` is null, the thread is detached.
int netbase_thread_begin(uintptr_t *handle, int32_t (*entry)(void *argument), size_t stackSize, void *argument);
void netbase_thread_end(); // ends the calling thread
int netbase_thread_wait_handle(uintptr_t handle);
int netbase_thread_terminate_handle(uintptr_t handle); // not supported: always returns -1

TimerRecord *netbase_timer_create();
void netbase_timer_destroy(TimerRecord *timer);
// A timer that fires once stays set until a wait returns. A periodic timer only wakes one of the threads that are
// waiting at that moment.
int netbase_timer_start(TimerRecord *timer, uint32_t milliseconds, int periodic); // returns -1 if `milliseconds` is 0
void netbase_timer_stop(TimerRecord *timer);
int netbase_timer_wait(TimerRecord *timer, uint32_t milliseconds); // returns 1 if the timer has fired
int netbase_timer_wait_forever(TimerRecord *timer);

NETBASE_END

} // namespace kivo::netbase
