#pragma once

#include "engine/world/anim/DynamicBone.h"
#include "engine/world/anim/Rig.h"

namespace kivo::world {

class MeshSkeletalData;

// What happens to an object on a socket, or to a bone, when an animation passes an event.
struct AnimTrigger {
    // Files know the numbers.
    enum class Type : uint32_t { Morph = 1, Sfx = 2, Speaker = 3, Model = 4, Bone = 5 };
    enum class Action { None, Start, Stop };

    uint32_t animHash = 0, eventHash = 0; // of their names
    Type type = {};
    Action action = Action::None;
    bool respondsToChange = true, respondsToStop = false; // of its animation, by taking the object away
    uint16_t socket = 0, object = 0;
    uint16_t bone = kNoBone;
};

// What the description of a skeletal mesh says about moving it. It never changes once it is read.
struct MeshAnimEntries {
    AnimSets sets;
    std::vector<std::pair<uint32_t, DynamicBoneParams>> jiggleBones; // by the hashes of their names
    std::vector<AnimTrigger> triggers;

    // Loads the animation files on this thread. Without the first, it has none.
    void Read(const utils::XmlDoc &document, MeshSkeletalData &mesh);
};

} // namespace kivo::world
