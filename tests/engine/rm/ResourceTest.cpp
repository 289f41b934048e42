/*
 * Checks how buffers with one or more shadows handle writes, commits and frames. Writes go through
 * Update or through Lock and Unlock, and the tests then read the bytes and the list of writes that
 * the current shadow recorded. Commit ties a shadow to the manager's current frame, NextFrame
 * moves on to another, and ProcessCommits reports a frame as done, which lets the shadow become
 * Ready again. Many tests call these by hand instead of rendering, to choose the exact moment at
 * which a frame ends. The threaded tests depend on that order, since a write can wait until an
 * earlier frame is reported.
 */
#include "tests/engine/rm/Support.h"

#include <thread>

namespace kivo::rm {
namespace {

class DeviceResource : public ResourceTest {};

TEST_F(DeviceResource, ASingleShadowGetsAllWrites) {
    auto buffer = MakeBuffer(4);
    Put(*buffer, 0, 'a', {.history = true});
    // The recording buffer only notes the discard and keeps its bytes, which is why the 'a' is
    // still there at the end.
    Put(*buffer, 1, 'b', {.history = true, .discard = true});
    auto *data = static_cast<char *>(buffer->Lock({2, 2}, {.discard = true}));
    // The pointer starts at the locked range, so index 0 is offset 2 of the buffer. Offset 3 is
    // locked but not written and shows up as a dot.
    data[0] = 'c';
    buffer->Unlock();
    EXPECT_EQ(Text(*buffer), "abc.");
    EXPECT_THAT(Bytes(*buffer).writes, ElementsAre("0+1", "1+1 discard", "lock 2+2 discard"));
}

TEST_F(DeviceResource, ShadowsGetEarlierWritesBeforeTheyAreUsed) {
    // The limit of 6 leaves room for the four one-byte writes below, so they can wait in the
    // history until a shadow needs them.
    auto buffer = MakeBuffer(4, {.shadows = 3, .historyLimit = 6});
    EXPECT_EQ(buffer->GetShadowCount(), 3u);
    const char *expected[] = {"a...", "ab..", "abc.", "abcd"};
    for (uint32_t i = 0; i < 4; ++i) {
        // The fourth write comes back to the first shadow, which has only seen 'a'. It must get
        // 'b' and 'c' before 'd', or draws would use old content.
        Put(*buffer, i, char('a' + i), {.history = true});
        EXPECT_EQ(Text(*buffer), expected[i]);
    }
    // This shadow got the first write earlier, and the other three now.
    EXPECT_THAT(Bytes(*buffer).writes, ElementsAre("0+1", "1+1", "2+1", "3+1"));
}

TEST_F(DeviceResource, WritesWithoutHistoryAffectOneShadow) {
    auto buffer = MakeBuffer(2, {.shadows = 2});
    Put(*buffer, 0, 'a');
    EXPECT_EQ(Text(*buffer), "a.");
    // This write goes to the other shadow, which was never told about the 'a'.
    Put(*buffer, 1, 'b');
    EXPECT_EQ(Text(*buffer), ".b");
}

TEST_F(DeviceResource, WritesGoToAllShadowsAboveTheHistoryLimit) {
    // With a limit of 0 the history cannot keep the command, so the write has to reach both
    // shadows right away. The weak pointer shows that nothing holds on to the command.
    auto buffer = MakeBuffer(2, {.shadows = 2, .historyLimit = 0});
    std::weak_ptr<IUpdateCommand> seen;
    {
        auto command = UpdateVertexBufferCommand::CreateCopy(0, 1, "a");
        seen = command;
        buffer->Update(command, {.history = true});
    }
    EXPECT_TRUE(seen.expired());
    // This moves on to the other shadow. The 'a' is found there as well, so the first write did
    // reach both.
    Put(*buffer, 1, 'b');
    EXPECT_EQ(Text(*buffer), "ab");
}

TEST_F(DeviceResource, AFinishedFrameReleasesItsResources) {
    auto buffer = MakeBuffer(4);
    const uint32_t frame = manager.GetFrame();
    KVResourceImpl &impl = buffer->Commit();
    // A second commit in the same frame must not need a second report.
    buffer->Commit();
    EXPECT_TRUE(impl.IsCommittedIn(frame));
    // Reporting an older frame must not release a resource that the current one uses.
    manager.ProcessCommits(frame - 1);
    EXPECT_EQ(buffer->GetState(), ResourceState::Committed);

    // If the next frame also draws the resource, it stays committed until that frame is done.
    manager.NextFrame();
    buffer->Commit();
    manager.ProcessCommits(frame);
    EXPECT_EQ(buffer->GetState(), ResourceState::Committed);
    manager.ProcessCommits(frame + 1);
    EXPECT_EQ(buffer->GetState(), ResourceState::Ready);
}

TEST_F(DeviceResource, AFrameWithoutAReportEndsWithTheNext) {
    auto buffer = MakeBuffer(4);
    buffer->Commit();
    manager.NextFrame();
    // NextFrame returns the number of the frame it ends, so only the second frame is reported
    // here. The first one, which drew the buffer, has to end with it.
    manager.ProcessCommits(manager.NextFrame());
    EXPECT_EQ(buffer->GetState(), ResourceState::Ready);
}

TEST_F(DeviceResource, WritesInTheSameFrameDoNotWait) {
    auto buffer = MakeBuffer(2);
    buffer->Commit();
    // There is only one shadow, and this same thread ends the frame later, so a write that waited
    // for the frame would never return.
    Put(*buffer, 0, 'a');
    *static_cast<char *>(buffer->Lock({1, 1})) = 'b';
    buffer->Unlock();
    EXPECT_EQ(Text(*buffer), "ab");
    EXPECT_EQ(buffer->GetState(), ResourceState::Committed);
    EndFrame();
    EXPECT_EQ(buffer->GetState(), ResourceState::Ready);
}

TEST_F(DeviceResource, WritesWaitForAnEarlierFrame) {
    auto buffer = MakeBuffer(2);
    buffer->Commit();
    // From here on, the commit belongs to an earlier frame, and writers have to wait until it is
    // reported.
    const uint32_t frame = manager.NextFrame();
    std::atomic<int> written = 0;
    auto write = [&](uint32_t offset) {
        Put(*buffer, offset, 'x');
        ++written;
    };
    std::thread one(write, 0), two(write, 1); // both must be woken
    // Gives both threads time to reach their wait. If they are slower, the count is still 0, so
    // the check cannot fail by chance.
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    EXPECT_EQ(written, 0);
    manager.ProcessCommits(frame);
    one.join();
    two.join();
    EXPECT_EQ(Text(*buffer), "xx");
}

TEST_F(DeviceResource, CanDrawOtherBuffersWhileAFrameIsReported) {
    auto written = MakeBuffer(1), drawn = MakeBuffer(1);
    written->Commit();
    written->Lock({0, 1});
    // The report has to wait for the locked buffer. If it blocked the whole manager meanwhile, the
    // commit below would hang, and the Unlock that ends the wait would never be reached.
    std::thread gpu([&] { manager.ProcessCommits(manager.GetFrame()); });
    std::this_thread::sleep_for(std::chrono::milliseconds(20)); // the thread reaches the locked buffer
    drawn->Commit();
    written->Unlock();
    gpu.join();
    EXPECT_EQ(written->GetState(), ResourceState::Ready);
}

TEST_F(DeviceResource, RecordedWritesDoNotWait) {
    // Tells its base class that writes are recorded, which lets an update go ahead although an
    // earlier frame still uses the buffer.
    struct Recorded : RecordingVertexBuffer {
        bool IsWriteRecorded() const override { return true; }
    } buffer;
    buffer.Initialize(ResourceUsage::Static, VertexBufferDesc{1});
    buffer.Commit();
    const uint32_t frame = manager.NextFrame();
    // The frame is reported only after this call, on the same thread, so waiting here would hang
    // the test.
    buffer.KVResourceImpl::Update(*UpdateVertexBufferCommand::CreateCopy(0, 1, "x"), false);
    EXPECT_EQ(buffer.bytes[0], 'x');
    manager.ProcessCommits(frame);
    buffer.Release();
    EXPECT_EQ(buffer.GetState(), ResourceState::Released);
}

TEST_F(DeviceResource, LockUsesAShadowThatIsNotBeingDrawn) {
    auto buffer = MakeBuffer(1, {.shadows = 2});
    KVResourceImpl &drawn = buffer->Commit();
    *static_cast<char *>(buffer->Lock({0, 1}, {.discard = true})) = 'a';
    buffer->Unlock();
    EXPECT_NE(&buffer->GetImpl(), &drawn);
    // With a single shadow the discard is recorded, as in the first test. Here the lock moved to a
    // shadow that is not being drawn, and the record has none.
    EXPECT_THAT(Bytes(*buffer).writes, ElementsAre("lock 0+1"));
    *static_cast<char *>(buffer->Lock({0, 1})) = 'b';
    buffer->Unlock();
    EXPECT_EQ(Text(*buffer), "b");
    // Neither of the two locks may touch the shadow that the frame still draws.
    EXPECT_EQ(static_cast<RecordingVertexBuffer &>(drawn).bytes[0], 0);
}

TEST_F(DeviceResource, AFailedLockChangesNothing) {
    auto buffer = MakeBuffer(4);
    // 3 + 2 = 5 is beyond the 4 bytes of the buffer.
    EXPECT_EQ(buffer->Lock({3, 2}), nullptr);
    // In 32 bits this sum wraps to 1, so comparing the plain sum with the size would let the range
    // through.
    EXPECT_EQ(buffer->Lock({0xFFFFFFFF, 2}), nullptr);
    buffer->Unlock();
    EXPECT_EQ(buffer->GetState(), ResourceState::Ready);
    // A range that ends exactly at the size is allowed, and the failed locks have left nothing
    // locked.
    EXPECT_NE(buffer->Lock({0, 4}), nullptr);
    buffer->Unlock();
}

TEST_F(DeviceResource, DrawingALockedResourceIsAnError) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    auto buffer = MakeBuffer(4);
    buffer->Lock({0, 4});
    EXPECT_DEATH(buffer->Commit(), "between its Lock and Unlock");
    // The commit dies in the child process only, so here the buffer is still locked and must be
    // unlocked before it goes.
    buffer->Unlock();
}

TEST_F(DeviceResource, IsInitializedOnce) {
    RecordingVertexBuffer buffer;
    EXPECT_TRUE(buffer.Initialize(ResourceUsage::Dynamic, VertexBufferDesc{4}));
    // The second call must fail and leave the size and usage of the first in place.
    EXPECT_FALSE(buffer.Initialize(ResourceUsage::Static, VertexBufferDesc{8}));
    EXPECT_EQ(buffer.GetSize(), 4u);
    EXPECT_EQ(buffer.GetUsage(), ResourceUsage::Dynamic);
    EXPECT_TRUE(log.Has("Only resource in UNKNOWN state can be initialized."));
    buffer.Release();
    buffer.Commit();
    // The numbers are enum values: the state after Release, the type of a vertex buffer and the
    // Dynamic usage given above.
    EXPECT_TRUE(log.Has("Cannot commit KVResourceImpl in state 6, type 1, usage 3"));
    EXPECT_EQ(buffer.Unlock(), nullptr);
    EXPECT_TRUE(log.Has("Unlock resource not in UPDATING state"));
}

TEST_F(DeviceResource, ReadbackSeesAllRecordedWrites) {
    struct Reader : IReadback {
        void Read(KVResourceImpl &resource) override {
            // The state has to be taken during the callback, because that is when the resource is
            // being read back.
            state = resource.GetState();
            auto &bytes = static_cast<RecordingVertexBuffer &>(resource).bytes;
            text.assign(bytes.begin(), bytes.end());
        }
        ResourceState state{};
        std::string text;
    } reader;
    // With two shadows, the writes can land in different ones, so the readback must bring its
    // shadow up to date first.
    auto buffer = MakeBuffer(2, {.shadows = 2, .historyLimit = 4});
    Put(*buffer, 0, 'a', {.history = true});
    Put(*buffer, 1, 'b', {.history = true});
    buffer->Readback(reader);
    EXPECT_EQ(reader.text, "ab");
    EXPECT_EQ(reader.state, ResourceState::ReadingBack);
}

TEST_F(DeviceResource, MemoryCountersIncludeAllResources) {
    ResetResourceMemory();
    {
        auto buffer = MakeBuffer(100, {.shadows = 2, .memoryCopy = true});
        // Two shadows of 100 bytes make 200. The memory copy has its own counter and exists once,
        // so the total below is 200 + 6 without it.
        EXPECT_EQ(GetResourceMemory(ResourceType::VertexBuffer), 200u);
        EXPECT_EQ(GetMemoryCopySize(), 100u);
        auto index = manager.CreateResource(IndexBufferDesc{.size = 6});
        EXPECT_EQ(GetTotalResourceMemory(), 206u);
    }
    EXPECT_EQ(GetTotalResourceMemory(), 0u);
    EXPECT_EQ(GetMemoryCopySize(), 0u);
}

// The main thread draws and ends frames, a second thread reports them as done, and a third one writes.
TEST_F(DeviceResource, WorksWithWritersAndFramesOnSeveralThreads) {
    device.finishesFrames = false;
    device.recording = false;
    auto buffer = MakeBuffer(64, {.shadows = 3, .historyLimit = 6});
    std::atomic<uint32_t> ended = manager.GetFrame();
    std::atomic<bool> stop = false;
    // Reports each frame from its own counter up to, but not including, the one in ended, which is
    // still open. It leaves only when it is told to stop and has caught up.
    std::thread gpu([&, done = manager.GetFrame()]() mutable {
        while (!stop || done != ended)
            if (done != ended) manager.ProcessCommits(done++);
    });
    std::thread writer([&] {
        for (uint32_t i = 0; i < 2000; ++i) {
            Put(*buffer, i % 64, char('a' + i % 26), {.history = true});
            // These buffers are committed and then dropped at once, so deletes on this thread run
            // alongside the frames of the others.
            auto passing = MakeBuffer(16);
            passing->Commit();
        }
    });
    for (uint32_t i = 0; i < 2000; ++i) {
        device.BeginRender();
        buffer->Commit();
        device.EndRender();
        ended = manager.GetFrame();
    }
    writer.join();
    EndFrame();
    // This must be stored before stop is set. Otherwise the thread could see stop, find nothing
    // left to report and leave the last frame open.
    ended = manager.GetFrame();
    stop = true;
    gpu.join();
    EXPECT_EQ(buffer->GetState(), ResourceState::Ready);
    for (uint32_t i = 0; i < 64; ++i) {
        // Finds the last write to this offset, the highest index up to 1999 that leaves the
        // remainder i when divided by 64. For i = 0 that is 1999 - 15 = 1984, and 1984 % 26 = 8
        // gives 'i'.
        const uint32_t last = 1999 - (1999 - i) % 64;
        ASSERT_EQ(Text(*buffer)[i], char('a' + last % 26)) << i;
    }
}

} // namespace
} // namespace kivo::rm
