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
    // Ground and chunks lie in a grid, which stands anywhere but cannot be turned or scaled. Logs that.
    static bool CanBearLand(const math3d::Matrix &placement, const char *path);
    // To be called before a layer that gives settings is made, with the place in the scene of the land that it brings.
    // The scene's first one stands there in the world too, however far the scene has been moved.
    void BeginLayer(const std::optional<math3d::Vector3> &land);
    // All but the terrain. Those of a scene's only file take the place of all that a file before it has left; beside
    // others, a layer still has the light, the cameras and the levels of detail that it names. The path is for
    // messages.
    void ApplySettings(const SceneSettings &settings, const char *path, const math3d::Matrix &placement, bool isLand);
    // It goes with that layer. False without its module. A terrain whose file is refused is an empty one, and fails
    // nothing.
    bool MakeTerrain(const TerrainRecord &record, int32_t layer);
    // Takes the terrain of an earlier file away, unless nothing better can be made of this one: that is logged.
    bool MakeRoomFor(const TerrainRecord &terrain);
    // Null without a streamed land.
    const ChunkGrid *GetGrid() const;
    IStreamedTerrain *GetStreamedTerrain() const { return terrain_; }
    // Null also when the chunks of the ground are not those of the streamed land.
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
    bool HasFiles() const; // also such as have only given their settings
    ISpaceNode &AddSettingsNode(const char *name, const math3d::Matrix &placement);
    void DropSettingsNodes(const char *name);
    void DropGround();
    void ApplyLodLevels(const SceneSettings &settings, bool dropsOthers);
    void ApplyDefaultSounds(const SceneSettings &settings);

    Scene &scene_;
    std::unique_ptr<SceneLoader> loader_; // from the first thing on that streams
    IStreamedTerrain *terrain_ = nullptr;
    IStreamedNavigation *navigation_ = nullptr;
    std::vector<std::string> paths_;
    std::string contentPath_;
    math3d::Vector3 origin_, landPlace_;               // the one holds the other
    math3d::Vector3 groundOrigin_;                     // of the layer that has brought the terrain
    std::map<uint32_t, math3d::Matrix> presetCameras_; // by the hash of the name
    std::set<std::string> lodLevels_;                  // that files have named
    int32_t groundLayer_ = -1;                         // whose terrain the scene has
    int32_t nextId_ = 0;
    int32_t cacheSize_ = 1;
};

} // namespace kivo::world
