#pragma once

#include "engine/common/memory/Held.h"
#include "engine/world/sfx/draw/SfxVertex.h"

#include <optional>
#include <vector>

namespace kivo::render {
class IVertexFormat;
class IVertexPoolDynamic;
class IVertexSource;
} // namespace kivo::render

namespace kivo::world {

// The vertex buffers that all effects write to. Created on first use, and kept until the world stops. Main thread only.
class SfxGeometryPool {
public:
    static constexpr uint32_t kMaxVertices = 8000; // per block, in the plain layout
    static constexpr uint32_t kMaxIndices = 23994;

    // The vertices of one draw. Valid only in this frame.
    struct Block {
        int32_t record; // index of the draw in GetSource()
        std::span<std::byte> vertices;
    };

    static SfxGeometryPool &Instance();
    static uint32_t GetMostShapes(const SfxShape &shape);

    // Reserves room for `count` shapes and writes their indices. Nothing if there is no room, or if `count` is above
    // GetMostShapes().
    std::optional<Block> GetVertexBlock(const SfxShape &shape, uint32_t count);
    // Null before the first block.
    render::IVertexSource *GetSource() const;
    void Release();

private:
    void Build();

    common::Held<render::IVertexPoolDynamic> pool_;
    render::IVertexFormat *formats_[std::size(kSfxVertexSizes)] = {};
    std::vector<uint16_t> quadIndices_; // for a full block
};

} // namespace kivo::world
