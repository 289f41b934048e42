#pragma once

#include "engine/common/memory/Held.h"
#include "engine/loading/SharedObject.h"
#include "engine/math3d/Matrix.h"

#include <string>
#include <vector>

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::world {

class TrackData;

inline constexpr uint16_t kNoSocket = 0xFFFF;

// A file that a model shows or plays on a socket.
struct SocketObjectData {
    enum class Kind { None = 0, Sfx = 1, Model = 2, Other = 3 };

    std::string path; // a file, or "project:event" for a sound; empty if the slot has no object
    uint32_t pathHash = 0;
    common::Held<SharedObject> resource; // null unless it is loaded
    uint16_t refSocketIdx = kNoSocket;
    bool active = false;

    Kind GetKind() const;
    bool IsSoundEvent() const { return path.find(':') != std::string::npos; }
};

// A place on a mesh to which objects can be attached. Read on the loader thread; afterwards it belongs to the main
// thread.
struct SocketData {
    static constexpr uint32_t kBindAll = 7;
    static constexpr uint32_t kBindOnce = 0x10; // a trigger's effect starts at the socket, and does not follow it

    int32_t flags = 0;
    std::string name;
    std::string boneName; // in lower case
    int16_t bone = -1;
    uint32_t bindType = kBindAll;
    math3d::Matrix matrixToBone = math3d::kIdentity;
    std::shared_ptr<TrackData> track; // moves the socket; usually null
    bool syncToMorph = false;         // the track is synchronized with the vertex frames
    std::vector<SocketObjectData> boundObjects;
    bool mustShow = true;

    // In old files, the objects belong to an animation.
    std::string animationName;
    int16_t animationIndex = -1;
    float startTime = 0; // milliseconds
    bool hideOnAnimSwitch = true;

    // `version` is that of the element "Sockets". Missing attributes keep their defaults.
    void Read(const utils::XmlDoc &element, int version);
    // Reads everything except the track and the objects.
    void ReadBase(const utils::XmlDoc &element);
    // Adds the objects of `element` that the socket does not have yet.
    void MergeBoundObjects(const utils::XmlDoc &element);

    // Returns null if the slot is empty or out of range. Except for SetBoundObject, the functions below ignore an index
    // that is out of range.
    SocketObjectData *GetBoundObject(uint32_t index);
    // Loads the object on the calling thread, unless it is already loaded.
    void LoadBoundObject(uint32_t index);
    void LoadActiveBoundObjects();
    // Loads the audio projects of all active sound events. Main thread only, like everything that uses the audio
    // service.
    void LoadSoundEvents() const;
    void RemoveBoundObject(uint32_t index);
    // Loads the object if `active` is true.
    void SetBoundObjectActive(uint32_t index, bool active);
    // Adds empty slots if `index` is out of range.
    void SetBoundObject(uint16_t index, std::string_view path, bool active);
    // True if there are sounds among the objects.
    bool HasOtherBoundObjects() const;
};

} // namespace kivo::world
