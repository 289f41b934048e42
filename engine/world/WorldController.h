/*
 * Stores tuning values for effects, texture sampling and skeletons, and hands out the seeds for
 * new effects. Setters write plain fields, and the getters return them as they are, so a change
 * counts from the next read. Nothing here locks or notifies a reader.
 */
#pragma once

#include "engine/math3d/Vector.h"
#include "engine/render/effect/IStatesCache.h"
#include "engine/utils/Random.h"
#include "engine/world/IWorldController.h"

namespace kivo::world {

class WorldController final : public IWorldController {
public:
    // Asynchronous loads finish in any order. So effects that they create have their own sequence of seeds, and all
    // other effects get reproducible ones.
    enum class SeedStream { Asynchronous, Synchronous };

    static WorldController &Instance();
    WorldController();

    // Seed for the random numbers of a new effect.
    uint32_t NextSfxSeed(SeedStream stream);

    void SetSpritesPercent(float share) override;
    float GetSpritesPercent() const override { return spritesPercent_; }
    void SetSfxLevel(int level) override;
    int GetSfxLevel() const override { return sfxLevel_; }
    void SetSfxMergeRender(bool merge) override { sfxMergeRender_ = merge; }
    bool IsSfxMergeRender() const override { return sfxMergeRender_; }
    void SetShakeRecvPos(const math3d::Vector3 &position) override { shakeRecvPos_ = position; }
    const math3d::Vector3 &GetShakeRecvPos() const override { return shakeRecvPos_; }
    void SetShakeWorkDist(float distance) override { shakeWorkDist_ = distance; }
    float GetShakeWorkDist() const override { return shakeWorkDist_; }
    void SetSamplerFilter(uint32_t filter, uint32_t maxAnisotropy) override;
    void SetSamplerMipLodBias(float bias) override { sampler_.lodBias = bias; }
    const render::SamplerDesc &GetSampler() const override { return sampler_; }
    void SetWaterTechnique(uint32_t kind) override;
    void SetProgressHidingTime(int time) override;
    int GetProgressHidingTime() const override { return progressHidingTime_; }
    void SetSkeletonDistances(float nearDistance, float farDistance) override;
    // Index 0 gives the near distance and any other index the far one, so no index reads past the
    // array.
    float GetSkeletonDistanceSq(int index) const override { return skeletonDistancesSq_[index != 0]; }

private:
    static constexpr int kMaxSfxLevel = 4;

    // Indexed by SeedStream, so the size must grow with that enum. The constructor seeds both.
    utils::Random seeds_[2];
    float spritesPercent_ = 1;
    int sfxLevel_ = kMaxSfxLevel;
    bool sfxMergeRender_ = true;
    math3d::Vector3 shakeRecvPos_;
    float shakeWorkDist_ = 300;
    render::SamplerDesc sampler_;
    int progressHidingTime_ = 0;
    // Kept as squares, so that a reader can compare them with a squared length and needs no root.
    // Both are 0 until SetSkeletonDistances is called.
    float skeletonDistancesSq_[2] = {};
};

} // namespace kivo::world
