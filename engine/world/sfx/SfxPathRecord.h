#pragma once

#include "engine/common/Hash.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

namespace kivo::world {

// Records which effect files have been played, so that a game can find out what to preload. A script switches it on.
// Main thread only.
class SfxPathRecord {
public:
    static constexpr size_t kCapacity = 100;

    struct Entry {
        std::string path;
        uint32_t hash;
        int repeats = 0;
    };

    // Also clears the record.
    void Enable(bool on) {
        isOn_ = on;
        entries_.clear();
    }
    void Add(const char *path) {
        if (!isOn_ || !path || !*path || entries_.size() == kCapacity) return;
        const uint32_t hash = common::HashString(path);
        if (const auto known = std::ranges::find(entries_, hash, &Entry::hash); known != entries_.end())
            ++known->repeats;
        else
            entries_.push_back({path, hash});
    }
    // In the order in which they were first played.
    std::vector<Entry> Take() { return std::exchange(entries_, {}); }

private:
    std::vector<Entry> entries_;
    bool isOn_ = false;
};

inline SfxPathRecord g_sfxPathRecord;

// Call whenever an effect file starts to play.
inline void RecordSfxPath(const char *path) { g_sfxPathRecord.Add(path); }

} // namespace kivo::world
