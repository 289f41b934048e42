#pragma once

#include "engine/utils/curves/KeyTimeList.h"
#include "engine/world/anim/Slerper.h"
#include "engine/world/track/TransInfo.h"

#include <cstring>
#include <memory>

namespace kivo::world {

struct BoneKeyTrack;

// The keys of one animation in a layout for fast playing. All bones share the key times. For each key, there is a row
// with the values of everything that moves. So a frame only reads two rows, however long the animation is. The keys
// never change, and all models that play the animation share them.
class AnimKeys {
    static constexpr uint16_t kConstant = 0xFFFF;

    struct Track {
        TransInfo constant;
        uint16_t position = kConstant, rotation = kConstant, scale = kConstant; // offsets in a row, in floats
    };

public:
    // Samples the tracks between one key and the next. Hot path.
    class Sampler {
    public:
        Sampler(const AnimKeys &keys, utils::KeyTimeList::Place place);
        void Sample(size_t track, TransInfo &out) const;

    private:
        template <class Value>
        static Value At(const float *row, uint16_t offset) {
            Value value;
            std::memcpy(static_cast<void *>(&value), row + offset, sizeof value);
            return value;
        }
        math3d::Vector3 Mix(uint16_t offset) const {
            const auto from = At<math3d::Vector3>(from_, offset);
            return from + (At<math3d::Vector3>(to_, offset) - from) * t_;
        }

        Slerper slerp_;
        const Track *tracks_;
        const float *from_, *to_;
        float t_;
    };

    // Either all tracks have their keys at `times`, or each track has key times of its own. In the second case, the
    // tracks are sampled at `times` along cubic curves. Returns null if a value is not finite, or if the keys need more
    // than kMaxBytes.
    static std::unique_ptr<AnimKeys> Make(std::span<const BoneKeyTrack> tracks, const utils::KeyTimeList &times,
                                          std::span<const utils::KeyTimeList> ownTimes = {}, bool loop = false);
    static constexpr size_t kMaxBytes = 64 << 20;

    bool HasNonUniformScale() const { return hasNonUniformScale_; }

private:
    void Store(const Track &track, size_t key, const TransInfo &value);

    std::vector<Track> tracks_;
    std::vector<float> rows_;
    size_t rowSize_ = 0, lastKey_ = 0;
    bool hasNonUniformScale_ = false;
};

inline AnimKeys::Sampler::Sampler(const AnimKeys &keys, utils::KeyTimeList::Place place)
    : slerp_(place.fraction), tracks_(keys.tracks_.data()), t_(place.fraction) {
    const size_t key = std::min<size_t>(place.key, keys.lastKey_);
    from_ = keys.rows_.data() + key * keys.rowSize_;
    to_ = key < keys.lastKey_ ? from_ + keys.rowSize_ : from_;
}

[[gnu::always_inline]] inline void AnimKeys::Sampler::Sample(size_t index, TransInfo &out) const {
    const Track &track = tracks_[index];
    out = track.constant;
    if (track.position != kConstant) out.position = Mix(track.position);
    if (track.scale != kConstant) out.scale = Mix(track.scale);
    if (track.rotation == kConstant) return;
    if (track.constant.eulerOrder) [[unlikely]] {
        const math3d::Vector3 angles = Mix(track.rotation);
        out.rotation = {angles.x, angles.y, angles.z};
    } else {
        out.rotation =
            slerp_(At<math3d::Quaternion>(from_, track.rotation), At<math3d::Quaternion>(to_, track.rotation));
    }
}

} // namespace kivo::world
