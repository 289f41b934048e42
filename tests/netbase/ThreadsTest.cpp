/*
 * Tests threads, events, condition variables, read-write locks, timers, clocks and library loading
 * with real threads and short waits. A thread record can be started again after a join and keeps
 * its value between runs, which lets a test count the calls. The other tests hold a thread back
 * with an event or a lock until the state they check is certain.
 */
#include "platform/Files.h"
#include "tests/netbase/Helpers.h"

#include <gmock/gmock.h>

#include <thread>

using namespace kivo::netbase;

namespace {

TEST(Threads, RepeatTheirFunctionUntilItReturnsZero) {
    ThreadRecord *thread = netbase_thread_create(
        [](void *) {
            // A thread that waited for itself would never end, so this is refused.
            EXPECT_EQ(netbase_thread_join(netbase_thread_current(), 0), -4);
            netbase_thread_set_value(nullptr, netbase_thread_get_value(nullptr) + 1);
            // The value counts the calls. The first run ends at 3, the second goes on from there
            // and ends at 6.
            return netbase_thread_get_value(nullptr) % 3;
        },
        nullptr, std::string(100, 'n').c_str());
    EXPECT_EQ(netbase_thread_name(thread), std::string(63, 'n'));
    for (int calls : {3, 6}) {
        EXPECT_EQ(netbase_thread_start(thread), 0);
        EXPECT_EQ(netbase_thread_join(thread, kForever), 0);
        EXPECT_EQ(netbase_thread_get_value(thread), calls);
    }
    EXPECT_EQ(netbase_thread_kill(thread), 0);
    // The main thread has no record, so its value is -1.
    EXPECT_EQ(netbase_thread_get_value(nullptr), -1);
    netbase_thread_destroy(thread);
}

TEST(Threads, RefuseInvalidOperationsWhileRunning) {
    Event *release = netbase_event_create();
    ThreadRecord *thread = netbase_thread_create(
        [](void *event) { return netbase_event_wait(static_cast<Event *>(event), kForever); }, release, nullptr);
    EXPECT_STREQ(netbase_thread_name(thread), "NonameThread");
    ASSERT_EQ(netbase_thread_start(thread), 0);
    // The function still waits for the event, so the thread is certain to be running during these
    // calls.
    EXPECT_THAT((std::array{netbase_thread_start(thread), netbase_thread_set_priority(thread, 2),
                            netbase_thread_kill(thread), netbase_thread_join(thread, 5),
                            netbase_thread_set_affinity(thread, 0), netbase_thread_is_running(thread)}),
                testing::ElementsAre(-3, -2, -4, -6, -1, 1));
    // The wait returns 1 once the event is set, which would make the thread call its function
    // again and wait forever. The stop must therefore come before the event.
    netbase_thread_stop(thread);
    netbase_event_set(release);
    netbase_thread_destroy(thread);
    netbase_event_set(release);
    EXPECT_EQ(netbase_event_wait(release, 0), 1);
    // The wait before has used up the signal.
    EXPECT_EQ(netbase_event_wait(release, 1), 0);
    netbase_event_delete(release);
}

TEST(Threads, PlainThreadsSignalConditionVariables) {
    // These are static so that the thread's lambda can use them without a capture and still become
    // a plain function pointer.
    static CriticalSection section;
    static CondVar *cv;
    netbase_kmem_lock_init(&section);
    cv = netbase_cv_create();
    netbase_kmem_lock_enter(&section);
    netbase_cv_signal(cv);
    EXPECT_EQ(netbase_cv_wait(cv, &section, 1), 0) << "a signal without a waiter is lost";
    uintptr_t handle;
    const auto entry = [](void *) {
        netbase_kmem_lock_enter(&section);
        netbase_cv_signal(cv);
        netbase_kmem_lock_leave(&section);
        netbase_thread_end();
        ADD_FAILURE();
        return 0;
    };
    // The section is still held here, so the new thread cannot signal until the wait below has
    // released it. Otherwise the signal could come too early and be lost.
    ASSERT_EQ(netbase_thread_begin(&handle, entry, 0, nullptr), 0);
    EXPECT_EQ(netbase_cv_wait_forever(cv, &section), 1);
    netbase_kmem_lock_leave(&section);
    EXPECT_EQ(netbase_thread_wait_handle(handle), 0);
    netbase_cv_delete(cv);
    netbase_kmem_lock_delete(&section);
}

// The readers overlap, so the lock is never free. A writer only gets it if it keeps new readers out.
TEST(Threads, ReadersDoNotBlockAWriterForever) {
    RwLock *lock = netbase_rw_create();
    bool isWritten = false;
    std::atomic<int> entries = 0;
    const auto read = [&] {
        for (bool isDone = false; !isDone; netbase_rw_read_unlock(lock)) {
            netbase_rw_read_lock(lock);
            // isWritten needs no atomic, since it is read under the read lock and written under
            // the write lock.
            isDone = isWritten;
            const int own = ++entries;
            // Holds the lock until the other reader has entered. The 50 pauses end this when a
            // waiting writer keeps that reader out.
            for (int pause = 0; entries == own && pause < 50; ++pause) netbase_sleep_ms(1);
        }
    };
    {
        std::jthread first(read), second(read);
        while (entries < 3) std::this_thread::yield();
        netbase_rw_write_lock(lock);
        isWritten = true;
        netbase_rw_write_unlock(lock);
    }
    // There were at least 3 entries before the write, and both readers must enter once more to see
    // it.
    EXPECT_GE(entries, 5);
    netbase_rw_delete(lock);
}

TEST(Timers, OneShotTimersStaySignaledAndPeriodicOnesDoNot) {
    TimerRecord *timer = netbase_timer_create();
    const int64_t start = netbase_clock_ms();
    netbase_timer_start(timer, 5, 1);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(netbase_timer_wait_forever(timer), 1);
    // Three periods of 5 ms have passed.
    EXPECT_GE(netbase_clock_ms() - start, 15);
    for (int periodic : {1, 0}) {
        netbase_timer_start(timer, 1, periodic);
        netbase_sleep_ms(3);
        netbase_timer_stop(timer);
        // After the stop, the signal of a one-shot timer is still there, and that of a periodic
        // one is not.
        EXPECT_EQ(netbase_timer_wait(timer, 0), !periodic);
    }
    // The last wait has used up the one-shot signal.
    EXPECT_EQ(netbase_timer_wait(timer, 2), 0);
    netbase_timer_destroy(timer);
    EXPECT_NEAR(netbase_clock_us() / 1e6, netbase_clock_time(nullptr), 60);
}

TEST(System, ReturnsTheProgramPathAndLoadsLibraries) {
    const std::string path = platform::ProgramPath();
    for (int spare : {1, 2}) {
        // With one spare byte, the path and its final zero would just fit, yet the buffer gets an
        // empty string. The length is returned in both cases.
        std::string buffer(path.size() + spare, '#');
        EXPECT_EQ(netbase_lib_module_path(buffer.data(), int(buffer.size())), int(path.size()));
        EXPECT_EQ(buffer.c_str(), spare == 2 ? path : "");
    }
    void *library = netbase_lib_load("netbase.dll");
    // The name leads to the functions linked into this program, so the addresses must be equal.
    EXPECT_EQ(netbase_lib_symbol(library, "netbase_min_u"), reinterpret_cast<void *>(netbase_min_u));
    EXPECT_EQ(netbase_lib_free(library), 1);
}

} // namespace
