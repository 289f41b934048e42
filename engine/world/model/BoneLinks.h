#pragma once

// Models that follow a socket of another model of their scene, without being its children. Main thread only.

namespace kivo::world {

class IScene;
class Model;

struct ModelLink {
    Model *follower, *leader;
    int ownSocket;    // that comes to lie on the leader's; below 0, the follower's origin does
    int leaderSocket; // below 0, its origin
};

// False unless both are in one scene, and for a follower that has a leader.
bool AttachByBone(const ModelLink &link);
void DetachByBone(const Model &follower);
// It leaves its scene: it neither follows nor leads any more.
void ForgetBoneLinks(const Model &model);
// After the scene's update.
void PlaceLinkedModels(const IScene &scene);

} // namespace kivo::world
