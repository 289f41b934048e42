/*
 * Checks memory blocks that are found by name. Create makes a block or joins an existing one, and
 * MapView gives access to a part of it. The block lives as long as one object holds it, even
 * across processes, and disappears after that. The tests use different names so that they do not
 * meet.
 */
#include "engine/common/memory/SharedMemory.h"

#include <gtest/gtest.h>

#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <string>
#include <thread>
#include <vector>

namespace kivo::common {
namespace {

// Returns a name that test programs at the same time do not share.
std::string Name(const char *name) { return "Local\\test " + std::to_string(getpid()) + name; }

TEST(SharedMemory, ExistsWhileAnyObjectUsesIt) {
    std::string name = Name("life");
    SharedMemory first, second;
    // With true, Create only joins a block and never makes one.
    EXPECT_FALSE(first.Create(name.c_str(), true, 0)) << "nobody has made it";
    ASSERT_TRUE(first.Create(name.c_str(), false, 100000));
    EXPECT_FALSE(first.Create(name.c_str(), false, 5)) << "it holds a block";
    EXPECT_EQ(first.GetSize(), 100000u);

    // The size asked for is ignored when joining, so both report 100000.
    ASSERT_TRUE(second.Create(name.c_str(), false, 5)) << "joins the one that is there";
    EXPECT_EQ(second.GetSize(), 100000u);
    *static_cast<int *>(first.MapView(70000, 4)) = 42;
    EXPECT_EQ(*static_cast<int *>(second.MapView(70000, 4)), 42);

    first.Close();
    EXPECT_EQ(first.GetSize(), 0u);
    // The second object still holds the block, so the first can join again.
    EXPECT_TRUE(first.Create(name.c_str(), true, 0));
    first.Close();
    second.Close();
    EXPECT_FALSE(first.Create(name.c_str(), true, 0)) << "gone with its last holder";
}

TEST(SharedMemory, IsRemovedAfterACrash) {
    std::string name = Name("crash");
    if (pid_t child = fork(); child == 0) {
        SharedMemory memory;
        if (memory.Create(name.c_str(), false, 4)) *static_cast<int *>(memory.MapView(0, 4)) = 42;
        // _exit runs no destructors, so the child ends without closing its block, as in a crash.
        _exit(0);
    } else {
        waitpid(child, nullptr, 0);
    }
    SharedMemory memory;
    ASSERT_TRUE(memory.Create(name.c_str(), false, 4));
    // A zero instead of the child's 42 shows that this is a new block.
    EXPECT_EQ(*static_cast<int *>(memory.MapView(0, 4)), 0);
    memory.Close();
}

TEST(SharedMemory, MapsOnlyViewsInsideTheBlock) {
    SharedMemory memory;
    EXPECT_EQ(memory.MapView(0, 1), nullptr);
    ASSERT_TRUE(memory.Create(Name("views").c_str(), false, 100000));
    auto view = static_cast<char *>(memory.MapView(70000, 30000));
    ASSERT_NE(view, nullptr);
    // Mappings start at multiples of 65536. Offset 70000 lies 4464 bytes into one, which is 368
    // beyond a page start.
    EXPECT_EQ(reinterpret_cast<uintptr_t>(view) % 4096, 70000u % 65536 % 4096);
    view[29999] = 1;

    memory.UnmapView(view - 4464); // the start of the mapping, which MapView did not return
    EXPECT_EQ(view[29999], 1);
    memory.UnmapView(view);

    // 70000 + 30001 is one byte too many. In the next two calls the sum would wrap round to a
    // small number, 69999 and 1, and seem to fit.
    EXPECT_EQ(memory.MapView(70000, 30001), nullptr);
    EXPECT_EQ(memory.MapView(70000, ~size_t(0)), nullptr);
    EXPECT_EQ(memory.MapView(~uint64_t(0), 2), nullptr);
}

// Several threads open and close the block at the same time. Each must see a valid block, and both objects of a
// thread must share it.
TEST(SharedMemory, OpensAndClosesOnSeveralThreads) {
    std::string name = Name("race");
    std::atomic<int> failures = 0;
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i) {
        threads.emplace_back([&] {
            for (int round = 0; round < 300; ++round) {
                SharedMemory memory, again;
                // The first object holds the block, so the second must find it, whatever the other
                // threads close meanwhile.
                if (!memory.Create(name.c_str(), false, 64) || !again.Create(name.c_str(), true, 0)) {
                    ++failures;
                    continue;
                }
                auto mine = static_cast<std::atomic<int> *>(memory.MapView(0, 4));
                auto same = static_cast<std::atomic<int> *>(again.MapView(0, 4));
                ++*mine;
                // The counter was just raised through the other view. A zero means that the two
                // objects hold different blocks.
                if (*same == 0) ++failures;
            }
        });
    }
    for (std::thread &thread : threads) thread.join();
    EXPECT_EQ(failures, 0);
}

} // namespace
} // namespace kivo::common
