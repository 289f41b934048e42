/*
 * Checks the pool that keeps many blocks of geometry in shared vertex and index segments and draws
 * them with few calls. A block is added, given its source arrays and placed; Commit writes what
 * has changed to the device, and Draw merges blocks that are adjacent there. The pool reads the
 * source arrays again after a lock, so they have to live as long as the block does. Some tests
 * compare the picture, others the recorded draws and buffer writes.
 */
#include "engine/render/geometry/VertexPool.h"
#include "tests/engine/render/geometry/GeometryFixture.h"
#include "tests/support/device/RecordingResources.h"
#include "tests/support/heap/HeapCalls.h"

#include <gmock/gmock.h>

#include <numeric>
#include <random>

namespace kivo::render {
namespace {

using device::Semantic;
using testing::ElementsAre;

// Adds and places a block of two triangles. The pool keeps using the caller's vertices, so the
// array must outlive the block and hold vertexCount entries, even though the indices reach only
// the first four.
int32_t AddQuad(IVertexPool &pool, const ColorVertex *vertices, uint32_t vertexCount = 4) {
    const int32_t block = pool.AddGeometry(vertexCount, 2);
    pool.SetStreamData(block, 0, vertices);
    pool.SetIndexData(block, kQuadIndices, 0);
    EXPECT_TRUE(pool.Place(block, BlockWhole));
    return block;
}

// --- What the window shows

class VertexPoolDraws : public DrawnGeometry {
protected:
    IVertexPool &MakePool(bool indexed, PrimitiveType type = PrimitiveType::TriangleList) {
        return *managers->CreateVertexPool(&managers.GetColorFormat(indexed), type, {}, "");
    }
    void ChangeRandomly(bool drawListMode);
};
KIVO_WITH_AND_WITHOUT_DRAW_LIST(VertexPoolDraws);

TEST_P(VertexPoolDraws, AcceptStreamsAndElements) {
    IVertexPool &pool = MakePool(true);
    const auto whole = grid.Quad(0, 'r');
    const int32_t first = AddQuad(pool, whole.data());

    std::vector<std::array<float, 3>> positions;
    for (const ColorVertex &vertex : grid.Quad(6, '.')) positions.push_back({vertex.x, vertex.y, vertex.z});
    std::vector<uint32_t> colors(4, ToBytes('b'));
    // The base of 100 passed with these indices is subtracted, which leaves 0, 1, 3, 3, 1, 2
    // within the block.
    const uint16_t indices[] = {100, 101, 103, 103, 101, 102};
    const int32_t second = pool.AddGeometry(4, 2);
    // The elements come from separate arrays and are interleaved by the pool, so this block can
    // share a segment and a draw call with the first one. The format has no normal, so the third
    // call is refused.
    EXPECT_TRUE(pool.SetElementData(second, Semantic::Position, positions.data()));
    EXPECT_TRUE(pool.SetElementData(second, Semantic::Color0, colors.data()));
    EXPECT_FALSE(pool.SetElementData(second, Semantic::Normal, colors.data()));
    pool.SetIndexData(second, indices, 100);
    pool.Place(second, BlockWhole);
    EXPECT_EQ(ShowBlocks(pool, {first, second}), "r... ..b.");
    EXPECT_EQ(g_frameCounters.drawCalls, 1);

    std::ranges::fill(colors, ToBytes('g'));
    EXPECT_EQ(ShowBlocks(pool, {first, second}), "r... ..b.") << "nobody has told it";
    // The pool does not watch the source array. The lock marks the stream as changed, and the new
    // color then stays for all later frames and for either order of the blocks.
    pool.LockStream(second, 0);
    for (int frame = 0; frame < 4; ++frame) EXPECT_EQ(ShowBlocks(pool, {second, first}), "r... ..g.");
}

TEST_P(VertexPoolDraws, SupportBlocksWithoutIndices) {
    const std::array cells{grid.Triangles(0, 'r'), grid.Triangles(1, 'g'), grid.Triangles(2, 'b')};
    for (bool indexedFormat : {false, true}) {
        IVertexPool &pool = MakePool(indexedFormat);
        for (const auto &cell : cells) {
            // Nine triangles would need 27 vertices and run on into the next blocks, so the number
            // drawn has to be limited to the two triangles that six vertices make.
            const int32_t block = pool.AddGeometry(6, 9); // more than the vertices need
            pool.SetStreamData(block, 0, cell.data());
            EXPECT_TRUE(pool.Place(block, BlockVertices));
        }
        EXPECT_EQ(ShowBlocks(pool, {0, 2}), "r.b. ....");
        EXPECT_EQ(ShowBlocks(pool, {1, 2}), ".gb. ....");
        // The counter belongs to the last picture, in which blocks 1 and 2 are adjacent and merge.
        EXPECT_EQ(g_frameCounters.drawCalls, 1);
    }
}

TEST_P(VertexPoolDraws, StripsAreNotConnected) {
    IVertexPool &pool = MakePool(true, PrimitiveType::TriangleStrip);
    const std::array quads{grid.Quad(0, 'w'), grid.Quad(7, 'y')};
    const uint16_t strip[] = {0, 1, 3, 2};
    // The strip replaces the list indices that AddQuad has set, before anything is drawn. The
    // quads lie in opposite corners, so triangles that joined the two strips would cover cells
    // between them.
    for (const auto &quad : quads) pool.SetIndexData(AddQuad(pool, quad.data()), strip, 0);
    EXPECT_EQ(ShowBlocks(pool, {0, 1}), "w... ...y");
}

TEST_P(VertexPoolDraws, LatePoolsResetTheirBlocksEachFrame) {
    const uint32_t usages[] = {kLateStream};
    IVertexPool &pool = *managers->CreateVertexPool({device::GetPosColorStreamAssignment(), true, usages},
                                                    PrimitiveType::TriangleList, {}, "");
    const std::array quads{grid.Quad(0, 'r'), grid.Quad(1, 'g')};
    const int32_t both[] = {AddQuad(pool, quads[0].data()), AddQuad(pool, quads[1].data())};
    auto draw = [&] { pool.Draw({.indices = both}); };
    // Both blocks were placed before this frame, but only the one placed during it is visible.
    // Placing just the vertices is enough to bring block 0 back in the next frame, and with no
    // placement nothing is drawn.
    EXPECT_EQ(Show([&] { pool.Place(1, BlockWhole); }, draw), ".g.. ....");
    EXPECT_EQ(Show([&] { pool.Place(0, BlockVertices); }, draw), "r... ....");
    EXPECT_EQ(Show([] {}, draw), ".... ....");
}

// Each cell has at most one block, whose source arrays are freed as soon as it is removed. Blocks have many unused
// vertices, so that segments fill up. Each frame draws some of the blocks, and only these may be visible.
void VertexPoolDraws::ChangeRandomly(bool drawListMode) {
    // A block number of -1 marks an empty cell. The pool holds pointers into the two vectors, so
    // they must not be resized while the block exists.
    struct Cell {
        int32_t block = -1;
        char letter;
        std::vector<ColorVertex> vertices;
        std::vector<uint16_t> indices;
    };
    grid = {8, 4};
    std::vector<Cell> cells(32);
    IVertexPool &pool = MakePool(true);
    pool.SetDrawListMode(drawListMode);
    // The fixed seed gives the same sequence in each run, so a failing frame can be repeated.
    std::mt19937 random(7);

    auto paint = [&](uint32_t at) {
        Cell &cell = cells[at];
        cell.letter = "rgbycmw"[random() % 7];
        // Only the last four vertices are visible; the others are all zero and form no area. A
        // block that is drawn with a wrong vertex offset therefore shows a wrong cell or nothing.
        std::ranges::copy(grid.Quad(at, cell.letter), cell.vertices.end() - 4);
    };
    auto change = [&](uint32_t at) {
        Cell &cell = cells[at];
        if (cell.block < 0) {
            cell.vertices.assign(4 + random() % 12000, {});
            cell.indices.assign(3 * (random() % 9000), 0);
            // The triangles before these have all three indices 0 and cover nothing. A block has
            // at most 12003 vertices, so the shifted indices fit in 16 bits.
            for (uint16_t index : kQuadIndices) cell.indices.push_back(uint16_t(cell.vertices.size() - 4 + index));
            paint(at);
            cell.block = pool.AddGeometry(uint32_t(cell.vertices.size()), uint32_t(cell.indices.size() / 3));
            pool.SetStreamData(cell.block, 0, cell.vertices.data());
            pool.SetIndexData(cell.block, cell.indices.data(), 0);
            pool.SetClusterKey(cell.block, int32_t(at % 8), int32_t(at / 8));
            ASSERT_TRUE(pool.Place(cell.block, BlockWhole));
        } else if (random() % 2) {
            // Resetting the cell frees the source arrays, so the pool must be told first and must
            // not read them in the next commit.
            pool.RemoveGeometry(cell.block);
            cell = {};
        } else {
            paint(at);
            // The vertices were repainted in place. Both locking them and placing the block again
            // have to bring the new color to the device.
            random() % 2 ? pool.LockVertices(cell.block) : void(pool.Place(cell.block, BlockWhole));
        }
    };

    for (int frame = 0; frame < 110; ++frame) {
        std::string expected;
        std::vector<int32_t> drawn;
        const std::string shown = Show(
            [&] {
                const bool quiet = frame >= 50 && frame < 90; // no changes for a while, so that clusters can form
                for (int i = 0; i < 4 && !quiet; ++i) change(random() % 32);
                // Rebuilding at the start of the quiet frames must not change the picture, and
                // neither must the lost device at frame 30.
                if (frame == 50) pool.Rebuild();
                if (frame == 30) managers->OnDeviceLost();
                for (uint32_t at = 0; at < 32; ++at) {
                    // About a quarter of the existing blocks are left out in each frame, and
                    // merging must not draw those that lie between the chosen ones.
                    const bool draws = cells[at].block >= 0 && random() % 4;
                    if (draws) drawn.push_back(cells[at].block);
                    if (at && at % 8 == 0) expected += ' ';
                    expected += draws ? cells[at].letter : '.';
                }
                // Only half of the drawn blocks are listed. The rest must be drawn as well, and
                // outside draw list mode the list must have no visible effect.
                pool.AppendDrawList(std::span(drawn).first(drawn.size() / 2));
            },
            [&] { pool.Draw({.indices = drawn}); });
        ASSERT_EQ(shown, expected) << "frame " << frame;
    }
    // Makes sure that the run has really filled more than one index segment, without which it
    // would prove little.
    EXPECT_GT(static_cast<VertexPool &>(pool).GetIndexSegments().GetIdCount(), 1u);
    // The source arrays end with this function, while the manager outlives it, so the pool has to
    // go first.
    pool.Release();
}

TEST_P(VertexPoolDraws, BlocksNeverMixTheirVertices) { ChangeRandomly(false); }
TEST_P(VertexPoolDraws, BlocksNeverMixTheirVerticesInDrawListMode) { ChangeRandomly(true); }
TEST_P(VertexPoolDraws, BlocksNeverMixTheirVerticesWithDynamicBatching) {
    g_renderSwitches.dynamicBatching = true;
    ChangeRandomly(false);
}

// --- Calls of the device

class VertexPoolTest : public RecordedGeometry {
protected:
    void Draw(const std::vector<int32_t> &ids, bool clone = false) {
        device.draws.clear();
        pool.Draw({.indices = ids, .clone = clone});
    }
    // Returns the live log of a vertex or index buffer, so a reference taken once also shows later
    // writes. A resource of another kind makes the second cast throw.
    static std::vector<std::string> &GetWrites(const std::shared_ptr<rm::KVResource> &buffer) {
        if (auto *vertices = dynamic_cast<tests::RecordingVertexBuffer *>(&buffer->GetImpl())) return vertices->writes;
        return dynamic_cast<tests::RecordingIndexBuffer &>(buffer->GetImpl()).writes;
    }

    const std::vector<ColorVertex> vertices{65536};
    IVertexPool &pool =
        *managers->CreateVertexPool(&managers.GetColorFormat(true), PrimitiveType::TriangleList, {}, "");
};

TEST_F(VertexPoolTest, MergesAdjacentBlocks) {
    std::vector<int32_t> all;
    // A segment of 65536 vertices holds 8192 blocks of eight. The other 1808 need a second one,
    // which forces a second call, although the indices go on in the same buffer at 6 * 8192.
    for (int i = 0; i < 10000; ++i) all.push_back(AddQuad(pool, vertices.data(), 8));
    pool.Commit();
    Draw(all);
    ASSERT_EQ(device.draws.size(), 2u);
    EXPECT_EQ(Drawn(0).primitiveCount, 2 * 8192u);
    EXPECT_EQ(Drawn(1).startIndex, 6 * 8192u);
    EXPECT_EQ(Drawn(1).vertexCount, 8 * (10000 - 8192u));
}

TEST_F(VertexPoolTest, LocksOnlyChangedData) {
    for (int i = 0; i < 3; ++i) AddQuad(pool, vertices.data());
    pool.Commit();
    Draw({0});
    std::vector<std::string> &vertexWrites = GetWrites(Drawn(0).slots->GetSlot(0).buffer);
    std::vector<std::string> &indexWrites = GetWrites(Drawn(0).indexBuffer);
    // Three blocks of 64 bytes, and of 12 bytes of indices, are each written with one lock instead
    // of three.
    EXPECT_THAT(vertexWrites, ElementsAre("lock 0+192"));
    EXPECT_THAT(indexWrites, ElementsAre("lock 0+36"));
    EXPECT_EQ(pool.GetLateResourcesState(), PoolState::Committed);

    pool.Commit();
    pool.LockIndices(1);
    pool.Commit();
    // Commits without a change write nothing. Only the lock of the indices of block 1 leads to one
    // more write, and it leaves the vertices alone.
    pool.Commit();
    EXPECT_EQ(vertexWrites.size(), 1u);
    EXPECT_EQ(indexWrites.size(), 2u);
}

TEST_F(VertexPoolTest, TheDrawListOrdersBlocks) {
    pool.SetDrawListMode(true);
    for (int i = 0; i < 5; ++i) AddQuad(pool, vertices.data());
    // Lists the blocks before the commit, since the commit writes the indices in the listed order.
    // Blocks 4 and 1 are not neighbours by number, and only that order lets one call draw both.
    // Returns the number of index writes so far.
    auto frame = [&](const std::vector<int32_t> &list, const std::vector<int32_t> &drawn) {
        pool.AppendDrawList(list);
        pool.Commit();
        Draw(drawn);
        EXPECT_EQ(device.draws.size(), 1u);
        return GetWrites(Drawn(0).indexBuffer).size();
    };
    EXPECT_EQ(frame({4, 4, 1, 4, 4, 4, 4}, {4, 1}), 1u) << "each is written once";
    // Dropping the repeated entries costs another write although the order of the blocks is the
    // same. An identical list afterwards costs none.
    EXPECT_EQ(frame({4, 1}, {4, 1}), 2u);
    EXPECT_EQ(frame({4, 1}, {4, 1}), 2u);
    EXPECT_EQ(frame({4, 1, 3}, {4, 1, 3}), 3u) << "one more at the end is a change";
    EXPECT_EQ(Drawn(0).startIndex, 0u);
}

TEST_F(VertexPoolTest, FreedIdsAreReusedAfterACommit) {
    for (int i = 0; i < 4; ++i) AddQuad(pool, vertices.data());
    // Removing a block twice, or one that never existed, has no effect. The freed numbers 0 and 2
    // are held back until the commit, so the next block gets 4. After it they return in ascending
    // order, not in the order of removal.
    for (int32_t block : {2, 0, 2, 99, -1}) pool.RemoveGeometry(block);
    EXPECT_EQ(pool.AddGeometry(1, 1), 4);
    pool.Commit();
    for (int32_t block : {0, 2, 5}) EXPECT_EQ(pool.AddGeometry(1, 1), block);
    // The new blocks 0 and 2 have not been placed, and the other numbers do not exist, so nothing
    // is drawn.
    Draw({0, 2, 99, -1});
    EXPECT_TRUE(device.draws.empty());

    // Clearing starts the numbers at 0 again without a commit, and the new block gets the first
    // vertices and indices.
    pool.ClearBlocks();
    EXPECT_EQ(AddQuad(pool, vertices.data()), 0);
    Draw({0, 1, 3});
    ASSERT_EQ(device.draws.size(), 1u);
    EXPECT_EQ(Drawn(0).minIndex + Drawn(0).startIndex, 0u);
}

TEST_F(VertexPoolTest, TooLargeBlocksLeaveNoTrace) {
    const auto &inside = static_cast<const VertexPool &>(pool);
    EXPECT_FALSE(pool.Place(pool.AddGeometry(65537, 1), BlockWhole));
    // The three vertices would fit, but the indices do not. The space for the vertices has to be
    // given back as well, so that no live segment is left.
    EXPECT_FALSE(pool.Place(pool.AddGeometry(3, 65537), BlockWhole));
    EXPECT_TRUE(inside.GetVertexSegments().GetLive().empty());
    EXPECT_TRUE(inside.GetIndexSegments().GetLive().empty());
    // 65536 vertices, as many as a 16-bit index can reach, are still accepted.
    AddQuad(pool, vertices.data(), 65536);
}

TEST_F(VertexPoolTest, PlacesPartsSeparately) {
    for (int i = 0; i < 2; ++i) AddQuad(pool, vertices.data());
    // Takes the indices of all blocks away and keeps their vertices. A block with only one part in
    // place is skipped by Draw.
    pool.Unplace(BlockIndices);
    Draw({0, 1});
    EXPECT_TRUE(device.draws.empty());
    pool.Place(1, BlockWhole);
    Draw({0, 1});
    ASSERT_EQ(device.draws.size(), 1u);
    EXPECT_EQ(Drawn(0).minIndex, 4u) << "its vertices have stayed";
    // The freed index space is used again from its start, although block 1 came second before.
    EXPECT_EQ(Drawn(0).startIndex, 0u);
}

TEST_F(VertexPoolTest, RetriesAFailedBuffer) {
    AddQuad(pool, vertices.data());
    device.failingCreation = 1;
    pool.Commit();
    EXPECT_TRUE(log.Has("Failed to create vertex buffer"));
    Draw({0});
    EXPECT_TRUE(device.draws.empty());
    // The block is still marked as unwritten after the failure, so another commit is enough and it
    // need not be placed again.
    pool.Commit();
    Draw({0});
    EXPECT_EQ(device.draws.size(), 1u);
}

TEST_F(VertexPoolTest, OnlyTheLastDrawnBlockIsCloned) {
    for (int i = 0; i < 2; ++i) AddQuad(pool, vertices.data());
    // A clone call is made only when the block is the same as in the draw before it. The first
    // draw has no predecessor, and the third changes the block, so both are ordinary draws even
    // though a clone was requested.
    for (auto [block, operation] : {std::pair(0, "DrawIndice"), {0, "DrawCloneIndice"}, {1, "DrawIndice"}}) {
        Draw({block}, true);
        EXPECT_EQ(device.draws.at(0).operation, operation);
    }
}

TEST(GeometryBlock, InterleavesElementsAndFillsMissingOnesWithZero) {
    const float positions[] = {1, 2, 3, 4, 5, 6}, normals[] = {7, 8, 9, 10, 11, 12};
    GeometryBlock block{.vertexCount = 2, .elements = {positions, normals}};
    std::array<float, 12> out;
    block.WriteStream(*device::GetPosNormalStreamAssignment(), 0, reinterpret_cast<std::byte *>(out.data()));
    EXPECT_THAT(out, ElementsAre(1, 2, 3, 7, 8, 9, 4, 5, 6, 10, 11, 12));
    // The output still holds the positions of the first run, so the zeros show that a missing
    // element is overwritten, not skipped.
    block.elements[0] = nullptr;
    block.WriteStream(*device::GetPosNormalStreamAssignment(), 0, reinterpret_cast<std::byte *>(out.data()));
    EXPECT_THAT(out, ElementsAre(0, 0, 0, 7, 8, 9, 0, 0, 0, 10, 11, 12));
}

TEST_F(VertexPoolTest, ASteadyFrameAllocatesNothing) {
    // Keeping records of calls and writes would itself allocate memory and spoil the count.
    device.recording = tests::recordsBufferWrites = false;
    std::vector<int32_t> ids(50);
    for (int32_t &id : ids) id = AddQuad(pool, vertices.data());
    IVertexPoolDynamic &dynamic = *managers->CreateDynamicVertexPool(1024, 60, "");
    IVertexFormat *formats[] = {&managers.GetColorFormat(true),
                                managers->GetVertexFormat({device::GetPosStreamAssignment(), true})};
    size_t before = 0;
    for (int frame = 0; frame < 4; ++frame) {
        // The count restarts in each frame and only the last one is checked, so the earlier frames
        // may still allocate while the containers grow.
        before = tests::heapCalls;
        managers.BeginFrame();
        device.BeginRender();
        // One block changes in each frame, so that the count also covers writing to a buffer.
        pool.LockVertices(7);
        // The formats alternate, which keeps neighbouring records from being merged. The 300
        // indices also need five buffers of 60, so switching buffers is covered too.
        for (int32_t id : ids) dynamic.AddDraw(4, 2, *formats[id % 2], PrimitiveType::TriangleList);
        IInstanceInfo *instances = InstanceInfoList::Instance().Acquire(true);
        instances->SetLayoutVariant(InstanceLayout::Transform);
        instances->AddStream(4, 48, 10);
        managers.CommitAll();
        pool.Draw({.indices = ids});
        pool.Draw({.indices = ids, .instances = instances});
        dynamic.Draw({.indices = ids});
        device.EndRender();
        // The pool's 50 adjacent blocks take one call, the instanced draw another, and the dynamic
        // records one each. The block numbers 0 to 49 also serve as record numbers.
        EXPECT_EQ(g_frameCounters.drawCalls, 52);
    }
    EXPECT_EQ(tests::heapCalls, before);
    // This switch is not a member of the fixture, so it has to be set back for the tests that
    // follow.
    tests::recordsBufferWrites = true;
}

} // namespace
} // namespace kivo::render
