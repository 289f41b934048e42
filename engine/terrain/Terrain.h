#pragma once

#include "engine/terrain/ChunkStream.h"
#include "engine/world/scenefile/StreamedContent.h"

namespace kivo::terrain {

// The queries, levels of detail, and settings of a scene's terrain. ChunkStream loads its chunks.
class Terrain final : public ITerrain {
public:
    // Creates an empty terrain, which belongs to the scene.
    Terrain(world::IScene &scene, uint32_t waterKind);
    // Reads the terrain's file, and what the terrain is drawn with. Logs an error and returns false if that fails.
    static bool Read(const std::string &path, TerrainFile &file, TerrainStyle &style);
    // Logs an error, returns false, and leaves the terrain empty if the file cannot be used.
    bool Load(const std::string &path);
    void SetWaterTechnique(uint32_t kind);

    // --- IObjectMgr

    void Release() override;
    const char *GetObjType() const override { return kChunkTypeName; }
    world::ISpaceObject *FindObject(const char *name) const override;
    int GetObjectCount() const override { return int(stream_.GetActive().size()); }
    void QueryObjects(world::IObjectQuery &, const char *) override {}
    bool AddObject(world::ISpaceObject *object) override;
    bool RemoveObject(world::ISpaceObject *object) override;
    void Update() override;

    // --- ITerrain

    float GetUnitSize() const override { return file_.unitSize; }
    int GetChunkDimension() const override { return file_.dimension; }
    ChunkId InWhichChunk(const math3d::Vector2 &position) const override;
    bool IsChunkPresent(ChunkId chunk) const override { return file_.IsPresent(chunk); }
    std::optional<ChunkRange> GetRange() const override;
    std::optional<ChunkRange> GetViewRange() const override;
    void SelectLevels() override;

    bool GetHeight(const math3d::Vector2 &position, float *height, math3d::Vector3 *normal,
                   uint32_t *userData) const override;
    bool GetWaterHeight(const math3d::Vector2 &position, float *height) const override;
    bool HitByRay(const math3d::Line3 &segment, float *t) const override;
    bool HitWaterByRay(const math3d::Line3 &segment, float *t) const override;
    const char *PickTexture(const math3d::Line3 &segment, bool *belowWater) const override;
    std::unique_ptr<const IGround> TakeGround(const math3d::Vector3 &origin) const override;
    void AABBCast(const AABB &box, IntersectCallback &callback) const override {
        TakeGround({})->AABBCast(box, callback);
    }
    std::span<const float> GetChunkHeights(ChunkId chunk) const override;

    int AddViewer() override { return stream_.AddViewer(); }
    bool RemoveViewer(int viewer) override;
    void SetViewerPosition(int viewer, const math3d::Vector2 &position) override;
    bool SetViewerDistance(int viewer, float distance) override;
    float GetViewerDistance(int viewer) const override;
    float GetLoadingProgress() const override { return stream_.GetProgress(); }
    void UnloadAll() override { stream_.UnloadAll(); }

    void SetVisible(bool visible) override;
    void SetMacros(std::span<const world::SceneMacro> macros) override;
    void SetTexture(int slot, const char *path) override;
    void SetLodDistance(uint32_t level, float distance) override;
    float GetLodDistance(uint32_t level) const override { return level < lodEnds_.size() ? lodEnds_[level] : -1; }

    void SetFlagA(bool on) override { file_.flagA = on; }
    bool GetFlagA() const override { return file_.flagA; }
    void SetFlagB(bool on) override { file_.flagB = on; }
    bool GetFlagB() const override { return file_.flagB; }
    void SetUserPair(int first, int second) override { userPair_ = {first, second}; }
    void GetUserPair(int &first, int &second) const override { std::tie(first, second) = userPair_; }
    void SetValueRange(float low, float high) override {
        if (low >= 0 && low < high) valueRange_ = {low, high};
    }

    python::ScriptLink &GetScriptLink() override { return link_; }

private:
    // The interface through which the scene moves its viewers.
    class Streamed final : public world::IStreamedTerrain {
    public:
        explicit Streamed(Terrain &terrain) : terrain_(terrain) {}

        uint32_t AddViewer() override { return uint32_t(terrain_.AddViewer()); }
        void RemoveViewer(uint32_t viewer) override { terrain_.RemoveViewer(int(viewer)); }
        void MoveViewer(uint32_t viewer, const math3d::Vector3 &position, float range) override;
        float GetProgress() const override { return terrain_.GetLoadingProgress(); }
        bool HasChunk(int32_t x, int32_t z) const override { return terrain_.IsChunkPresent({x, z}); }
        std::optional<AABB> GetChunkBox(int32_t x, int32_t z) const override;
        void Refresh() override;
        void SetOrigin(const math3d::Vector3 &origin) override { terrain_.stream_.SetOrigin(origin); }

    private:
        Terrain &terrain_;
    };

    static constexpr size_t kLevelCount = 3; // distances in use; there is one more level after the last

    ~Terrain() override;

    // Empty if the position is not a number, or far outside of any grid.
    std::optional<ChunkId> FindCell(const math3d::Vector2 &position) const;
    // Returns the active chunk at this position, or null.
    const ChunkLod *Locate(const math3d::Vector2 &position, HeightField::Spot &spot) const;
    void MoveViewer(ChunkStream::Viewer &viewer, std::optional<ChunkId> cell, float distance);
    void OnChunksChanged();
    void UpdateAllLevels();
    std::optional<math3d::Vector3> GetEye() const;
    void Restyle();

    world::IScene &scene_;
    TerrainFile file_;
    const std::shared_ptr<TerrainStyle> style_ = std::make_shared<TerrainStyle>();
    ChunkStream stream_{scene_, file_};
    Streamed streamed_{*this};

    std::array<float, 10> lodEnds_ = {0, 1000, 2000, 3000, 4000, 5000, 6000, 7000, 8000, 9000};
    std::optional<math3d::Vector3> eye_; // where the camera was when the levels were chosen
    std::pair<int, int> userPair_;
    std::pair<float, float> valueRange_;
    python::ScriptLink link_;
};

} // namespace kivo::terrain
