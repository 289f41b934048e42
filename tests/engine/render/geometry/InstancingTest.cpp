/*
 * Checks instanced drawing from two sides: by the picture that instances give, and by the memory
 * blocks behind their streams. InstanceDraws moves one quad to other cells of the window with a
 * row of per-instance data, so a wrong offset, stride or count shows up as a wrong letter.
 * InstancingTest reads block sizes, offsets and counts directly. Instance data acquired with
 * `true` is taken anew in each frame, while data acquired with `false` stays with the caller, who
 * commits and releases it.
 */
#include "engine/render/geometry/InstanceInfo.h"
#include "tests/engine/render/geometry/GeometryFixture.h"

#include <cstring>

namespace kivo::render {
namespace {

using Row = std::array<float, 4>;

class InstanceDraws : public DrawnGeometry {
protected:
    InstanceDraws() {
        buffer.SetPrimitiveType(PrimitiveType::TriangleList);
        buffer.SetStream(0, MakeVertices(quad));
        buffer.SetIndexBuffer(MakeIndices(kQuadIndices));
    }

    // The first row of an instance is the offset of its cell from the top left. `color` is an expression that uses
    // `input`.
    void UseShader(const std::string &firstRow, const std::string &input, const std::string &color) {
        effect = gpu.Compile({"in vec3 position; in vec4 " + firstRow + "; in vec4 " + input + "; out vec4 color;" +
                                  "void main() { gl_Position = vec4(position + " + firstRow +
                                  ".xyz, 1); color = " + color + "; }",
                              kPixelShader});
    }
    // The quad starts in cell 0, so this is the way from there in units of the window: a column is
    // 0.5 wide and a row 1 high. Cell 6 is in column 2 and row 1, which gives {1, -1}.
    static Row MoveTo(uint32_t cell) { return {float(cell % 4) / 2, -float(cell / 4)}; }
    template <class Entry>
    static void AddStream(IInstanceInfo &info, uint32_t stream, const std::vector<Entry> &entries) {
        // The size of an entry becomes the stride of the stream, so its type has to match the
        // layout variant: 48 bytes for three rows, 80 for five, and 84 for five rows and an index.
        void *data = info.AddStream(stream, sizeof(Entry), uint32_t(entries.size()));
        std::memcpy(data, entries.data(), entries.size() * sizeof(Entry));
    }
    std::string ShowInstances(InstanceLayout variant, const std::function<void(IInstanceInfo &)> &fill) {
        IInstanceInfo *info = nullptr;
        auto acquire = [&] {
            // These 300 bytes are taken first, so that the tested stream does not simply start at
            // the beginning of a buffer.
            InstanceInfoList::Instance().Acquire(true)->AddStream(4, 100, 3); // used by another draw
            info = InstanceInfoList::Instance().Acquire(true);
            info->SetLayoutVariant(variant);
            fill(*info);
        };
        return Show(acquire, [&] { buffer.Draw({.ranges = {&range, 1}, .instances = info}); });
    }

    static constexpr Row kRed{1, 0, 0, 1}, kBlue{0, 0, 1, 1};
    const std::array<ColorVertex, 4> quad = grid.Quad(0, 'w');
    const DrawRange range{.primitiveCount = 2};
    IVertexBuffer &buffer = *managers->CreateVertexBuffer(&managers.GetColorFormat(true), "");
};
KIVO_WITH_AND_WITHOUT_DRAW_LIST(InstanceDraws);

TEST_P(InstanceDraws, SupportAllLayouts) {
    // The three rows of an instance arrive in texcoord5 to texcoord7: the first moves the quad,
    // the last colors it.
    UseShader("texcoord5", "texcoord7", "texcoord7");
    EXPECT_EQ(ShowInstances(InstanceLayout::Transform,
                            [](IInstanceInfo &info) {
                                AddStream<std::array<Row, 3>>(info, 4, {{MoveTo(1), {}, kRed}, {MoveTo(6), {}, kBlue}});
                            }),
              ".r.. ..b.");

    // Five rows run from texcoord3 to texcoord7. The three between offset and color stay zero.
    UseShader("texcoord3", "texcoord7", "texcoord7");
    EXPECT_EQ(
        ShowInstances(
            InstanceLayout::LightMapped,
            [](IInstanceInfo &info) {
                AddStream<std::array<Row, 5>>(info, 4, {{MoveTo(0), {}, {}, {}, kBlue}, {MoveTo(7), {}, {}, {}, kRed}});
            }),
        "b... ...r");

    struct Indexed {
        std::array<Row, 5> rows;
        int32_t index; // 16.16 fixed point
    };
    UseShader("texcoord3", "blendIndices", "vec4(blendIndices.x, 1, 0, 1)");
    EXPECT_EQ(ShowInstances(InstanceLayout::Indexed,
                            [](IInstanceInfo &info) {
                                // Index 0 gives the color (0, 1, 0), which is green. 1 << 16
                                // arrives as 1.0 and adds red, which makes yellow.
                                AddStream<Indexed>(info, 4, {{{MoveTo(2)}, 0}, {{MoveTo(4)}, 1 << 16}});
                            }),
              "..g. y...");

    // The color comes from a second stream, and its bytes reach the shader as 0 to 255, hence the
    // division.
    UseShader("texcoord4", "texcoord7", "texcoord7 / 255.");
    EXPECT_EQ(ShowInstances(InstanceLayout::Particle,
                            [](IInstanceInfo &info) {
                                AddStream<std::array<Row, 3>>(info, 4, {{MoveTo(3)}, {MoveTo(5)}, {MoveTo(0)}});
                                AddStream<uint32_t>(info, 5, {ToBytes('m'), ToBytes('c'), ToBytes('w')});
                                // Leaves out the third entry. Otherwise cell 0 would be white.
                                EXPECT_TRUE(info.SetInstanceCount(2));
                            }),
              "...m .c..");
}

TEST_P(InstanceDraws, CanBeAddedWhileTheFrameIsDrawn) {
    UseShader("texcoord5", "texcoord7", "texcoord7");
    const auto add = [](uint32_t cell, const Row &color) {
        IInstanceInfo *info = InstanceInfoList::Instance().Acquire(true);
        info->SetLayoutVariant(InstanceLayout::Transform);
        AddStream<std::array<Row, 3>>(*info, 4, {{MoveTo(cell), {}, color}});
        return info;
    };
    // Two frames with different cells for `early`, so that data left over from the first frame
    // would show in the second.
    for (const uint32_t cell : {1, 2}) {
        IInstanceInfo *early = nullptr;
        const auto draw = [&] {
            // `early` was added before the commit of the frame, the other two are added after it.
            // Both calls of `add` run before the first draw, and `early` is drawn between their
            // results.
            for (IInstanceInfo *info : {add(5, kBlue), early, add(7, kBlue)})
                buffer.Draw({.ranges = {&range, 1}, .instances = info});
        };
        EXPECT_EQ(Show([&] { early = add(cell, kRed); }, draw), cell == 1 ? ".r.. .b.b" : "..r. .b.b");
    }
}

TEST_P(InstanceDraws, InstancesOfTheCallerWorkWithPools) {
    const auto plain = effect;
    UseShader("texcoord5", "texcoord7", "texcoord7");
    IInstanceInfo *info = InstanceInfoList::Instance().Acquire(false);
    info->SetLayoutVariant(InstanceLayout::Transform);
    auto *rows = static_cast<Row *>(info->AddStream(4, 48, 2));
    std::ranges::copy(std::array<Row, 6>{MoveTo(1), {}, kRed, MoveTo(2), {}, kBlue}, rows);
    // The frame's own commit is not relied on here: the caller commits after each change of
    // `rows`, which stays writable for the next one.
    info->Commit();

    IVertexPool &pool =
        *managers->CreateVertexPool(&managers.GetColorFormat(true), PrimitiveType::TriangleList, {}, "");
    const auto below = grid.Quad(4, 'w');
    for (const auto *vertices : {&below, &quad}) {
        const int32_t block = pool.AddGeometry(4, 2);
        pool.SetStreamData(block, 0, vertices->data());
        pool.SetIndexData(block, kQuadIndices, 0);
        pool.Place(block, BlockWhole);
    }
    // Block 1 is the quad in cell 0, block 0 the one below it. `once` names one block for both
    // instances, giving cells 1 and 2. `forEach` names both blocks once per instance, giving cells
    // 1, 2, 5 and 6, still with two draw calls.
    const int32_t once[] = {1}, forEach[] = {1, 0, 1, 0};
    EXPECT_EQ(Show(pool, {.indices = once, .instances = info}), ".rb. ....");
    rows[2] = kBlue;
    info->Commit();
    EXPECT_EQ(Show(pool, {.indices = forEach, .instances = info}), ".bb. .bb.");
    EXPECT_EQ(g_frameCounters.drawCalls, 2);
    info->Release();

    // The pool still draws without instances: block 0 appears at its own place, cell 4.
    effect = plain;
    EXPECT_EQ(ShowBlocks(pool, {0}), ".... w...");
}

class InstancingTest : public RecordedGeometry {
protected:
    InstanceInfo &Acquire() { return *static_cast<InstanceInfo *>(list.Acquire(true)); }

    InstanceInfoList &list = InstanceInfoList::Instance();
    InstanceStreamPool &pool = InstanceStreamPool::Instance();
};

TEST_F(InstancingTest, AllocatesStreamsFromBlocksOfTwoSizes) {
    InstanceInfo &info = Acquire();
    // Two streams of 64000 bytes fit together into a block of 512 KB. The third needs 600000
    // bytes, which is more than such a block holds, so it gets one of 4 MB.
    ASSERT_TRUE(info.AddStream(4, 64, 1000) && info.AddStream(5, 64, 1000) && info.AddStream(6, 500, 1200));
    EXPECT_EQ(info.GetStreamOffset(5), 64000u);
    EXPECT_EQ(info.GetStreamBuffer(5), info.GetStreamBuffer(4));
    EXPECT_EQ(info.GetStreamBuffer(4)->GetImpl().GetSize(), 512u << 10);
    EXPECT_EQ(info.GetStreamBuffer(6)->GetImpl().GetSize(), 4u << 20);

    // Exactly 4 MB, as much as the large block has, is refused too.
    EXPECT_FALSE(info.AddStream(7, 4, 1 << 20));
    EXPECT_FALSE(info.AddStream(7, 1 << 16, 1 << 16)) << "0 in 32 bits";
    EXPECT_FALSE(info.AddStream(8, 4, 1));
    EXPECT_FALSE(info.SetInstanceCount(1001)) << "the shortest stream counts";
    EXPECT_EQ(info.GetInstanceCount(), 1000u);
}

TEST_F(InstancingTest, FreesUnusedBlocks) {
    auto frame = [&](int infos, uint32_t bytes) {
        managers.BeginFrame();
        for (int i = 0; i < infos; ++i) Acquire().AddStream(4, bytes, 1);
        managers.CommitAll();
    };
    // A block of 524288 bytes holds five streams of 100000 bytes, so 30 of them need six blocks.
    frame(30, 100000);
    EXPECT_EQ(pool.GetBlockCount(), 6u);
    frame(15, 1);
    frame(10, 1);
    EXPECT_EQ(pool.GetBlockCount(), 2u);
    // A frame that used 15 of the 30 entries did not shrink the list. The frame with 10 does, but
    // only when the next frame begins.
    EXPECT_EQ(list.GetSize(), 30u);
    frame(0, 0);
    EXPECT_EQ(list.GetSize(), 10u);
}

TEST_F(InstancingTest, RetriesAFailedBlock) {
    device.failingCreation = 1;
    InstanceInfo &info = Acquire();
    // The stream can be filled although its buffer could not be created. RecreateBuffers makes up
    // for the buffer later.
    EXPECT_TRUE(info.AddStream(4, 48, 1));
    EXPECT_TRUE(log.Has("Failed to create vertex buffer!"));
    pool.CommitAll();
    EXPECT_TRUE(pool.RecreateBuffers());
    EXPECT_TRUE(info.GetStreamBuffer(4));
}

TEST_F(InstancingTest, InstancesNeedIndices) {
    InstanceInfo &info = Acquire();
    info.SetLayoutVariant(InstanceLayout::Transform);
    info.AddStream(4, 48, 1);
    const DrawRange range{.primitiveCount = 1};
    managers->CreateVertexBuffer(&managers.GetColorFormat(false), "")
        ->Draw({.ranges = {&range, 1}, .instances = &info});
    // The vertex format has no indices, so the draw with instances is dropped before it reaches
    // the device.
    EXPECT_TRUE(device.draws.empty());
}

} // namespace
} // namespace kivo::render
