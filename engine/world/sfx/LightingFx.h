#pragma once

#include "engine/world/objects/ILight.h"
#include "engine/world/sfx/SfxBase.h"
#include "engine/world/space/ObjectWatch.h"

namespace kivo::world {

// A point light below its node, which is made when it first plays, and shines while it does.
class LightingFx final : public SfxBase {
public:
    LightingFx() : SfxBase(SfxType::Light) {}

private:
    void AdvanceTime() override;
    void OnStateChanged(SfxState old) override;
    void CreateLight();
    void Animate();

    ObjectWatch<ILight> light_;
};

} // namespace kivo::world
