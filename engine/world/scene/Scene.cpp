/*
 * Runs the life of a scene, from its first two nodes to its deletion, and advances its parts in a
 * fixed order with each Update. The Create calls get an object from a factory and hang it below
 * the default node. OnObjectEnter and OnObjectLeave keep the managers, the update list and the
 * other references in step with the objects. Release shuts the scene down at once but defers
 * Destroy, so for a while a released scene still exists and must refuse new contents. A
 * GraphOperation spans the work that may change the node tree on the way.
 */
#include "engine/world/scene/Scene.h"

#include "engine/collision/ISceneCol.h"
#include "engine/game/IGame.h"
#include "engine/world/WorldState.h"
#include "engine/world/decal/DecalObjFactory.h"
#include "engine/world/decal/DecalObjMgr.h"
#include "engine/world/decal/IDecalObject.h"
#include "engine/world/label/SimUiObject.h"
#include "engine/world/label/TextObject.h"
#include "engine/world/lighting/DynamicGiMap.h"
#include "engine/world/mirror/MirrorMgr.h"
#include "engine/world/model/BoneLinks.h"
#include "engine/world/model/ModelFactory.h"
#include "engine/world/objects/Camera.h"
#include "engine/world/objects/CameraMgr.h"
#include "engine/world/objects/Light.h"
#include "engine/world/objects/LightMgr.h"
#include "engine/world/scene/ModelFader.h"
#include "engine/world/scene/PointCloudMgr.h"
#include "engine/world/scene/SceneBackground.h"
#include "engine/world/scene/SceneFactory.h"
#include "engine/world/scene/SceneListeners.h"
#include "engine/world/scene/SceneNode.h"
#include "engine/world/scene/ScenePostProcess.h"
#include "engine/world/scene/SceneView.h"
#include "engine/world/scenefile/SceneFiles.h"
#include "engine/world/shapes/PrimObject.h"
#include "engine/world/shapes/SpaceLines.h"
#include "engine/world/space/NodeMotion.h"
#include "engine/world/space/NodeTracks.h"
#include "engine/world/vegetation/VegetationMgr.h"

#include <cmath>

namespace kivo::world {

using common::LogError;

namespace {

// Incremented before use, so the first scene gets 1. After 65535 it wraps to 0, and the numbers
// repeat.
uint16_t g_lastSerial = 0;

} // namespace

Scene::Scene(const math3d::Vector3 &halfSize)
    : root_(new SceneRoot(*this)), files_(std::make_unique<SceneFiles>(*this)),
      pointClouds_(std::make_unique<PointCloudMgr>()), dynamicGi_(std::make_unique<DynamicGiMap>()),
      serial_(++g_lastSerial), halfSize_(halfSize) {
    // The nodes are added in the body, when all members of the scene have been constructed.
    root_->AddChild(new SceneNode(SceneNode::kDefaultName), false);
    root_->AddChild(new SceneNode(SceneNode::kPreloadName), false);
}

Scene::~Scene() = default;

void Scene::Release() {
    // A second call returns here, so Destroy is deferred only once.
    if (std::exchange(isReleased_, true)) return;
    GraphOperation operation;
    // The listener belongs to the script wrapper, and may be deleted with it.
    listener_ = nullptr;
    lodGroup_.Clear(); // a LOD callback may have called this, and the next ones must not run without a scene
    SetActive(false);
    link_.Detach();
    SceneFactory::Instance().RemoveScene(*this);
    // The pointer travels as void, so it must be cast back to Scene, the type it had here, and not
    // to IScene.
    GraphOperation::Defer([](void *scene) { static_cast<Scene *>(scene)->Destroy(); }, this);
}

// Takes the parts down in dependency order and deletes the scene. Streaming stops before the nodes
// go, and the view goes before them too, so OnObjectLeave finds no view to clean up.
void Scene::Destroy() {
    if (game::IGame *game = common::g_interfaces.game) game->RemoveEvents(static_cast<IScene *>(this));
    files_->StopStreaming();
    ground_.End();
    triggers_.Clear();
    view_.reset();
    look_.RemoveSkyBox();
    if (ISpaceNode *added = root_->FindChild(SceneNode::kDefaultName)) added->Release();
    root_->Destroy();
    groups_.ReleaseAll();
    managers_.Release();
    ModelFactory::Instance().OnSceneUnload();
    // This is released last, because the script wrappers of its objects may run scripts.
    const common::Held<collision::ISceneCol> colScene(GetColScene(false));
    // colScene is a local variable, so its destructor runs after this line, when the members are
    // gone already. Nothing below may use the scene.
    delete this;
}

void Scene::VisitScripts(python::Visitor &visit) const {
    root_->VisitScripts(visit);
    ground_.VisitScripts(visit);
}

void Scene::SetActive(bool active) {
    // exchange returns the old state, so sound, nodes and post-processing are switched only on a
    // change. The lights and the script link below are handled on every call.
    if (std::exchange(isActive_, active) != active) {
        EnableSound(active);
        NotifySceneActive(*root_, active);
        look_.GetPostProcess().Show(active);
    }
    if (active) RefreshLights(); // the renderer's lighting may have been switched since
    if (active)
        link_.SetRetained(true);
    else
        GraphOperation::ReleaseLater(link_.Unretain());
}

void Scene::SetListener(IListener *listener) {
    // Setting the same listener again is accepted. To change to another one, set null first.
    if (listener && listener_ && listener != listener_) return LogError("You can have one listener in a scene only!");
    listener_ = listener;
}

// Advances the scene by one step. Without an active camera only the counter moves: the clock
// stands still, and no part is updated.
void Scene::Update(float milliseconds) {
    ++updateCount_;
    // Remembers the result of the last call, so three updates in a row without a camera give one
    // warning, not three.
    const bool missedCamera = std::exchange(missesCamera_, !GetActiveCamera());
    if (missesCamera_ && !missedCamera) common::LogWarning("No active camera specified!");
    if (missesCamera_) return;
    GraphOperation operation;
    // One NaN or infinity added here would stay in the clock for good, so such a step adds
    // nothing.
    if (std::isfinite(milliseconds)) clock_ += milliseconds;
    look_.Step(clock_);
    triggers_.Step(clock_);
    files_->UpdateLoading();
    trackedNodes_.ForEach([](NodeTracks &tracks) { tracks.Update(); });
    updatedObjects_.ForEach([](ISpaceObject &object) { object.Update(); });
    PlaceLinkedModels(*this);
    managers_.Update();
    // The update of an object may have removed the camera.
    if (const ICamera *camera = GetActiveCamera()) lodGroup_.Update(*camera);
    ground_.Update(milliseconds);
}

void Scene::StepMovingNodes(float milliseconds) {
    GraphOperation operation;
    movingNodes_.ForEach([&](NodeMotion &motion) { motion.StepMove(milliseconds); });
}

void Scene::AddMovingNode(NodeMotion &motion) {
    if (!movingNodes_.Add(&motion)) LogError("node is in auto moving nodes already!");
}

void Scene::RemoveMovingNode(NodeMotion &motion) {
    if (!movingNodes_.Remove(&motion)) LogError("can find node in auto moving nodes!");
}

// The object must be attached to a node already, because the node is used without a check. If the
// type's manager refuses the object, it is not listed for updates and the listener does not hear
// of it.
void Scene::OnObjectEnter(ISpaceObject &object) {
    ISpaceNode &node = *object.GetSpaceNode();
    IVisibleObject *visible = object.GetVisibleObject();
    if (visible && !g_worldSettings.sceneDetail && (node.GetFlag() & NodeFlag::kDetail)) visible->SetVisible(false);
    node.EnableVisibilityEntry(true);

    IObjectMgr *manager = GetObjectMgr(object.GetTypeId());
    if (manager && !manager->AddObject(&object)) return;
    if (object.NeedsUpdate()) ListForUpdate(object);
    if (listener_) listener_->OnObjectAdded(object);
}

void Scene::ListForUpdate(ISpaceObject &object) {
    SpaceNode *node = SpaceNode::Of(object.GetSpaceNode());
    // Does nothing for an object that has no node, or whose node belongs to another scene. The
    // node's depth and sceneListIndex identify the entry, and OnObjectLeave uses the same two to
    // remove it.
    if (node && node->GetOwnerScene() == this) updatedObjects_.Add(object, node->GetDepth(), node->sceneListIndex);
}

bool Scene::OnObjectLeave(ISpaceObject &object) {
    SpaceNode &node = *SpaceNode::Of(object.GetSpaceNode());
    updatedObjects_.Remove(node.GetDepth(), node.sceneListIndex);
    groups_.RemoveObject(object);
    managers_.cameras->OnCameraLeave(object);
    // There is no view before the first Render, and none after Destroy has reset it.
    if (view_) view_->Remove(object, isRendering_);
    if (IModel *model = AsModel(&object)) lodGroup_.RemoveModel(model);

    if (IObjectMgr *manager = GetObjectMgr(object.GetTypeId())) return manager->RemoveObject(&object);
    if (listener_) listener_->OnObjectRemoved(object);
    return true;
}

ISpaceNode *Scene::GetRootNode() const { return root_; }

ISceneFiles &Scene::GetFiles() { return *files_; }

void Scene::ClearPointCloud() {
    root_->ForEachSceneNode([](SceneNode &node) { node.SetPointCloud(""); });
}

ISpaceNode &Scene::GetDefaultNode() {
    ISpaceNode *node = root_->FindChild(SceneNode::kDefaultName);
    // The node may have been removed or renamed.
    if (!node) root_->AddChild(node = new SceneNode(SceneNode::kDefaultName), false);
    return *node;
}

// isReleased_ is tested first, because GetDefaultNode could otherwise create a new node in a scene
// that waits for Destroy.
bool Scene::AddNode(ISpaceNode *node) { return !isReleased_ && GetDefaultNode().AddChild(node, false); }

ISpaceNode *Scene::AddObject(ISpaceObject *object) {
    if (!object) {
        LogError("Scene::AddObject failed: invalid space object!");
        return nullptr;
    }
    return isReleased_ ? nullptr : GetDefaultNode().AddChild(object, false);
}

bool Scene::RemoveObject(ISpaceObject *object) {
    if (!object) {
        LogError("Scene::RemoveObject failed: invalid object!");
        return false;
    }
    ISpaceNode *node = object->GetSpaceNode();
    if (!node || node->GetScene() != this) {
        LogError("Scene::RemoveObject failed: object is not in this scene!");
        return false;
    }
    // Takes the object's node out of the tree, instead of detaching the object from the node.
    return node->RemoveFromParent();
}

void Scene::TranslateAll(const math3d::Vector3 &offset) {
    // One test covers all three components, since a NaN or infinity in any of them makes the sum
    // of squares not finite. It also refuses offsets so large that their squares overflow.
    if (!std::isfinite(offset.Dot(offset))) return LogError("Scene::TranslateAll failed: invalid offset!");
    GraphOperation operation;
    // Everything that follows nodes is moved first. Then it finds its nodes where it expects them, and does not take
    // the change for a movement.
    ground_.MoveWithScene(offset);
    managers_.vegetation->MoveHitters(offset);
    files_->MoveWithScene(offset);
    // Moves the direct children of the root, not the root itself. GetChild ends the loop by
    // returning null after the last one.
    for (uint32_t i = 0; SpaceNode *child = root_->GetChild(i); ++i) MoveWithScene(*child, offset);
    triggers_.MoveWithScene(offset);
    managers_.mirrors->cullCenter += offset;
    dynamicGi_->MoveWithScene(offset);
    look_.Raise(offset.y);
}

template <class Object>
Object *Scene::AddNewObject(Object *object) {
    if (!object) return nullptr;
    // Uses a node of its own, to distinguish a refusal from an object that a listener has destroyed.
    GraphOperation operation;
    // An object that has a node already keeps it. Otherwise it gets a new one.
    SpaceNode *node = SpaceNode::Of(object->GetSpaceNode());
    if (!node) (node = NewSpaceNode())->AttachObject(object);
    if (!AddNode(node)) node->Release();
    // The node is asked, not the object, which may no longer exist. Callers must go on with the
    // returned pointer instead of the one they passed in.
    return node->GetObject() ? object : nullptr;
}

ILight *Scene::CreateLight(LightType type) { return AddNewObject(LightFactory::Instance().CreateLight(type)); }

IPrimObject *Scene::CreatePrimObject(render::PrimitiveKind kind, uint32_t format, bool hasDefaultLook) {
    return AddNewObject(PrimObjectFactory::Instance().CreatePrimObject(kind, format, hasDefaultLook));
}

ISpaceLines *Scene::CreateSpaceLines(LineType type, bool hasVertexColors, math3d::Color32 color) {
    return AddNewObject(SpaceLinesFactory::Instance().CreateSpaceLines(type, hasVertexColors, color));
}

ITextObject *Scene::CreateTextObject(std::string text, render::FontPtr font, foundation::Encoding encoding) {
    return AddNewObject(TextObjectRegistry::Instance().Create(std::move(text), std::move(font), encoding));
}

ISimUiObject *Scene::CreateSimUiObject(render::ITexture *texture, int32_t depth) {
    return AddNewObject(SimUiObjectRegistry::Instance().CreateFromTexture(texture, depth));
}

ISimUiObject *Scene::CreateSimUiObjectEx(render::ITextureGroup &group, int32_t depth) {
    return AddNewObject(SimUiObjectRegistry::Instance().CreateFromTextureGroup(group, depth));
}

IDecalObject *Scene::CreateDecal(render::ITexture *texture) {
    return AddNewObject(DecalObjFactory::Instance().CreateDecal(texture));
}

void Scene::EnableDecal(bool enable) {
    // A scene without a decal manager ignores the call, and IsDecalEnabled then returns false.
    if (auto *decals = FindManager<DecalObjMgr>(*this)) decals->SetEnabled(enable);
}

bool Scene::IsDecalEnabled() const {
    const auto *decals = FindManager<DecalObjMgr>(*this);
    return decals && decals->IsEnabled();
}

void Scene::RefreshLights() { managers_.lights->RefreshShadowStates(); }

ICamera *Scene::CreateCamera(bool makeActive) {
    GraphOperation operation;
    Camera *camera = CameraFactory::Instance().CreateCamera();
    camera->SetNearFar(defaultNear_, defaultFar_);
    // The pointer is replaced by the result, because the camera may not have survived its entry. A
    // null camera is then neither activated nor returned as if it existed.
    camera = AddNewObject(camera);
    if (camera && makeActive) SetActiveCamera(camera);
    return camera;
}

bool Scene::SetActiveCamera(ICamera *camera) { return managers_.cameras->SetActiveCamera(camera); }

ICamera *Scene::GetActiveCamera() const { return managers_.cameras->GetActiveCamera(); }

// Hands the track to the caller like TakeTrack, but logs a warning on each call.
TrackPtr Scene::RemoveTrack(ITrack *track) {
    common::LogWarning("Track in scene is not finished!");
    return tracks_.Take(track);
}

void Scene::SetUserProperty(const char *key, const UserProperty &value) {
    // A null key is ignored. An existing key gets the new value.
    if (key) userProperties_.insert_or_assign(key, value);
}

const UserProperty *Scene::GetUserProperty(const char *key) const {
    const auto found = key ? userProperties_.find(key) : userProperties_.end();
    // Map entries do not move, so the pointer stays valid while other keys are added. Setting the
    // same key again changes the value behind it.
    return found == userProperties_.end() ? nullptr : &found->second;
}

bool Scene::SetBackground(const char *first, const char *second, float mix) {
    return look_.GetBackground().Set(first, second, mix);
}

const char *Scene::GetBackgroundPath() const { return look_.GetBackground().GetPath().c_str(); }

void Scene::SetBackgroundVisible(bool visible) { look_.GetBackground().isVisible = visible; }

void Scene::LoadPostProcess(const char *path) { look_.GetPostProcess().Load(path); }

void Scene::RefreshPostProcess() {
    // Hides the post-processing first and then shows it only if the scene is active, so an
    // inactive scene stays hidden.
    look_.GetPostProcess().Show(false);
    look_.GetPostProcess().Show(isActive_);
}

} // namespace kivo::world
