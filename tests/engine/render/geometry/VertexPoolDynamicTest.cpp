/*
 * Checks the pool for geometry that is written anew each frame. AddDraw reserves vertices and
 * indices and returns a record number, the caller writes through the record's pointers, and Draw
 * takes a list of record numbers. Small capacities force records into further buffers, so the
 * tests can see that records keep their data and their addresses across such a change. Requests
 * that cannot be met return -1 or false and must leave the reserved space as it was.
 */
#include "tests/engine/render/geometry/GeometryFixture.h"

#include <cstring>

namespace kivo::render {
namespace {

constexpr auto kTriangles = PrimitiveType::TriangleList;

class DynamicPoolDraws : public DrawnGeometry {
protected:
    // Reserves four vertices and six indices and fills them at once. The indices count from the
    // record's own first vertex, so the same six values serve each quad wherever its vertices lie.
    int32_t AddQuad(IVertexPoolDynamic &pool, uint32_t cell, char letter) {
        const int32_t record = pool.AddDraw(4, 2, managers.GetColorFormat(true), kTriangles);
        std::ranges::copy(grid.Quad(cell, letter), static_cast<ColorVertex *>(pool.GetVertexPointer(record)));
        std::ranges::copy(kQuadIndices, pool.GetIndexPointer(record));
        return record;
    }
};
KIVO_WITH_AND_WITHOUT_DRAW_LIST(DynamicPoolDraws);

TEST_P(DynamicPoolDraws, EachFrameShowsItsOwnData) {
    // A vertex buffer has room for three quads, and an index buffer for two.
    IVertexPoolDynamic &pool = *managers->CreateDynamicVertexPool(200, 12, "");
    // Eight quads need three vertex buffers and four index buffers. The following frames use
    // fewer, none, and then eight again, so data left over from an earlier frame would show up in
    // the picture.
    for (std::string_view cells : {"rgbwycmr", "b", "", "gggggrrr", "wy"}) {
        // The last frame begins with a lost device, after which the pool has to work with new
        // buffers.
        if (cells == "wy") managers->OnDeviceLost();
        std::vector<int32_t> records;
        auto fill = [&] {
            for (uint32_t cell = 0; cell < cells.size(); ++cell) records.push_back(AddQuad(pool, cell, cells[cell]));
        };
        std::string expected(cells);
        // Cells without a quad must stay empty: "b" becomes "b... ....".
        expected.resize(8, '.');
        EXPECT_EQ(Show(fill, [&] { pool.Draw({.indices = records}); }), expected.insert(4, " "));
    }
}

TEST_P(DynamicPoolDraws, WithoutIndices) {
    // With no room for indices the pool still accepts records, but their index pointer is null and
    // they are drawn straight from their vertices.
    IVertexPoolDynamic &pool = *managers->CreateDynamicVertexPool(4096, 0, "");
    auto fill = [&] {
        for (uint32_t cell : {1, 4}) {
            const int32_t record = pool.AddDraw(4, 2, managers.GetColorFormat(false), PrimitiveType::TriangleFan);
            std::ranges::copy(grid.Quad(cell, 'c'), static_cast<ColorVertex *>(pool.GetVertexPointer(record)));
            EXPECT_EQ(pool.GetIndexPointer(record), nullptr);
        }
    };
    // Only the records 0 and 1 exist. Record 2 and -1 are skipped, and record 0 stays invisible
    // because it is not listed.
    const int32_t records[] = {1, 2, -1};
    EXPECT_EQ(Show(fill, [&] { pool.Draw({.indices = records}); }), ".... c...");
}

TEST_P(DynamicPoolDraws, DifferentIndicesCanShareVertices) {
    IVertexPoolDynamic &pool = *managers->CreateDynamicVertexPool(4096, 100, "");
    int32_t shared = -1;
    auto fill = [&] {
        AddQuad(pool, 0, 'w');
        const int32_t both = pool.AddDraw(8, 0, managers.GetColorFormat(true), kTriangles);
        const std::array quads{grid.Quad(2, 'r'), grid.Quad(3, 'g')};
        std::memcpy(pool.GetVertexPointer(both), quads.data(), sizeof quads);
        // The inner call makes a record that is never filled or drawn. The outer one shares from
        // it and must still reach the vertices of `both`, while getting four indices of its own
        // for the fan.
        shared = pool.AddDrawSharingVertices(pool.AddDrawSharingVertices(both, 1, kTriangles), 2,
                                             PrimitiveType::TriangleFan);
        // These indices count from the start of the shared vertices, not from the start of the
        // buffer, where the white quad lies. They select the second quad, the green one in cell 3.
        std::ranges::copy(std::array<uint16_t, 4>{4, 5, 6, 7}, pool.GetIndexPointer(shared));
    };
    EXPECT_EQ(Show(fill, [&] { pool.Draw({.indices = {&shared, 1}}); }), "...g ....");
}

TEST_P(DynamicPoolDraws, DrawsDataAddedAfterTheCommit) {
    IVertexPoolDynamic &pool = *managers->CreateDynamicVertexPool(4096, 100, "");
    int32_t early = -1;
    auto draw = [&] {
        // Each quad is added and drawn after the commit, so its data has to reach the device at
        // the draw itself. The early record is drawn last to show that the additions have not
        // disturbed it.
        for (uint32_t cell = 1; cell < 6; ++cell) {
            const int32_t late = AddQuad(pool, cell, 'b');
            pool.Draw({.indices = {&late, 1}});
        }
        pool.Draw({.indices = {&early, 1}});
    };
    for (int frame = 0; frame < 3; ++frame) EXPECT_EQ(Show([&] { early = AddQuad(pool, 0, 'r'); }, draw), "rbbb bb..");
}

using DynamicPoolTest = RecordedGeometry;

TEST_F(DynamicPoolTest, OnlyTheLastRecordCanGrow) {
    // The pool has room for ten vertices and four triangles in one buffer.
    IVertexPoolDynamic &pool = *managers->CreateDynamicVertexPool(160, 12, "");
    IVertexFormat &format = managers.GetColorFormat(true); // 16 bytes per vertex
    EXPECT_FALSE(pool.ExtendDraw(-1, 1, 0));
    pool.AddDraw(3, 1, format, kTriangles), pool.AddDraw(3, 1, format, kTriangles);
    // Record 0 cannot grow because record 1 follows it. Six vertices are in use, so five more
    // would make 11 of 10. Six indices are in use, so three more triangles would make 15 of 12.
    EXPECT_FALSE(pool.ExtendDraw(0, 3, 1));
    EXPECT_FALSE(pool.ExtendDraw(1, 5, 1));
    EXPECT_FALSE(pool.ExtendDraw(1, 3, 3));
    EXPECT_TRUE(pool.ExtendDraw(1, 3, 1));
    // After the successful extension nine vertices and nine indices are taken, and this record
    // fills the buffer exactly. Had a refused call kept any space, the record would not fit here
    // and the pointers below would differ.
    ASSERT_EQ(pool.AddDraw(1, 1, format, kTriangles), 2);
    EXPECT_EQ(pool.GetVertexPointer(2), static_cast<char *>(pool.GetVertexPointer(0)) + 9 * 16);
    EXPECT_EQ(pool.GetIndexPointer(2), pool.GetIndexPointer(0) + 9);
}

TEST_F(DynamicPoolTest, RefusesTooLargeRecordsAndKeepsItsMemory) {
    IVertexPoolDynamic &pool = *managers->CreateDynamicVertexPool(65536, 300, "");
    IVertexFormat &format = managers.GetColorFormat(true); // 16 bytes per vertex
    // One buffer holds 65536 / 16 = 4096 vertices and 100 triangles. This record takes 40000 bytes
    // of it.
    ASSERT_EQ(pool.AddDraw(2500, 1, format, kTriangles), 0);
    void *const first = pool.GetVertexPointer(0);

    EXPECT_EQ(pool.AddDraw(4097, 1, format, kTriangles), -1);
    // The product is 0x100000010, which becomes 16 when cut to 32 bits and would seem to fit. In
    // the same way three times 0x55555556 becomes 2. Sizes must be checked without such an
    // overflow.
    EXPECT_EQ(pool.AddDraw(0x10000001, 1, format, kTriangles), -1) << "16 bytes in 32 bits";
    EXPECT_EQ(pool.AddDraw(3, 101, format, kTriangles), -1);
    EXPECT_EQ(pool.AddDraw(3, 0x55555556, format, kTriangles), -1);
    EXPECT_EQ(pool.AddDrawSharingVertices(0, 101, kTriangles), -1);
    // Record 1 does not exist yet, because the refused calls have not used up a number.
    EXPECT_EQ(pool.AddDrawSharingVertices(1, 1, kTriangles), -1);
    EXPECT_EQ(pool.GetVertexPointer(1), nullptr);

    ASSERT_EQ(pool.AddDraw(1, 1, format, kTriangles), 1);
    EXPECT_EQ(pool.GetVertexPointer(1), static_cast<char *>(first) + 40000);
    // Two records of 40000 bytes do not fit in one buffer, so each of these starts another.
    // Pointers handed out earlier must survive this, since callers may still be writing through
    // them.
    for (int i = 0; i < 40; ++i) pool.AddDraw(2500, 100, format, kTriangles);
    EXPECT_EQ(pool.GetVertexPointer(0), first);

    const int32_t records[] = {1, 2};
    pool.Draw({.indices = records});
    EXPECT_EQ(Drawn(0).slots->GetSlot(0).offset, 40000u);
    // Record 2 starts a new buffer at 0, as only 25520 bytes were left after record 1.
    EXPECT_EQ(Drawn(1).slots->GetSlot(0).offset, 0u);
    EXPECT_NE(Drawn(0).slots->GetSlot(0).buffer, Drawn(1).slots->GetSlot(0).buffer);
}

} // namespace
} // namespace kivo::render
