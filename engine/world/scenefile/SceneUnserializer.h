#pragma once

#include "engine/loading/ResType.h"
#include "engine/render/resource/ITexture.h"
#include "engine/world/scenefile/SceneXml.h"
#include "engine/world/vegetation/VegetationPlan.h"

#include <atomic>

namespace kivo {
class SharedObject;
}

namespace kivo::world {

class PointCloudData;
class TrackData;

// Reads a scene file into records, and loads the resources that they name. It does not create nodes or objects, so any
// thread may use it. After that, SceneBuilder creates the objects on the main thread.
class SceneUnserializer {
public:
    // The progress of a task counts down from the first to the second value.
    static constexpr int32_t kNotBegun = 0xFFFF, kNearlyDone = 3276;

    struct Options {
        std::optional<ChunkPlace> chunk;
        bool withSettings = false; // these keep the document in memory
        bool collectCollision = true;
        std::atomic<int32_t> *progress = nullptr;
        const std::atomic<bool> *cancelled = nullptr; // if true, the remaining resources are not loaded
    };

    SceneUnserializer();
    ~SceneUnserializer();

    // Call only once. Returns false and logs an error if the file is missing or invalid. Missing resources are not a
    // failure.
    bool Load(const std::string &path, const Options &options);
    // The first half of Load, which does not load any resources.
    bool Read(const utils::XmlDoc &root, const std::string &path, const Options &options);

    const std::string &GetPath() const { return path_; }
    // False if the file's "Bounding" is not a valid box. Reading such a file succeeds, but there is no node for it.
    bool HasContent() const { return hasContent_; }
    const SceneRecords &GetRecords() const { return records_; }
    const SceneSettings &GetSettings() const { return settings_; }

    // The results belong to this object. Null if the index is out of range, or if loading has failed.
    SharedObject *GetResource(uint32_t file) const;
    render::ITexture *GetLightmapTexture(uint32_t index) const;
    // Returns the three directional light maps beside this one, "_rnm0.dds" to "_rnm2.dds". The first call loads them.
    bool GetRnmTextures(uint32_t index, std::array<render::ITexture *, 3> &out);
    std::unique_ptr<PointCloudData> TakePointCloud();
    // The plants in the file's local space. SceneBuilder takes them over.
    std::vector<PlantGroup> &GetPlants() { return plants_; }

private:
    void RecordForeignTargets();
    void LoadResources(const Options &options);
    void LoadResourcesOf(const EntityRecord &entity);
    void PlanVegetation();
    void LoadSky();
    void LoadFile(uint32_t file, ResType type);
    void LoadLightMap(uint32_t index);
    void LoadTrackData(const std::string &path);

    std::string path_;
    bool hasContent_ = false;
    SceneRecords records_;
    SceneSettings settings_;
    std::vector<std::optional<common::Held<SharedObject>>> resources_; // for each file; empty until the first attempt
    std::vector<render::TexturePtr> lightMaps_, rnmTextures_;
    // These resources are kept so that they are already loaded when the main thread needs them.
    common::Held<SharedObject> sky_;
    std::vector<common::Held<TrackData>> trackData_;
    std::vector<render::TexturePtr> decalTextures_;
    std::unique_ptr<PointCloudData> pointCloud_;
    std::vector<PlantGroup> plants_;
};

} // namespace kivo::world
