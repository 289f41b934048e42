#pragma once

#include "engine/world/anim/AnimTypes.h"
#include "engine/world/model/Model.h"
#include "engine/world/sfx/particles/ObjectEmitter.h"

namespace kivo::world {

// An emitter whose particles are models. Normally these show the record's mesh, and are all created at the start. With
// hookAsParticle they are copies of the model above the effect, in its current pose. Copying is expensive, so there is
// a limit for all emitters together.
class ParticleModel final : public ObjectEmitter {
public:
    static constexpr uint32_t kMaxModels = 2000;
    static constexpr int kMaxCopies = 100, kMaxCopiesInFrame = 2;

    ParticleModel() : ObjectEmitter(SfxType::ParticleModel) { maxParticles_ = kMaxModels; }

    bool InitFromData(const SfxBaseData &record, int level) override;
    void ReleaseResources() override;
    void DetachTargets() override { host_.Drop(); }
    void SetPostProcessEnable(bool enable) override;

private:
    // For each slot.
    struct Pose {
        AnimIndex anim = 0;
        float time = 0;      // milliseconds
        bool isCopy = false; // still counts after a script has destroyed the model
    };

    void AdvanceTime() override;
    void InitParticle(uint32_t index) override;

    Model *GetModel(uint32_t slot) const { return Model::Of(GetObject(slot)); }
    bool AddModel(uint32_t slot, Model *model);
    bool CopyHost(uint32_t slot);
    void ReleaseCopy(uint32_t slot);
    void ReleaseCopies();
    void ShowPose(uint32_t index, bool isNew);
    void Animate(uint32_t index, Model &model);

    std::vector<Pose> poses_;
    ShaderParamSet extParams_;
    int32_t extKind_ = 0;
    ObjectWatch<Model> host_{[this](Model &) { ReleaseCopies(); }};
};

} // namespace kivo::world
