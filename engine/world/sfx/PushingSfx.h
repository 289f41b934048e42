#pragma once

#include "engine/world/sfx/SfxBase.h"
#include "engine/world/vegetation/VegHitter.h"

// Effects that draw nothing but push what is around them.

namespace kivo::world {

// An invisible sphere that bends the plants of its scene.
class VegCollisionSfx final : public SfxBase {
public:
    VegCollisionSfx() : SfxBase(SfxType::VegCollision) {}

    void OnEnterScene(IScene &scene) override;
    void OnLeaveScene(IScene &scene) override;
    void ReleaseResources() override { hitter_.reset(); }

private:
    void AdvanceTime() override;

    VegHitterPtr hitter_;
};

// Each time it starts, it throws nearby physics bodies outwards and breaks open nearby models (see OpenModels).
class PhyExplodeSfx final : public SfxBase {
public:
    PhyExplodeSfx() : SfxBase(SfxType::PhyExplode) {}

    bool InitFromData(const SfxBaseData &record, int level) override;

private:
    void OnStateChanged(SfxState old) override;
};

} // namespace kivo::world
