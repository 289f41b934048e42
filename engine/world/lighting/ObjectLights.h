#pragma once

#include "engine/math3d/Matrix.h"
#include "engine/world/lighting/LightSetCache.h"

namespace kivo::world {

class DynamicGiMap;
class ILight;
class IModel;
class IVisibleObject;
class PointCloudMgr;

// Tells the objects of a frame which lights they get. Up to 19 lights in view are one set for all. From 20 on, each
// object gets those of the first 32 that reach it, and a model the light that has been baked for its place. Hot.
class ObjectLights {
public:
    // It borrows both.
    ObjectLights(const DynamicGiMap &giMap, const PointCloudMgr &pointClouds);

    // Begins a frame. A light that has a shadow map comes first, for shaders read no other's; then directional
    // lights, spots and points, and of each the nearest to the eye first.
    void SetLights(std::span<ILight *const> lights, const math3d::Vector3 &eye);
    // At any time.
    void RemoveLight(const ILight &light);

    bool ChoosesPerObject() const { return choosesPerObject_; }
    // The first 20. It is the same set in every frame.
    render::ILightUsage &GetAll() const { return *all_; }
    // Good for this frame. A box that is not valid meets every light.
    render::ILightUsage &GetLightSetForBox(const AABB &box);

    // Both end in the object's UpdateLights. A model that stands in for many brings the box around them all.
    void Apply(IVisibleObject &object);
    void Apply(IModel &model, const AABB *box = nullptr);

private:
    static constexpr size_t kMostChoices = 32; // the bits of a mask

    // Ties go by the index, so that runs repeat.
    struct Ranked {
        int rank;
        float distance;
        uint32_t index;
        auto operator<=>(const Ranked &) const = default;
    };

    void AddChoice(size_t index, const ILight &light);
    uint32_t Choose(const AABB &box) const;
    void ApplyBakedLight(IModel &model, const render::ILightUsage &lights) const;

    // The lights to choose from, and their boxes axis by axis.
    std::array<render::ILightBase *, kMostChoices> choices_ = {};
    alignas(16) float low_[3][kMostChoices] = {}, high_[3][kMostChoices] = {};
    uint32_t present_ = 0, unbounded_ = 0; // masks
    bool choosesPerObject_ = false;
    LightSetCache cache_;

    std::vector<Ranked> order_;
    std::unique_ptr<render::ILightUsage> all_;
    const DynamicGiMap &giMap_;
    const PointCloudMgr &pointClouds_;
};

} // namespace kivo::world
