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

// Chunk (column, row) is centred on (column, 0, row) times the chunk's edge.
struct ChunkId {
    int32_t column = 0, row = 0;

    bool operator==(const ChunkId &) const = default;
};

// The ends belong to it.
struct ChunkRange {
    int32_t columnBegin, columnEnd, rowBegin, rowEnd;

    bool operator==(const ChunkRange &) const = default;
};

// The ground of one scene: a grid of chunks, which stream in around viewers and are the objects that it manages.
// The scene owns it. Queries see the active chunks only, at full detail and without their holes. A `place` is the
// world's (x, z). Main thread only.
class ITerrain : public world::IObjectMgr {
public:
    static constexpr const char *kChunkTypeName = "TerrainChunk";

    class IntersectCallback {
    public:
        // Three corners in the world, clockwise from above, and the user mask of each. False ends this chunk's walk;
        // the other chunks still come.
        virtual bool OnTriangle(const float vertices[9], const uint32_t userData[3]) = 0;

    protected:
        ~IntersectCallback() = default;
    };

    // The ground as it was at one moment. Any thread may ask it, whatever becomes of the terrain.
    class IGround {
    public:
        virtual ~IGround() = default;
        // Every triangle whose own box meets this one.
        virtual void AABBCast(const AABB &box, IntersectCallback &callback) const = 0;
    };

    // --- The grid

    virtual float GetUnitSize() const = 0;     // the edge of a cell
    virtual int GetChunkDimension() const = 0; // cells along the edge of a chunk
    virtual ChunkId InWhichChunk(const math3d::Vector2 &place) const = 0;
    // Whether it has a file, loaded or not.
    virtual bool IsChunkPresent(ChunkId chunk) const = 0;
    // Around the present chunks, and around the active ones.
    virtual std::optional<ChunkRange> GetRange() const = 0;
    virtual std::optional<ChunkRange> GetViewRange() const = 0;

    // Its levels of detail follow the scene's active camera: with each update, and for a view of another camera here.
    virtual void SelectLevels() = 0;

    // --- Queries. Outputs may be null, and are only written on success

    // Hot.
    virtual bool GetHeight(const math3d::Vector2 &place, float *height, math3d::Vector3 *normal = nullptr,
                           uint32_t *userData = nullptr) const = 0;
    virtual bool GetWaterHeight(const math3d::Vector2 &place, float *height) const = 0;
    // The nearest hit from above. `t` is a fraction of the segment's vector, below 1.
    virtual bool HitByRay(const math3d::Line3 &segment, float *t) const = 0;
    // Only downwards; `t` is negative from below the surface.
    virtual bool HitWaterByRay(const math3d::Line3 &segment, float *t) const = 0;
    // The file of the layer that shows most where the segment meets the ground, or null.
    virtual const char *PickTexture(const math3d::Line3 &segment, bool *belowWater) const = 0;
    // Its places count from a point of the world: from the terrain's own origin they are exact, however far that lies.
    virtual std::unique_ptr<const IGround> TakeGround(const math3d::Vector3 &origin) const = 0;
    virtual void AABBCast(const AABB &box, IntersectCallback &callback) const = 0;
    // (dimension + 1)² of them, row by row; empty unless the chunk is active.
    virtual std::span<const float> GetChunkHeights(ChunkId chunk) const = 0;

    // --- Streaming. Viewer 0 is always there; an unknown one is logged

    virtual int AddViewer() = 0;
    virtual bool RemoveViewer(int viewer) = 0;
    virtual void SetViewerPosition(int viewer, const math3d::Vector2 &place) = 0;
    virtual bool SetViewerDistance(int viewer, float distance) = 0;
    virtual float GetViewerDistance(int viewer) const = 0;
    virtual float GetLoadingProgress() const = 0; // 1 when nothing is on its way
    // Destroys the active and the cached chunks. Those on their way still come.
    virtual void UnloadAll() = 0;

    // --- Drawing. These also reach the chunks that come later

    virtual void SetVisible(bool visible) = 0;
    // Adds them to its own, or replaces their values.
    virtual void SetMacros(std::span<const world::SceneMacro> macros) = 0;
    // Slots 0 to 3, for the ground's effect. A file that does not load empties the slot.
    virtual void SetTexture(int slot, const char *path) = 0;
    // Where a level, 0 to 9, ends. Another one is ignored, and reads -1.
    virtual void SetLodDistance(uint32_t level, float distance) = 0;
    virtual float GetLodDistance(uint32_t level) const = 0;

    // --- Only kept

    // Two switches of the terrain's file. Shadow maps take A for "the chunks cast shadows".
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
