/*
 * Moves the contents of a scene node into a scene and back out. While the node is outside, it
 * keeps its groups, triggers, tracks, parts and point cloud itself. When it becomes a child of the
 * root, SceneRoot calls OnAddToScene, which registers them with the scene; when it leaves,
 * OnRemoveFromScene takes them back, so the same node can enter a scene again. `home_` tells the
 * two states apart, and methods that work in both check it.
 */
#include "engine/world/scene/SceneNode.h"

#include "engine/common/Hash.h"
#include "engine/common/log/LogPrint.h"
#include "engine/world/scene/IObjectGroup.h"
#include "engine/world/scene/PointCloudMgr.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/sound/AreaReverb.h"
#include "engine/world/sound/Speaker.h"
#include "engine/world/space/GraphOperation.h"
#include "engine/world/space/UniqueNameGenerator.h"
#include "engine/world/track/ITrack.h"
#include "engine/world/trigger/SceneTrigger.h"

namespace kivo::world {

namespace {

constinit UniqueNameGenerator g_names("SceneNode");

// Visits the objects of direct children, not those further down.
void ForEachChildObject(const SpaceNode &node, auto visit) {
    for (uint32_t i = 0; const SpaceNode *child = node.GetChild(i); ++i)
        if (ISpaceObject *object = child->GetObject()) visit(*object);
}

} // namespace

SceneNode::SceneNode(const char *name) : SpaceNode(g_names.NextName()) {
    if (name) SetName(name);
}

SceneNode::~SceneNode() = default;

// Climbs from the object's node to the ancestor right below the root. For root > A > B > object,
// it returns A. A node without a parent at the end of the climb is outside a scene, which gives
// null.
const SceneNode *SceneNode::GetLayer(const ISpaceObject &object) {
    ISpaceNode *node = object.GetSpaceNode();
    while (node && node->GetParent() && node->GetParent()->GetNodeType() != NodeType::SceneRoot)
        node = node->GetParent();
    return node && node->GetParent() ? Of(node) : nullptr;
}

void SceneNode::Release() {
    GraphOperation operation;
    SpaceNode::Release();
    // The parts go after the base class has released the node, so they still exist if that takes
    // the node out of its scene.
    parts_.clear();
}

void SceneNode::SetBounding(const AABB &box, BoundsSpace space) {
    if (GetParent() && GetName().View() != kPreloadName) return common::LogError("Can't change aabb of scene node!");
    SpaceNode::SetBounding(box, space);
}

// --- Contents of its file

std::vector<ISpaceObject *> &SceneNode::GetGroupMembers(const std::string &name) {
    Group &group = groups_[int32_t(common::HashString(name.c_str()))];
    // The map has just created this entry, which has no name yet. JoinGroups needs the name to
    // find the group in the scene.
    if (group.name.empty()) group.name = name;
    return group.members;
}

void SceneNode::AddTrigger(std::unique_ptr<SceneTrigger> trigger) { triggers_.push_back(std::move(trigger)); }

void SceneNode::AddTrack(TrackPtr track) { tracks_.push_back(std::move(track)); }

void SceneNode::AddPart(std::unique_ptr<ISceneNodePart> part) {
    // A part that is added outside a scene gets this call later, from the node's OnAddToScene.
    if (home_) part->OnAddToScene(*home_, GetPosition());
    parts_.push_back(std::move(part));
}

void SceneNode::SetPointCloud(const char *path) {
    if (!path) return;
    std::unique_ptr<PointCloudData> data = *path ? std::make_unique<PointCloudData>() : nullptr;
    if (data) data->Load(path);
    SetPointCloudData(std::move(data));
}

void SceneNode::SetPointCloudData(std::unique_ptr<PointCloudData> data) {
    // The manager must let go of the old data before the next line destroys it. The pointer is
    // null if there was no point cloud.
    if (home_) home_->GetPointClouds().Remove(pointCloud_.get());
    pointCloud_ = std::move(data);
    if (pointCloud_) pointCloud_->origin = GetWorldPosition();
    if (home_) home_->GetPointClouds().Add(pointCloud_.get());
}

void SceneNode::SetPosition(const math3d::Vector3 &position) {
    GraphOperation operation;
    SpaceNode::SetPosition(position);
    OnMoved();
}

void SceneNode::SetWorldPosition(const math3d::Vector3 &position) {
    GraphOperation operation;
    SpaceNode::SetWorldPosition(position);
    OnMoved();
}

void SceneNode::OnSceneMoved(const math3d::Vector3 &offset) {
    // Triggers do not hear of moves from OnMoved, so a change of the node's own position leaves
    // them where they are.
    for (const auto &trigger : triggers_) trigger->MoveWithScene(offset);
    for (const auto &part : parts_) part->OnSceneMoved(offset);
}

void SceneNode::OnMoved() {
    if (pointCloud_) pointCloud_->origin = GetPosition();
    for (const auto &part : parts_) part->OnNodeMoved(GetPosition());
}

// --- Entering and leaving a scene

void SceneNode::OnAddToScene(Scene &scene) {
    // Must come first, because SetPointCloudData only registers the data if `home_` is set.
    home_ = &scene;
    for (const auto &part : parts_) part->OnAddToScene(scene, GetPosition());
    // Passes the node's own data through the setter, which finds no old cloud to remove, refreshes
    // the origin and adds the data to the scene.
    if (pointCloud_) SetPointCloudData(std::move(pointCloud_));
    JoinGroups(scene);
    for (const auto &trigger : triggers_) scene.AddTrigger(*trigger);
    // The scene now owns the tracks, and the node keeps plain pointers to ask for them later.
    for (TrackPtr &track : std::exchange(tracks_, {})) sceneTracks_.push_back(scene.KeepTrack(std::move(track)));
    if (GetChildCount() > 0) EnableSound(scene.IsHeard());
}

void SceneNode::OnRemoveFromScene(Scene &scene) {
    home_ = nullptr;
    for (const auto &part : parts_) part->OnRemoveFromScene(scene);
    scene.GetPointClouds().Remove(pointCloud_.get());
    for (const auto &trigger : triggers_) scene.RemoveTrigger(trigger.get());
    // Needs the children to be attached still, as it reads the groups from their objects.
    SaveGroups(scene);
    for (ITrack *sceneTrack : std::exchange(sceneTracks_, {}))
        if (TrackPtr track = scene.TakeTrack(sceneTrack)) AddTrack(std::move(track));
    EnableSound(false);
}

void SceneNode::JoinGroups(Scene &scene) {
    if (groups_.empty()) return;
    std::vector<ISpaceObject *> present;
    ForEachChildObject(*this, [&](ISpaceObject &object) { present.push_back(&object); });
    // Sorted for the binary search below. Remembered members may have been destroyed, so their
    // addresses are only compared, and a member is used only if a child still has that object.
    std::ranges::sort(present);
    for (const auto &[hash, remembered] : std::exchange(groups_, {})) {
        // The group is requested before its members are checked, so it is created even if none of
        // them is left.
        IObjectGroup *group = scene.GetObjectGroup(remembered.name.c_str(), true);
        for (ISpaceObject *member : remembered.members)
            if (group && std::ranges::binary_search(present, member)) group->AddObject(member);
    }
}

void SceneNode::SaveGroups(const Scene &scene) {
    groups_.clear();
    ForEachChildObject(*this, [&](ISpaceObject &object) {
        // The mask holds indexes into this scene's groups. They are turned into names, because
        // another scene may number its groups differently.
        object.GetGroupMask().ForEachGroup([&](uint32_t index) {
            if (const IObjectGroup *group = scene.GetObjectGroupAt(index))
                GetGroupMembers(group->GetName()).push_back(&object);
            else
                common::LogError("caching object group failed!");
        });
    });
}

// Covers speakers and reverbs, while EnableReverbs can switch the reverbs alone.
void SceneNode::EnableSound(bool enable) {
    ForEachChildObject(*this, [&](ISpaceObject &object) {
        if (Speaker *speaker = Speaker::Of(&object)) speaker->SetEnabled(enable);
    });
    EnableReverbs(enable);
}

void SceneNode::EnableReverbs(bool enable) {
    ForEachChildObject(*this, [&](ISpaceObject &object) {
        if (AreaReverb *reverb = AreaReverb::Of(&object)) reverb->SetEnabled(enable);
    });
}

// --- The root

void SceneRoot::Release() { common::LogError("Fatal error! You can't release scene root node! "); }

bool SceneRoot::AttachObject(ISpaceObject *) {
    common::LogError("Fatal error! You can't attach object to scene root node!");
    return false;
}

void SceneRoot::OnChildAdded(SpaceNode &child) {
    // The node enters the scene before the listener hears of it, so the listener finds its
    // triggers, groups and tracks in place. Children of other node types are only reported.
    if (SceneNode *node = SceneNode::Of(&child)) node->OnAddToScene(*GetOwnerScene());
    if (IScene::IListener *listener = GetOwnerScene()->GetListener()) listener->OnNodeAdded(child);
}

void SceneRoot::OnChildLeaving(SpaceNode &child) {
    // By the time the listener is called, the node has already taken its contents back from the
    // scene.
    if (SceneNode *node = SceneNode::Of(&child)) node->OnRemoveFromScene(*GetOwnerScene());
    if (IScene::IListener *listener = GetOwnerScene()->GetListener()) listener->OnNodeRemoved(child);
}

} // namespace kivo::world
