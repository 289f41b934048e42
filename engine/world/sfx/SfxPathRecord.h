#pragma once

#include "engine/common/Hash.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

namespace kivo::world {

// The effect files that have played since a script asked, so that a game learns what to load ahead. Main thread only.
class SfxPathRecord {
public:
    static constexpr size_t kCapacity = 100;

    struct Entry {
        std::string path;
        uint32_t hash;
        int repeats = 0;
    };

    // Either way it begins empty.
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
    // In the order of their first playing.
    std::vector<Entry> Take() { return std::exchange(entries_, {}); }

private:
    std::vector<Entry> entries_;
    bool isOn_ = false;
};

inline SfxPathRecord g_sfxPathRecord;

// Whatever plays an effect file calls it.
inline void RecordSfxPath(const char *path) { g_sfxPathRecord.Add(path); }

} // namespace kivo::world
