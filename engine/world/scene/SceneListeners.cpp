/*
 * Walks a subtree of the scene to shift it by an offset, or to tell its objects that the scene has
 * become active or inactive. Objects hear of it through ISceneListener, if they implement it.
 */
#include "engine/world/scene/SceneListeners.h"

#include "engine/world/model/InstanceMover.h"
#include "engine/world/scene/SceneNode.h"
#include "engine/world/space/ISceneListener.h"

namespace kivo::world {

using math3d::Vector3;

static void MoveSubtree(SpaceNode &node, const Vector3 &offset, bool isTop, InstanceMover &instances) {
    // All other nodes have moved with their parents.
    if (isTop || !(node.GetInheritFlags() & Inherit::kPosition)) node.SetPosition(node.GetPosition() + offset);
    if (auto *listener = dynamic_cast<ISceneListener *>(node.GetObject())) listener->OnSceneMoved(offset);
    // Instances have positions of their own, which do not follow the model's node.
    if (IModel *model = AsModel(node.GetObject()); model && model->GetInstanceCount() > 0)
        instances.Move(*model, [&](const Vector3 &position) { return position + offset; });
    for (uint32_t i = 0; SpaceNode *child = node.GetChild(i); ++i) MoveSubtree(*child, offset, false, instances);
}

void MoveWithScene(SpaceNode &top, const Vector3 &offset) {
    // One mover serves the whole subtree.
    InstanceMover instances;
    MoveSubtree(top, offset, true, instances);
    // This comes last, since triggers and parts are not nodes of the tree and the walk above does
    // not reach them.
    if (SceneNode *node = SceneNode::Of(&top)) node->OnSceneMoved(offset);
}

void NotifySceneActive(const SpaceNode &top, bool isActive) {
    if (auto *listener = dynamic_cast<ISceneListener *>(top.GetObject())) listener->OnSceneActive(isActive);
    for (uint32_t i = 0; const SpaceNode *child = top.GetChild(i); ++i) NotifySceneActive(*child, isActive);
}

} // namespace kivo::world
