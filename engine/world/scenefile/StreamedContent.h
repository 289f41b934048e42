#pragma once

#include "engine/math3d/AABB.h"

#include <memory>
#include <optional>
#include <vector>

// What is streamed around a scene's viewers in addition to its files. Main thread only, unless stated otherwise.

namespace kivo::world {

class IStreamedContent {
public:
    // Returns a handle for the other two functions.
    virtual uint32_t AddViewer() = 0;
    virtual void RemoveViewer(uint32_t viewer) = 0;
    virtual void MoveViewer(uint32_t viewer, const math3d::Vector3 &position, float range) = 0;

protected:
    ~IStreamedContent() = default;
};

// Its chunks are those of the scene's ChunkGrid.
class IStreamedTerrain : public IStreamedContent {
public:
    virtual float GetProgress() const = 0; // 1 if nothing is being loaded
    virtual bool HasChunk(int32_t x, int32_t z) const = 0;
    // In world space. Returns nothing while the chunk is not loaded.
    virtual std::optional<AABB> GetChunkBox(int32_t x, int32_t z) const = 0;
    virtual void Refresh() = 0;
    // `origin` is that of the scene's files. The scene itself moves chunks that are already loaded.
    virtual void SetOrigin(const math3d::Vector3 &origin) = 0;

protected:
    ~IStreamedTerrain() = default;
};

class IStreamedNavigation : public IStreamedContent {
public:
    // The tiles of all navigation meshes in one region.
    class ISegment {
    public:
        virtual ~ISegment() = default;
        virtual void Build() = 0; // on the loader thread
        // Adds the tiles to the navigation. Also works if they have not been built.
        virtual void Merge() = 0;
    };

    virtual void Update() = 0;
    // Removes all tiles, because the next ones will have another origin.
    virtual void Clear() = 0;
    // The edge length of a tile, for each navigation mesh.
    virtual std::vector<float> GetTileSizes() const = 0;
    // The largest distance at which something beside a tile affects it, in any of the meshes.
    virtual float GetTileBorder() const = 0;
    // Collects the scene's triangles within `bounds`, and stores the current settings of the meshes.
    virtual std::unique_ptr<ISegment> CreateSegment(const AABB &bounds, const AABB &region, int32_t detourColor) = 0;

protected:
    ~IStreamedNavigation() = default;
};

} // namespace kivo::world
