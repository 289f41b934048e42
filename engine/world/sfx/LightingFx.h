#pragma once

#include "engine/world/objects/ILight.h"
#include "engine/world/sfx/SfxBase.h"
#include "engine/world/space/ObjectWatch.h"

#include <optional>

namespace kivo::world {

// A point light below the effect's node, created when the effect first plays and switched on only while it does. When
// told to die out it fades, like the flames it usually belongs to.
class LightingFx final : public SfxBase {
public:
    LightingFx() : SfxBase(SfxType::Light) {}

private:
    void AdvanceTime() override;
    void OnStateChanged(SfxState old) override;
    bool CanFinish() const override;
    void CreateLight();
    void Animate();

    ObjectWatch<ILight> light_;
    std::optional<double> fadeStart_; // effect time
};

} // namespace kivo::world
