#pragma once

#include "engine/math3d/Angles.h"
#include "engine/math3d/Vector.h"

// Models that follow a socket of another model of their scene, without being its children. Main thread only.

namespace kivo::world {

class IScene;
class Model;

struct ModelLink {
    Model *follower, *leader;
    int ownSocket;    // that comes to lie on the leader's; below 0, the follower's origin does
    int leaderSocket; // below 0, its origin
    // While the follower's ragdoll is on, that socket or origin is pinned there by a body, which turns within these.
    math3d::Vector3 angularLower = {-math3d::kPi, -math3d::kPi, -math3d::kPi}, angularUpper = -angularLower;
    int pin = -1;
};

// False unless both are in one scene, and for a follower that has a leader.
bool AttachByBone(const ModelLink &link);
void DetachByBone(const Model &follower);
// It leaves its scene: it neither follows nor leads any more.
void ForgetBoneLinks(const Model &model);
// Null for one that follows none.
const Model *FindLeader(const Model &follower);
// After the scene's update.
void PlaceLinkedModels(const IScene &scene);

} // namespace kivo::world
