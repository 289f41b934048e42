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
    bool respondsToChange = true, respondsToStop = false; // of its animation, by ending its object
    uint16_t socket = 0, object = 0;

    // An effect's
    bool staysInPlace = false; // when its animation changes or stops
    bool stopsSmoothly = false;
    int endSocket = -1; // of a beam

    // A speaker's
    bool createsEvent = true; // a new one each time, which stays where it starts
    std::string parameter;    // "name:value"

    uint16_t bone = kNoBone;
};

// What the description of a skeletal mesh says about moving it. It never changes once it is read.
struct MeshAnimEntries {
    AnimSets sets;
    std::vector<std::pair<uint32_t, DynamicBoneParams>> jiggleBones; // by the hashes of their names
    std::vector<AnimTrigger> triggers;

    // Loads the animation files on this thread. Without the first, it has none.
    void Read(const utils::XmlDoc &document, MeshSkeletalData &mesh);
    // Those of the "_music.ags" beside the mesh, which may also add their events to the first animation file.
    void ReadMusicTriggers(const utils::XmlDoc &music, const MeshSkeletalData &mesh);
};

} // namespace kivo::world
