#pragma once

#include "engine/world/sfx/SfxBase.h"

namespace kivo::world {

// An effect that draws nothing, but changes something else while it plays: the camera, the game's speed, a model's
// materials, a post-process stage. Its group updates it, and it has no node, unless its record says otherwise.
class ControlSfxBase : public SfxBase {
public:
    float GetSortDistance(const math3d::Vector3 &) const override { return 0; }
    utils::XmlDoc WriteDebugInfo(const utils::XmlDoc &parent) const override;

protected:
    using SfxBase::SfxBase;
};

} // namespace kivo::world
