#pragma once

#include "engine/world/objects/ILight.h"
#include "engine/world/sfx/SfxBase.h"
#include "engine/world/space/ObjectWatch.h"

#include <optional>

namespace kivo::world {

// A point light below its node, which is made when it first plays, and shines while it does. Told to die out it fades,
// as the flames around it do.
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
    std::optional<double> dyingSince_; // of its own time
};

} // namespace kivo::world
