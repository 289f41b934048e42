#pragma once

#include "engine/world/sfx/particles/ObjectEmitter.h"

namespace kivo::world {

// Particles that are whole effects. All are made at the start, and each begins anew with its particle.
class ParticleRes final : public ObjectEmitter {
public:
    // All emitters together hold so many effects that no further one is made. The first time it tells the log who does.
    static bool IsLimitHit();

    ParticleRes();

    bool InitFromData(const SfxBaseData &record, int level) override;
    void ReleaseResources() override;
    void SetControlFlag(bool forbidsShakes) override;

private:
    ~ParticleRes() override;
    void AdvanceTime() override;
    void OnAlphaChanged() override;
    void InitParticle(uint32_t index) override;
    void Retire(IVisibleObject &object) override;
    ISfxBase *GetEffect(uint32_t slot) const { return AsSfx(GetObject(slot)); }

    int created_ = 0;
};

} // namespace kivo::world
