#pragma once

#include "engine/framework/WorkQueue.h"
#include "engine/world/anim/SkelAnimation.h"
#include "platform/Worker.h"

namespace kivo::world {

// A request for the keys of one animation. It only contains copies, so its owner may be deleted in the meantime.
struct GisRecord {
    std::string ownerName;
    uint32_t ownerId = 0;
    uint16_t animIndex = 0;
    std::string separateName; // name of the animation, if it has a separate file
    KeyFormat format;
    LoadedKeys result;
};

// The thread that reads the keys of animations when they are first played. The newest request comes first. The thread
// starts with the first request.
class GisLoader {
public:
    static GisLoader &Instance();
    // Loads on the calling thread. Returns false and logs an error if it fails.
    static bool LoadGis(GisRecord &record);

    // --- Main thread

    void Enqueue(GisRecord record);
    // Passes the keys that have been read to their owners.
    void ApplyCompleted();
    // Waits for the current request, and discards all others.
    void Stop();

private:
    GisLoader() = default;
    void Work(std::stop_token stop);

    framework::WorkQueue<GisRecord> pending_, done_;
    platform::Worker worker_;
};

} // namespace kivo::world
