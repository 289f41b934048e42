/*
 * Checks that commands reach the render thread in order and run once, and that flushes, fences and
 * buffer writes wait for what was recorded before them. Commands are put into a ring buffer by one
 * or more threads and run by one worker, or at once by the caller if there is no worker.
 * RenderThreadScope starts and stops the worker around a test. Results are plain local variables
 * for the most part, so the tests flush, wait or stop the thread before they read them.
 */
#include "engine/device/RenderThread.h"
#include "engine/rm/KVResource.h"
#include "engine/rm/ResourceManager.h"
#include "engine/rm/UpdateCommand.h"
#include "tests/support/device/RecordingDevice.h"
#include "tests/support/device/RecordingResources.h"

#include <gtest/gtest.h>

#include <numeric>
#include <sys/resource.h>
#include <thread>
#include <unistd.h>

namespace kivo::device {
namespace {

struct RenderThreadScope {
    RenderThreadScope() { EXPECT_TRUE(SetRenderThreadEnabled(true)); }
    // Runs also when an ASSERT leaves the test early, so the thread does not stay on for the next
    // test.
    ~RenderThreadScope() { SetRenderThreadEnabled(false); }
};

TEST(RenderThread, RunsCommandsImmediatelyWithoutAThread) {
    StopRenderThread();
    std::thread::id worker;
    EnqueueRenderCommand("Test", [&] { worker = std::this_thread::get_id(); });
    EXPECT_EQ(worker, std::this_thread::get_id());
    FlushRenderCommands();
    FRenderCommandFence fence;
    fence.BeginFence();
    fence.Wait();
}

TEST(RenderThread, RunsCommandsInOrderAndDeletesThem) {
    RenderThreadScope scope;
    EXPECT_TRUE(SetRenderThreadEnabled(true));
    EXPECT_TRUE(IsRecordingCommands());
    auto owned = std::make_shared<int>(0);
    std::vector<int> order;
    std::thread::id worker;
    for (int i = 0; i < 100; ++i)
        EnqueueRenderCommand("Test", [&, owned, i] {
            order.push_back(i);
            worker = std::this_thread::get_id();
            // Commands from the render thread run immediately, because no other thread could make room for them.
            EnqueueRenderCommand("Nested", [&] { order.push_back(-i); });
            // On the render thread this has to return, as waiting for the queue would mean waiting
            // for itself.
            FlushRenderCommands();
        });
    FlushRenderCommands();
    ASSERT_EQ(order.size(), 200u);
    for (int i = 0; i < 100; ++i) EXPECT_EQ(order[size_t(2 * i)], i);
    EXPECT_NE(worker, std::this_thread::get_id());
    // Every command held a copy of the pointer; a count of 1 shows that all copies have been
    // destroyed.
    EXPECT_EQ(owned.use_count(), 1);
}

#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__) // the sanitizers need a lot of address space
TEST(RenderThread, RunsCommandsImmediatelyIfTheThreadCannotStart) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    auto tryWithoutMemory = [] {
        // Gets the ring while memory can still be had, so that the limit hits the start of the
        // thread.
        GetRenderCommandRing();
        const rlimit none{1, RLIM_INFINITY};
        setrlimit(RLIMIT_AS, &none); // no room for a stack
        bool ran = false;
        const bool started = SetRenderThreadEnabled(true);
        EnqueueRenderCommand("Test", [&] { ran = true; });
        FlushRenderCommands();
        // Ends the child process at once: 0 if the command ran without a thread, 1 if it was lost,
        // 2 if the thread started.
        _exit(started ? 2 : ran ? 0 : 1);
    };
    EXPECT_EXIT(tryWithoutMemory(), testing::ExitedWithCode(0), "");
}
#endif

// Two threads fill the ring buffer many times. The sizes of the commands leave gaps at its end.
TEST(RenderThread, AcceptsCommandsFromSeveralThreads) {
    constexpr uint32_t kCommands = 100000;
    RenderThreadScope scope;
    uint64_t sums[2] = {};
    uint32_t next[2] = {};
    bool inOrder = true;
    auto record = [&](uint32_t writer) {
        for (uint32_t i = 0; i < kCommands; ++i) {
            auto check = [&, writer, i](uint32_t value) {
                // Commands of one writer must run in the order it recorded them, while the two
                // writers may interleave. The variables need no lock, because the render thread
                // alone changes them.
                inOrder &= next[writer]++ == i;
                sums[writer] += value;
            };
            if (i % 3) {
                EnqueueRenderCommand("Small", [check, i] { check(i); });
            } else {
                std::array<uint32_t, 53> block;
                block.fill(i);
                EnqueueRenderCommand("Large",
                                     [check, block] { check(std::accumulate(block.begin(), block.end(), 0u)); });
            }
        }
    };
    std::thread loader(record, 1);
    record(0);
    loader.join();
    FlushRenderCommands();
    uint64_t expected = 0;
    for (uint32_t i = 0; i < kCommands; ++i) expected += i % 3 ? i : 53 * i;
    EXPECT_TRUE(inOrder);
    EXPECT_EQ(sums[0], expected);
    EXPECT_EQ(sums[1], expected);
}

// Uploads in the ring buffer, and uploads that are too large for it. Together they are several times as large as the
// buffer.
TEST(RenderThread, KeepsTheBytesAndTheOrderOfUploads) {
    RenderThreadScope scope;
    std::string seen, expected;
    for (uint32_t i = 0; i < 200; ++i) {
        // The size grows with i and passes kMaxCommandSize after about 150 steps, so the last
        // uploads do not fit into the ring.
        const std::string bytes(1 + i * (RenderCommandRing::kMaxCommandSize / 150), char('a' + i % 26));
        expected += bytes[0];
        EnqueueUpload("Test", bytes.data(), bytes.size(), [&seen, size = bytes.size()](const void *data) {
            const std::string_view copy(static_cast<const char *>(data), size);
            // Adds the letter if the whole copy consists of it, or ? if any byte differs.
            seen += copy.find_first_not_of(copy[0]) == copy.npos ? copy[0] : '?';
        });
    }
    FlushRenderCommands();
    EXPECT_EQ(seen, expected);
}

TEST(RenderThread, KeepsTheOrderOfCommandsWhileItStops) {
    for (int round = 0; round < 20; ++round) {
        ASSERT_TRUE(SetRenderThreadEnabled(true));
        int next = 0;
        std::thread loader([&] {
            // Counts up only when command i comes in its turn, so one lost or swapped command
            // leaves the total below 2000.
            for (int i = 0; i < 2000; ++i) EnqueueRenderCommand("Test", [&, i] { next += next == i; });
        });
        // Stops the thread at another moment in each round, after at least 0 to 380 microseconds.
        std::this_thread::sleep_for(std::chrono::microseconds(20 * round));
        StopRenderThread();
        loader.join();
        EXPECT_EQ(next, 2000);
    }
}

TEST(RenderThread, RunsAllCommandsBeforeItStops) {
    int done = 0;
    for (int round = 0; round < 20; ++round) {
        RenderThreadScope scope;
        // There is no flush here: the destructor of the scope has to see to what is still queued.
        for (int i = 0; i < 50; ++i) EnqueueRenderCommand("Test", [&] { ++done; });
    }
    EXPECT_EQ(done, 1000);
}

TEST(RenderThread, FencesCanWaitForAnEarlierFence) {
    RenderThreadScope scope;
    std::mutex gate;
    std::unique_lock closed(gate);
    FRenderCommandFence fence;
    std::atomic<int> done = 0;
    auto work = [&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
        ++done;
    };
    EnqueueRenderCommand("Work", work);
    fence.BeginFence();
    EnqueueRenderCommand("Wait", [&] { std::lock_guard wait(gate); });
    EnqueueRenderCommand("Work", work);
    fence.BeginFence();
    // Leaves one BeginFence outstanding, so it waits for the first piece of work. Waiting for the
    // second would never end, since this thread holds the gate.
    fence.Wait(1);
    EXPECT_EQ(done, 1);
    closed.unlock();
    fence.Wait();
    EXPECT_EQ(done, 2);
}

// A draw that has been recorded must use the old contents, even if the buffer is written in the same frame.
TEST(RenderThread, WritesWaitForTheDrawsOfTheirFrame) {
    tests::RecordingDevice device;
    RenderThreadScope scope;
    auto buffer = rm::ResourceManager::Instance().CreateResource(rm::VertexBufferDesc{1, "a"});
    device.BeginRender();
    char drawn = 0;
    for (char letter : {'b', 'c'}) {
        auto &bytes = static_cast<tests::RecordingVertexBuffer &>(buffer->Commit()).bytes;
        EnqueueRenderCommand("Draw", [&] {
            // Gives a write that does not wait the time to change the byte first.
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
            drawn = char(bytes[0]);
        });
        buffer->Update(rm::UpdateVertexBufferCommand::CreateCopy(0, 1, &letter));
        // Read without a flush, because Update has waited for the draw. The draw before 'b' is
        // written sees 'a', and the one before 'c' sees 'b'.
        EXPECT_EQ(drawn, letter - 1);
    }
    device.EndRender();
}

} // namespace
} // namespace kivo::device
