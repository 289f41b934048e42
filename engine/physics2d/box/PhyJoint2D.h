#pragma once

#include "engine/physics2d/IPhyScene2D.h"

class b2Joint;

namespace kivo::physics2d {

class PhyScene2D;

class PhyJoint2D final : public IPhyJoint2D {
public:
    // Both bodies must be in the scene. Returns null if a number is invalid.
    static std::unique_ptr<PhyJoint2D> Create(PhyScene2D &scene, const JointDef &def);
    // Returns null if the joint has been destroyed, and only waits for the end of a step.
    static PhyJoint2D *Of(b2Joint &joint);
    // Called when Box2D destroys the joint together with one of its bodies.
    static void DetachJoint(b2Joint &joint);

    PhyJoint2D(PhyScene2D &scene, const JointDef &def) : scene_(scene), def_(def) {}
    ~PhyJoint2D() override { Destroy(); }
    bool Destroy() override;

    // Recreates the Box2D joint, because it is built for the masses of its bodies and remembers the impulses of the
    // last step. Not during a step.
    void Recreate();
    // How far the bodies are from where the joint should hold them, in units and radians.
    float GetStrain() const;
    // Logs a warning and destroys the joint. Not during a step.
    void Break();

private:
    bool Make();

    PhyScene2D &scene_; // valid while joint_ is not null
    const JointDef def_;
    b2Joint *joint_ = nullptr;
};

} // namespace kivo::physics2d
