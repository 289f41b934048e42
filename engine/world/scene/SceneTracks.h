#pragma once

#include "engine/world/track/ITrack.h"

#include <vector>

namespace kivo::world {

struct TrackParams;

// The tracks that a scene owns. Functions return null if there is no such track.
class SceneTracks {
public:
    ITrack *Create(TrackType type, const TrackParams *params);
    ITrack *Load(const char *path);
    ITrack *Keep(TrackPtr track);
    TrackPtr Take(ITrack *track);

    int GetCount() const { return int(tracks_.size()); }
    ITrack *Get(uint32_t index) const { return index < tracks_.size() ? tracks_[index].get() : nullptr; }
    ITrack *Find(const char *name) const;

private:
    std::vector<TrackPtr> tracks_;
};

} // namespace kivo::world
