#pragma once

#include <LinearMath/btTransform.h>

#include <memory>

class btRigidBody;
class btTypedConstraint;

namespace kivo::collision {

struct ConstraintRecord;

// A hinge's limits count from the direction in which the second body lies, seen from the joint's frame on that body.
// 0 for a body on the hinge's axis.
float GetHingeAngle(const btTransform &frameB);
// A cone's x axis points at the second body's centre, and its y axis stays as near to the given one as it can. The
// frame as given where either has no direction.
btTransform AimConeFrame(const btTransform &frameB);

// The joint's places grow with `scale`. Null, with an error line that names the file, for an unknown type.
std::unique_ptr<btTypedConstraint> MakeJoint(const ConstraintRecord &record, btRigidBody &a, btRigidBody &b,
                                             float scale, const char *file);

} // namespace kivo::collision
