#pragma once

#include "engine/world/anim/DynamicBone.h"
#include "engine/world/anim/Rig.h"

namespace kivo::world {

class MeshSkeletalData;

// What happens to an object on a socket, or to a bone, when an animation passes an event.
struct AnimTrigger {
    // These values are stored in files.
    enum class Type : uint32_t { Morph = 1, Sfx = 2, Speaker = 3, Model = 4, Bone = 5 };
    enum class Action { None, Start, Stop };

    uint32_t animHash = 0, eventHash = 0; // hashes of the names
    Type type = {};
    Action action = Action::None;
    // End the trigger's object when another animation starts, or when this one stops.
    bool respondsToChange = true, respondsToStop = false;
    uint16_t socket = 0, object = 0;

    // For effects
    bool staysInPlace = false; // when its animation changes or stops
    bool stopsSmoothly = false;
    int endSocket = -1; // where a beam ends; -1 if it is not a beam

    // For speakers
    bool createsEvent = true; // plays a new sound event each time, which stays where it starts
    std::string parameter;    // "name:value"

    uint16_t bone = kNoBone;
};

// The animation entries in the description of a skeletal mesh. They never change after loading.
struct MeshAnimEntries {
    AnimSets sets;
    std::vector<std::pair<uint32_t, DynamicBoneParams>> jiggleBones; // with the hashes of the bone names
    std::vector<AnimTrigger> triggers;

    // Also loads the animation files, on the calling thread. If the first file is missing, the mesh has no animations.
    void Read(const utils::XmlDoc &document, MeshSkeletalData &mesh);
    // Adds the triggers of the "_music.ags" file beside the mesh. That file may also add events to the first animation
    // file.
    void ReadMusicTriggers(const utils::XmlDoc &music, const MeshSkeletalData &mesh);
};

} // namespace kivo::world
