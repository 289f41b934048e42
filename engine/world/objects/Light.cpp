/*
 * Keeps a renderer's light in step with the scene node that carries it, and decides when the light
 * has a shadow map. Moves and changes of range or usage pass through UpdateBounds to the node.
 * Changes of usage, scene or the deferred shadow switch pass through UpdateShadowState and
 * SetShadowMapEnable to UpdateRegistration, which enters the shadow map in the scene or takes it
 * out. Most setters also work without a node or a scene, and the missing part is made up for in
 * OnAttach and OnEnterScene.
 */
#include "engine/world/objects/Light.h"

#include "engine/common/log/LogPrint.h"
#include "engine/math3d/BoxMaking.h"
#include "engine/render/IRenderer.h"
#include "engine/world/objects/LightMgr.h"
#include "engine/world/scene/IObjectGroup.h"
#include "engine/world/shadow/ShadowMapDependency.h"

#include <cmath>
#include <limits>

namespace kivo::world {

using math3d::Vector3;

namespace {

// The value of pi with which scene files were written.
constexpr float kFilePi = 3.14f;
constexpr size_t kInfoNameLength = 16;

} // namespace

// SetDiffuse writes to light_ at once, so the renderer's light must not be null.
Light::Light(std::unique_ptr<render::ILightBase> light) : light_(std::move(light)) { SetDiffuse({1, 1, 1, 1}); }

Light::~Light() { LightFactory::Instance().RemoveLive(*this); }

void Light::OnAttach(ISpaceNode &node) {
    VisibleObject::OnAttach(node);
    UpdateBounds();
}

void Light::OnEnterScene(IScene &scene) {
    // Must be set first, because UpdateShadowState returns at once without a scene.
    scene_ = &scene;
    UpdateBounds();
    UpdateShadowState();
    // Still needed after UpdateShadowState: if the shadow was already on, as for a light that
    // comes from another scene, SetShadowMapEnable returns before it registers anything.
    UpdateRegistration();
    VisibleObject::OnEnterScene(scene);
}

void Light::OnLeaveScene(IScene &scene) {
    // Without a scene, UpdateRegistration takes the shadow map out of the old one. The map itself
    // is kept for the next scene.
    scene_ = nullptr;
    UpdateRegistration();
    VisibleObject::OnLeaveScene(scene);
}

void Light::OnMoved() {
    if (!GetSpaceNode()) return;
    UpdateBounds();
    light_->SetPosition(GetSpaceNode()->GetWorldPosition());
    // Shaders expect a unit vector, whatever the node's scale.
    light_->SetDirection(GetSpaceNode()->GetWorldMatrix().GetRow(2).Normalized());
}

void Light::OnSceneMoved(const Vector3 &offset) {
    if (shadow_) shadow_->OnSceneMoved(offset);
}

void Light::UpdateBounds() {
    ISpaceNode *node = GetSpaceNode();
    if (!node) return;
    AABB box = CubeAround(node->GetWorldPosition(), light_->GetRange());
    // A global light gets an invalid box, however large its range is.
    box.valid = !IsGlobal();
    node->SetBounding(box, BoundsSpace::World);
}

void Light::SetDirection(const Vector3 &direction) {
    const float length = direction.Length();
    // The negated test also refuses NaN. The old direction stays in that case, as it does for a
    // zero or infinite length.
    if (!(length > 0) || !std::isfinite(length)) return;
    const Vector3 z = direction.Normalized();
    // Builds a rotation whose third row is z and whose second row never points up. For (0, 0, 1)
    // the product is (0, 1, 0), which is flipped to (0, -1, 0), and the first row becomes (-1, 0,
    // 0). A direction along the x axis gives a zero product, so the z axis replaces it.
    Vector3 y = z.Cross({1, 0, 0});
    if (y.IsZero()) y = z.Cross({0, 0, 1});
    y = (y.y > 0 ? -y : y).Normalized();
    if (ISpaceNode *node = GetSpaceNode()) {
        math3d::Matrix3 rotation;
        rotation.SetRows(y.Cross(z), y, z);
        node->SetWorldRotation(rotation);
    }
    light_->SetDirection(z);
}

void Light::GetWorldDir(Vector3 &out) const {
    if (!GetSpaceNode()) return common::LogError("Light::GetWorldDir failed: light has no space node!");
    out = GetSpaceNode()->GetWorldRotation().GetRow(2);
}

void Light::SetUsage(int32_t flags) {
    // The flags go first, because the bounds and the shadow state are derived from them.
    light_->SetFlags(flags);
    light_->SetLitEnable(IsLit());
    UpdateBounds();
    UpdateShadowState();
}

void Light::SetGlobal(bool global) {
    light_->SetFlags(global ? GetUsage() & ~LightUse::kLocal : GetUsage() | LightUse::kLocal);
    UpdateBounds();
}

void Light::SetRange(float range) {
    light_->SetRange(range);
    UpdateBounds();
}

int32_t Light::GetEffectivePriority() const {
    if (!IsShadowEnabled()) return priority_;
    // A light with a shadow ignores its own priority: it gets 2147483647 if it is unlit, and
    // 2147483646 if it is lit.
    return std::numeric_limits<int32_t>::max() - (IsLit() ? 1 : 0);
}

void Light::SetDiffuse(const math3d::Color &color) {
    diffuse_.SetTarget(color);
    // The renderer gets the transition's current color, while GetDiffuse returns the target.
    CommitDiffuse();
}

// Does not apply the name and the type in `info`. The light's own type decides whether the range,
// attenuation and cone angles are used. Angles are in degrees there, so 90 becomes 1.57 here, and
// GetLightInfo turns it back into 90 with the same constant.
void Light::SetLightInfo(const LightInfo &info) {
    SetEnable(info.enabled);
    SetUsage(info.usage);
    if (ISpaceNode *node = GetSpaceNode()) node->SetPosition(info.position);
    SetDirection(info.direction);
    if (GetType() == LightType::Directional) return;
    SetRange(info.range);
    SetAttenuation(info.attenuation[0], info.attenuation[1], info.attenuation[2]);
    SetInnerConeAngle(info.innerAngle * kFilePi / 180);
    SetOuterConeAngle(info.outerAngle * kFilePi / 180);
}

// Fields that do not apply keep their old values: the position without a node, the range and
// attenuation of a directional light, and the cone angles of anything but a spot light.
void Light::GetLightInfo(LightInfo &info) const {
    info.name = GetName().View().substr(0, kInfoNameLength);
    info.type = GetType();
    info.enabled = IsEnable();
    info.usage = GetUsage();
    if (const ISpaceNode *node = GetSpaceNode()) info.position = node->GetPosition();
    info.direction = GetDirection();
    if (info.type == LightType::Directional) return;
    info.range = GetRange();
    light_->GetAttenuation(info.attenuation[0], info.attenuation[1], info.attenuation[2]);
    if (info.type != LightType::Spot) return;
    info.innerAngle = light_->GetInnerConeAngle() * 180 / kFilePi;
    info.outerAngle = light_->GetOuterConeAngle() * 180 / kFilePi;
}

// One of two ways is enough: realtime shadows by usage alone, or deferred shadows, which also need
// the light's own switch and the renderer's. The result replaces whatever was passed to
// SetShadowMapEnable directly.
void Light::UpdateShadowState() {
    if (!scene_) return;
    const int32_t usage = GetUsage();
    const bool forward = (usage & LightUse::kShadow) && (usage & LightUse::kRealtime);
    const bool deferred = deferredShadow_ && (usage & LightUse::kDeferredShadow) &&
                          common::g_interfaces.renderer->IsDeferredLightingEnabled();
    SetShadowMapEnable(forward || deferred);
}

void Light::SetShadowMapEnable(bool on) {
    if (on == light_->IsShadowEnabled()) return;
    light_->EnableShadow(on);
    if (on && !shadow_) {
        // Created when first needed and kept when the shadow is switched off. The two settings may
        // have been made before the map existed, so they are handed over now.
        shadow_ = ShadowMapDependency::Create(*this);
        SetLispsmEnable(lispsmEnable_);
        SetLispsmRate(lispsmRate_);
    }
    UpdateRegistration();
}

void Light::UpdateRegistration() {
    IScene *wanted = shadow_ && light_->IsShadowEnabled() ? scene_ : nullptr;
    if (wanted == registered_) return;
    // shadow_ is never reset, so it still holds the pointer that was registered.
    if (registered_) registered_->RemoveRenderDependency(shadow_.get());
    registered_ = wanted;
    if (!registered_) return;
    registered_->AddRenderDependency(shadow_.get());
    WarnOfOtherSuns();
}

// Warns if there are several suns with shadows, because only one of them ever shows any. It is fine for several lamps,
// because the camera decides which of them shows shadows.
void Light::WarnOfOtherSuns() const {
    const auto isShadingSun = [](const ILight &light) {
        return light.GetType() == LightType::Directional && light.GetRenderLight().GetShadowMap() &&
               (light.GetUsage() & LightUse::kRealtime);
    };
    // Starts at 1 for this light, which the query leaves out. Two other suns with realtime shadow
    // maps give 3.
    int maps = 1;
    ObjectQuery count([&](ISpaceObject &object, int) {
        const ILight &other = static_cast<ILight &>(object);
        maps += &other != this && isShadingSun(other);
    });
    if (IObjectMgr *lights = scene_->GetObjectMgr(TypeId::kLight); lights && isShadingSun(*this))
        lights->QueryObjects(count);
    if (maps > 1) common::LogWarning("there are more than 1 dynamic shadowmap in the scene, %d", maps);
}

void Light::SetDeferedShadowEnable(bool on) {
    deferredShadow_ = on;
    UpdateShadowState();
}

bool Light::SetLispsmEnable(bool on) {
    lispsmEnable_ = on;
    if (shadow_) shadow_->lispsmEnable = on;
    return bool(shadow_);
}

// Without a shadow map, leaves `on` unchanged and returns false, even if SetLispsmEnable has
// stored a value for later.
bool Light::GetLispsmEnable(bool &on) const {
    if (shadow_) on = shadow_->lispsmEnable;
    return bool(shadow_);
}

bool Light::SetLispsmRate(float rate) {
    lispsmRate_ = rate;
    if (shadow_) shadow_->lispsmRate = rate;
    return bool(shadow_);
}

bool Light::GetLispsmRate(float &rate) const {
    if (shadow_) rate = shadow_->lispsmRate;
    return bool(shadow_);
}

bool Light::SetGroupLit(const char *name, bool lit) {
    if (!name) return false;
    if (!scene_) {
        common::LogError("Light::SetGroupLit failed, light was not in scene!");
        return false;
    }
    const IObjectGroup *group = scene_->GetObjectGroup(name, false);
    if (!group) {
        common::LogError("Light::SetGroupLit failed: group %s was not found in owner scene!", name);
        return false;
    }
    // The mask holds the groups that are not lit, so lighting a group removes its bits.
    unlitGroups_ = lit ? unlitGroups_.Without(group->GetMask()) : unlitGroups_.With(group->GetMask());
    return true;
}

} // namespace kivo::world
