#pragma once

#include "engine/common/CriticalSection.h"
#include "engine/world/objects/OrderedSet.h"
#include "engine/world/track/ITrack.h"

namespace kivo::world {

class TrackBase;
class TrackSampled;
struct SfxTrackData;
struct TrackParams;

// Makes all tracks, and knows those that live without holding them. Any thread may call.
class TrackFactory {
public:
    static TrackFactory &Instance();

    // One that stands still. Null for a number that is no type.
    common::Held<TrackBase> CreateByType(TrackType type);
    common::Held<TrackSampled> CreateSampledTrack();
    // Also when the track refuses the parameters; it stands still then.
    TrackPtr CreateTrack(const TrackParams *params, TrackType type);
    // Null when the track refuses the record.
    common::Held<TrackBase> CreateFromEffectData(const SfxTrackData &record);
    // Null when there is no such file or it is no track.
    TrackPtr LoadTrack(const char *path);

    int GetTrackCount();
    // For a track that ends.
    void RemoveTrack(TrackBase *track);
    // Destroys those that are left, whoever holds them, and logs an error if there are any.
    void ReleaseAll();

private:
    template <class Track>
    common::Held<Track> Create();

    common::CriticalSection lock_;
    OrderedSet<TrackBase> tracks_;
};

} // namespace kivo::world
