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

// One scene file as records, with the resources that they name. It makes no node and no object, so any one thread may
// load it; SceneBuilder then makes those on the main thread.
class SceneUnserializer {
public:
    // A task's progress, which runs down from the first to the second.
    static constexpr int32_t kNotBegun = 0xFFFF, kNearlyDone = 3276;

    struct Options {
        std::optional<ChunkPlace> chunk;
        bool withSettings = false; // they keep the document
        bool collectCollision = true;
        std::atomic<int32_t> *progress = nullptr;
        const std::atomic<bool> *cancelled = nullptr; // leaves the other resources unloaded
    };

    SceneUnserializer();
    ~SceneUnserializer();

    // Once. False, with the reason in the log, for a file that is missing or broken. A missing resource is no failure.
    bool Load(const std::string &path, const Options &options);
    // Its first half, which loads no resource.
    bool Read(const utils::XmlDoc &root, const std::string &path, const Options &options);

    const std::string &GetPath() const { return path_; }
    // False for a file whose "Bounding" is no box: it has been read well, and gives no node.
    bool HasContent() const { return hasContent_; }
    const SceneRecords &GetRecords() const { return records_; }
    const SceneSettings &GetSettings() const { return settings_; }

    // Borrowed; null for an index that there is not, and for what could not be loaded.
    SharedObject *GetResource(uint32_t file) const;
    render::ITexture *GetLightmapTexture(uint32_t index) const;
    // The three directional maps that lie beside that one, "_rnm0.dds" to "_rnm2.dds". Loads them on the first call.
    bool GetRnmTextures(uint32_t index, std::array<render::ITexture *, 3> &out);
    std::unique_ptr<PointCloudData> TakePointCloud();
    // In the file's own space, for the builder to take.
    std::vector<PlantGroup> &GetPlants() { return plants_; }

private:
    void NoteForeignTargets();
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
    std::vector<std::optional<common::Held<SharedObject>>> resources_; // of the files; nothing until it was tried
    std::vector<render::TexturePtr> lightMaps_, rnmTextures_;
    // Held so that the main thread finds them loaded.
    common::Held<SharedObject> sky_;
    std::vector<common::Held<TrackData>> trackData_;
    std::vector<render::TexturePtr> decalTextures_;
    std::unique_ptr<PointCloudData> pointCloud_;
    std::vector<PlantGroup> plants_;
};

} // namespace kivo::world
