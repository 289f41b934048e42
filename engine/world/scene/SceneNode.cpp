#include "engine/world/scene/SceneNode.h"

#include "engine/common/log/LogPrint.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/space/UniqueNameGenerator.h"

namespace kivo::world {

namespace {

constinit UniqueNameGenerator g_names("SceneNode");

} // namespace

SceneNode::SceneNode(const char *name) : SpaceNode(g_names.NextName()) {
    if (name) SetName(name);
}

void SceneNode::SetBounding(const AABB &box, BoundsSpace space) {
    if (GetParent() && GetName().View() != kPreloadName) return common::LogError("Can't change aabb of scene node!");
    SpaceNode::SetBounding(box, space);
}

void SceneRoot::Release() { common::LogError("Fatal error! You can't release scene root node! "); }

bool SceneRoot::AttachObject(ISpaceObject *) {
    common::LogError("Fatal error! You can't attach object to scene root node!");
    return false;
}

void SceneRoot::OnChildAdded(SpaceNode &child) {
    if (IScene::IListener *listener = GetOwnerScene()->GetListener()) listener->OnNodeAdded(child);
}

void SceneRoot::OnChildLeaving(SpaceNode &child) {
    if (IScene::IListener *listener = GetOwnerScene()->GetListener()) listener->OnNodeRemoved(child);
}

} // namespace kivo::world
