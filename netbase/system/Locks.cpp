#include "netbase/system/Locks.h"

#include "netbase/Inside.h"
#include "netbase/system/Deadline.h"

#include <condition_variable>
#include <mutex>

namespace kivo::netbase {

struct Event {
    std::mutex guard;
    std::condition_variable changed;
    bool isSet = false;
};

// With std::shared_mutex, readers could block a writer forever.
struct RwLock {
    std::mutex guard;
    std::condition_variable changed;
    int readers = 0, writersWaiting = 0;
    bool isWritten = false;
};

namespace {

using Mutex = std::recursive_mutex;
using Condition = std::condition_variable_any;
static_assert(sizeof(Mutex) <= sizeof(CriticalSection) && sizeof(Condition) <= sizeof(CondVar));

Mutex &Of(CriticalSection *section) { return *std::launder(reinterpret_cast<Mutex *>(section->state)); }
Condition &Of(CondVar *cv) { return *std::launder(reinterpret_cast<Condition *>(cv->state)); }

} // namespace

void netbase_kmem_lock_init(CriticalSection *section) { new (section->state) Mutex; }
void netbase_kmem_lock_delete(CriticalSection *section) { Of(section).~Mutex(); }
void netbase_kmem_lock_enter(CriticalSection *section) { Of(section).lock(); }
void netbase_kmem_lock_leave(CriticalSection *section) { Of(section).unlock(); }

int netbase_cv_init(CondVar *cv) {
    new (cv->state) Condition;
    return 0;
}

void netbase_cv_destroy(CondVar *cv) { Of(cv).~Condition(); }

CondVar *netbase_cv_create() {
    auto *cv = NetNew<CondVar>();
    if (cv) netbase_cv_init(cv);
    return cv;
}

void netbase_cv_delete(CondVar *cv) {
    if (cv) netbase_cv_destroy(cv);
    NetDelete(cv);
}

int netbase_cv_wait(CondVar *cv, CriticalSection *section, uint32_t milliseconds) {
    return Of(cv).wait_until(Of(section), DeadlineIn(milliseconds)) == std::cv_status::no_timeout;
}

int netbase_cv_wait_forever(CondVar *cv, CriticalSection *section) { return netbase_cv_wait(cv, section, kForever); }
void netbase_cv_signal(CondVar *cv) { Of(cv).notify_one(); }
void netbase_cv_broadcast(CondVar *cv) { Of(cv).notify_all(); }

Event *netbase_event_create() { return NetNew<Event>(); }
void netbase_event_delete(Event *event) { NetDelete(event); }

void netbase_event_set(Event *event) {
    std::lock_guard lock(event->guard);
    event->isSet = true;
    event->changed.notify_all();
}

void netbase_event_reset(Event *event) {
    std::lock_guard lock(event->guard);
    event->isSet = false;
}

int netbase_event_wait(Event *event, uint32_t milliseconds) {
    std::unique_lock lock(event->guard);
    event->changed.wait_until(lock, DeadlineIn(milliseconds), [&] { return event->isSet; });
    return std::exchange(event->isSet, false);
}

RwLock *netbase_rw_create() { return NetNew<RwLock>(); }
void netbase_rw_delete(RwLock *lock) { NetDelete(lock); }

void netbase_rw_read_lock(RwLock *lock) {
    std::unique_lock guard(lock->guard);
    lock->changed.wait(guard, [&] { return !lock->isWritten && lock->writersWaiting == 0; });
    ++lock->readers;
}

void netbase_rw_read_unlock(RwLock *lock) {
    std::lock_guard guard(lock->guard);
    if (--lock->readers == 0) lock->changed.notify_all();
}

void netbase_rw_write_lock(RwLock *lock) {
    std::unique_lock guard(lock->guard);
    ++lock->writersWaiting;
    lock->changed.wait(guard, [&] { return !lock->isWritten && lock->readers == 0; });
    --lock->writersWaiting;
    lock->isWritten = true;
}

void netbase_rw_write_unlock(RwLock *lock) {
    std::lock_guard guard(lock->guard);
    lock->isWritten = false;
    lock->changed.notify_all();
}

} // namespace kivo::netbase
