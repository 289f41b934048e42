#pragma once

#include "engine/physics2d/IPhyScene2D.h"

class b2Joint;

namespace kivo::physics2d {

class PhyScene2D;

class PhyJoint2D final : public IPhyJoint2D {
public:
    // Between two bodies of the scene; null for numbers that cannot hold.
    static std::unique_ptr<PhyJoint2D> Create(PhyScene2D &scene, const JointDef &def);
    // Null for one that has been destroyed, and waits for the end of a step.
    static PhyJoint2D *Of(b2Joint &joint);
    // The library ends the joint together with one of its bodies.
    static void Forget(b2Joint &joint);

    PhyJoint2D(PhyScene2D &scene, const JointDef &def) : scene_(scene), def_(def) {}
    ~PhyJoint2D() override { Destroy(); }
    bool Destroy() override;

    // The library's joint is made for what its bodies weigh, and remembers the last step's impulses. Not during a step.
    void Renew();
    // How far its bodies are from where it wants them, in units and radians.
    float GetStrain() const;
    // It ends, with a line in the log. Not during a step.
    void GiveWay();

private:
    bool Make();

    PhyScene2D &scene_; // lives as long as the joint does
    const JointDef def_;
    b2Joint *joint_ = nullptr;
};

} // namespace kivo::physics2d
