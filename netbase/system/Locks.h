#pragma once

#include "netbase/Api.h"

namespace kivo::netbase {

inline constexpr uint32_t kForever = 0xFFFFFFFF; // as a number of milliseconds: no time limit

// A recursive lock.
struct CriticalSection {
    alignas(8) unsigned char state[48];
};
struct CondVar {
    alignas(8) unsigned char state[80];
};
struct Event;  // stays set until a wait has returned because of it
struct RwLock; // waiting writers have priority over later readers

NETBASE_BEGIN

void netbase_kmem_lock_init(CriticalSection *section);
void netbase_kmem_lock_delete(CriticalSection *section);
void netbase_kmem_lock_enter(CriticalSection *section);
void netbase_kmem_lock_leave(CriticalSection *section);

// Wait functions return 1, or 0 if the time is up.
int netbase_cv_init(CondVar *cv);
void netbase_cv_destroy(CondVar *cv);
CondVar *netbase_cv_create();
void netbase_cv_delete(CondVar *cv);
// The calling thread must have locked `section` exactly once. It is unlocked during the wait.
int netbase_cv_wait(CondVar *cv, CriticalSection *section, uint32_t milliseconds);
int netbase_cv_wait_forever(CondVar *cv, CriticalSection *section);
void netbase_cv_signal(CondVar *cv);
void netbase_cv_broadcast(CondVar *cv);

Event *netbase_event_create();
void netbase_event_delete(Event *event);
void netbase_event_set(Event *event);
void netbase_event_reset(Event *event);
int netbase_event_wait(Event *event, uint32_t milliseconds);

RwLock *netbase_rw_create();
void netbase_rw_delete(RwLock *lock);
void netbase_rw_read_lock(RwLock *lock);
void netbase_rw_read_unlock(RwLock *lock);
void netbase_rw_write_lock(RwLock *lock);
void netbase_rw_write_unlock(RwLock *lock);

NETBASE_END

} // namespace kivo::netbase
