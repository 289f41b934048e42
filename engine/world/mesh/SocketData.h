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

    std::string path; // or "project:event", a sound. Empty in a slot that has no object
    uint32_t pathHash = 0;
    common::Held<SharedObject> resource; // a loaded one, or none
    uint16_t refSocketIdx = kNoSocket;
    bool active = false;

    Kind GetKind() const;
    bool IsSoundEvent() const { return path.find(':') != std::string::npos; }
};

// A place on a mesh to which things are attached. Read on the loader thread; afterwards the main thread's.
struct SocketData {
    static constexpr uint32_t kBindAll = 7;
    static constexpr uint32_t kBindOnce = 0x10; // a trigger's effect starts there, and does not follow

    int32_t flags = 0;
    std::string name;
    std::string boneName; // in lower case
    int16_t bone = -1;
    uint32_t bindType = kBindAll;
    math3d::Matrix matrixToBone = math3d::kIdentity;
    std::shared_ptr<TrackData> track; // along which it moves; mostly null
    bool syncToMorph = false;         // the track keeps time with the vertex frames
    std::vector<SocketObjectData> boundObjects;
    bool mustShow = true;

    // Old files tie the objects to an animation.
    std::string animationName;
    int16_t animationIndex = -1;
    float startTime = 0; // milliseconds
    bool hideOnAnimSwitch = true;

    // `version` is that of the element "Sockets". What is missing keeps its default.
    void Read(const utils::XmlDoc &element, int version);
    // Without track and objects.
    void ReadBase(const utils::XmlDoc &element);
    // Adds the element's objects that the socket lacks.
    void MergeBoundObjects(const utils::XmlDoc &element);

    // Null for an empty slot and behind the last. The others do nothing there.
    SocketObjectData *GetBoundObject(uint32_t index);
    // On this thread, unless it is loaded.
    void LoadBoundObject(uint32_t index);
    void LoadActiveBoundObjects();
    // The projects of its active ones. Main thread only, like all of the audio service.
    void LoadSoundEvents() const;
    void RemoveBoundObject(uint32_t index);
    // Switching it on loads it.
    void SetBoundObjectActive(uint32_t index, bool active);
    // Makes empty slots up to there.
    void SetBoundObject(uint16_t index, std::string_view path, bool active);
    // Sounds, that is.
    bool HasOtherBoundObjects() const;
};

} // namespace kivo::world
