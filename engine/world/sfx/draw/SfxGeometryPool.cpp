/*
 * Hands out room for effect vertices from one dynamic pool and fills in the indices itself, so
 * that callers only write vertices. GetVertexBlock checks the size, builds the pool if there is
 * none, reserves a draw and writes its indices. Release drops the pool, and the next block builds
 * it again.
 */
#include "engine/world/sfx/draw/SfxGeometryPool.h"

#include "engine/render/IRenderer.h"
#include "engine/render/geometry/IVertexPoolDynamic.h"

namespace kivo::world {

using common::g_interfaces;
using device::Semantic;

namespace {

constexpr uint32_t kBlockBytes = SfxGeometryPool::kMaxVertices * sizeof(SfxVertex);

// Vertex layout: a position, `colors` colors, and `uvs` texture coordinates.
device::SharedAssignment MakeLayout(uint32_t colors, uint32_t uvs) {
    using device::ComponentType;
    device::VertexElements elements;
    elements.Add({Semantic::Position, ComponentType::Float, 3, false, false});
    for (uint32_t i = 0; i < colors; ++i)
        elements.Add({Semantic(uint32_t(Semantic::Color0) + i), ComponentType::UByte, 4, true, true});
    // The fade layout has four pairs: texture coordinates, the point within the quad, and two
    // pairs that carry the four fade values.
    for (uint32_t i = 0; i < uvs; ++i)
        elements.Add({Semantic(uint32_t(Semantic::TexCoord0) + i), ComponentType::Float, 2, false, false});
    return std::make_shared<device::StreamAssignment>(elements);
}

// Indices count from the start of the block: with four vertices per shape, index 3 of shape 2
// becomes 2 * 4 + 3 = 11.
void WriteIndices(const SfxShape &shape, uint32_t count, uint16_t *out) {
    for (uint32_t i = 0; i < count; ++i)
        for (const uint32_t index : shape.indices) *out++ = uint16_t(i * shape.vertexCount + index);
}

} // namespace

SfxGeometryPool &SfxGeometryPool::Instance() {
    static auto &pool = *new SfxGeometryPool;
    return pool;
}

// Both limits apply: 8000 plain vertices hold 2000 quads, but a shape with many indices can reach
// kMaxIndices first. The shape needs at least one index, since the count is a divisor.
uint32_t SfxGeometryPool::GetMostShapes(const SfxShape &shape) {
    return std::min(kBlockBytes / shape.GetBytes(), kMaxIndices / uint32_t(shape.indices.size()));
}

void SfxGeometryPool::Build() {
    render::IRenderer &renderer = *g_interfaces.renderer;
    // The order must follow the values of SfxLayout, which index formats_.
    const device::SharedAssignment layouts[] = {device::GetPosColorTexStreamAssignment(), MakeLayout(2, 2),
                                                MakeLayout(1, 4)};
    for (size_t i = 0; i < std::size(layouts); ++i)
        formats_[i] = renderer.GetVertexFormat({.layout = layouts[i], .indexed = true});
    pool_.reset(renderer.CreateDynamicVertexPool(kBlockBytes, kMaxIndices, "SfxVertexPool-m_vert_pool"));

    constexpr SfxShape quad = SfxShape::Quad();
    quadIndices_.resize(GetMostShapes(quad) * quad.indices.size());
    WriteIndices(quad, GetMostShapes(quad), quadIndices_.data());
}

std::optional<SfxGeometryPool::Block> SfxGeometryPool::GetVertexBlock(const SfxShape &shape, uint32_t count) {
    if (count > GetMostShapes(shape)) return std::nullopt;
    if (!pool_) Build();
    const uint32_t indexCount = count * uint32_t(shape.indices.size());
    const int32_t record = pool_->AddDraw(count * shape.vertexCount, indexCount / 3, *formats_[size_t(shape.layout)],
                                          device::PrimitiveType::TriangleList);
    if (record < 0) return std::nullopt;
    // Compares the address of the table, not its contents. The indices of the first quads do not
    // depend on how many follow, so any smaller block can copy the front of the prepared list.
    if (shape.indices.data() == SfxShape::kQuadIndices)
        std::copy_n(quadIndices_.data(), indexCount, pool_->GetIndexPointer(record));
    else
        WriteIndices(shape, count, pool_->GetIndexPointer(record));
    return Block{record, {static_cast<std::byte *>(pool_->GetVertexPointer(record)), count * shape.GetBytes()}};
}

render::IVertexSource *SfxGeometryPool::GetSource() const { return pool_.get(); }
void SfxGeometryPool::Release() { pool_.reset(); }

} // namespace kivo::world
