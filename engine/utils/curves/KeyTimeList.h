#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace kivo::utils {

// The times of an animation's key frames, in ascending order from 0. The owner chooses the unit; clocks use
// milliseconds. Segment i goes from key i to key i + 1. The last segment ends at twice the time of the last key, so
// that a clock just past the end still finds a segment.
class KeyTimeList {
public:
    uint16_t GetCount() const { return keys_.empty() ? 0 : uint16_t(keys_.size() - 1); }
    double GetLength() const { return length_; } // time of the last key
    std::span<const float> GetKeys() const { return {keys_.data(), GetCount()}; }
    // Treats times as equal if they differ by at most the float epsilon.
    bool Equals(const KeyTimeList &other) const;

    void Clear();
    // Spaces `count` keys evenly from 0 to `length`.
    void SetUniform(uint16_t count, uint32_t length);
    // Both use the first 65,535 values. SetFromIntegers is for the whole milliseconds in old files, and sets the first
    // key to 0.
    void SetFromIntegers(std::span<const uint32_t> values);
    void SetFromFloats(std::span<const float> values);

    // Returns the segment that contains `time`. `fraction` receives the position inside it, from 0 to 1. The search
    // starts at `hint` and wraps around. If no segment contains the time, or `hint` is not a key, returns 0 and leaves
    // `fraction` unchanged. Hot path.
    uint16_t FindSegment(float time, uint16_t hint, float *fraction = nullptr) const;
    uint16_t FindSegmentBackward(float time, uint16_t hint, float *fraction = nullptr) const;
    // Finds the keys between which to interpolate. Times outside the keys give the first or the last key. Hot path:
    // searches one by one near the hint, and by bisection further away.
    struct Place {
        uint16_t key;
        float fraction;
    };
    Place Locate(float time, uint16_t hint = 0) const;
    // Returns -1 if no segment contains the time.
    int32_t FindNearestKey(float time) const;

    // Returns false if there is a key at almost the same time, or if the time is before the first key.
    bool InsertKey(float time);
    // The first key cannot be removed, and at least two keys remain.
    bool RemoveKey(uint16_t index);
    // Returns false for the first key, or if the key would get too close to a neighbor.
    bool MoveKey(uint16_t index, float time);
    void Scale(float factor);

private:
    template <class Next>
    uint16_t Find(float time, uint16_t hint, float *fraction, Next next) const;
    bool Holds(uint16_t segment, float time) const { return keys_[segment] <= time && time < keys_[segment + 1]; }
    void CloseAt(double length);

    std::vector<float> keys_; // plus one entry for the end of the last segment
    double length_ = 0;
};

} // namespace kivo::utils
