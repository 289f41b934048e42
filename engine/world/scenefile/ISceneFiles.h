#pragma once

#include "engine/math3d/Forward.h"

#include <cstdint>
#include <string>

namespace kivo {
class SharedObject;
}

namespace kivo::world {

class ISpaceNode;
class IStreamedNavigation;
class IStreamedTerrain;

// The content of a scene that comes from files. Each file is a layer below the root node. It is either loaded at once,
// or streamed around viewers. The first layer also sets the scene's environment and other settings. Main thread only.
class ISceneFiles {
public:
    // --- Layers. `id` and `placement` may be null. If a function fails, it logs an error, and does not change the
    // scene or `id`

    // `data` is a loaded resource of type ResType::Scene.
    virtual ISpaceNode *Load(SharedObject *data, int32_t *id, const math3d::Matrix *placement) = 0;
    virtual ISpaceNode *LoadFile(const char *path, int32_t *id, const math3d::Matrix *placement) = 0;
    // Adds a file for streaming: either a file with bounds, or the header of a chunked scene. A new header replaces the
    // old one.
    virtual bool AddSceneFile(const char *path, int32_t *id, const math3d::Matrix *placement) = 0;
    // Removes everything that the layer has brought, including its terrain. What the first layer has set for the whole
    // scene stays until there is a new first layer.
    virtual void Unload(int32_t id) = 0;
    // Returns the path of a file that was ever added, even if it has been unloaded. Null if the index is out of range.
    virtual const char *GetSceneFileName(uint32_t index) const = 0;

    // The folder of the scene's additional files.
    virtual void SetContentPath(const char *path) = 0;
    virtual const std::string &GetContentPath() const = 0;
    virtual bool GetPresetCamera(const char *name, math3d::Matrix &out) const = 0;

    // The position in the world to which chunks, terrain, and navigation are relative. It moves with the scene.
    virtual const math3d::Vector3 &GetOrigin() const = 0;

    // --- Viewers. Viewer 0 is created together with the first streamed file, terrain, or navigation, or when a script
    // first sets its position or a range. Before that, there are no viewers, and the getters have no values

    virtual int32_t AddViewer() = 0; // -1 if it fails
    virtual bool RemoveViewer(int32_t viewer) = 0;
    virtual void SetViewerPosition(int32_t viewer, const math3d::Vector3 &position) = 0;
    virtual void GetViewerPosition(int32_t viewer, math3d::Vector3 &out) const = 0;
    // All viewers share the range of the coarse level, which is used for every `lod` except 0.
    virtual void SetViewRange(int32_t viewer, float range, int32_t lod) = 0;
    virtual float GetViewRange(int32_t viewer, int32_t lod) const = 0;
    virtual void SetTerrainRange(int32_t viewer, float range) = 0;
    virtual float GetTerrainRange(int32_t viewer) const = 0;

    // --- Streaming

    // Adds what the loader thread has finished to the scene, for about a millisecond. Called by the scene's update.
    virtual void UpdateLoading() = 0;
    virtual float GetLoadingProgress() const = 0; // 1 if nothing is being loaded
    // The number of nodes that are kept although no viewer needs them.
    virtual void SetCacheSize(int32_t size) = 0;
    virtual int32_t GetCacheSize() const = 0;
    // Drops all streamed nodes, and requests them again.
    virtual void RefreshStreaming() = 0;

    virtual bool GetChunkAt(const math3d::Vector3 &position, int32_t &x, int32_t &z) const = 0;
    // Whether the chunk has a file or a node.
    virtual bool IsChunkLoaded(int32_t x, int32_t z) const = 0;
    // With `create`, creates an empty node for a chunk that has neither.
    virtual ISpaceNode *GetChunkNode(int32_t x, int32_t z, bool create) = 0;
    // Also true while the chunk is being loaded, and always if there is no terrain. A cached chunk returns to the
    // scene.
    virtual bool IsPositionLoaded(const math3d::Vector3 &position) = 0;
    // Hides the parts of the coarse level whose chunks are loaded, and shows the others.
    virtual void RefreshChunkModels() = 0;
    // Does nothing unless the scene builds its navigation automatically.
    virtual void RebuildDetourArea(const AABB &box) = 0;

    // The object must exist until null is set. It is given all viewers that exist already.
    virtual void SetStreamedTerrain(IStreamedTerrain *terrain) = 0;
    virtual void SetStreamedNavigation(IStreamedNavigation *navigation) = 0;

protected:
    ~ISceneFiles() = default;
};

} // namespace kivo::world
