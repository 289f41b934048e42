#pragma once

#include "engine/math3d/AABB.h"

#include <memory>
#include <optional>
#include <vector>

// What streams around a scene's viewers beside its files. Main thread, unless it says otherwise.

namespace kivo::world {

class IStreamedContent {
public:
    // Gives a handle for the other two.
    virtual uint32_t AddViewer() = 0;
    virtual void RemoveViewer(uint32_t viewer) = 0;
    virtual void MoveViewer(uint32_t viewer, const math3d::Vector3 &position, float range) = 0;

protected:
    ~IStreamedContent() = default;
};

// Its chunks are those of the scene's grid.
class IStreamedTerrain : public IStreamedContent {
public:
    virtual float GetProgress() const = 0; // 1 when nothing is on its way
    virtual bool HasChunk(int32_t x, int32_t z) const = 0;
    // In the world; nothing while the chunk is not loaded.
    virtual std::optional<AABB> GetChunkBox(int32_t x, int32_t z) const = 0;
    virtual void Refresh() = 0;
    // That of the scene's files. The chunks that are there are moved by the scene.
    virtual void SetOrigin(const math3d::Vector3 &origin) = 0;

protected:
    ~IStreamedTerrain() = default;
};

class IStreamedNavigation : public IStreamedContent {
public:
    // The tiles of all its meshes in one region.
    class ISegment {
    public:
        virtual ~ISegment() = default;
        virtual void Build() = 0; // on the loader thread
        // Into the navigation; also when it has not been built.
        virtual void Merge() = 0;
    };

    virtual void Update() = 0;
    // Takes all tiles away, for the next ones count from another origin.
    virtual void Clear() = 0;
    // The edge of a tile in each of its meshes.
    virtual std::vector<float> GetTileSizes() const = 0;
    // What lies at most so far beside a tile bears on it, in any of the meshes.
    virtual float GetTileBorder() const = 0;
    // Gathers the scene's triangles within the bounds, and notes the meshes as they are set up now.
    virtual std::unique_ptr<ISegment> CreateSegment(const AABB &bounds, const AABB &region, int32_t detourColor) = 0;

protected:
    ~IStreamedNavigation() = default;
};

} // namespace kivo::world
