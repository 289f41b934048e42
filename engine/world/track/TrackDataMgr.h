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

// The data of the track files in use, by the hash of their paths. It holds no reference: data goes with its last user.
// Any thread may call.
class TrackDataMgr {
public:
    static TrackDataMgr &Instance();

    // Null, which is logged, when the file cannot be read; the next call tries again.
    TrackDataPtr Load(const char *path);
    TrackDataPtr CreateEmpty();
    // The path is normalised already.
    TrackDataPtr Find(const char *path);
    // The file has been written from `source`. Other data that came from it is no longer what a load gives.
    void OnFileSaved(const char *path, const TrackData &source);

    void Release(TrackData *data);
    // Destroys what is left, and logs each as a leak.
    void ReleaseAll();
    void DumpStatistics(const utils::XmlDoc &element);

private:
    // Gives the data that stands there, if another thread was faster.
    TrackDataPtr Enter(std::unique_ptr<TrackData> data);

    common::CriticalSection lock_;
    std::map<uint32_t, TrackData *> entries_;
    std::atomic<int> emptyCount_ = 0;
};

} // namespace kivo::world
