#pragma once

#include "engine/common/memory/Held.h"

#include <cstdint>

namespace kivo::world {

class ITrack;
struct TrackParams;
enum class TrackType : uint16_t;

// The tracks that a scene owns. Functions return null if there is no such track.
class ISceneTracks {
public:
    virtual ITrack *CreateTrack(TrackType type, const TrackParams *params) = 0;
    // The path becomes the name of the track.
    virtual ITrack *LoadTrack(const char *path) = 0;
    // The scene's reference passes to the caller. Always logs a warning.
    virtual common::Held<ITrack> RemoveTrack(ITrack *track) = 0;
    virtual int GetTrackCount() const = 0;
    virtual ITrack *GetTrack(uint32_t index) const = 0;
    virtual ITrack *FindTrack(const char *name) const = 0;

protected:
    ~ISceneTracks() = default;
};

} // namespace kivo::world
