#include "engine/common/log/LogPrint.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/space/NodeTracks.h"
#include "engine/world/track/TrackFactory.h"

#include <cstring>

namespace kivo::world {

void Scene::StepTrackedNodes() {
    trackedNodes_.ForEach([](NodeTracks &tracks) { tracks.Update(); });
}

ITrack *Scene::KeepTrack(TrackPtr track) { return track ? tracks_.emplace_back(std::move(track)).get() : nullptr; }

ITrack *Scene::CreateTrack(TrackType type, const TrackParams *params) {
    return KeepTrack(TrackFactory::Instance().CreateTrack(params, type));
}

ITrack *Scene::LoadTrack(const char *path) {
    ITrack *track = KeepTrack(TrackFactory::Instance().LoadTrack(path));
    if (track) track->SetName(path);
    return track;
}

TrackPtr Scene::RemoveTrack(ITrack *track) {
    common::LogWarning("Track in scene is not finished!");
    return TakeTrack(track);
}

TrackPtr Scene::TakeTrack(ITrack *track) {
    const auto found = std::ranges::find(tracks_, track, &TrackPtr::get);
    if (found == tracks_.end()) return nullptr;
    TrackPtr removed = std::move(*found);
    tracks_.erase(found);
    return removed;
}

ITrack *Scene::FindTrack(const char *name) const {
    for (const TrackPtr &track : tracks_)
        if (name && std::strcmp(track->GetName(), name) == 0) return track.get();
    return nullptr;
}

} // namespace kivo::world
