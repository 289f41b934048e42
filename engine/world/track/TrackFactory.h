#pragma once

#include "engine/common/CriticalSection.h"
#include "engine/world/objects/OrderedSet.h"
#include "engine/world/track/ITrack.h"

namespace kivo::world {

class TrackBase;
class TrackSampled;
struct SfxTrackData;
struct TrackParams;

// Creates all tracks, and lists the existing ones without a reference. Thread-safe.
class TrackFactory {
public:
    static TrackFactory &Instance();

    // Creates a track that does not move yet. Null if `type` is not valid.
    common::Held<TrackBase> CreateByType(TrackType type);
    common::Held<TrackSampled> CreateSampledTrack();
    // Returns a track even if it does not accept the parameters. It does not move then.
    TrackPtr CreateTrack(const TrackParams *params, TrackType type);
    // Null if the track does not accept the record.
    common::Held<TrackBase> CreateFromEffectData(const SfxTrackData &record);
    // Null if the file does not exist or is not a track.
    TrackPtr LoadTrack(const char *path);

    int GetTrackCount();
    // Called by a track that is being deleted.
    void RemoveTrack(TrackBase *track);
    // Deletes the remaining tracks, even if they are referenced, and logs an error if there are any.
    void ReleaseAll();

private:
    template <class Track>
    common::Held<Track> Create();

    common::CriticalSection lock_;
    OrderedSet<TrackBase> tracks_;
};

} // namespace kivo::world
