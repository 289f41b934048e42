#pragma once

#include "engine/world/sfx/SfxBase.h"

namespace kivo::world {

// Base class of effects that draw nothing but change something else while they play: the camera, the game speed, a
// model's materials, a post-process stage. They have no scene node and are updated by their group, unless the record
// asks for a node.
class ControlSfxBase : public SfxBase {
public:
    float GetSortDistance(const math3d::Vector3 &) const override { return 0; }
    utils::XmlDoc WriteDebugInfo(const utils::XmlDoc &parent) const override;

protected:
    using SfxBase::SfxBase;
};

} // namespace kivo::world
