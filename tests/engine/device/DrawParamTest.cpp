/*
 * Checks how vertex layouts are described and how draw parameters bind buffers to them. Elements
 * are packed words collected in a list, and a StreamAssignment gives each element a stream and an
 * offset. BufferSlots takes its strides from such an assignment, and the draw parameters hold the
 * slots together with an index buffer. The DrawParams tests share a fixture with a recording
 * device and two buffers.
 */
#include "engine/common/Hash.h"
#include "engine/rm/KVResource.h"
#include "engine/rm/ResourceManager.h"
#include "tests/support/device/RecordingDevice.h"

#include <gtest/gtest.h>

namespace kivo::device {
namespace {

std::vector<std::pair<int, int>> GetLocations(const StreamAssignment &layout) {
    std::vector<std::pair<int, int>> places; // stream, offset
    for (uint32_t i = 0; i < layout.GetElements().GetCount(); ++i)
        places.emplace_back(layout.GetAssign(i).stream, layout.GetAssign(i).offset);
    return places;
}

TEST(VertexElement, FitsIntoSixteenBits) {
    EXPECT_EQ(VertexElement(Semantic::Position, ComponentType::Float, 7, false, false).Word(), 0x0800);
    VertexElement color(Semantic::Color0, ComponentType::UByte, 4, true, true);
    EXPECT_EQ(color.Word(), 0x3883);
    EXPECT_EQ(color.GetSemantic(), Semantic::Color0);
    EXPECT_EQ(color.GetSize(), 4u);
    EXPECT_EQ(VertexElement(Semantic::Normal, ComponentType::Short, 3, true, false).GetSize(), 6u);
    EXPECT_STREQ(GetSemanticName(Semantic::TexCoord7), "TEXCOORD7");
}

TEST(VertexElements, ContainEachSemanticOnce) {
    VertexElement position(Semantic::Position, ComponentType::Float, 3, false, false);
    VertexElement tex(Semantic::TexCoord0, ComponentType::Float, 2, false, false);
    VertexElements elements, other;
    EXPECT_TRUE(elements.Add(position));
    EXPECT_TRUE(elements.Add(tex));
    EXPECT_FALSE(elements.Add(tex));
    EXPECT_EQ(elements.GetCount(), 2u);
    EXPECT_EQ(elements.Find(Semantic::TexCoord0), 1);
    EXPECT_EQ(elements.Find(Semantic::Normal), -1);
    other.Add(tex);
    other.Add(position);
    // Both lists hold the same two elements, but their order counts for equality and for the hash.
    EXPECT_NE(elements, other);
    EXPECT_NE(elements.GetHash(), other.GetHash());
}

TEST(StreamAssignment, PlacesElementsInSequence) {
    SharedAssignment layout = GetPosColorTexStreamAssignment();
    EXPECT_EQ(layout, GetPosColorTexStreamAssignment());
    EXPECT_EQ(layout->GetVertexSize(), 24u);
    // Position takes 12 bytes and the colour 4, so the offsets are 0, 12 and 16, and the 8 bytes
    // of texture coordinates end at the stride of 24.
    EXPECT_EQ(GetLocations(*layout), (std::vector<std::pair<int, int>>{{0, 0}, {0, 12}, {0, 16}}));
    EXPECT_EQ(layout->GetStream(0).stride, 24u);
    EXPECT_EQ(layout->GetUsedStreamCount(), 1u);
}

TEST(StreamAssignment, MovesElementsToOtherStreams) {
    StreamAssignment layout(GetPosNormalColorTexStreamAssignment()->GetElements());
    const uint32_t hash = layout.GetLayoutHash();
    EXPECT_TRUE(layout.SetStream(1, 1));
    // The normal starts its new stream at offset 0, and the rest of stream 0 closes the gap of 12
    // bytes: the colour moves from 24 to 12.
    EXPECT_EQ(GetLocations(layout), (std::vector<std::pair<int, int>>{{0, 0}, {1, 0}, {0, 12}, {0, 16}}));
    EXPECT_EQ(layout.GetStream(0).stride, 24u);
    EXPECT_NE(layout.GetLayoutHash(), hash);
    EXPECT_EQ(layout.MoveElements(0, 3, 1), 3u);
    // The normal was in stream 1 already and keeps offset 0, though it counts among the 3.
    // Position and colour are appended after it at 12 and 24.
    EXPECT_EQ(GetLocations(layout), (std::vector<std::pair<int, int>>{{1, 12}, {1, 0}, {1, 24}, {0, 0}}));
    // A count past the end is cut to the elements that are left, here 2.
    EXPECT_EQ(layout.MoveElements(2, 0xFFFFFFFF, 2), 2u);
    EXPECT_EQ(GetLocations(layout), (std::vector<std::pair<int, int>>{{1, 12}, {1, 0}, {2, 0}, {2, 4}}));
    EXPECT_EQ(layout.GetUsedStreamCount(), 2u);
    EXPECT_FALSE(layout.SetStream(1, 8));
    EXPECT_FALSE(layout.SetStream(4, 0));
    EXPECT_EQ(layout.MoveElements(0, 1, 8), 0u);
}

// Shader caches and vertex formats use these hashes, so the values must never change.
TEST(StreamAssignment, HashNeverChanges) {
    // POSITION 3 floats at stream 0, offset 0: the element is 0x2600.
    const uint8_t element[] = {0x26, 0x00};
    const uint32_t elementHash = common::HashBytes(element, 2);
    uint8_t bytes[8] = {};
    // Stores the hash lowest byte first on any machine. The shift is by 8 * i, since the product
    // binds tighter, and the first four bytes stay zero.
    for (int i = 0; i < 4; ++i) bytes[4 + i] = uint8_t(elementHash >> 8 * i);
    EXPECT_EQ(GetPosStreamAssignment()->GetElements().GetHash(), elementHash);
    EXPECT_EQ(GetPosStreamAssignment()->GetLayoutHash(), common::HashBytes(bytes, 8));
}

TEST(BufferSlots, MatchTheLayout) {
    BufferSlots slots(*GetPosNormalColorTexSplitStreamAssignment());
    EXPECT_EQ(slots.GetUsedCount(), 4u);
    const uint32_t strides[] = {12, 12, 4, 8, 0};
    for (uint32_t stream = 0; stream < 5; ++stream) EXPECT_EQ(slots.GetSlot(stream).stride, strides[stream]);
    EXPECT_FALSE(slots.SetBuffer(4, nullptr));
}

TEST(PrimitiveType, DeterminesTheNumberOfVertices) {
    // For 10 primitives, one, two or three separate vertices each give 10, 20 and 30, a connected
    // line needs 10 + 1, and connected triangles need 10 + 2.
    const uint32_t counts[] = {10, 20, 11, 30, 12, 12};
    for (uint32_t type = 0; type < 6; ++type)
        EXPECT_EQ(GetPrimitiveVertexCount(PrimitiveType(type), 10), counts[type]) << type;
    EXPECT_EQ(GetPrimitiveVertexCount(PrimitiveType(9), 10), 10u);
}

class DrawParams : public testing::Test {
protected:
    // Declared first, so that the device exists before the buffers are created and outlives these
    // members.
    tests::RecordingDevice device;
    std::shared_ptr<rm::KVResource> vertices = Create(rm::VertexBufferDesc{100});
    std::shared_ptr<rm::KVResource> indices = Create(rm::IndexBufferDesc{.size = 12});

    static std::shared_ptr<rm::KVResource> Create(const rm::ResourceDesc &desc) {
        return rm::ResourceManager::Instance().CreateResource(desc);
    }
    std::shared_ptr<DrawIndiceParam> MakeParam() {
        auto param = std::make_shared<DrawIndiceParam>();
        param->slots = std::make_shared<BufferSlots>(*GetPosStreamAssignment());
        param->slots->SetBuffer(0, vertices, 4);
        param->indexBuffer = indices;
        param->startIndex = 3;
        param->modelName = "tree.model";
        return param;
    }
};

TEST_F(DrawParams, CountVerticesAfterTheirOffset) {
    const BufferSlots slots = *MakeParam()->slots;
    // The buffer has 100 bytes, the offset is 4 and the stride 12: (100 - 4) / 12 = 8. The second
    // argument below replaces the size: (28 - 4) / 12 = 2.
    EXPECT_EQ(slots.GetVertexCount(0), 8u);
    EXPECT_EQ(slots.GetVertexCount(0, 28), 2u);
    EXPECT_EQ(slots.GetVertexCount(0, 4), 0u);
    EXPECT_EQ(slots.GetVertexCount(1), 0u);
}

TEST_F(DrawParams, ClonesHaveTheirOwnSlots) {
    auto param = MakeParam();
    auto clone = std::static_pointer_cast<DrawIndiceParam>(param->Clone());
    EXPECT_EQ(clone->GetTypeId(), DrawIndiceParam::kTypeId);
    EXPECT_EQ(clone->startIndex, 3u);
    EXPECT_EQ(clone->modelName, param->modelName);
    // Slots are copied, but the buffers in them are shared. Emptying a slot of the clone leaves
    // the original bound.
    clone->slots->SetBuffer(0, nullptr);
    EXPECT_EQ(param->slots->GetSlot(0).buffer, vertices);
    param->Reset();
    EXPECT_EQ(param->slots->GetSlot(0).buffer, nullptr);
    EXPECT_EQ(param->indexBuffer, nullptr);
    EXPECT_EQ(clone->indexBuffer, indices);
}

TEST_F(DrawParams, ConvertToMoreSpecificTypes) {
    auto param = MakeParam();
    // The cast picks the conversion from the base type, which takes over the index buffer but not
    // the model name.
    DrawIndiceParam copy(static_cast<const DrawVerticeParam &>(*param));
    EXPECT_EQ(copy.indexBuffer, indices);
    EXPECT_TRUE(copy.modelName.Empty());
    DrawIndiceInstanceParam instanced(*param);
    EXPECT_EQ(instanced.startIndex, 3u);
    EXPECT_EQ(instanced.modelName, param->modelName);
    EXPECT_EQ(instanced.instanceCount, 0u);
    void *base = nullptr;
    EXPECT_TRUE(instanced.QueryInterface(DrawIndiceParam::kTypeId, &base));
}

TEST_F(DrawParams, PrepareCommitsTheirBuffers) {
    auto param = MakeParam();
    // Prepare commits the vertex and index buffers and keeps their back end objects in the
    // parameter.
    param->Prepare();
    EXPECT_EQ(param->slots->GetSlot(0).impl, vertices->GetVertexBufferImpl());
    EXPECT_EQ(param->indexImpl, indices->GetIndexBufferImpl());
    EXPECT_EQ(vertices->GetState(), rm::ResourceState::Committed);
    EXPECT_EQ(indices->GetState(), rm::ResourceState::Committed);
}

} // namespace
} // namespace kivo::device
