#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace kivo::audio {

// Records which events were started. Identifies them by the hash of their full name.
class EventHistory {
public:
    static constexpr size_t kMaxPaths = 100;

    // Clears the list of started events after the last frame of each window.
    void BeginFrame();

    void LimitRepeats(bool enable, int windowFrames);
    void AddInstance(uint32_t key);
    bool IsRepeat(uint32_t key) const;

    void RecordPaths(bool record);
    void AddPlayed(uint32_t key, const std::string &fullName);
    uint32_t GetPathCount() const { return uint32_t(played_.size()); }
    const char *GetPath(uint32_t index) const { return index < played_.size() ? played_[index].name.c_str() : nullptr; }

private:
    struct Played {
        uint32_t key;
        std::string name;
    };

    bool limitsRepeats_ = false;
    int windowFrames_ = 0, windowFrame_ = 0;
    std::vector<uint32_t> recent_;
    bool recordsPaths_ = false;
    std::vector<Played> played_;
};

} // namespace kivo::audio
