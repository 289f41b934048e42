#pragma once

#include "engine/render/pipeline/IRenderContext.h"
#include "engine/world/scenefile/SceneUnserializer.h"

#include <limits>
#include <map>

namespace kivo::world {

class IModel;
class Model;
class NodeCollision;
class SceneNode;
class VegetationSet;

// Creates the objects of a loaded scene file, either all at once, or a few in each frame. They are below a new scene
// node, which is not in a scene yet. Equal models become instances of one model. Main thread only.
class SceneBuilder {
public:
    enum class Result { Unfinished, Whole, Failed };

    // `file` must have content, and must outlive the builder.
    SceneBuilder(SceneUnserializer &file, const math3d::Matrix &placement);
    ~SceneBuilder();

    // Builds until `deadline` (see GetRealMs) has passed, but at least one object. If it fails, it logs an error, and
    // cannot be continued.
    Result Build(double deadline = std::numeric_limits<double>::infinity());
    // Call this when everything is built. Null if there are no collisions. TakeNode finalizes the mesh, unless another
    // thread has done so.
    NodeCollision *GetCollision() const { return collision_.get(); }
    common::Held<SceneNode> TakeNode();

private:
    // One type of record: the number of records, and the function that creates an object from one. If that returns
    // false, the file fails.
    struct Stage {
        size_t count;
        bool (SceneBuilder::*make)(size_t index);
    };
    // What models must have in common to become instances of one model.
    struct InstanceKey {
        SharedTraits traits;
        std::vector<uint32_t> groups;
        bool isMirrored, hasLightMap;
        auto operator<=>(const InstanceKey &) const = default;
    };
    struct Clones {
        Model *model;
        std::vector<render::InstanceRecord> instances;
    };

    // Logs each error only once for each file.
    void LogOnce(const std::string &error) const;

    bool MakeLight(size_t index);
    bool MakeModel(size_t index);
    bool MakeInstances(size_t index);
    bool MakeEffect(size_t index);
    bool MakeComponentGroup(size_t index);
    bool MakeVegetation(size_t index);
    bool MakeObjectGroup(size_t index);
    bool LoadSoundProject(size_t index);
    bool MakeSpeaker(size_t index);
    bool MakeReverb(size_t index);
    bool MakeTrack(size_t index);
    bool MakeTrigger(size_t index);
    bool MakeDecal(size_t index);
    bool MakeCollision(size_t);

    ISpaceObject *CreateEntity(const EntityRecord &entity);
    ISpaceObject *CreateObject(const EntityRecord &entity, ISpaceNode &parent);
    void ApplyModelLightmaps(IModel &model, const EntityRecord &entity) const;
    void ApplyModelLod(IModel &model, const LodRecord &lod) const;
    void SortIntoGroups();
    std::optional<InstanceKey> GetInstanceKey(size_t model) const;
    render::InstanceRecord ReadClonePlacement(const EntityRecord &entity) const;

    SceneUnserializer &file_;
    const SceneRecords &records_;
    common::Held<SceneNode> node_;
    std::unique_ptr<NodeCollision> collision_;
    std::unique_ptr<VegetationSet> vegetation_;
    std::vector<Stage> stages_;
    size_t stage_ = 0, next_ = 0;

    std::vector<ISpaceObject *> models_, effects_; // null if a record has no object
    std::vector<std::vector<uint32_t>> groupsOf_;  // for each model; empty if models are not merged
    std::map<InstanceKey, size_t> clonesByKey_;
    std::vector<Clones> clones_;
    int cloneCount_ = 0;
    bool hasLostSpeaker_ = false;
};

} // namespace kivo::world
