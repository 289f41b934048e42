/*
 * Creates tracks by type and lists the living ones, so that they can be counted and, at the end,
 * destroyed. Creation goes through Create, which adds the track to the list under the lock; a
 * track that is deleted takes itself off with RemoveTrack. The other functions pick a type from
 * their input, create the track and let it read that input.
 */
#include "engine/world/track/TrackFactory.h"

#include "engine/common/log/LogPrint.h"
#include "engine/world/script/ScriptThreads.h"
#include "engine/world/track/ParametricTracks.h"
#include "engine/world/track/SfxTrackData.h"
#include "engine/world/track/TrackCurveBoxed.h"
#include "engine/world/track/TrackData.h"
#include "engine/world/track/TrackSampled.h"

namespace kivo::world {

using common::Held;
using common::ScopedLock;

TrackFactory &TrackFactory::Instance() {
    static auto &factory = *new TrackFactory;
    return factory;
}

template <class Track>
Held<Track> TrackFactory::Create() {
    // The caller gets the reference. The list stores a plain pointer, which does not keep the
    // track alive.
    Held<Track> track(new Track);
    ScopedLock lock(lock_);
    tracks_.Add(track.get());
    return track;
}

Held<TrackBase> TrackFactory::CreateByType(TrackType type) {
    switch (type) {
    case TrackType::Translate:
        return Create<TrackTranslate>();
    case TrackType::Rotate:
        return Create<TrackRotate>();
    case TrackType::Scale:
        return Create<TrackScale>();
    case TrackType::Direction:
        return Create<TrackDirection>();
    case TrackType::Line:
        return Create<TrackLine>();
    case TrackType::Circle:
        return Create<TrackCircle>();
    case TrackType::CurveBoxed:
        return Create<TrackCurveBoxed>();
    case TrackType::Sampled:
        return Create<TrackSampled>();
    case TrackType::Spline:
        return Create<TrackSpline>();
    }
    // Reached for a number that is not an enumerator, such as 5.
    return nullptr;
}

Held<TrackSampled> TrackFactory::CreateSampledTrack() { return Create<TrackSampled>(); }

TrackPtr TrackFactory::CreateTrack(const TrackParams *params, TrackType type) {
    Held<TrackBase> track = CreateByType(type);
    // The result of Init is ignored on purpose: null means only that the type is not valid.
    // Without parameters, the track stays as it was constructed.
    if (track && params) track->Init(*params);
    return track;
}

Held<TrackBase> TrackFactory::CreateFromEffectData(const SfxTrackData &record) {
    Held<TrackBase> track = CreateByType(record.GetTrackType());
    return track->InitFromEffectData(record) ? std::move(track) : nullptr;
}

TrackPtr TrackFactory::LoadTrack(const char *path) {
    // The header is read first only to learn which class to create. LoadFromFile then gets the
    // path, not this header.
    const std::optional<TrackFileHeader> header = path ? TrackFileHeader::Load(path) : std::nullopt;
    if (!header || header->version < TrackFileHeader::kOldestVersion || header->version > TrackFileHeader::kVersion)
        return nullptr;
    Held<TrackBase> track = CreateByType(header->type);
    return track && track->LoadFromFile(path) ? std::move(track) : nullptr;
}

int TrackFactory::GetTrackCount() {
    ScopedLock lock(lock_);
    return tracks_.GetCount();
}

void TrackFactory::RemoveTrack(TrackBase *track) {
    ScopedLock lock(lock_);
    tracks_.Remove(track);
}

void TrackFactory::ReleaseAll() {
    // GetTrackCount takes and frees the lock itself, before it is taken for the loops below.
    if (const int count = GetTrackCount(); count && !AreScriptThreadsLeft())
        common::LogError("There're %d tracks still in the factory!", count);
    ScopedLock lock(lock_);
    // After this, the only tracks that other tracks refer to are chain links, which come later in the list.
    tracks_.ForEach([](TrackBase &track) { track.DetachParent(false); });
    // The last Release deletes the track, which calls RemoveTrack during this loop. So the lock
    // must be re-entrant, and ForEach must allow the current item to be removed. The count is read
    // once, because the track cannot be asked after its deletion.
    tracks_.ForEach([&](TrackBase &track) {
        for (int count = track.GetRefCount(); count > 0; --count) track.Release();
    });
}

} // namespace kivo::world
