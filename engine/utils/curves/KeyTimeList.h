#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace kivo::utils {

// The ascending times of an animation's key frames, the first at 0, in the owner's unit (milliseconds for clocks).
// Segment i reaches from key i up to key i + 1; the last one to twice the last key, so that a clock just past the end
// still finds a segment.
class KeyTimeList {
public:
    uint16_t GetCount() const { return keys_.empty() ? 0 : uint16_t(keys_.size() - 1); }
    double GetLength() const { return length_; } // the last key
    std::span<const float> GetKeys() const { return {keys_.data(), GetCount()}; }
    // Keys that differ by less than a float can tell near 1 are equal.
    bool Equals(const KeyTimeList &other) const;

    void Clear();
    // Even steps from 0 to `length`.
    void SetUniform(uint16_t count, uint32_t length);
    // Both keep the first 65,535 values. Whole milliseconds, as old files have them; the first key becomes 0.
    void SetFromIntegers(std::span<const uint32_t> values);
    void SetFromFloats(std::span<const float> values);

    // The segment that holds the time, and how far into it the time lies (0 to 1). Hot: looks at the hint first, then
    // onwards and around. 0, and the fraction as it was, when there is none or the hint is no key.
    uint16_t FindSegment(float time, uint16_t hint, float *fraction = nullptr) const;
    uint16_t FindSegmentBackward(float time, uint16_t hint, float *fraction = nullptr) const;
    // The same for whoever samples keys: outside them, the first or the last key itself. Hot: near the hint it walks,
    // further off it searches by halves.
    struct Place {
        uint16_t key;
        float fraction;
    };
    Place Locate(float time, uint16_t hint = 0) const;
    // -1 when no segment holds the time.
    int32_t FindNearestKey(float time) const;

    // False when the time is an existing key, nearly, or lies before the first.
    bool InsertKey(float time);
    // The first key stays, and at least two.
    bool RemoveKey(uint16_t index);
    // False for the first key, or when the key would come too near to a neighbour.
    bool MoveKey(uint16_t index, float time);
    void Scale(float factor);

private:
    template <class Next>
    uint16_t Find(float time, uint16_t hint, float *fraction, Next next) const;
    bool Holds(uint16_t segment, float time) const { return keys_[segment] <= time && time < keys_[segment + 1]; }
    void CloseAt(double length);

    std::vector<float> keys_; // and the end of the last segment
    double length_ = 0;
};

} // namespace kivo::utils
