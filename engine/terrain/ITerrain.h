#pragma once

#include "engine/math3d/Forward.h"
#include "engine/script/ScriptLink.h"
#include "engine/world/objects/IObjectMgr.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <span>

namespace kivo::world {
struct SceneMacro;
}

namespace kivo::terrain {

// The center of chunk (column, row) is at (column, 0, row) times the size of a chunk.
struct ChunkId {
    int32_t column = 0, row = 0;

    bool operator==(const ChunkId &) const = default;
};

// The ends are included.
struct ChunkRange {
    int32_t columnBegin, columnEnd, rowBegin, rowEnd;

    bool operator==(const ChunkRange &) const = default;
};

// The terrain of one scene: a grid of chunks, which are loaded around viewers. The chunks are the objects of this
// manager. The scene owns the terrain. Queries only see the active chunks, at full detail and as if they had no holes.
// A `place` is x and z in world space. Main thread only.
class ITerrain : public world::IObjectMgr {
public:
    static constexpr const char *kChunkTypeName = "TerrainChunk";

    class IntersectCallback {
    public:
        // Gets the three corners in world space, clockwise from above, and the user mask of each. If it returns false,
        // the rest of this chunk is skipped, but not the other chunks.
        virtual bool OnTriangle(const float vertices[9], const uint32_t userData[3]) = 0;

    protected:
        ~IntersectCallback() = default;
    };

    // A snapshot of the ground. Thread-safe, and valid even without the terrain.
    class IGround {
    public:
        virtual ~IGround() = default;
        // Finds each triangle whose bounding box overlaps this one.
        virtual void AABBCast(const AABB &box, IntersectCallback &callback) const = 0;
    };

    // --- The grid

    virtual float GetUnitSize() const = 0;     // the edge of a cell
    virtual int GetChunkDimension() const = 0; // cells along the edge of a chunk
    virtual ChunkId InWhichChunk(const math3d::Vector2 &position) const = 0;
    // Whether the chunk has a file, loaded or not.
    virtual bool IsChunkPresent(ChunkId chunk) const = 0;
    // The range of the chunks that have a file, and of the active ones.
    virtual std::optional<ChunkRange> GetRange() const = 0;
    virtual std::optional<ChunkRange> GetViewRange() const = 0;

    // Chooses the levels of detail for the scene's active camera. Update does the same, so call this only for a view of
    // another camera.
    virtual void SelectLevels() = 0;

    // --- Queries. Outputs may be null, and are only written on success

    // Hot path.
    virtual bool GetHeight(const math3d::Vector2 &position, float *height, math3d::Vector3 *normal = nullptr,
                           uint32_t *userData = nullptr) const = 0;
    virtual bool GetWaterHeight(const math3d::Vector2 &position, float *height) const = 0;
    // Finds the nearest hit from above. `t` is a fraction of the segment's vector, below 1.
    virtual bool HitByRay(const math3d::Line3 &segment, float *t) const = 0;
    // Only for rays that go down. `t` is negative if the ray starts below the surface.
    virtual bool HitWaterByRay(const math3d::Line3 &segment, float *t) const = 0;
    // Returns the texture file of the most visible layer where the segment hits the ground, or null.
    virtual const char *PickTexture(const math3d::Line3 &segment, bool *belowWater) const = 0;
    // The snapshot's positions are relative to `origin`. Relative to the terrain's own origin they are exact, however
    // far away that is.
    virtual std::unique_ptr<const IGround> TakeGround(const math3d::Vector3 &origin) const = 0;
    virtual void AABBCast(const AABB &box, IntersectCallback &callback) const = 0;
    // Returns (dimension + 1)² heights, row by row, or none if the chunk is not active.
    virtual std::span<const float> GetChunkHeights(ChunkId chunk) const = 0;

    // --- Streaming. Viewer 0 always exists. An invalid viewer is logged

    virtual int AddViewer() = 0;
    virtual bool RemoveViewer(int viewer) = 0;
    virtual void SetViewerPosition(int viewer, const math3d::Vector2 &position) = 0;
    virtual bool SetViewerDistance(int viewer, float distance) = 0;
    virtual float GetViewerDistance(int viewer) const = 0;
    virtual float GetLoadingProgress() const = 0; // 1 if nothing is being loaded
    // Destroys the active and the cached chunks, but does not cancel loads.
    virtual void UnloadAll() = 0;

    // --- Drawing. These also apply to chunks that are loaded later

    virtual void SetVisible(bool visible) = 0;
    // Adds macros, or replaces the values of existing ones.
    virtual void SetMacros(std::span<const world::SceneMacro> macros) = 0;
    // `slot` is 0 to 3 and belongs to the ground's effect. If the file does not load, the slot becomes empty.
    virtual void SetTexture(int slot, const char *path) = 0;
    // The distance at which a level from 0 to 9 ends. Other levels are ignored, and return -1.
    virtual void SetLodDistance(uint32_t level, float distance) = 0;
    virtual float GetLodDistance(uint32_t level) const = 0;

    // --- Values that are only stored

    // Two switches from the terrain's file. If A is on, the chunks cast shadows in shadow maps.
    virtual void SetFlagA(bool on) = 0;
    virtual bool GetFlagA() const = 0;
    virtual void SetFlagB(bool on) = 0;
    virtual bool GetFlagB() const = 0;
    virtual void SetUserPair(int first, int second) = 0;
    virtual void GetUserPair(int &first, int &second) const = 0;
    // Ignored unless 0 <= low < high.
    virtual void SetValueRange(float low, float high) = 0;

    virtual python::ScriptLink &GetScriptLink() = 0;
};

} // namespace kivo::terrain
