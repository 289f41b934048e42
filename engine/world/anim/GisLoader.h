#pragma once

#include "engine/framework/WorkQueue.h"
#include "engine/world/anim/SkelAnimation.h"
#include "platform/Worker.h"

namespace kivo::world {

// The request for one animation's keys. It holds copies only, so that its owner may go meanwhile.
struct GisRecord {
    std::string ownerName;
    uint32_t ownerId = 0;
    uint16_t animIndex = 0;
    std::string separateName; // the animation's, if it has a file of its own
    KeyFormat format;
    LoadedKeys result;
};

// The thread that reads the keys of animations when they are first played, the newest request first. It begins with the
// first request.
class GisLoader {
public:
    static GisLoader &Instance();
    // On the calling thread. False is logged.
    static bool LoadGis(GisRecord &record);

    // --- Main thread

    void Enqueue(GisRecord record);
    // Hands what has been read to its owners.
    void ApplyCompleted();
    // Waits for the request in hand, and drops all.
    void Stop();

private:
    GisLoader() = default;
    void Work(std::stop_token stop);

    framework::WorkQueue<GisRecord> pending_, done_;
    platform::Worker worker_;
};

} // namespace kivo::world
