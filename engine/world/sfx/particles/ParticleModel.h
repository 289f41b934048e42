#pragma once

#include "engine/world/anim/AnimTypes.h"
#include "engine/world/model/Model.h"
#include "engine/world/sfx/particles/ObjectEmitter.h"

namespace kivo::world {

// Particles that are models: of the record's file, all made at the start; or, when it is hooked, copies of the model
// that the effect hangs under, in the pose that this has at their birth. Copying is dear, and rationed for all
// emitters.
class ParticleModel final : public ObjectEmitter {
public:
    static constexpr uint32_t kMostModels = 2000;
    static constexpr int kMostCopies = 100, kMostCopiesInFrame = 2;

    ParticleModel() : ObjectEmitter(SfxType::ParticleModel) { mostParticles_ = kMostModels; }

    bool InitFromData(const SfxBaseData &record, int level) override;
    void ReleaseResources() override;
    void DetachTargets() override { host_.Drop(); }
    void SetPostProcessEnable(bool enable) override;

private:
    // Of a slot.
    struct Pose {
        AnimIndex anim = 0;
        float time = 0;      // milliseconds
        bool isCopy = false; // it counts as one, even if a script has destroyed its model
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
