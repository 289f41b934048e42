#pragma once

#include "engine/common/memory/Held.h"
#include "engine/math3d/Forward.h"

#include <cstdint>
#include <map>
#include <span>

namespace kivo::device {
enum class PrimitiveType : uint32_t;
}
namespace kivo::render {
class IRenderer;
class IVertexFormat;
class IVertexPool;
class IVertexPoolDynamic;
} // namespace kivo::render

namespace kivo::world2d {

// The vertex pools that all 2D objects share. Each is created when it is first needed.
class VertexPoolMgr {
public:
    static constexpr uint32_t kMaxVertices = 65536; // per draw call
    static constexpr uint32_t kMaxIndices = 65536;

    struct DynamicPool {
        common::Held<render::IVertexPoolDynamic> pool;
        render::IVertexFormat *format = nullptr;
    };

    explicit VertexPoolMgr(render::IRenderer &renderer);
    ~VertexPoolMgr();

    // Returns a pool for positions. Triangles have indices, lines have none.
    const std::shared_ptr<render::IVertexPool> &GetStaticPool(device::PrimitiveType type);
    // Returns the pool for Vertex2D, with indices.
    const DynamicPool &GetDynamicPool();

private:
    render::IRenderer &renderer_;
    std::map<device::PrimitiveType, std::shared_ptr<render::IVertexPool>> staticPools_;
    DynamicPool dynamicPool_;
};

// The space for one shape in a static pool of the 2D world. It may outlive the pool, and then has no effect.
class PoolBlock {
public:
    // The arrays must outlive this object.
    PoolBlock(device::PrimitiveType type, std::span<const math3d::Vector3> vertices, uint32_t primitiveCount,
              const uint16_t *indices = nullptr);
    ~PoolBlock();
    PoolBlock(const PoolBlock &) = delete;

    // Call when the vertices have changed.
    void Upload() const;
    render::IVertexPool *GetPool() const { return pool_.lock().get(); }
    int32_t GetId() const { return id_; }

private:
    std::weak_ptr<render::IVertexPool> pool_;
    int32_t id_ = -1;
};

} // namespace kivo::world2d
