#pragma once

#include "engine/math3d/Forward.h"

#include <cstdint>

namespace kivo::render {
struct SamplerDesc;
}

namespace kivo::world {

// What scripts tune for all scenes. Main thread only.
class IWorldController {
public:
    // The share of their particles that emitters emit, 0 to 1.
    virtual void SetSpritesPercent(float share) = 0;
    virtual float GetSpritesPercent() const = 0;
    // The quality of the effects that are made from now on, 0 to 4.
    virtual void SetSfxLevel(int level) = 0;
    virtual int GetSfxLevel() const = 0;
    // Whether like effects share their draws.
    virtual void SetSfxMergeRender(bool merge) = 0;
    virtual bool IsSfxMergeRender() const = 0;

    // An effect shakes the camera only within that distance of that place.
    virtual void SetShakeRecvPos(const math3d::Vector3 &position) = 0;
    virtual const math3d::Vector3 &GetShakeRecvPos() const = 0;
    virtual void SetShakeWorkDist(float distance) = 0;
    virtual float GetShakeWorkDist() const = 0;

    // How models sample all of their textures. A filter is 0 for the nearest texel, and linear otherwise.
    virtual void SetSamplerFilter(uint32_t filter, uint32_t maxAnisotropy) = 0;
    virtual void SetSamplerMipLodBias(float bias) = 0;
    virtual const render::SamplerDesc &GetSampler() const = 0;

    // For all terrains. A kind of extended technique that draws no water changes nothing.
    virtual void SetWaterTechnique(uint32_t kind) = 0;

    // Both are only kept.
    virtual void SetProgressHidingTime(int time) = 0;
    virtual int GetProgressHidingTime() const = 0;
    // A far distance of 0 is twice the near one.
    virtual void SetSkeletonDistances(float nearDistance, float farDistance) = 0;
    virtual float GetSkeletonDistanceSq(int index) const = 0; // 0 near, 1 far

protected:
    ~IWorldController() = default;
};

} // namespace kivo::world
