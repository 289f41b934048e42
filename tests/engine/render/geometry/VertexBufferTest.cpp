/*
 * Checks vertex formats, the vertex buffers drawn with them, and the memory counters and report of
 * the manager that creates both. Formats and buffers come from the fixture's `managers` object. A
 * buffer is then given a primitive type, streams and, where used, indices, and Draw takes ranges
 * over that data. Tests on the recording fixture look at the draw calls and log messages that
 * reach the device and log. Tests on the drawing fixture compare a picture, written as one letter
 * per grid cell with a dot for an empty one.
 */
#include "engine/render/geometry/VertexFormat.h"
#include "engine/utils/profiling/PerfSystem.h"
#include "engine/utils/xml/XmlDoc.h"
#include "tests/engine/render/geometry/GeometryFixture.h"

namespace kivo::render {
namespace {

using device::ComponentType;
using device::Semantic;
using device::StreamAssignment;

using VertexFormatTest = RecordedGeometry;
using VertexBufferTest = RecordedGeometry;
using VertexBufferDraws = DrawnGeometry;
KIVO_WITH_AND_WITHOUT_DRAW_LIST(VertexBufferDraws);

// Formats are compared by content, so a caller may compare pointers to find out whether two
// formats are the same.
TEST_F(VertexFormatTest, EqualDescriptionsShareOneFormat) {
    const device::SharedAssignment layout = device::GetPosNormalStreamAssignment();
    IVertexFormat *format = managers->GetVertexFormat({layout});
    // The layout is a copy at another address and the user parameters differ from the default, yet
    // the same format comes back. The parameters count only when userMemory is set, as the pair
    // {1, 2} and {1, 3} below shows.
    EXPECT_EQ(managers->GetVertexFormat({.layout = std::make_shared<StreamAssignment>(*layout), .userParams = {1, 2}}),
              format);
    EXPECT_NE(managers->GetVertexFormat({layout, true}), format);
    EXPECT_NE(managers->GetVertexFormat({device::GetPosNormalSplitStreamAssignment()}), format);
    EXPECT_NE(managers->GetVertexFormat({.userMemory = true, .userParams = {1, 2}}),
              managers->GetVertexFormat({.userMemory = true, .userParams = {1, 3}}));
    EXPECT_EQ(managers->GetVertexFormat({}), nullptr);

    // A position of three floats takes 12 bytes, so the normal starts at 12 and the stride is 24.
    // An element that the layout lacks reports the offset 0xffff, and a stream that it lacks
    // reports a stride of 0, so neither query needs a check beforehand.
    EXPECT_EQ(format->GetElement(1).offset, 12u);
    EXPECT_EQ(format->GetElement(2).offset, 0xffffu);
    EXPECT_EQ(format->GetStreamStride(0), 24u);
    EXPECT_EQ(format->GetStreamStride(8), 0u);
    // These instance layouts have no declaration, so a caller has to test the result before using
    // it.
    for (uint32_t variant : {4, 6, 7, 9}) EXPECT_FALSE(format->GetDeclaration(InstanceLayout(variant)));
}

TEST_F(VertexFormatTest, InstancingKeepsTheVertexLayout) {
    // The vertices use this semantic themselves, so the instance stream has to leave out its own
    // row for it. That leaves four rows of 16 bytes, a stride of 64.
    const auto taken = Semantic(15);
    device::VertexElements elements;
    for (Semantic semantic : {Semantic::Position, Semantic::Normal, taken})
        elements.Add({semantic, ComponentType::Float, 3, false, false});
    auto base = std::make_shared<StreamAssignment>(elements);
    // Offsets are given in the order of these calls: element 2 gets offset 0 in stream 1, and
    // element 1 follows at 12. A format that rebuilt the layout in element order would swap the
    // two, and the comparison of the assignments below would fail.
    base->SetStream(2, 1);
    base->SetStream(1, 1); // its offset is after that of an element which is listed later
    VertexFormat format({base, true});
    ASSERT_TRUE(format.GetDeclaration(InstanceLayout::LightMapped));

    const StreamAssignment &layout = format.GetLayout(InstanceLayout::LightMapped);
    for (uint32_t element = 0; element < 3; ++element) EXPECT_EQ(layout.GetAssign(element), base->GetAssign(element));
    EXPECT_EQ(layout.GetStream(4).stride, 4 * 16u) << "without the row that the vertices have";
    // Only the added stream advances per instance. The vertex streams must keep advancing per
    // vertex, or every vertex of a mesh would read the same data.
    EXPECT_TRUE(layout.GetStream(4).instanceData);
    EXPECT_FALSE(layout.GetStream(1).instanceData);
}

TEST_F(VertexFormatTest, OnlyColorsAndTexCoordsUseTheUsageIndex) {
    EXPECT_EQ(SemanticFromUsage(5, 7), Semantic::TexCoord7);
    EXPECT_EQ(SemanticFromUsage(10, 1), Semantic::Color1);
    // The index 1 is ignored here, because this usage has a single semantic. An unknown usage is
    // not an error for the caller: it falls back to Position and leaves a message in the log.
    EXPECT_EQ(SemanticFromUsage(2, 1), Semantic::BlendIndices);
    EXPECT_EQ(SemanticFromUsage(4, 0), Semantic::Position);
    EXPECT_TRUE(log.Has("Unknown Vertex Usage Element!"));
}

TEST_P(VertexBufferDraws, SupportOffsetsWithoutIndices) {
    const std::array cells{grid.Triangles(0, 'w'), grid.Triangles(1, 'r'), grid.Triangles(2, 'g'),
                           grid.Triangles(7, 'b')};
    IVertexBuffer &buffer = *managers->CreateVertexBuffer(&managers.GetColorFormat(false), "");
    buffer.SetPrimitiveType(PrimitiveType::TriangleList);
    // The last argument is an offset in bytes, here the size of one cell's six vertices, so vertex
    // 0 of the buffer is the first one of the red cell. The second range starts at vertex 12,
    // which is vertex 18 of the array and belongs to the blue cell. If the offset were ignored,
    // the white and green cells would show instead.
    ASSERT_TRUE(buffer.SetStream(0, MakeVertices(cells), sizeof cells[0]));
    const DrawRange ranges[] = {{.firstVertex = 0, .primitiveCount = 2}, {.firstVertex = 12, .primitiveCount = 2}};
    EXPECT_EQ(Show(buffer, {.ranges = ranges}), ".r.. ...b");
    // The ranges cover vertices 0 to 5 and 12 to 17. The gap between them keeps them from being
    // merged, so two calls draw two triangles each.
    EXPECT_EQ(g_frameCounters.drawCalls, 2);
    EXPECT_EQ(g_frameCounters.primitives, 4);
}

TEST_P(VertexBufferDraws, SupportIndicesAndTwoStreams) {
    // The assignment is shared with other users, so the test changes a copy. Moving element 1, the
    // color, to stream 1 leaves the position alone in stream 0.
    auto layout = std::make_shared<StreamAssignment>(*device::GetPosColorStreamAssignment());
    layout->SetStream(1, 1);
    std::vector<std::array<float, 3>> positions;
    std::vector<uint32_t> colors;
    for (const auto &quad : {grid.Quad(0, 'r'), grid.Quad(5, 'g'), grid.Quad(3, 'b')})
        for (const ColorVertex &vertex : quad) {
            positions.push_back({vertex.x, vertex.y, vertex.z});
            colors.push_back(vertex.color);
        }
    IVertexBuffer &buffer = *managers->CreateVertexBuffer({layout, true}, "");
    buffer.SetPrimitiveType(PrimitiveType::TriangleList);
    // The caller names an element and the buffer finds its stream, so the position goes to stream
    // 0 and the color to stream 1. The layout has no normal and no stream 2, and the two calls for
    // those return false.
    EXPECT_TRUE(buffer.SetStreamBySemantic(Semantic::Position, MakeVertices(positions)));
    EXPECT_TRUE(buffer.SetStreamBySemantic(Semantic::Color0, MakeVertices(colors)));
    EXPECT_FALSE(buffer.SetStreamBySemantic(Semantic::Normal, nullptr));
    EXPECT_FALSE(buffer.SetStream(2, nullptr));
    // The last six indices point to vertices 4 to 7, the green quad in cell 5. With the base
    // vertex 4 of the second range they reach vertices 8 to 11, the blue quad in cell 3. Merging
    // the ranges because their indices are adjacent would lose that base and show green.
    buffer.SetIndexBuffer(MakeIndices(std::vector<uint16_t>{0, 1, 3, 3, 1, 2, 4, 5, 7, 7, 5, 6}));

    // The second range begins where the first one ends, but it uses other vertices.
    const DrawRange ranges[] = {{.primitiveCount = 2}, {.primitiveCount = 2, .startIndex = 6, .baseVertex = 4}};
    EXPECT_EQ(Show(buffer, {.ranges = ranges}), "r..b ....");
}

TEST_F(VertexBufferTest, MergesAdjacentRanges) {
    IVertexBuffer &buffer = *managers->CreateVertexBuffer(&managers.GetColorFormat(true), "");
    buffer.SetIndexBuffer(MakeIndices(kQuadIndices));
    // Draws two ranges and an empty third one, and returns the number of device calls. The empty
    // range must add no call. The records of the last run stay in the device for the checks at the
    // end.
    auto draw = [&](PrimitiveType type, uint32_t secondStart) {
        device.draws.clear();
        buffer.SetPrimitiveType(type);
        const DrawRange ranges[] = {{20, 10, 5, 0}, {4, 5, 8, secondStart}, {.primitiveCount = 0, .startIndex = 99}};
        const common::SharedString model("oak");
        buffer.Draw({.ranges = ranges, .modelName = &model});
        return device.draws.size();
    };
    // Ten triangles of a list use 30 indices, so a start at 33 leaves a gap and prevents merging.
    // Ten triangles of a strip end at index 12, but joining two strips would add triangles between
    // them. Ten lines end at index 20, so 30 is not adjacent.
    EXPECT_EQ(draw(PrimitiveType::TriangleList, 33), 2u);
    EXPECT_EQ(draw(PrimitiveType::TriangleStrip, 12), 2u);
    EXPECT_EQ(draw(PrimitiveType::LineList, 30), 2u);
    ASSERT_EQ(draw(PrimitiveType::TriangleList, 30), 1u);
    // The merged call has 10 + 5 primitives. Its vertices must cover both ranges, 20 to 24 and 4
    // to 11, so it starts at 4 and spans 21 vertices up to 24, including the unused ones between.
    EXPECT_EQ(Drawn(0).primitiveCount, 15u);
    EXPECT_EQ(Drawn(0).minIndex, 4u);
    EXPECT_EQ(Drawn(0).vertexCount, 21u);
    // The local string has been destroyed by now, so the recorded draw cannot depend on the
    // pointer that was passed.
    EXPECT_EQ(Drawn(0).modelName.View(), "oak");
}

// Both cases are refused when drawing, not when the buffer is set up: creation still returns a
// buffer, and Draw then returns without reaching the device.
TEST_F(VertexBufferTest, RefusesUserMemoryAndMissingFormats) {
    IVertexBuffer &buffer = *managers->CreateVertexBuffer({.userMemory = true}, "");
    EXPECT_TRUE(log.Has("m_usermem_enable is deprecated"));
    const DrawRange range{.primitiveCount = 1};
    buffer.Draw({.ranges = {&range, 1}});
    EXPECT_TRUE(log.Has("Draw From User Memory Is Deprecated"));
    buffer.SetVertexFormat(nullptr);
    buffer.Draw({.ranges = {&range, 1}});
    EXPECT_TRUE(device.draws.empty());
}

TEST_F(VertexBufferTest, CountersAndReportContainDeviceBuffers) {
    // Two buffers use this resource, and its 2048 bytes must be counted once in the total although
    // the report lists both buffers.
    const auto shared = MakeVertices(std::vector<std::byte>(2048));
    auto makeBuffer = [&](const char *name, const std::shared_ptr<rm::KVResource> &vertices) {
        IVertexBuffer *buffer = managers->CreateVertexBuffer(&managers.GetColorFormat(true), name);
        buffer->SetStream(0, vertices);
        buffer->SetIndexBuffer(MakeIndices(kQuadIndices));
        return buffer;
    };
    IVertexBuffer *drawn = makeBuffer("drawn", shared);
    makeBuffer("twin", shared);
    makeBuffer("idle", MakeVertices(std::vector<std::byte>(1024)));
    // A released buffer must vanish from the total and the report. Its odd size of 999 bytes would
    // be noticed in the sum.
    makeBuffer("gone", MakeVertices(std::vector<std::byte>(999)))->Release();
    IVertexPool *pool = managers->CreateVertexPool({device::GetPosNormalSplitStreamAssignment()},
                                                   PrimitiveType::PointList, {.vertices = 256}, "pool");
    // 300 vertices do not fit in the initial 256, so the segment has room for 512. At 24 bytes per
    // vertex in two streams, that is 6 kB per stream.
    pool->Place(pool->AddGeometry(300, 300), BlockVertices);
    IVertexPoolDynamic *dynamic = managers->CreateDynamicVertexPool(4096, 0, "dynamic");

    managers.BeginFrame();
    // Each record takes 200 * 16 = 3200 bytes. Two do not fit in 4096, so the pool needs a second
    // buffer, which makes 8 kB.
    for (int i = 0; i < 2; ++i) dynamic->AddDraw(200, 200, managers.GetColorFormat(false), PrimitiveType::PointList);
    const DrawRange range{.primitiveCount = 1};
    drawn->Draw({.ranges = {&range, 1}});
    utils::PerfSystem &profiler = utils::PerfSystem::Instance();
    profiler.BeginFrame();
    // The profiler is attached only after the draw, so the use of memory in this frame has to be
    // gathered without it and passed on during the two calls below. It is detached again before
    // the report is written.
    common::g_interfaces.perfSystem = &profiler;
    managers->CommitAll();
    managers->UpdateStats();
    common::g_interfaces.perfSystem = nullptr;

    constexpr double total = 2048 + 1024 + 512 * 24 + 2 * 4096;
    // Only the buffer that was drawn counts as used in this frame, whereas the total also holds
    // idle memory.
    EXPECT_EQ(profiler.GetCounter("FrameVRam_Vertex")->GetValue().first, 2048);
    EXPECT_EQ(profiler.GetCounter("FrameVRam_Index")->GetValue().first, sizeof kQuadIndices);
    EXPECT_EQ(profiler.GetCounter("VRam_VertexPool")->GetValue().first, total);
    EXPECT_TRUE(profiler.FindTimer("VertexCommit"));

    utils::XmlDoc doc;
    doc.CreateRoot("report");
    managers->WriteReport(doc);
    const utils::XmlDoc report = doc.FindChild("VertexInfomation");
    auto get = [](const utils::XmlDoc &element, const char *name) {
        std::string text;
        element->GetAttributeString("", name, text, "");
        return text;
    };
    // The value has been through text, so the comparison allows 1e-5 MB, about ten bytes.
    EXPECT_NEAR(std::stod(get(report, "TotalSize(MB)")), total / 1024 / 1024, 1e-5);
    EXPECT_EQ(std::stod(get(report.GetChild("DynamicVertexPool", 0), "size(kB)")), 8);
    const utils::XmlDoc segment = report.GetChild("VertexPool", 0);
    // The three attributes are joined to check them at once: the id "pool", two streams and two
    // elements.
    EXPECT_EQ(get(segment, "id") + get(segment, "stream_count") + get(segment, "elm_count"), "pool22");
    EXPECT_EQ(std::stod(get(segment.FindChild("Stream 1"), "size(kB)")), 6);
    // Buffers are listed in the order of creation, so "idle" follows "drawn" and "twin", and there
    // is no entry for the released one.
    EXPECT_EQ(get(report.GetChild("VertexBuffer", 2), "id"), "idle");
    EXPECT_EQ(std::stod(get(report.GetChild("VertexBuffer", 2), "size(kB)")), 1);
    EXPECT_FALSE(report.GetChild("VertexBuffer", 3));
}

} // namespace
} // namespace kivo::render
