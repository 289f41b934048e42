#pragma once

#include "engine/world/sfx/SfxBase.h"
#include "engine/world/vegetation/VegHitter.h"

// The two kinds that draw nothing, but push what is around them.

namespace kivo::world {

// A ball that bends the plants of its scene.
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

// Each time that it starts, it throws the bodies of its scene's physics away, and opens the models that can be opened.
class PhyExplodeSfx final : public SfxBase {
public:
    PhyExplodeSfx() : SfxBase(SfxType::PhyExplode) {}

    bool InitFromData(const SfxBaseData &record, int level) override;

private:
    void OnStateChanged(SfxState old) override;
};

} // namespace kivo::world
