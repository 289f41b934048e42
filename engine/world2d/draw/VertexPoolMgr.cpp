#include "engine/world2d/draw/VertexPoolMgr.h"

#include "engine/render/IRenderer.h"
#include "engine/render/geometry/IVertexPool.h"
#include "engine/render/geometry/IVertexPoolDynamic.h"
#include "engine/world2d/World2D.h"
#include "engine/world2d/draw/Vertex2D.h"

namespace kivo::world2d {

using device::PrimitiveType;

VertexPoolMgr::VertexPoolMgr(render::IRenderer &renderer) : renderer_(renderer) {}

VertexPoolMgr::~VertexPoolMgr() = default;

const std::shared_ptr<render::IVertexPool> &VertexPoolMgr::GetStaticPool(PrimitiveType type) {
    constexpr uint32_t kUsages[] = {6}, kSegmentSize = 4096;
    std::shared_ptr<render::IVertexPool> &pool = staticPools_[type];
    if (pool) return pool;
    render::IVertexFormat *format =
        renderer_.GetVertexFormat({device::GetPosStreamAssignment(), type == PrimitiveType::TriangleList, kUsages});
    return pool = common::Held<render::IVertexPool>(
               renderer_.CreateVertexPool(format, type, kSegmentSize, kSegmentSize, "VertexPoolMgr - m_static_map"));
}

const VertexPoolMgr::DynamicPool &VertexPoolMgr::GetDynamicPool() {
    if (dynamicPool_.pool) return dynamicPool_;
    dynamicPool_.format = renderer_.GetVertexFormat({device::GetPosColorTexStreamAssignment(), true});
    dynamicPool_.pool.reset(renderer_.CreateDynamicVertexPool(kMaxVertices * sizeof(Vertex2D), kMaxIndices,
                                                              "VertexPoolMgr - m_dynamic_map"));
    return dynamicPool_;
}

PoolBlock::PoolBlock(PrimitiveType type, std::span<const math3d::Vector3> vertices, uint32_t primitiveCount,
                     const uint16_t *indices) {
    if (!World2D::Instance().IsOpen()) return;
    pool_ = World2D::Instance().GetVertexPools().GetStaticPool(type);
    render::IVertexPool &pool = *GetPool();
    id_ = pool.AddGeometry(uint32_t(vertices.size()), primitiveCount);
    pool.SetStreamData(id_, 0, vertices.data());
    if (indices) pool.SetIndexData(id_, indices, 0);
    pool.Place(id_, indices ? render::BlockWhole : render::BlockVertices);
}

PoolBlock::~PoolBlock() {
    if (render::IVertexPool *pool = GetPool()) pool->RemoveGeometry(id_);
}

void PoolBlock::Upload() const {
    if (render::IVertexPool *pool = GetPool()) pool->LockStream(id_, 0);
}

} // namespace kivo::world2d
