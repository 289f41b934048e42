#pragma once

#include "engine/math3d/Angles.h"
#include "engine/math3d/Vector.h"

// Models that follow a socket of another model of their scene, without being its children. Main thread only.

namespace kivo::world {

class IScene;
class Model;

struct ModelLink {
    Model *follower, *leader;
    int ownSocket;    // the follower's socket that is aligned; below 0: its origin
    int leaderSocket; // the leader's socket; below 0: its origin
    // While the follower's ragdoll is active, a physics constraint holds the follower there. These are its limits of
    // rotation.
    math3d::Vector3 angularLower = {-math3d::kPi, -math3d::kPi, -math3d::kPi}, angularUpper = -angularLower;
    int pin = -1;
};

// Returns false if the models are not in the same scene, or if the follower already has a leader.
bool AttachByBone(const ModelLink &link);
void DetachByBone(const Model &follower);
// Call when the model leaves its scene. Ends its links, both as a follower and as a leader.
void RemoveBoneLinks(const Model &model);
// Returns null if the model does not follow another.
const Model *FindLeader(const Model &follower);
// Moves the followers in the scene to their leaders. Call after the scene's update.
void PlaceLinkedModels(const IScene &scene);

} // namespace kivo::world
