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

// Makes the objects of a loaded scene file below a new scene node, which stays outside any scene: all at once, or a few
// in each frame. Equal models become the instances of one. Main thread only.
class SceneBuilder {
public:
    enum class Result { Unfinished, Whole, Failed };

    // The file has content, and outlasts the builder.
    SceneBuilder(SceneUnserializer &file, const math3d::Matrix &placement);
    ~SceneBuilder();

    // Goes on until the clock of IUtils has passed that time, and always a little. A failure is logged and final.
    Result Build(double deadline = std::numeric_limits<double>::infinity());
    // When it is whole. Null without one. Unless another thread has finalized it, TakeNode does.
    NodeCollision *GetCollision() const { return collision_.get(); }
    common::Held<SceneNode> TakeNode();

private:
    // One kind of record: how many there are, and the step that makes one. False fails the file.
    struct Stage {
        size_t count;
        bool (SceneBuilder::*make)(size_t index);
    };
    // What models must share to be instances of one.
    struct Likeness {
        SharedTraits traits;
        std::vector<uint32_t> groups;
        bool isMirrored, hasLightMap;
        auto operator<=>(const Likeness &) const = default;
    };
    struct Clones {
        Model *model;
        std::vector<render::InstanceRecord> instances;
    };

    // Once for each file.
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
    std::optional<Likeness> GetLikeness(size_t model) const;
    render::InstanceRecord ReadClonePlacement(const EntityRecord &entity) const;

    SceneUnserializer &file_;
    const SceneRecords &records_;
    common::Held<SceneNode> node_;
    std::unique_ptr<NodeCollision> collision_;
    std::unique_ptr<VegetationSet> vegetation_;
    std::vector<Stage> stages_;
    size_t stage_ = 0, next_ = 0;

    std::vector<ISpaceObject *> models_, effects_; // null where a record has given none
    std::vector<std::vector<uint32_t>> groupsOf_;  // each model; empty while the world merges none
    std::map<Likeness, size_t> clonesByLikeness_;
    std::vector<Clones> clones_;
    int cloneCount_ = 0;
    bool hasLostSpeaker_ = false;
};

} // namespace kivo::world
