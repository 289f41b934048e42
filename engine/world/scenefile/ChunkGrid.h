#pragma once

#include "engine/math3d/AABB.h"

#include <bitset>
#include <optional>
#include <set>
#include <string>
#include <vector>

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::world {

struct ChunkId {
    int32_t x = 0, z = 0;
    int32_t lod = 0; // 1 is the coarse level

    auto operator<=>(const ChunkId &) const = default;
    // The name of the chunk's node and file, such as "3_-2" or "l1_0_0".
    std::string GetName() const;
    // Only for chunks of level 0.
    static std::optional<ChunkId> ParseChunkName(std::string_view name);
};

// Which chunks of a scene have content, on both levels. The center of a chunk is at `origin`, plus x and z multiplied
// by the size of its level.
class ChunkGrid {
public:
    static constexpr int32_t kReach = 160; // level 0 goes from -kReach to kReach - 1

    math3d::Vector3 origin; // in the world

    // Reads the element "SceneHeader". The coarse chunks are added to the existing ones.
    void Read(const utils::XmlDoc &header);

    float GetSize(int32_t lod) const { return sizes_[lod != 0]; }
    // Sizes below 1 are ignored.
    void SetSize(int32_t lod, float size);
    bool HasChunk(const ChunkId &chunk) const;
    void SetChunkFlag(const ChunkId &chunk, bool on);
    bool HasCoarseLevel() const { return !coarse_.empty(); }

    // Returns nothing if the position is not finite, or far outside of the grid.
    std::optional<ChunkId> WorldToChunk(const math3d::Vector3 &position, int32_t lod) const;
    math3d::Vector3 GetCenter(const ChunkId &chunk) const;
    // Returns the chunks that a viewer in `center` needs: first `center` itself, and then ring by ring. In each ring,
    // the rows come before the columns.
    std::vector<ChunkId> ListAround(const ChunkId &center, float range) const;
    // All chunks that intersect this region stay for a viewer in `center`.
    AABB GetKeptRegion(const ChunkId &center, float range) const;

private:
    int32_t CountRings(int32_t lod, float range) const;

    float sizes_[2] = {640, 1920};
    std::bitset<4 * kReach * kReach> fine_; // x changes fastest
    std::set<ChunkId> coarse_;
};

} // namespace kivo::world
