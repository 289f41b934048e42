/*
 * Keeps a set of material groups supplied with a mirror image, and draws that image once per frame
 * if the mirror is planar. A planar mirror registers with the scene as a render dependency; its
 * render call tests visibility, sets the plane, and lets the scene's mirror manager fill the
 * context. The other kind draws nothing and pushes a background texture and its node's placement
 * into the materials whenever one of them changes. Both kinds write through the same material
 * controller, which is reset when a group is removed.
 */
#include "engine/world/mirror/Mirror.h"

#include "engine/math3d/ViewFrustum.h"
#include "engine/render/IRenderer.h"
#include "engine/render/extended/IPlanarMirror.h"
#include "engine/render/pipeline/ICameraBase.h"
#include "engine/render/pipeline/ISceneContext.h"
#include "engine/world/mirror/MirrorMgr.h"
#include "engine/world/objects/ICamera.h"
#include "engine/world/scene/Scene.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace kivo::world {

using common::g_interfaces;
using math3d::Vector3;

namespace {

constexpr int32_t kMirrorController = 3;
constexpr std::string_view kNamePrefix = "mirror_";
constexpr float kMinEyeHeight = 0.0001f;

// Shared by the mirrors of all scenes, and it only grows.
int64_t g_nextNumber = 0;

// Returns `given`, or a generated name that has not been used before.
std::string ChooseName(const char *given) {
    if (!given || !*given) return std::string(kNamePrefix) + std::to_string(g_nextNumber++);
    const std::string_view name = given;
    // Keeps generated names clear of given ones: after "mirror_7" the next number is at least 8.
    // Parsing stops at the first character that is not a digit, so "mirror_7b" counts as 7 too. A
    // number too large for 32 bits is ignored, and the 64-bit sum keeps the largest one from
    // overflowing.
    if (int32_t number; name.starts_with(kNamePrefix) &&
                        std::from_chars(given + kNamePrefix.size(), given + name.size(), number).ec == std::errc())
        g_nextNumber = std::max(g_nextNumber, int64_t(number) + 1);
    return given;
}

} // namespace

Mirror::Mirror(const char *name, bool asReflection)
    : planar_(asReflection ? nullptr : g_interfaces.renderer->CreatePlanarMirror()) {
    SetName(ChooseName(name).c_str());
}

// Groups can outlive the mirror, so each is removed properly. Just releasing the references would
// leave the overrides in their materials.
Mirror::~Mirror() {
    while (!groups_.empty()) RemoveMaterialGroup(groups_.back().get());
}

// `scene_` must be set before OnReflectModeChanged, because without a scene IsReflecting is false
// and the planar mirror would be disabled.
void Mirror::OnEnterScene(IScene &scene) {
    scene_ = Scene::Of(&scene);
    scene.AddRenderDependency(this);
    if (planar_) planar_->SetRegistered(true);
    OnReflectModeChanged();
    SpaceObject::OnEnterScene(scene);
}

void Mirror::OnLeaveScene(IScene &scene) {
    scene_ = nullptr;
    scene.RemoveRenderDependency(this);
    if (planar_) {
        planar_->SetRegistered(false);
        // Render passes the scene's environment to this context, so it is taken out again when the
        // mirror leaves that scene.
        planar_->GetSceneContext().SetEnvironment(nullptr);
    }
    SpaceObject::OnLeaveScene(scene);
}

// A planar mirror reads its node anew in each PrepareReflection. Only the other kind has copied
// position and size into materials, where they would go stale.
void Mirror::OnMoved() {
    if (!planar_) ShowInAll();
}

// --- Materials

bool Mirror::IsReflecting() const { return scene_ && scene_->GetMirrors().GetReflectMode() != MirrorMgr::kNone; }

void Mirror::OnReflectModeChanged() {
    if (!planar_) return;
    planar_->SetEnabled(IsReflecting());
    ShowInAll();
}

void Mirror::ApplyTo(render::IMaterialGroup &group) const {
    render::IMaterialController &overrides = *group.GetController(kMirrorController);
    if (planar_) {
        if (IsReflecting())
            overrides.SetTexture("TexReflection", planar_->GetReflectionTexture());
        else
            overrides.Reset();
        return;
    }
    if (background_) overrides.SetTexture("TexReflection", background_.get());
    // Without a node there is no placement to write; OnMoved comes back here later.
    if (const ISpaceNode *node = GetSpaceNode()) {
        overrides.SetVector3("MirrorPosition", node->GetWorldPosition());
        overrides.SetVector3("MirrorSize", node->GetWorldScale());
    }
}

void Mirror::ShowInAll() const {
    for (const render::MaterialGroupPtr &group : groups_) ApplyTo(*group);
}

bool Mirror::AddMaterialGroup(render::IMaterialGroup *group) {
    if (!group || std::ranges::count(groups_, group, &render::MaterialGroupPtr::get)) return false;
    ApplyTo(*groups_.emplace_back(render::Hold(group)));
    return true;
}

bool Mirror::RemoveMaterialGroup(render::IMaterialGroup *group) {
    const auto found = std::ranges::find(groups_, group, &render::MaterialGroupPtr::get);
    if (found == groups_.end()) return false;
    // The reset comes before the erase, which may release the last reference to the group.
    group->GetController(kMirrorController)->Reset();
    groups_.erase(found);
    return true;
}

void Mirror::SetBackground(const char *path) {
    if (planar_) return planar_->SetBackgroundTexture(path);
    background_ = path && *path ? g_interfaces.renderer->CreateTexture(path) : nullptr;
    ShowInAll();
}

void Mirror::SetQuality(int quality) {
    if (!planar_) return;
    planar_->SetQuality(quality);
    // Materials hold the texture they were given earlier, so it is fetched and handed out again in
    // case the new quality comes with another one.
    ShowInAll();
}

int Mirror::GetQuality() const { return planar_ ? planar_->GetQuality() : 0; }

void Mirror::SetBackgroundProp(const Four &values) {
    if (planar_) planar_->SetBackgroundProp(values);
}

void Mirror::SetBackgroundMove(const Four &values) {
    if (planar_) planar_->SetBackgroundMovement(values);
}

IMirror::Four Mirror::GetBackgroundProp() const { return planar_ ? planar_->GetBackgroundProp() : Four(); }
IMirror::Four Mirror::GetBackgroundMove() const { return planar_ ? planar_->GetBackgroundMovement() : Four(); }

// --- Every frame

bool Mirror::PrepareReflection() {
    const ICamera *viewer = scene_->GetActiveCamera();
    if (!viewer) return false;
    const ISpaceNode &node = *GetSpaceNode();
    const Vector3 &position = node.GetWorldPosition(), &size = node.GetScale();
    if (const MirrorMgr &manager = scene_->GetMirrors(); manager.cullRadius > 0) {
        const Vector3 away = position - manager.cullCenter;
        // The mirror counts as a circle whose radius is the diagonal of its x-z scale; height is
        // ignored. With a scale of 3 by 4 the reach is 5, so with a cull radius of 10 the mirror
        // is skipped beyond a distance of 15.
        if (std::hypot(away.x, away.z) > std::hypot(size.x, size.z) + manager.cullRadius) return false;
    } else if (const float reach = size.Length(); viewer->GetFrustum().CullBox(position, {reach, reach, reach}, true)) {
        return false;
    }

    const render::ICameraBase &camera = viewer->GetRenderCamera();
    const Vector3 normal = node.GetWorldRotation().GetRow(1).Normalized();
    // This is the height of the camera above the mirror plane. For a mirror at y = 2 that faces
    // up, an eye at y = 5 gives 3 and passes; one at y = 1 gives -1 and sees only the back. The
    // negated comparison also rejects NaN.
    if (!(normal.Dot(camera.GetWorldMatrix().GetRow(3) - position) > kMinEyeHeight)) return false;
    // Materials read the reflection at their position on the screen, so it needs the same camera shake and zoom.
    planar_->SetPlane({normal, normal.Dot(position)}, camera.GetFinalViewMatrix(), camera.GetFinalProjectionMatrix());
    return true;
}

// The context is reset before the visibility test, so a mirror that fails it does not keep the
// last frame's state. IsReflecting also guarantees the scene that PrepareReflection dereferences;
// the mirror must have a node by then. `wasDrawn_` is set only past the test, for the manager's
// count.
void Mirror::Render() {
    if (!planar_ || !IsReflecting()) return;
    render::ISceneContext &context = planar_->GetSceneContext();
    context.Reset();
    context.SetEnvironment(scene_->GetSceneContext()->GetEnvironment());
    if (!PrepareReflection()) return;
    wasDrawn_ = true;
    scene_->GetMirrors().RenderReflected(context);
}

} // namespace kivo::world
