#pragma once

#include "engine/detour/mesh/Places.h"

#include <DetourNavMesh.h>

#include <memory>
#include <optional>
#include <span>
#include <string>

namespace kivo::detour {

// One tile in the library's own layout, on its way into a mesh. The library trusts every count and index in it, so
// there is no other way to one than through the check. Any thread.
class TileData {
public:
    // A copy of the bytes; nothing, with an error line that names the source, when they are refused.
    static std::optional<TileData> Check(std::span<const uint8_t> bytes, const std::string &source);
    // The same from a .tile file's bytes.
    static std::optional<TileData> FromFile(std::span<const uint8_t> bytes, const std::string &path);
    static std::string ToFile(const dtMeshTile &tile);

    const dtMeshHeader &GetHeader() const { return *reinterpret_cast<const dtMeshHeader *>(bytes_.get()); }
    Cell GetCell() const { return {GetHeader().x, GetHeader().y}; }
    // Around the corners of its polygons.
    const Vector3 &GetMin() const { return min_; }
    const Vector3 &GetMax() const { return max_; }

    // Its cell by `cells` and its places by `offset`, which is sound; nothing unless the cell changes.
    void Shift(Cell cells, const Vector3 &offset);
    // The mesh owns the bytes if it takes them. `wanted` is 0, or the reference that it had in a file.
    dtTileRef MoveInto(dtNavMesh &mesh, dtTileRef wanted);

private:
    struct Free {
        void operator()(uint8_t *bytes) const { dtFree(bytes); }
    };

    TileData() = default;

    std::unique_ptr<uint8_t[], Free> bytes_;
    int size_ = 0;
    Vector3 min_, max_;
};

// "3_-2_0.tile"
std::string GetTileFileName(Cell cell, int layer = 0);

} // namespace kivo::detour
