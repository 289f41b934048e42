#pragma once

#include <LinearMath/btTransform.h>

#include <memory>

class btRigidBody;
class btTypedConstraint;

namespace kivo::collision {

struct ConstraintRecord;

// Returns the angle from which the limits of a hinge are measured: the direction to the center of the second body, in
// the joint's frame on that body. 0 if the center is on the hinge's axis.
float GetHingeAngle(const btTransform &frameB);
// Rotates the frame of a cone joint so that its x axis points at the center of the second body. The y axis stays as
// close to the given one as possible. Returns the frame unchanged if either direction is undefined.
btTransform AimConeFrame(const btTransform &frameB);

// `scale` applies to the positions of the joint. For an unknown type, logs an error that names the file, and returns
// null.
std::unique_ptr<btTypedConstraint> MakeJoint(const ConstraintRecord &record, btRigidBody &a, btRigidBody &b,
                                             float scale, const char *file);

} // namespace kivo::collision
