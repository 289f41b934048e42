#include "engine/rm/KVMemoryImpl.h"
#include "engine/rm/ResourceMemory.h"
#include "tests/engine/rm/Support.h"

namespace kivo::rm {
namespace {

class MemoryCopy : public ResourceTest {
protected:
    using Write = UpdateVertexBufferCommand;
    std::unique_ptr<KVMemoryImpl> copy = KVMemoryImpl::Create(VertexBufferDesc{64}, ResourceUsage::Dynamic);

    static BufferRange RangeOf(const std::shared_ptr<IUpdateCommand> &command) {
        return std::static_pointer_cast<Write>(command)->GetRange();
    }
};

TEST_F(MemoryCopy, UnlockReturnsTheLockedRange) {
    EXPECT_EQ(copy->Dolock({16, 32}), copy->GetData().get() + 16);
    BufferRange range = RangeOf(copy->Unlock());
    EXPECT_EQ(range.offset, 16u);
    EXPECT_EQ(range.size, 32u);
    EXPECT_EQ(range.data, copy->GetData().get() + 16);
    EXPECT_EQ(RangeOf(copy->Unlock()).size, 0u);
}

TEST_F(MemoryCopy, RefusesRangesOutsideTheBuffer) {
    EXPECT_EQ(copy->Dolock({60, 5}), nullptr);
    EXPECT_TRUE(log.Has("KVVertexBufferMemoryImpl::Dolock overflow! 60 + 5 > 64"));
    EXPECT_EQ(copy->Dolock({0xFFFFFFF0, 0x20}), nullptr); // the sum wraps in 32 bits
    const char bytes[32] = {};
    EXPECT_EQ(copy->Merge(Write::Create(40, 32, bytes)), nullptr);
    EXPECT_EQ(copy->Merge(Write::Create(0xFFFFFFF0, 0x20, bytes)), nullptr);
}

TEST_F(MemoryCopy, MergesOnlyCommandsForItsOwnType) {
    EXPECT_EQ(copy->Merge(UpdateIndexBufferCommand::CreateCopy(0, 1, "i")), nullptr);
    BufferRange range = RangeOf(copy->Merge(Write::CreateCopy(3, 1, "v")));
    EXPECT_EQ(range.offset, 3u);
    EXPECT_EQ(range.data, copy->GetData().get() + 3);
    EXPECT_EQ(copy->GetData()[3], 'v');
}

TEST_F(MemoryCopy, LocksWithHistoryReachAllShadows) {
    auto buffer = MakeBuffer(3, {.shadows = 3, .historyLimit = 6, .memoryCopy = true});
    for (uint32_t i = 0; i < 3; ++i) {
        *static_cast<char *>(buffer->Lock({i, 1}, {.history = true})) = char('a' + i);
        buffer->Unlock();
        buffer->Commit(); // the next lock goes to another shadow
    }
    EXPECT_EQ(Text(*buffer), "abc");
}

TEST_F(MemoryCopy, ShadowsCanHaveTheirOwnCopies) {
    device.needsMemoryCopy = true;
    ResetResourceMemory();
    auto buffer = MakeBuffer(2, {.shadows = 2, .memoryCopy = true});
    EXPECT_EQ(GetMemoryCopySize(), 6u); // one copy for each shadow, and one for the resource

    // Writes to the copy of the resource. From there, the data goes to the copy of the shadow, and then to the
    // device.
    *static_cast<char *>(buffer->Lock({0, 1}, {.history = true})) = 'a';
    buffer->Unlock();
    EXPECT_EQ(buffer->GetImpl().GetMemory()->GetData()[0], 'a');
    EXPECT_THAT(Bytes(*buffer).writes, ElementsAre("0+1"));
    // Writes to the copy of the shadow.
    *static_cast<char *>(buffer->Lock({1, 1})) = 'b';
    buffer->Unlock();
    EXPECT_THAT(Bytes(*buffer).writes, ElementsAre("0+1", "1+1"));
    EXPECT_EQ(Text(*buffer), "ab");
}

} // namespace
} // namespace kivo::rm
