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

// The content that one scene has from files, each a layer below its root: loaded at once, or streamed around viewers.
// The first layer also gives the scene its environment and settings. Main thread only.
class ISceneFiles {
public:
    // --- Layers. `id` and `placement` may be null. What fails is logged, and leaves the scene and `id` as they were

    // Of a loaded resource of the type ResType::Scene.
    virtual ISpaceNode *Load(SharedObject *data, int32_t *id, const math3d::Matrix *placement) = 0;
    virtual ISpaceNode *LoadFile(const char *path, int32_t *id, const math3d::Matrix *placement) = 0;
    // To be streamed: a file with bounds, or the header of a chunked scene, which takes the place of another.
    virtual bool AddSceneFile(const char *path, int32_t *id, const math3d::Matrix *placement) = 0;
    // With all that it has brought, its terrain too. What the first layer has set for the whole scene stays until the
    // next first one comes.
    virtual void Unload(int32_t id) = 0;
    // Of all that ever came; null behind the last.
    virtual const char *GetSceneFileName(uint32_t index) const = 0;

    // The folder of the side files.
    virtual void SetContentPath(const char *path) = 0;
    virtual const std::string &GetContentPath() const = 0;
    virtual bool GetPresetCamera(const char *name, math3d::Matrix &out) const = 0;

    // The world's place from which chunks, terrain and navigation count. It moves with the scene.
    virtual const math3d::Vector3 &GetOrigin() const = 0;

    // --- Viewers. Number 0 comes with the first streamed file, terrain or navigation, or with what is first set for
    // it. Until then there are no others, and nothing to ask for

    virtual int32_t AddViewer() = 0; // or -1
    virtual bool RemoveViewer(int32_t viewer) = 0;
    virtual void SetViewerPosition(int32_t viewer, const math3d::Vector3 &position) = 0;
    virtual void GetViewerPosition(int32_t viewer, math3d::Vector3 &out) const = 0;
    // All viewers share the range of the coarse level, which is any but 0.
    virtual void SetViewRange(int32_t viewer, float range, int32_t lod) = 0;
    virtual float GetViewRange(int32_t viewer, int32_t lod) const = 0;
    virtual void SetTerrainRange(int32_t viewer, float range) = 0;
    virtual float GetTerrainRange(int32_t viewer) const = 0;

    // --- Streaming

    // Takes in what the loader thread has finished, for a millisecond or so. The scene's update calls it.
    virtual void UpdateLoading() = 0;
    virtual float GetLoadingProgress() const = 0; // 1 when nothing is on its way
    // How many of the nodes that no viewer needs are kept.
    virtual void SetCacheSize(int32_t size) = 0;
    virtual int32_t GetCacheSize() const = 0;
    // Drops all streamed nodes, and asks for them anew.
    virtual void RefreshStreaming() = 0;

    virtual bool GetChunkAt(const math3d::Vector3 &position, int32_t &x, int32_t &z) const = 0;
    // Whether the chunk has a file or a node.
    virtual bool IsChunkLoaded(int32_t x, int32_t z) const = 0;
    // With `create`, an empty one is made for a chunk that has neither.
    virtual ISpaceNode *GetChunkNode(int32_t x, int32_t z, bool create) = 0;
    // Also while the chunk is on its way, and always without a terrain. A cached chunk comes back.
    virtual bool IsPositionLoaded(const math3d::Vector3 &position) = 0;
    // Hides the parts of the coarse level whose chunks are there, and shows the others.
    virtual void RefreshChunkModels() = 0;
    // While the scene builds its navigation by itself.
    virtual void RebuildDetourArea(const AABB &box) = 0;

    // Borrowed until they are set to null. Each is told of the viewers that there are already.
    virtual void SetStreamedTerrain(IStreamedTerrain *terrain) = 0;
    virtual void SetStreamedNavigation(IStreamedNavigation *navigation) = 0;

protected:
    ~ISceneFiles() = default;
};

} // namespace kivo::world
