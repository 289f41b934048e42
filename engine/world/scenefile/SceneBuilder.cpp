/*
 * Builds the node of a scene file in small steps, so that the work can be spread over several
 * calls. The constructor lists the stages with their number of items, Build runs them in order
 * until the deadline, and TakeNode hands over the finished node with its collision and vegetation.
 * Later stages rely on earlier ones: groups look up models and effects by index, and collision
 * needs the finished models. Similar models are merged into instances of the first one. A missing
 * sound or track fails the whole file, while most other objects may be missing.
 */
#include "engine/world/scenefile/SceneBuilder.h"

#include "engine/common/log/LogOnce.h"
#include "engine/render/material/IMaterial.h"
#include "engine/world/WorldClock.h"
#include "engine/world/WorldState.h"
#include "engine/world/mesh/MeshSkeletalData.h"
#include "engine/world/model/Model.h"
#include "engine/world/scene/PointCloudData.h"
#include "engine/world/scene/SceneNode.h"
#include "engine/world/scenefile/NodeCollision.h"
#include "engine/world/scenefile/RecordObjects.h"
#include "engine/world/sound/AudioService.h"
#include "engine/world/space/GraphOperation.h"
#include "engine/world/track/TrackFactory.h"
#include "engine/world/trigger/SceneTrigger.h"
#include "engine/world/vegetation/VegetationSet.h"

#include <set>

namespace kivo::world {

using common::LogError;

namespace {

// True if a model has nothing but its look. Anything else, such as physics or sockets with objects, would exist only
// once for all instances.
bool CanBeInstanced(const Model &model) {
    for (uint32_t i = 0; i < model.GetSubmeshCount(); ++i) {
        // A submesh without a material is judged as mode 0. One submesh with any other mode than
        // opaque or alpha test is enough to rule out the model.
        const render::IMaterial *material = model.GetSubMaterial(i);
        const int mode = material ? int(material->GetTransparentMode()) : 0;
        if (mode != kOpaqueMode && mode != kAlphaTestMode) return false;
    }
    for (uint32_t i = 0; const SocketData *socket = model.GetSocket(i); ++i)
        if (!socket->boundObjects.empty()) return false;
    // Null for a mesh that is not skeletal, which then has no animation triggers to check.
    const auto *character = dynamic_cast<const MeshSkeletalData *>(model.GetMeshData(0));
    return !model.IsPickable() && !model.HasPhysics() && (!character || character->GetAnimEntries().triggers.empty());
}

bool HasLevels(const LodRecord &lod) {
    // A negative distance means that it is not set, while 0 counts. With invisible at -1 and
    // farAway at 50, there are levels.
    return !lod.preset.empty() || lod.distances.invisible >= 0 || lod.distances.farAway >= 0;
}

bool FailSound() {
    LogError("Fail to load speaker or reverb");
    return false;
}

} // namespace

SceneBuilder::SceneBuilder(SceneUnserializer &file, const math3d::Matrix &placement)
    : file_(file), records_(file.GetRecords()), node_(new SceneNode) {
    // Must come before any stage, because instances, triggers and plants read the node's world
    // transform while they are built.
    node_->SetWorldMatrix(placement);
    if (records_.bounds) node_->SetBounding(*records_.bounds, BoundsSpace::Local);
    node_->SetPointCloudData(file.TakePointCloud());
    // If this is skipped, groupsOf_ stays empty, and GetInstanceKey then refuses every model.
    if (g_worldSettings.modelClone) SortIntoGroups();

    // Without audio, the three sound stages get a count of 0 and are skipped. Only sizes are taken
    // from this reference, so it does not matter that the empty record is gone after the
    // constructor.
    const AudioRecord silence, &audio = GetReadyAudio() ? records_.audio : silence;
    // The order matters. Instances need all models, object groups need all models and effects, and
    // collision comes last to find everything below the node. Counts are fixed here. A flag counts
    // as 0 or 1 step, and MakeInstances always runs once.
    stages_ = {
        {records_.lights.size(), &SceneBuilder::MakeLight},
        {records_.models.size(), &SceneBuilder::MakeModel},
        {1, &SceneBuilder::MakeInstances},
        {records_.effects.size(), &SceneBuilder::MakeEffect},
        {records_.components.size(), &SceneBuilder::MakeComponentGroup},
        {file.GetPlants().size(), &SceneBuilder::MakeVegetation},
        {records_.groups.size(), &SceneBuilder::MakeObjectGroup},
        {audio.projects.size(), &SceneBuilder::LoadSoundProject},
        {audio.speakers.size(), &SceneBuilder::MakeSpeaker},
        {audio.reverbs.size(), &SceneBuilder::MakeReverb},
        {records_.tracks.size(), &SceneBuilder::MakeTrack},
        {records_.triggers.size(), &SceneBuilder::MakeTrigger},
        {records_.decals.size(), &SceneBuilder::MakeDecal},
        {records_.hasCollision, &SceneBuilder::MakeCollision},
    };
}

SceneBuilder::~SceneBuilder() = default;

// Continues where the last call stopped, as stage_ and next_ keep the position. Time is checked
// after a step, so each call makes progress even if the deadline has already passed. If it passes
// after the third of 5 lights, next_ is 3, and the next call makes the fourth. After the very last
// step, it may still return Unfinished, and the next call then returns Whole. With an infinite
// deadline, time is not checked.
SceneBuilder::Result SceneBuilder::Build(double deadline) {
    GraphOperation operation;
    for (; node_ && stage_ < stages_.size(); ++stage_, next_ = 0) {
        const auto [count, make] = stages_[stage_];
        while (node_ && next_ < count) {
            // Dropping the node ends both loops, and every later call returns Failed too.
            if (!(this->*make)(next_++))
                node_.reset();
            else if (std::isfinite(deadline) && IsPast(deadline))
                return Result::Unfinished;
        }
    }
    return node_ ? Result::Whole : Result::Failed;
}

// Call once, after Build has returned Whole. The builder has no node afterwards.
common::Held<SceneNode> SceneBuilder::TakeNode() {
    if (collision_) {
        // Must be done before the part is added. It is slow, so it is left until here instead of
        // taking up a step of Build.
        collision_->Finalize();
        node_->AddPart(std::move(collision_));
    }
    if (vegetation_) node_->AddPart(std::move(vegetation_));
    return std::move(node_);
}

// The path is part of the message, so the same error in another file is a different message.
void SceneBuilder::LogOnce(const std::string &error) const { common::LogErrorOnce(error + " in " + file_.GetPath()); }

// --- Models and effects

ISpaceObject *SceneBuilder::CreateObject(const EntityRecord &entity, ISpaceNode &parent) {
    SharedObject *data = file_.GetResource(entity.file);
    if (entity.flags & EntityFlag::kModel) {
        IModel *model = CreateModelEntity(data, entity, parent);
        if (model) ApplyModelLightmaps(*model, entity);
        return model;
    }
    if (entity.flags & EntityFlag::kEffect) return CreateSfxEntity(data, entity, parent);
    LogOnce("Unknown scene object, flag " + std::to_string(int32_t(entity.flags)) + '!');
    return nullptr;
}

// Null does not mean failure: entities that are skipped on purpose return it as well.
ISpaceObject *SceneBuilder::CreateEntity(const EntityRecord &entity) {
    if (entity.file >= records_.files.size()) return LogOnce("entity path is not found"), nullptr;
    const bool isHiddenDetail = (entity.flags & NodeFlag::kDetail) && !g_worldSettings.sceneDetail;
    if (entity.IsPlant() || isHiddenDetail || (entity.flags & EntityFlag::kOmitted)) return nullptr;

    ISpaceObject *object = CreateObject(entity, *node_);
    IModel *model = AsModel(object);
    // Effects and failed objects end here, as all that follows is for models only.
    if (!model) return object;
    if (entity.lightChannel != model->GetLightChannel()) model->SetLightChannel(entity.lightChannel);
    if (entity.lod) ApplyModelLod(*model, *entity.lod);
    if (!entity.mirror.empty() && !(entity.flags & EntityFlag::kHidden)) model->SetEnvName(entity.mirror.c_str());
    return model;
}

void SceneBuilder::ApplyModelLightmaps(IModel &model, const EntityRecord &entity) const {
    if (!entity.lightMaps || (entity.flags & EntityFlag::kHidden)) return;
    const std::vector<LightMapRecord> &lightMaps = *entity.lightMaps;
    // A single light map covers the whole model, whatever submesh it names. If its texture is
    // missing, the code below clears the model's light map and finds nothing to set.
    if (lightMaps.size() == 1)
        if (render::ITexture *texture = file_.GetLightmapTexture(lightMaps[0].texture))
            return void(model.SetLightMap(texture, lightMaps[0].region));
    model.ClearLightMap();
    for (const auto &[region, index, submesh] : lightMaps)
        if (render::ITexture *texture = file_.GetLightmapTexture(index))
            model.SetSubmeshLightMap(texture, region, submesh);
}

void SceneBuilder::ApplyModelLod(IModel &model, const LodRecord &lod) const {
    // A preset replaces the distances, which are then ignored.
    if (lod.preset.empty())
        model.SetLodConfig(lod.distances.farAway, lod.distances.invisible);
    else
        model.SetLodGroup(lod.preset.c_str());
    // An index outside the file table means that there is no coarse model.
    if (lod.coarseFile < records_.files.size()) model.SetLodModel(records_.files[lod.coarseFile].c_str());
}

// Adds exactly one element to models_ for each record, even if it is null, because object groups
// refer to models by their index. Of three equal models, the first creates the model and its entry
// in clones_, and the other two only add their placement. That makes 3 instances and a cloneCount_
// of 2.
bool SceneBuilder::MakeModel(size_t index) {
    const EntityRecord &entity = records_.models[index];
    const std::optional<InstanceKey> key = GetInstanceKey(index);
    if (const auto known = key ? clonesByKey_.find(*key) : clonesByKey_.end(); known != clonesByKey_.end()) {
        clones_[known->second].instances.push_back(ReadClonePlacement(entity));
        models_.push_back(nullptr);
        ++cloneCount_;
        return true;
    }
    Model *model = Model::Of(models_.emplace_back(CreateEntity(entity)));
    // The key is remembered only if the finished model can be instanced. Otherwise, the next
    // entity with the same key creates its own model and is checked again.
    if (key && model && CanBeInstanced(*model)) {
        clonesByKey_[*key] = clones_.size();
        clones_.push_back({model, {ReadClonePlacement(entity)}});
    }
    return true;
}

bool SceneBuilder::MakeEffect(size_t index) {
    // Null is stored too, so that the indices match the records.
    effects_.push_back(CreateEntity(records_.effects[index]));
    return true;
}

bool SceneBuilder::MakeComponentGroup(size_t index) {
    const ComponentGroupRecord &group = records_.components[index];
    SpaceNode *node = NewSpaceNode();
    node->SetResName(group.path.c_str());
    node->SetFlag(group.flags);
    node->SetLocalTransform(group.transform);
    node_->AddChild(node, false);
    // These entities go straight to CreateObject, so the level of detail, light channel and mirror
    // of CreateEntity are not applied to them.
    for (const EntityRecord &entity : group.entities)
        if (entity.file < records_.files.size() && !(entity.flags & EntityFlag::kOmittedInGroup))
            CreateObject(entity, *node);
    return true;
}

bool SceneBuilder::MakeObjectGroup(size_t index) {
    const ObjectGroupRecord &group = records_.groups[index];
    std::vector<ISpaceObject *> &members = node_->GetGroupMembers(group.name);
    for (const auto [isEffect, member] : group.members) {
        const std::vector<ISpaceObject *> &objects = isEffect ? effects_ : models_;
        // Skips members that have no object of their own, such as models that were merged into
        // another one.
        if (member < objects.size() && objects[member]) members.push_back(objects[member]);
    }
    return true;
}

// --- Instances

// Models can only be merged if they fade and move together. A model that fades or moves alone gets its own group.
void SceneBuilder::SortIntoGroups() {
    groupsOf_.resize(records_.models.size());
    for (uint32_t index = 0; const ObjectGroupRecord &group : records_.groups) {
        const bool isEachAlone = group.name.starts_with("autohide");
        for (const auto [isEffect, member] : group.members)
            if (!isEffect && member < groupsOf_.size()) groupsOf_[member].push_back(isEachAlone ? ~member : index);
        ++index;
    }
    // The views point into the records, so no names are copied.
    std::set<std::string_view> targets;
    for (const TriggerRecord &trigger : records_.triggers)
        for (const TriggerEventRecord &event : trigger.events) targets.insert(event.target);
    for (uint32_t i = 0; i < groupsOf_.size(); ++i)
        if (const std::string &name = records_.models[i].name; !name.empty() && targets.contains(name))
            groupsOf_[i].push_back(~i);
}

// Returns nothing if the entity needs its own model.
std::optional<SceneBuilder::InstanceKey> SceneBuilder::GetInstanceKey(size_t model) const {
    const EntityRecord &entity = records_.models[model];
    // The traits must equal the defaults, except that settings without levels are accepted. With a
    // distance of 50, usual.lod is empty, the comparison fails, and the entity gets its own model.
    const OwnTraits &own = entity, usual = {.lod = entity.lod && !HasLevels(*entity.lod) ? entity.lod : std::nullopt};
    const size_t lightMapCount = entity.lightMaps ? entity.lightMaps->size() : 0;
    if (groupsOf_.empty() || own != usual || lightMapCount > 1 ||
        (entity.flags & (EntityFlag::kUnique | EntityFlag::kPlant)) ||
        (entity.modelFlags & (IModel::kEnablePhysics | IModel::kCollected)))
        return {};
    // The key holds whether there is a light map, but not which one, because each instance brings
    // its own texture and region.
    return InstanceKey{entity, groupsOf_[model], entity.transform.IsMirrored(),
                       lightMapCount == 1 && file_.GetLightmapTexture(entity.lightMaps->front().texture)};
}

render::InstanceRecord SceneBuilder::ReadClonePlacement(const EntityRecord &entity) const {
    render::InstanceRecord record;
    Transform placement = entity.transform;
    // Instances need a placement in the world, while the entity's transform is relative to the
    // node.
    placement.Combine(node_->GetWorldTransform());
    placement.ToMatrix(record.world);
    if (!entity.lightMaps || entity.lightMaps->empty()) return record;
    const LightMapRecord &lightMap = entity.lightMaps->front();
    record.lightMapRect = lightMap.region.rect;
    record.lightMapScale = lightMap.region.scale;
    record.lightMap = file_.GetLightmapTexture(lightMap.texture);
    return record;
}

// Runs after the last model, when the lists of instances are complete. Each list already contains
// the placement of the model itself.
bool SceneBuilder::MakeInstances(size_t) {
    for (const auto &[model, instances] : clones_) {
        // Without others like it, this stays a normal model, which scripts can move.
        if (instances.size() < 2) continue;
        model->SetInstances(instances);
        if (g_worldSettings.hardwareInstancing && !model->IsSkeletal())
            model->SetInstanceType(InstanceType::LightMapped);
    }
    if (cloneCount_ > 0) common::LogPrint(common::LogLevel::Info, "%d model were cloned", cloneCount_);
    return true;
}

// --- Other objects

bool SceneBuilder::MakeLight(size_t index) {
    // The result is ignored, because null is normal for a static light that the world leaves out.
    CreateLight(records_.lights[index], node_.get());
    return true;
}

bool SceneBuilder::LoadSoundProject(size_t index) {
    // Asks again, because this may run in a much later call than the constructor.
    if (audio::IAudio *audio = GetReadyAudio()) audio->LoadEvents(records_.audio.projects[index].c_str());
    return true;
}

bool SceneBuilder::MakeSpeaker(size_t index) {
    // The file fails, but only after everything that is missing has been logged.
    hasLostSpeaker_ |= !CreateSpeaker(records_.audio.speakers[index], *node_);
    // If the second of 4 speakers fails, the third and fourth are still tried, and only the fourth
    // step returns false.
    return !hasLostSpeaker_ || index + 1 < records_.audio.speakers.size() || FailSound();
}

bool SceneBuilder::MakeReverb(size_t index) {
    return CreateAreaReverb(records_.audio.reverbs[index], *node_) || FailSound();
}

bool SceneBuilder::MakeTrack(size_t index) {
    const TrackRecord &record = records_.tracks[index];
    // An empty path is treated like a file that cannot be loaded, and the scene file fails.
    TrackPtr track = record.path.empty() ? nullptr : TrackFactory::Instance().LoadTrack(record.path.c_str());
    if (!track) return LogError("Failed to load track %s!", record.path.c_str()), false;
    track->SetOffset(record.base);
    track->SetName(record.name.c_str());
    node_->AddTrack(std::move(track));
    return true;
}

bool SceneBuilder::MakeTrigger(size_t index) {
    node_->AddTrigger(
        std::make_unique<SceneTrigger>(records_.triggers[index], node_->GetWorldTransform(), node_.get()));
    return true;
}

// If one of the following objects cannot be created, the file does not fail.

bool SceneBuilder::MakeVegetation(size_t index) {
    // Moves the plants out of the file, so this works only once for each index.
    PlantGroup plants = std::move(file_.GetPlants()[index]);
    if ((plants.flags & NodeFlag::kDetail) && !g_worldSettings.sceneDetail) return true;
    // Created for the first visible batch, so that a file without plants adds no such part to its
    // node.
    if (!vegetation_) vegetation_ = std::make_unique<VegetationSet>();
    plants.Place(node_->GetWorldMatrix());
    vegetation_->AddBatch(std::move(plants));
    return true;
}

bool SceneBuilder::MakeDecal(size_t index) {
    CreateDecal(records_.decals[index], *node_);
    return true;
}

bool SceneBuilder::MakeCollision(size_t) {
    // May be null, for example if the models have no triangles. TakeNode then adds no collision.
    collision_ = NodeCollision::Collect(*node_);
    return true;
}

} // namespace kivo::world
