#pragma once

#include "engine/common/CriticalSection.h"
#include "engine/common/memory/Held.h"

#include <map>

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::world {

class TrackData;

using TrackDataPtr = common::Held<TrackData>;

// The data of the track files in use, by the hash of their paths. Holds no references: data is deleted with its last
// user. Thread-safe.
class TrackDataMgr {
public:
    static TrackDataMgr &Instance();

    // If the file cannot be read, logs that and returns null. The next call tries again.
    TrackDataPtr Load(const char *path);
    TrackDataPtr CreateEmpty();
    // `path` must be normalized.
    TrackDataPtr Find(const char *path);
    // Call after `source` was written to the file. Load no longer returns other data from that file.
    void OnFileSaved(const char *path, const TrackData &source);

    void Release(TrackData *data);
    // Destroys what is left, and logs each as a leak.
    void ReleaseAll();
    void DumpStatistics(const utils::XmlDoc &element);

private:
    // Adds the data. If another thread was faster, returns its data instead.
    TrackDataPtr Enter(std::unique_ptr<TrackData> data);

    common::CriticalSection lock_;
    std::map<uint32_t, TrackData *> entries_;
    std::atomic<int> emptyCount_ = 0;
};

} // namespace kivo::world
