#pragma once

#include "engine/math3d/Matrix.h"

namespace kivo::world {

// From the mesh's description. Stiffnesses are the part of a fault that one frame mends, from 0 to 1.
struct DynamicBoneParams {
    float mass = 1;
    float damping = 0.3f;           // the part of its speed that it loses in a frame
    float planeStiffness = 0.5f;    // holds the tip as far along the bone's animated direction as it is long,
    float distanceStiffness = 0.5f; // as far from the joint,
    float tipStiffness = 0.5f;      // and where the animation has it
    float restLength = 1;           // along its x axis
};

// A bone that hangs and swings, such as hair or a tail. Its tip is a particle in the world's space, which gravity pulls
// and three constraints hold back; the bone points at it.
class DynamicBone {
public:
    explicit DynamicBone(const DynamicBoneParams &params);

    // The bone's matrix in its parent's space, turned towards the particle. `parent` is the parent bone's own
    // controller, if it has one; the step pulls at that as well. No time, no step.
    const math3d::Matrix &Update(const math3d::Matrix &local, const math3d::Matrix &parentWorld, DynamicBone *parent,
                                 float seconds);
    // The same without a step: turned as far as it was last time.
    math3d::Matrix Repeat(const math3d::Matrix &local) const;
    // It has been moved with all that is round it, and that is no swing.
    void MoveWithScene(const math3d::Vector3 &offset);

private:
    bool Leaps(const math3d::Matrix &to, float seconds);
    void Constrain(float fault, const math3d::Vector3 &gradient, float stiffness, DynamicBone *parent);
    void ReAim();

    DynamicBoneParams params_;
    bool isStarted_ = false, hasLeapt_ = false;     // the second in this step
    math3d::Vector3 previous_, current_, velocity_; // units, and units a second
    math3d::Vector3 travel_;                        // the same of the bone above
    math3d::Matrix local_, turn_ = math3d::kIdentity, corrected_;
    math3d::Matrix parentWorld_, world_;
};

} // namespace kivo::world
