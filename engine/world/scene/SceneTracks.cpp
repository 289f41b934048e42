#include "engine/world/scene/SceneTracks.h"

#include "engine/world/track/TrackFactory.h"

#include <algorithm>
#include <cstring>

namespace kivo::world {

ITrack *SceneTracks::Create(TrackType type, const TrackParams *params) {
    return Keep(TrackFactory::Instance().CreateTrack(params, type));
}

ITrack *SceneTracks::Load(const char *path) {
    ITrack *track = Keep(TrackFactory::Instance().LoadTrack(path));
    if (track) track->SetName(path);
    return track;
}

ITrack *SceneTracks::Keep(TrackPtr track) { return track ? tracks_.emplace_back(std::move(track)).get() : nullptr; }

TrackPtr SceneTracks::Take(ITrack *track) {
    const auto found = std::ranges::find(tracks_, track, &TrackPtr::get);
    if (found == tracks_.end()) return nullptr;
    TrackPtr removed = std::move(*found);
    tracks_.erase(found);
    return removed;
}

ITrack *SceneTracks::Find(const char *name) const {
    for (const TrackPtr &track : tracks_)
        if (name && std::strcmp(track->GetName(), name) == 0) return track.get();
    return nullptr;
}

} // namespace kivo::world
