#pragma once

#include "engine/world/scenefile/SceneTasks.h"
#include "engine/world/scenefile/StreamedNodes.h"

namespace kivo::world {

class SceneFiles;

// Decides what a scene streams: the chunks around the viewers, and the scene files whose boxes are near a viewer. The
// two are independent of each other. For the functions, see ISceneFiles. Main thread only.
class SceneLoader {
public:
    SceneLoader(Scene &scene, SceneFiles &files);
    ~SceneLoader();

    bool AddSceneFile(const std::string &path, int32_t *id, const math3d::Matrix &placement);
    void RemoveSceneFile(int32_t id);
    const std::optional<int32_t> &GetLand() const { return header_; } // id of the layer
    bool HasLand() const { return bool(header_); }
    // True if there are files with nodes, even if none of those is loaded.
    bool HasLayers() const { return HasLand() || !sceneFiles_.empty(); }
    // Also true if there are only files with settings.
    bool HasFiles() const { return HasLayers() || !environmentFiles_.empty(); }

    int32_t AddViewer();
    bool RemoveViewer(int32_t id);
    void UpdateViewer(int32_t id, const math3d::Vector3 &position);
    void GetViewerPosition(int32_t id, math3d::Vector3 &out);
    void SetViewRange(int32_t id, float range, int32_t lod);
    float GetViewRange(int32_t id, int32_t lod);
    void SetTerrainRange(int32_t id, float range);
    float GetTerrainRange(int32_t id);
    // Requests everything that the viewers need, as if they had just arrived.
    void RefreshViewers();
    // Also moves the viewers, so that nothing is loaded or dropped.
    void MoveWithScene(const math3d::Vector3 &offset);
    // Takes over the new origin of the files. Call before there are any chunks.
    void OnOriginChanged();
    // Call when the scene has a new terrain or navigation, or none any more.
    void RegisterTerrainViewers();
    void RegisterNavigationViewers();

    const ChunkGrid &GetGrid() const { return grid_; }
    StreamedNodes &GetNodes() { return nodes_; }
    SceneNode *GetChunkNode(const ChunkId &chunk, bool create);
    void UpdateLodParts();
    void RebuildNavigation(const AABB &box);

private:
    struct Viewer {
        int32_t id = 0;
        float range = 800, terrainRange = 800;
        std::optional<math3d::Vector3> position;
        std::optional<ChunkId> chunk; // chunk in which it made its last requests
        std::array<AABB, kStreamKinds> kept = {AABB().SetEmpty(), AABB().SetEmpty(), AABB().SetEmpty()};
        uint32_t terrainViewer = 0, navigationViewer = 0;
    };

    bool AddHeader(const utils::XmlDoc &root, const std::string &path, int32_t *id, const math3d::Matrix &placement);
    void ReadGlobal(const utils::XmlDoc &element, const std::string &path, const math3d::Matrix &placement,
                    bool isLand);
    common::Held<SceneNode> LoadPreload() const;
    void ReplacePreload(common::Held<SceneNode> node);

    Viewer *FindViewer(int32_t id);
    void NewViewer(int32_t id);
    void MoveLinkedViewers(const Viewer &viewer) const;
    void RequestAround(Viewer &viewer, bool isForced);
    void DropFiles();
    void DropUnneeded();
    bool IsNeeded(const AABB &box, StreamKind kind) const;
    void RequestFiles(const Viewer &viewer);
    void RequestChunks(const Viewer &viewer);
    void RequestRings(const ChunkId &center, float range);
    NodeSource DescribeChunk(const ChunkId &chunk) const;
    void OnAttached(SceneNode &node);
    void FitGridTo(const NodeSource &file);

    Scene &scene_;
    SceneFiles &files_;
    ChunkGrid grid_;
    std::vector<NodeSource> sceneFiles_;
    std::vector<int32_t> environmentFiles_; // ids of files without bounds, which only have settings
    std::optional<int32_t> header_;         // id of the chunked scene, which is a single layer
    std::vector<Viewer> viewers_;
    float coarseRange_ = 6000;
    StreamedNodes nodes_;
};

} // namespace kivo::world
