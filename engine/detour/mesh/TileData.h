#pragma once

#include "engine/detour/mesh/TileCells.h"

#include <DetourNavMesh.h>

#include <memory>
#include <optional>
#include <span>
#include <string>

namespace kivo::detour {

// A tile in the format of the Detour library, before it is added to a mesh. The library trusts every count and index in
// it, so all tiles have to pass Check. Any thread.
class TileData {
public:
    // Copies the bytes. If they are invalid, logs an error that names the source, and returns nothing.
    static std::optional<TileData> Check(std::span<const uint8_t> bytes, const std::string &source);
    // The same for the bytes of a .tile file.
    static std::optional<TileData> FromFile(std::span<const uint8_t> bytes, const std::string &path);
    static std::string ToFile(const dtMeshTile &tile);

    const dtMeshHeader &GetHeader() const { return *reinterpret_cast<const dtMeshHeader *>(bytes_.get()); }
    Cell GetCell() const { return {GetHeader().x, GetHeader().y}; }
    // Bounds of its polygons.
    const Vector3 &GetMin() const { return min_; }
    const Vector3 &GetMax() const { return max_; }

    // Moves the tile by `cells`, and its positions by `offset`, which must be valid. Does nothing if `cells` is 0.
    void Shift(Cell cells, const Vector3 &offset);
    // Adds the tile to the mesh, which then owns the bytes, and returns its reference. Returns 0 if the mesh does not
    // accept the tile. `wanted` is 0, or the reference that the tile had in a file.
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
