#pragma once

#include "engine/math3d/Matrix.h"
#include "engine/world/scenefile/ISceneFiles.h"

#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

namespace kivo::world {

class ChunkGrid;
class Scene;
class SceneLoader;
struct SceneSettings;
struct TerrainRecord;

class SceneFiles final : public ISceneFiles {
public:
    explicit SceneFiles(Scene &scene);
    ~SceneFiles();

    // --- For the scene and its loader

    void StopStreaming();
    void MoveWithScene(const math3d::Vector3 &offset);
    int32_t TakeId() { return nextId_++; }
    // Terrain and chunks are in a grid, which can be moved, but not rotated or scaled. Logs an error if that is not the
    // case.
    static bool IsValidForGrid(const math3d::Matrix &placement, const char *path);
    // Call before a layer with settings is created. `land` is the position in the scene of the terrain or chunks that
    // the layer brings. For the first layer of a scene, this is also the position in the world, even if the scene has
    // been moved.
    void BeginLayer(const std::optional<math3d::Vector3> &land);
    // Applies everything except the terrain. If this is the only file of the scene, its settings replace everything
    // that an earlier file has left. If there are others, the layer still sets the light, the cameras, and the levels
    // of detail that it contains. `path` is only used for messages.
    void ApplySettings(const SceneSettings &settings, const char *path, const math3d::Matrix &placement, bool isLand);
    // The terrain is removed together with `layer`. Returns false if the terrain module is missing. If the terrain file
    // is refused, the terrain is empty, but this is not a failure.
    bool MakeTerrain(const TerrainRecord &record, int32_t layer);
    // Removes the terrain of an earlier file. If the new terrain cannot be used, logs that, keeps the old one, and
    // returns false.
    bool MakeRoomFor(const TerrainRecord &terrain);
    // Null if there is no chunked scene.
    const ChunkGrid *GetGrid() const;
    IStreamedTerrain *GetStreamedTerrain() const { return terrain_; }
    // Also null if the chunks of the terrain are not those of the chunked scene.
    IStreamedTerrain *GetLandTerrain() const;
    IStreamedNavigation *GetStreamedNavigation() const { return navigation_; }

    // --- ISceneFiles

    ISpaceNode *Load(SharedObject *data, int32_t *id, const math3d::Matrix *placement) override;
    ISpaceNode *LoadFile(const char *path, int32_t *id, const math3d::Matrix *placement) override;
    bool AddSceneFile(const char *path, int32_t *id, const math3d::Matrix *placement) override;
    void Unload(int32_t id) override;
    const char *GetSceneFileName(uint32_t index) const override;
    void SetContentPath(const char *path) override;
    const std::string &GetContentPath() const override { return contentPath_; }
    bool GetPresetCamera(const char *name, math3d::Matrix &out) const override;
    const math3d::Vector3 &GetOrigin() const override { return origin_; }

    int32_t AddViewer() override;
    bool RemoveViewer(int32_t viewer) override;
    void SetViewerPosition(int32_t viewer, const math3d::Vector3 &position) override;
    void GetViewerPosition(int32_t viewer, math3d::Vector3 &out) const override;
    void SetViewRange(int32_t viewer, float range, int32_t lod) override;
    float GetViewRange(int32_t viewer, int32_t lod) const override;
    void SetTerrainRange(int32_t viewer, float range) override;
    float GetTerrainRange(int32_t viewer) const override;

    void UpdateLoading() override;
    float GetLoadingProgress() const override;
    void SetCacheSize(int32_t size) override;
    int32_t GetCacheSize() const override { return cacheSize_; }
    void RefreshStreaming() override;
    bool GetChunkAt(const math3d::Vector3 &position, int32_t &x, int32_t &z) const override;
    bool IsChunkLoaded(int32_t x, int32_t z) const override;
    ISpaceNode *GetChunkNode(int32_t x, int32_t z, bool create) override;
    bool IsPositionLoaded(const math3d::Vector3 &position) override;
    void RefreshChunkModels() override;
    void RebuildDetourArea(const AABB &box) override;
    void SetStreamedTerrain(IStreamedTerrain *terrain) override;
    void SetStreamedNavigation(IStreamedNavigation *navigation) override;

private:
    void NeedLoader();
    bool HasNodes() const; // of files
    bool HasLayers() const;
    bool HasFiles() const; // including those that only have settings
    ISpaceNode &AddSettingsNode(const char *name, const math3d::Matrix &placement);
    void DropSettingsNodes(const char *name);
    void DropGround();
    void ApplyLodLevels(const SceneSettings &settings, bool replacesOthers);
    void ApplyDefaultSounds(const SceneSettings &settings);

    Scene &scene_;
    std::unique_ptr<SceneLoader> loader_; // null until something is streamed, or viewer 0 is used
    IStreamedTerrain *terrain_ = nullptr;
    IStreamedNavigation *navigation_ = nullptr;
    std::vector<std::string> paths_;
    std::string contentPath_;
    math3d::Vector3 origin_, landPlace_;               // landPlace_ is included in origin_
    math3d::Vector3 groundOrigin_;                     // that of the layer with the terrain
    std::map<uint32_t, math3d::Matrix> presetCameras_; // by the hash of the name
    std::set<std::string> lodLevels_;                  // names from files
    int32_t groundLayer_ = -1;                         // the layer that the terrain belongs to
    int32_t nextId_ = 0;
    int32_t cacheSize_ = 1;
};

} // namespace kivo::world
