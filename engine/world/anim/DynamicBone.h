#pragma once

#include "engine/math3d/Matrix.h"

namespace kivo::world {

// Parameters from the mesh's description. A stiffness is the fraction of an error that is corrected in 1/60 s, from 0
// to 1.
struct DynamicBoneParams {
    float mass = 1;
    float damping = 0.3f;           // fraction of the speed that is lost in 1/60 s
    float planeStiffness = 0.5f;    // keeps the tip at the bone's length along the animated direction
    float distanceStiffness = 0.5f; // keeps the tip at the bone's length from the joint
    float tipStiffness = 0.5f;      // pulls the tip towards its animated position
    float restLength = 1;           // length of the bone along its x axis
};

// A bone that swings, such as hair or a tail. Its tip is a particle in world space, which is affected by gravity and
// held by three constraints. The bone points at the particle.
class DynamicBone {
public:
    explicit DynamicBone(const DynamicBoneParams &params);

    // Returns the bone's matrix relative to its parent, turned towards the particle. `parent` is the DynamicBone of the
    // parent bone, or null; the constraints also pull at that. If `seconds` is 0, the particle does not move.
    const math3d::Matrix &Update(const math3d::Matrix &local, const math3d::Matrix &parentWorld, DynamicBone *parent,
                                 float seconds);
    // Turns the bone like the last Update, without advancing.
    math3d::Matrix Repeat(const math3d::Matrix &local) const;
    // Call when the whole scene has moved, so that this does not make the bone swing.
    void MoveWithScene(const math3d::Vector3 &offset);

private:
    bool IsTeleport(const math3d::Matrix &to, float seconds);
    void Advance(const math3d::Vector3 &origin, const math3d::Vector3 &direction, DynamicBone *parent, float seconds);
    // `part` is the length of the step in 1/60 s.
    void Constrain(float fault, const math3d::Vector3 &gradient, float stiffness, float part, DynamicBone *parent);
    void UpdateAim();

    DynamicBoneParams params_;
    bool isStarted_ = false, hasTeleported_ = false; // hasTeleported_: in the current step
    math3d::Vector3 previous_, current_, velocity_;  // units; the velocity is in units per second
    math3d::Vector3 origin_;                         // of the last frame
    math3d::Vector3 travel_;                         // velocity of the parent bone
    math3d::Matrix local_, turn_ = math3d::kIdentity, corrected_;
    math3d::Matrix parentWorld_, world_;
};

} // namespace kivo::world
