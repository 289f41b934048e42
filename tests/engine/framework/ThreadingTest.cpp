/*
 * Checks threads, the recursive mutex, the event and the mutex that does not lock. Echo is the
 * common thread body: it waits for its event, so a test decides how long the thread stays alive,
 * then notes its id and returns a fixed code.
 */
#include "engine/framework/Event.h"
#include "engine/framework/Mutex.h"
#include "engine/framework/NullMutex.h"
#include "engine/framework/Thread.h"
#include "platform/Thread.h"

#include <gtest/gtest.h>

#include <atomic>
#include <future>
#include <shared_mutex>
#include <thread>

namespace kivo::sys {
namespace {

struct Echo {
    Event go;
    std::atomic<uint32_t> id = 0;

    static int32_t Run(void *self) {
        auto &echo = *static_cast<Echo *>(self);
        echo.go.Wait();
        echo.id = CurrentThreadId();
        // Negative, to show that the sign survives on the way through JoinThread.
        return -7;
    }
};

TEST(Thread, RunsOneThreadAtATime) {
    Echo echo;
    Thread thread;
    // A thread that was never started cannot be joined, but closing it is no error.
    EXPECT_FALSE(thread.Join());
    EXPECT_EQ(thread.Close(), 0);

    ASSERT_TRUE(thread.Start(Echo::Run, &echo));
    uint32_t id = thread.GetId();
    EXPECT_NE(id, 0u);
    EXPECT_NE(id, CurrentThreadId());
    // A second Start is refused until Join, and must not disturb the id of the running thread.
    EXPECT_FALSE(thread.Start(Echo::Run, &echo));
    EXPECT_EQ(thread.GetId(), id);

    echo.go.Set();
    EXPECT_TRUE(thread.Join());
    EXPECT_EQ(echo.id, id);
    EXPECT_EQ(thread.GetId(), 0u);

    // The first thread's Wait used up the signal, so the second needs a new one or Join would
    // never return.
    echo.go.Set();
    EXPECT_TRUE(thread.Start(Echo::Run, &echo)) << "free again after Join";
    EXPECT_TRUE(thread.Join());
}

TEST(Thread, ReturnsTheExitCode) {
    Echo echo;
    echo.go.Set();
    const platform::ThreadHandle started = platform::StartThread(Echo::Run, &echo);
    int32_t exitCode = 0;
    ASSERT_TRUE(platform::JoinThread(started, &exitCode));
    EXPECT_EQ(exitCode, -7);
}

TEST(Thread, ChangesItsPriority) {
    Echo echo;
    Thread thread;
    ASSERT_TRUE(thread.Start(Echo::Run, &echo));
    // The accepted levels are 0 to 3, and going back to 3 must work from each of the others.
    for (int32_t level : {0, 3, 1, 3, 2, 3}) EXPECT_TRUE(thread.SetPriority(level)) << level;
    EXPECT_FALSE(thread.SetPriority(4));
    EXPECT_FALSE(thread.SetPriority(-1));
    echo.go.Set();
    EXPECT_TRUE(thread.Join());
}

TEST(Mutex, IsRecursiveForItsOwner) {
    Mutex mutex;
    // Tries from another thread, because the owner's own TryLock succeeds anyway. It unlocks after
    // a success so that the mutex is left as it was.
    auto othersTry = [&] {
        return std::async(std::launch::async, [&] { return mutex.TryLock() && mutex.Unlock(); }).get();
    };
    {
        MutexLock lock(mutex);
        EXPECT_TRUE(mutex.TryLock());
        EXPECT_FALSE(othersTry());
        mutex.Unlock();
        EXPECT_FALSE(othersTry()) << "entered twice, left once";
    }
    EXPECT_TRUE(othersTry());
}

TEST(Event, KeepsOneSignalAndReleasesOneWaiter) {
    Event event;
    event.Set();
    event.Set();
    EXPECT_TRUE(event.Wait()) << "a signal without a waiter is kept";
    // Both Sets left a single signal, which the Wait above took. This call therefore runs into its
    // time limit and still returns 0.
    EXPECT_EQ(event.WaitFor(1), 0) << "a time-out is not told";

    std::atomic<int> released = 0;
    std::thread waiters[2];
    for (std::thread &waiter : waiters) waiter = std::thread([&] { event.Wait(), ++released; });
    event.Set();
    while (released == 0) std::this_thread::yield();
    // Gives a wrongly released second waiter time to show up in the count.
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    EXPECT_EQ(released, 1);
    event.Set();
    for (std::thread &waiter : waiters) waiter.join();
}

TEST(NullMutex, CanAlwaysBeLocked) {
    NullMutex mutex;
    // With a real mutex, the second lock in the same thread would block or be undefined.
    const std::unique_lock writer(mutex), again(mutex);
    const std::shared_lock reader(mutex);
    EXPECT_TRUE(writer.owns_lock() && again.owns_lock() && reader.owns_lock());
}

} // namespace
} // namespace kivo::sys
