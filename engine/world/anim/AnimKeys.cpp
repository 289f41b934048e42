/*
 * Builds the table of keys for one animation from the separate tracks of its bones. The first pass
 * gives each moving channel its offset in a row and keeps the first key for the others. The second
 * pass samples the tracks into the rows, and needs the final row size for that. A value that is
 * not finite discards the whole result in either pass.
 */
#include "engine/world/anim/AnimKeys.h"

#include "engine/world/track/BoneKeyTrack.h"

#include <cmath>
#include <utility>

namespace kivo::world {

namespace {

constexpr float kEvenScale = 0.01f;

// Normalizes the rotation, because packed ones are not exact. Returns false if a value is not finite.
bool Tidy(TransInfo &key) {
    // With an Euler order, the rotation holds angles, which normalizing would change.
    if (!key.eulerOrder) key.rotation.Normalize();
    // One NaN or infinity makes the whole sum not finite, so a single test covers all values.
    return std::isfinite(key.position.Dot(key.position) + key.rotation.Dot(key.rotation) + key.scale.Dot(key.scale));
}

bool IsUneven(const math3d::Vector3 &scale) {
    return std::abs(scale.x - scale.y) > kEvenScale || std::abs(scale.x - scale.z) > kEvenScale;
}

} // namespace

std::unique_ptr<AnimKeys> AnimKeys::Make(std::span<const BoneKeyTrack> tracks, const utils::KeyTimeList &times,
                                         std::span<const utils::KeyTimeList> ownTimes, bool loop) {
    auto keys = std::make_unique<AnimKeys>();
    const size_t keyCount = times.GetCount();
    const auto place = [&](bool isAnimated, size_t floats) {
        // Returns the old row size as the offset and then enlarges the row. If only position and
        // scale move, they get 0 and 3, and the row has 6 floats. The braces of Track fix the
        // order of the calls.
        return isAnimated && keyCount > 0 ? uint16_t(std::exchange(keys->rowSize_, keys->rowSize_ + floats))
                                          : kConstant;
    };
    for (const BoneKeyTrack &source : tracks) {
        Track &track = keys->tracks_.emplace_back(Track{source.GetKey(0), place(source.positions.IsAnimated(), 3),
                                                        place(source.rotations.IsAnimated(), 4),
                                                        place(source.scales.IsAnimated(), 3)});
        if (!Tidy(track.constant)) return nullptr;
        keys->hasNonUniformScale_ |= std::ranges::any_of(source.scales.keys, IsUneven);
    }
    // Checked before the memory is requested.
    if (keyCount * keys->rowSize_ * sizeof(float) > kMaxBytes) return nullptr;
    keys->rows_.resize(keyCount * keys->rowSize_);
    // Without keys this is 0, not a wrapped number.
    keys->lastKey_ = std::max<size_t>(keyCount, 1) - 1;

    for (size_t i = 0; i < tracks.size(); ++i) {
        const Track &track = keys->tracks_[i];
        // The bitwise AND only equals kConstant, which has all bits set, if no channel moves.
        if ((track.position & track.rotation & track.scale) == kConstant) continue;
        utils::KeyTimeList::Place own = {};
        for (size_t key = 0; key < keyCount; ++key) {
            // With shared times, each key is its own place with fraction 0. Otherwise, the search
            // gets the key found for the previous time.
            own =
                ownTimes.empty() ? decltype(own){uint16_t(key), 0} : ownTimes[i].Locate(times.GetKeys()[key], own.key);
            TransInfo value;
            tracks[i].Sample(own.key, own.fraction, value, loop, Interpolation::Cubic);
            if (!Tidy(value)) return nullptr;
            keys->Store(track, key, value);
        }
    }
    return keys;
}

// Each channel is copied as raw floats, so its size must match the 3, 4 and 3 floats that Make
// reserves.
void AnimKeys::Store(const Track &track, size_t key, const TransInfo &value) {
    const auto store = [&](uint16_t offset, const auto &channel) {
        if (offset != kConstant) std::memcpy(&rows_[key * rowSize_ + offset], &channel, sizeof channel);
    };
    store(track.position, value.position);
    store(track.rotation, value.rotation);
    store(track.scale, value.scale);
}

} // namespace kivo::world
