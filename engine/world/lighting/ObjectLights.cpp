/*
 * Ranks the lights of a frame once, then picks the ones that reach each object. SetLights must run
 * first: it sorts the lights, fills the shared set and, if there are many, stores the boxes of the
 * best ranked ones as bit positions. For each object, Choose turns its box into a mask of those
 * bits, and the cache turns the mask into a light set, so objects with equal masks share one.
 * Models also get baked light, to which the lights of their set may be added.
 */
#include "engine/world/lighting/ObjectLights.h"

#include "engine/render/IRenderer.h"
#include "engine/utils/profiling/PerfScope.h"
#include "engine/world/lighting/DynamicGiMap.h"
#include "engine/world/model/IModel.h"
#include "engine/world/objects/ILight.h"
#include "engine/world/scene/PointCloudMgr.h"
#include "engine/world/space/SpaceNode.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace kivo::world {

using math3d::Vector3;

namespace {

// The object must have a space node, since the result is dereferenced at once.
const SpaceNode &NodeOf(const ISpaceObject &object) { return *SpaceNode::Of(object.GetSpaceNode()); }
const AABB &BoxOf(const ISpaceObject &object) { return NodeOf(object).GetBounding(BoundsSpace::World); }

// Adds the light that the six sides of a cube around `center` receive.
void AddLight(DynamicGiMap::Cube &cube, const render::ILightBase &light, const Vector3 &center) {
    Vector3 toLight = -light.GetDirection();
    float intensity = std::abs(light.GetIntensity());
    if (light.GetType() == LightType::Point) {
        toLight = light.GetPosition() - center;
        // Falls from 1 at the light to 0 at its range: with range 10 and distance 5 it is 0.75.
        // The negated comparison also rejects NaN, which a range of 0 can cause.
        const float nearness = 1 - toLight.Dot(toLight) / (light.GetRange() * light.GetRange());
        if (!(nearness > 0)) return;
        intensity *= std::pow(nearness, light.GetCutoffAndBias()[0] + 0.001f);
    } else if (light.GetType() != LightType::Directional) {
        return;
    }
    const float square = toLight.Dot(toLight);
    if (!std::isnormal(square)) return;
    const math3d::Color &color = light.GetDiffuse();
    // Each axis gets its squared share of the direction, and the shares add up to 1. For (3, 0,
    // -4), +x gets 9/25 and -z gets 16/25. A negative component selects the odd index of its pair
    // of sides.
    for (size_t side = 0; const float component : {toLight.x, toLight.y, toLight.z}) {
        Vector3 &lit = cube[side + (component < 0)];
        lit = lit + Vector3{color.r, color.g, color.b} * (intensity * component * component / square);
        side += 2;
    }
}

} // namespace

ObjectLights::ObjectLights(const DynamicGiMap &giMap, const PointCloudMgr &pointClouds)
    : all_(common::g_interfaces.renderer->CreateLightUsage(LightSetCache::kMaxLights)), giMap_(giMap),
      pointClouds_(pointClouds) {}

// --- The lights of a frame

void ObjectLights::SetLights(std::span<ILight *const> lights, const Vector3 &eye) {
    order_.clear();
    for (uint32_t i = 0; i < lights.size(); ++i) {
        const Vector3 offset = NodeOf(*lights[i]).GetWorldPosition() - eye;
        const float distance = offset.Dot(offset);
        // The type is negated so that higher values sort first. The squared distance is enough for
        // sorting. NaN must be replaced, because it has no order and std::sort needs a consistent
        // one.
        order_.push_back({-int(lights[i]->GetType()), std::isnan(distance) ? 0 : distance, i});
    }
    std::sort(order_.begin(), order_.end());
    const auto main = std::ranges::find_if(
        order_, [&](const Ranked &entry) { return lights[entry.index]->GetRenderLight().GetShadowMap(); });
    // Moves only this light and keeps the order of the others: A, B, M, C becomes M, A, B, C.
    if (main != order_.end()) std::rotate(order_.begin(), main, main + 1);

    // Masks refer to positions in the old order, so the sets cached for them must go before new
    // choices are stored.
    cache_.Clear();
    all_->ClearLights();
    for (const Ranked &entry : order_) all_->AddLight(&lights[entry.index]->GetRenderLight());
    choosesPerObject_ = lights.size() >= size_t(LightSetCache::kMaxLights);
    present_ = unbounded_ = first_ = 0;
    choices_ = {};
    for (size_t i = 0; choosesPerObject_ && i < std::min(lights.size(), kMaxChoices); ++i)
        AddChoice(i, *lights[order_[i].index]);
}

void ObjectLights::AddChoice(size_t index, const ILight &light) {
    const AABB &box = BoxOf(light);
    choices_[index] = &light.GetRenderLight();
    present_ |= 1u << index;
    unbounded_ |= uint32_t(!box.valid) << index;
    for (size_t i = 0; const auto axis : {&Vector3::x, &Vector3::y, &Vector3::z}) {
        low_[i][index] = box.min.*axis;
        high_[i++][index] = box.max.*axis;
    }
}

// The choice becomes null instead of being erased, so the other lights keep their bits and masks
// that are already cached stay correct. The cache skips null lights when it fills a set.
void ObjectLights::RemoveLight(const ILight &light) {
    render::ILightBase *gone = &light.GetRenderLight();
    all_->RemoveLight(gone);
    cache_.RemoveLight(*gone);
    std::ranges::replace(choices_, gone, nullptr);
}

// --- The lights of an object

uint32_t ObjectLights::Choose(const AABB &box) const {
    using math3d::detail::Float4;
    typedef int32_t Int4 __attribute__((vector_size(16)));
    // Each lane tests one light and has its own bit. The bits move up by 4 per round, so the
    // second round uses 16, 32, 64 and 128. A comparison gives all ones or zero in a lane, which
    // keeps or clears the bit. Boxes that only touch also meet.
    Int4 met = {}, bits = {1, 2, 4, 8};
    for (size_t i = 0; i < kMaxChoices; i += 4, bits <<= 4) {
        const auto meets = [&](size_t axis, float from, float to) {
            return (*reinterpret_cast<const Float4 *>(&low_[axis][i]) <= to) &
                   (*reinterpret_cast<const Float4 *>(&high_[axis][i]) >= from);
        };
        met |= bits & meets(0, box.min.x, box.max.x) & meets(1, box.min.y, box.max.y) & meets(2, box.min.z, box.max.z);
    }
    // Unused slots have boxes at the origin that can meet the object, so present_ removes them. If
    // more than 20 lights remain, the loop clears the highest bits first, which belong to the
    // lights ranked last.
    uint32_t mask = box.valid ? (uint32_t(met[0] | met[1] | met[2] | met[3]) | unbounded_) & present_ : present_;
    while (std::popcount(mask) > LightSetCache::kMaxLights) mask ^= std::bit_floor(mask);
    return mask;
}

render::ILightUsage &ObjectLights::GetLightSetForBox(const AABB &box) {
    if (!choosesPerObject_) return *all_;
    const uint32_t mask = Choose(box);
    // Isolates the lowest set bit, which is the first light of the set: 1100 gives 0100. An empty
    // mask adds nothing. IsFirst reads the bits collected here.
    first_ |= mask & -mask;
    return cache_.Get(mask, choices_);
}

bool ObjectLights::IsFirst(const render::ILightBase &light) const {
    if (all_->GetLight(0) == &light) return true;
    for (uint32_t bits = first_; bits; bits &= bits - 1)
        if (choices_[size_t(std::countr_zero(bits))] == &light) return true;
    return false;
}

void ObjectLights::Apply(IVisibleObject &object) {
    object.UpdateLights(choosesPerObject_ ? &GetLightSetForBox(BoxOf(object)) : all_.get());
}

void ObjectLights::Apply(IModel &model, const AABB *box) {
    if (!choosesPerObject_) {
        // Baked light is only applied when lights are chosen per object, so a cube from an earlier
        // frame must not remain.
        model.ClearAmbientCube();
        return model.UpdateLights(all_.get());
    }
    render::ILightUsage &lights = GetLightSetForBox(box ? *box : BoxOf(model));
    ApplyBakedLight(model, lights);
    model.UpdateLights(&lights);
}

void ObjectLights::ApplyBakedLight(IModel &model, const render::ILightUsage &lights) const {
    const BakedLightNeeds needs = model.GetBakedLightNeeds();
    if (needs.harmonics && pointClouds_.GetCount() > 0 && !model.IsSHLightingSet()) {
        utils::PerfScope<"PointCloud"> scope;
        const Vector3 position =
            model.GetBoundingBox(BoundsSpace::Local).GetCenter() + NodeOf(model).GetWorldPosition();
        if (PointCloudData::Record sample; pointClouds_.Sample(position, sample))
            model.SetSHLighting(PointCloudData::Pack(sample));
    }
    if (!needs.WantsCube()) return;
    const AABB box = model.GetBoundingBox(BoundsSpace::World);
    DynamicGiMap::Cube cube = giMap_.Sample(box);
    // Stops at the first null light, or at once if the model doesn't want lights in its cube.
    for (uint32_t i = 0; const render::ILightBase *light = needs.lightsInCube ? lights.GetLight(i) : nullptr; ++i)
        AddLight(cube, *light, box.GetCenter());
    model.SetAmbientCube(cube);
}

} // namespace kivo::world
