#pragma once

#include "engine/world/sfx/particles/ObjectEmitter.h"

namespace kivo::world {

// An emitter whose particles are whole effects. All are created at the start, and restarted for each new particle.
class ParticleRes final : public ObjectEmitter {
public:
    // Whether all emitters together hold so many effects that no more are created. The first time, the log lists the
    // emitters.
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
