#pragma once

#include "engine/math3d/Plane.h"
#include "engine/render/effect/IParamTable.h"

#include <span>
#include <vector>

namespace kivo::world {

// A model's planar shadows, as scripts have asked for them. They are only kept: nothing draws them.
class ModelShadowSet {
public:
    static constexpr size_t kMostShadows = 8;

    struct Plane {
        math3d::Plane plane;
        uint32_t mode;
    };
    struct ModelShadow {
        size_t plane;
        int32_t lightId;              // the light may be gone
        render::ParamTablePtr values; // of the technique ShadowOnPlane; null on a device without it
        bool isShown;
    };

    // Shadows share a plane of the same mode whose numbers differ by at most 0.0001.
    void AddShadow(const math3d::Plane &plane, int32_t lightId, uint32_t mode);
    void Clear();
    void SetAlpha(int32_t lightId, uint8_t alpha);
    // Also for those that come later.
    void SetFlag(bool isShown);

    std::span<const ModelShadow> GetShadows() const { return shadows_; }
    std::span<const Plane> GetPlanes() const { return planes_; }

private:
    std::vector<ModelShadow> shadows_;
    std::vector<Plane> planes_;
    bool isShown_ = true;
};

} // namespace kivo::world
