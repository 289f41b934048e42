/*
 * Keeps key frame times in ascending order and finds the segment that a time falls into. One extra
 * entry after the last key closes the last segment, so a search can read the entry after any key
 * without a special case. The extra entry and the length depend on the last key and must change
 * with it. The wrapping searches can land in the closing segment, while Locate only looks between
 * real keys. InsertKey relies on the forward search for its index and for detecting near
 * duplicates.
 */
#include "engine/utils/curves/KeyTimeList.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace kivo::utils {

static constexpr uint16_t kMaxKeys = 0xFFFF;
static constexpr float kSameKey = 1e-4f;        // as a fraction of a segment
static constexpr float kMinStep = 0.016666668f; // smallest distance between keys
static constexpr size_t kNearKeys = 8;          // keys on each side of the hint that are searched one by one

// Sets the end of the last segment, which is the extra entry at the end of keys_.
void KeyTimeList::CloseAt(double length) {
    length_ = length;
    // Overwrites the last element, so the extra entry must exist before the call. Otherwise the
    // last key would be lost.
    keys_.back() = static_cast<float>(2 * length);
}

bool KeyTimeList::Equals(const KeyTimeList &other) const {
    return std::ranges::equal(GetKeys(), other.GetKeys(), [](float a, float b) {
        return std::abs(a - b) <= std::numeric_limits<float>::epsilon();
    });
}

void KeyTimeList::Clear() {
    keys_ = {};
    length_ = 0;
}

void KeyTimeList::SetUniform(uint16_t count, uint32_t length) {
    if (count == 0) return Clear();
    // 5 keys over 1000 give a step of 250. Each key is computed from its index, so rounding errors
    // do not add up.
    double step = count > 1 ? double(length) / (count - 1) : 0;
    keys_.resize(size_t(count) + 1);
    for (size_t i = 0; i < count; ++i) keys_[i] = static_cast<float>(step * double(i));
    CloseAt(length);
}

void KeyTimeList::SetFromIntegers(std::span<const uint32_t> values) {
    std::vector<float> keys(values.begin(), values.end());
    if (!keys.empty()) keys[0] = 0;
    SetFromFloats(keys);
}

void KeyTimeList::SetFromFloats(std::span<const float> values) {
    if (values.empty()) return Clear();
    // Keeps the count within uint16_t, although keys_ holds one entry more.
    values = values.first(std::min<size_t>(values.size(), kMaxKeys));
    keys_.assign(values.begin(), values.end());
    keys_.push_back(0);
    CloseAt(values.back());
}

template <class Next>
uint16_t KeyTimeList::Find(float time, uint16_t hint, float *fraction, Next next) const {
    // Also catches an empty list, whose count is 0, before any element is read.
    if (hint >= GetCount()) return 0;
    uint16_t i = hint;
    do {
        if (Holds(i, time)) {
            // Holds is never true for a segment without length, so the divisor is positive. With
            // keys 0 and 100 the closing entry is 200, and time 150 gives segment 1 and fraction
            // 0.5.
            if (fraction) *fraction = (time - keys_[i]) / (keys_[i + 1] - keys_[i]);
            return i;
        }
        i = next(i);
    } while (i != hint);
    return 0;
}

uint16_t KeyTimeList::FindSegment(float time, uint16_t hint, float *fraction) const {
    return Find(time, hint, fraction, [count = GetCount()](uint16_t i) { return i + 1 < count ? i + 1 : 0; });
}

uint16_t KeyTimeList::FindSegmentBackward(float time, uint16_t hint, float *fraction) const {
    return Find(time, hint, fraction, [count = GetCount()](uint16_t i) { return i > 0 ? i - 1 : count - 1; });
}

KeyTimeList::Place KeyTimeList::Locate(float time, uint16_t hint) const {
    const std::span<const float> keys = GetKeys();
    // The negated comparison sends NaN to the first key, too.
    if (keys.empty() || !(time >= keys.front())) return {0, 0};
    if (time >= keys.back()) return {uint16_t(keys.size() - 1), 0};
    size_t i = std::min<size_t>(hint, keys.size() - 1);
    const size_t low = i - std::min(i, kNearKeys), high = std::min(i + kNearKeys, keys.size() - 1);
    // The window guarantees that both loops stop inside it. With keys 0, 100, 250, hint 0 and time
    // 130, i moves to 1 and the fraction is 30 / 150 = 0.2.
    if (keys[low] <= time && time < keys[high]) {
        while (time < keys[i]) --i;
        while (keys[i + 1] <= time) ++i;
    } else {
        i = size_t(std::ranges::upper_bound(keys, time) - keys.begin()) - 1;
    }
    return {uint16_t(i), (time - keys[i]) / (keys[i + 1] - keys[i])};
}

int32_t KeyTimeList::FindNearestKey(float time) const {
    for (int32_t i = 0; i < GetCount(); ++i) {
        const float begin = keys_[size_t(i)], end = keys_[size_t(i) + 1];
        if (time == begin) return i; // also if the segment has no length, as for a single key at 0
        // A tie goes to the earlier key: with keys 0, 100, 300, time 200 gives 1 and time 201
        // gives 2. The closing entry is not a key, so the last segment gives its own start.
        if (begin < time && time < end) return time - begin > end - time && i + 1 < GetCount() ? i + 1 : i;
    }
    return -1;
}

bool KeyTimeList::InsertKey(float time) {
    if (keys_.empty()) {
        SetFromFloats({&time, 1});
        return true;
    }
    // Stays negative if FindSegment finds nothing, which tells that case apart from a real hit in
    // segment 0.
    float fraction = -1;
    size_t index = FindSegment(time, 0, &fraction) + size_t(1);
    if (time > length_ * 1.0001f)
        index = GetCount();
    else if (fraction < 0)
        return false;
    if (std::abs(fraction) < kSameKey || std::abs(fraction - 1) < kSameKey || GetCount() == kMaxKeys) return false;
    keys_.insert(keys_.begin() + ptrdiff_t(index), time);
    // True if the new key became the last one, directly before the closing entry.
    if (index + 2 == keys_.size()) CloseAt(time);
    return true;
}

bool KeyTimeList::RemoveKey(uint16_t index) {
    if (index == 0 || index >= GetCount() || GetCount() <= 2) return false;
    keys_.erase(keys_.begin() + index);
    // GetKeys leaves out the closing entry, so this is the last remaining key, even if the old
    // last key was removed.
    CloseAt(GetKeys().back());
    return true;
}

bool KeyTimeList::MoveKey(uint16_t index, float time) {
    if (index == 0 || index >= GetCount()) return false;
    bool isLast = index + 1 == GetCount();
    // These conditions are negated so that NaN is rejected, too.
    if (!(keys_[index - 1] <= time - kMinStep)) return false;
    if (!isLast && !(keys_[index + 1] >= time + kMinStep)) return false;
    keys_[index] = time;
    if (isLast) CloseAt(time);
    return true;
}

void KeyTimeList::Scale(float factor) {
    if (keys_.empty()) return;
    for (float &key : keys_) key *= factor;
    CloseAt(GetKeys().back());
}

} // namespace kivo::utils
