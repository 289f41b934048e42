#pragma once

#include "engine/math3d/Forward.h"

#include <cstdint>

namespace kivo::render {
struct SamplerDesc;
}

namespace kivo::world {

// Settings for all scenes, which scripts can change. Main thread only.
class IWorldController {
public:
    // Fraction of their particles that emitters spawn, 0 to 1.
    virtual void SetSpritesPercent(float share) = 0;
    virtual float GetSpritesPercent() const = 0;
    // Quality of the effects that are created from now on, 0 to 4.
    virtual void SetSfxLevel(int level) = 0;
    virtual int GetSfxLevel() const = 0;
    // Whether similar effects share draw calls.
    virtual void SetSfxMergeRender(bool merge) = 0;
    virtual bool IsSfxMergeRender() const = 0;

    // Effects shake the camera only if they are within the distance of the position.
    virtual void SetShakeRecvPos(const math3d::Vector3 &position) = 0;
    virtual const math3d::Vector3 &GetShakeRecvPos() const = 0;
    virtual void SetShakeWorkDist(float distance) = 0;
    virtual float GetShakeWorkDist() const = 0;

    // How models sample all of their textures. Filter 0 is the nearest texel, any other is linear.
    virtual void SetSamplerFilter(uint32_t filter, uint32_t maxAnisotropy) = 0;
    virtual void SetSamplerMipLodBias(float bias) = 0;
    virtual const render::SamplerDesc &GetSampler() const = 0;

    // Applies to all terrains. `kind` is an extended technique, which is ignored unless it draws water.
    virtual void SetWaterTechnique(uint32_t kind) = 0;

    // Only stored.
    virtual void SetProgressHidingTime(int time) = 0;
    virtual int GetProgressHidingTime() const = 0;
    // If `farDistance` is 0, it is twice the near distance.
    virtual void SetSkeletonDistances(float nearDistance, float farDistance) = 0;
    virtual float GetSkeletonDistanceSq(int index) const = 0; // 0 near, 1 far

protected:
    ~IWorldController() = default;
};

} // namespace kivo::world
