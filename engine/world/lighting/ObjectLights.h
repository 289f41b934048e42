#pragma once

#include "engine/math3d/Matrix.h"
#include "engine/world/lighting/LightSetCache.h"

namespace kivo::world {

class DynamicGiMap;
class ILight;
class IModel;
class IVisibleObject;
class PointCloudMgr;

// Assigns lights to the objects of a frame. If there are up to 19 lights in view, all objects share one set. With 20 or
// more, each object gets those of the first 32 that reach it, and models also get the baked light at their position.
// Hot path.
class ObjectLights {
public:
    // Both must outlive this object.
    ObjectLights(const DynamicGiMap &giMap, const PointCloudMgr &pointClouds);

    // Starts a frame. A light with a shadow map comes first, because shaders only read the shadow map of the first
    // light. Then come directional lights, spot lights and point lights, each sorted by the distance from `eye`.
    void SetLights(std::span<ILight *const> lights, const math3d::Vector3 &eye);
    // Can be called at any time.
    void RemoveLight(const ILight &light);

    bool ChoosesPerObject() const { return choosesPerObject_; }
    // A set with the first 20 lights. It is the same object in every frame.
    render::ILightUsage &GetAll() const { return *all_; }
    // Valid for this frame. An invalid box intersects all lights.
    render::ILightUsage &GetLightSetForBox(const AABB &box);
    // True if the light comes first in GetAll, or for any object since SetLights.
    bool IsFirst(const render::ILightBase &light) const;

    // Both call the object's UpdateLights. For a model that represents many, `box` contains all of them.
    void Apply(IVisibleObject &object);
    void Apply(IModel &model, const AABB *box = nullptr);

private:
    static constexpr size_t kMaxChoices = 32; // the bits of a mask

    // If all else is equal, the index decides, so that runs are reproducible.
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
    std::array<render::ILightBase *, kMaxChoices> choices_ = {};
    alignas(16) float low_[3][kMaxChoices] = {}, high_[3][kMaxChoices] = {};
    uint32_t present_ = 0, unbounded_ = 0, first_ = 0; // masks
    bool choosesPerObject_ = false;
    LightSetCache cache_;

    std::vector<Ranked> order_;
    std::unique_ptr<render::ILightUsage> all_;
    const DynamicGiMap &giMap_;
    const PointCloudMgr &pointClouds_;
};

} // namespace kivo::world
