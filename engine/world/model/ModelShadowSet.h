#pragma once

#include "engine/math3d/Plane.h"
#include "engine/render/effect/IParamTable.h"

#include <span>
#include <vector>

namespace kivo::world {

// The planar shadows that scripts have added to a model. They are only stored, and not drawn.
class ModelShadowSet {
public:
    static constexpr size_t kMaxShadows = 8;

    struct Plane {
        math3d::Plane plane;
        uint32_t mode;
    };
    struct ModelShadow {
        size_t plane;
        int32_t lightId;              // the light may be gone
        render::ParamTablePtr values; // of the technique ShadowOnPlane; null if unsupported
        bool isShown;
    };

    // Shadows of the same mode share a plane if its values differ by at most 0.0001.
    void AddShadow(const math3d::Plane &plane, int32_t lightId, uint32_t mode);
    void Clear();
    void SetAlpha(int32_t lightId, uint8_t alpha);
    // Also applies to shadows that are added later.
    void SetFlag(bool isShown);

    std::span<const ModelShadow> GetShadows() const { return shadows_; }
    std::span<const Plane> GetPlanes() const { return planes_; }

private:
    std::vector<ModelShadow> shadows_;
    std::vector<Plane> planes_;
    bool isShown_ = true;
};

} // namespace kivo::world
