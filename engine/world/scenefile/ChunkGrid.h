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
    // Of its node and its file: "3_-2", "l1_0_0".
    std::string GetName() const;
    // Of a chunk of level 0.
    static std::optional<ChunkId> ParseChunkName(std::string_view name);
};

// Which squares of a chunked scene have content, on its two levels. From the origin to a chunk's middle it is a
// multiple of its level's size.
class ChunkGrid {
public:
    static constexpr int32_t kReach = 160; // level 0 goes from -kReach to kReach - 1

    math3d::Vector3 origin; // in the world

    // From the element "SceneHeader". The coarse chunks are added to those that it has.
    void Read(const utils::XmlDoc &header);

    float GetSize(int32_t lod) const { return sizes_[lod != 0]; }
    // One below 1 is ignored.
    void SetSize(int32_t lod, float size);
    bool HasChunk(const ChunkId &chunk) const;
    void SetChunkFlag(const ChunkId &chunk, bool on);
    bool HasCoarseLevel() const { return !coarse_.empty(); }

    // Nothing for a place that is no number, or far beyond any chunk.
    std::optional<ChunkId> WorldToChunk(const math3d::Vector3 &position, int32_t lod) const;
    math3d::Vector3 GetCenter(const ChunkId &chunk) const;
    // Those that a viewer in that one needs: it first, then ring by ring, in each the rows before the columns.
    std::vector<ChunkId> ListAround(const ChunkId &center, float range) const;
    // The chunks that meet it stay for such a viewer.
    AABB GetKeptRegion(const ChunkId &center, float range) const;

private:
    int32_t CountRings(int32_t lod, float range) const;

    float sizes_[2] = {640, 1920};
    std::bitset<4 * kReach * kReach> fine_; // x runs fastest
    std::set<ChunkId> coarse_;
};

} // namespace kivo::world
