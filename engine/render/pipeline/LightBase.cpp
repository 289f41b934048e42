/*
 * Keeps the properties of one light and ties its shadow map to its settings. Setters check the
 * type first, so a property that the type lacks keeps its initial value. The shadow map exists
 * only while the light wants shadows and ShadowMapMgr is enabled; UpdateShadowMap brings it in
 * line with both.
 */
#include "engine/render/pipeline/LightBase.h"

#include "engine/math3d/Angles.h"
#include "engine/render/extended/LightCopyCache.h"
#include "engine/render/shadow/ShadowMapMgr.h"

#include <utility>

namespace kivo::render {

// The defaults go through the setters, so each type takes only what applies to it: a directional
// light ignores all five calls. The cones are 45 and 60 degrees wide.
LightBase::LightBase(LightType type, int32_t id) : type_(type), id_(id) {
    SetRange(10000);
    SetAttenuation(0, 0.001f, 0);
    SetPointLightRef({1, 1, 1, 1});
    SetInnerConeAngle(math3d::kPi / 4);
    SetOuterConeAngle(math3d::kPi / 3);
}

LightBase::~LightBase() {
    DropShadowMap();
    LightCopyCache::Instance().Remove(*this);
}

// Copies of the light may keep the shadow map alive.
void LightBase::DropShadowMap() {
    // The member is already null when DetachLight runs, so a nested or repeated call finds nothing
    // to drop.
    if (shadow_.map) std::exchange(shadow_.map, nullptr)->DetachLight(*this);
}

void LightBase::SetPosition(const math3d::Vector3 &position) {
    if (type_ != LightType::Directional) Change(position_, position);
}

void LightBase::SetDirection(const math3d::Vector3 &direction) {
    if (type_ != LightType::Point) Change(direction_, direction);
}

void LightBase::SetRange(float range) {
    if (type_ != LightType::Directional) Change(range_, range);
}

void LightBase::SetAttenuation(float constant, float linear, float quadratic) {
    if (type_ != LightType::Directional) Change(attenuation_, {constant, linear, quadratic});
}

void LightBase::GetAttenuation(float &constant, float &linear, float &quadratic) const {
    constant = attenuation_.x;
    linear = attenuation_.y;
    quadratic = attenuation_.z;
}

void LightBase::SetInnerConeAngle(float angle) {
    if (type_ == LightType::Spot) innerCone_ = angle;
}

void LightBase::SetOuterConeAngle(float angle) {
    if (type_ == LightType::Spot) outerCone_ = angle;
}

void LightBase::SetPointLightRef(const math3d::Color &color) {
    if (type_ == LightType::Point) reference_ = color;
}

// The wish is stored before the update, which reads it, and survives a false result. The result
// tells whether shadow maps are on at all, not whether this light has one.
bool LightBase::EnableShadow(bool on) {
    if (type_ == LightType::Spot) return true;
    shadow_.enabled = on;
    UpdateShadowMap();
    return ShadowMapMgr::Instance().IsEnabled();
}

// Can be called repeatedly: an existing map is kept, and a missing one is requested again.
void LightBase::UpdateShadowMap() {
    ShadowMapMgr &maps = ShadowMapMgr::Instance();
    if (!shadow_.enabled || !maps.IsEnabled())
        DropShadowMap();
    else if (!shadow_.map)
        shadow_.map = maps.CreateShadowMap(*this);
}

void LightBase::SetShadowQuality(int32_t quality) {
    if (quality == -1 || quality == shadow_.quality) return;
    shadow_.quality = quality;
    // The new quality is stored first, so the map can read it from the light during this call.
    if (shadow_.map) shadow_.map->OnQualityChanged();
}

void LightBase::SetShadowCasterInfo(float center, float radius) {
    shadow_.casterCenter = center;
    shadow_.casterRadius = radius;
}

void LightBase::GetShadowCasterInfo(float &center, float &radius) const {
    center = shadow_.casterCenter;
    radius = shadow_.casterRadius;
}

} // namespace kivo::render
