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

// Where all effects write the vertices of a frame. It is built at its first use and lasts until the world stops. Main
// thread only. Hot.
class SfxGeometryPool {
public:
    static constexpr uint32_t kMostVertices = 8000; // of the plain layout, in one block
    static constexpr uint32_t kMostIndices = 23994;

    // One draw. It is gone with the frame.
    struct Block {
        int32_t record; // of the source
        std::span<std::byte> vertices;
    };

    static SfxGeometryPool &Instance();
    static uint32_t GetMostShapes(const SfxShape &shape);

    // Room for so many shapes, whose indices are written. Nothing for more than GetMostShapes.
    std::optional<Block> GetVertexBlock(const SfxShape &shape, uint32_t count);
    // Null before the first block.
    render::IVertexSource *GetSource() const;
    void Release();

private:
    void Build();

    common::Held<render::IVertexPoolDynamic> pool_;
    render::IVertexFormat *formats_[std::size(kSfxVertexSizes)] = {};
    std::vector<uint16_t> quadIndices_; // of a full block
};

} // namespace kivo::world
