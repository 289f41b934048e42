#pragma once

#include "engine/physics2d/IPhyScene2D.h"

class b2Joint;

namespace kivo::physics2d {

class PhyScene2D;

class PhyJoint2D final : public IPhyJoint2D {
public:
    // Between two bodies of the scene; null for numbers that cannot hold.
    static std::unique_ptr<PhyJoint2D> Create(PhyScene2D &scene, const JointDef &def);
    // The library ends the joint together with one of its bodies.
    static void Forget(b2Joint &joint);

    PhyJoint2D(PhyScene2D &scene, b2Joint &joint);
    ~PhyJoint2D() override { Destroy(); }
    bool Destroy() override;

private:
    PhyScene2D &scene_; // lives as long as the joint does
    b2Joint *joint_;
};

} // namespace kivo::physics2d
