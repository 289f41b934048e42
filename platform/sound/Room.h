#pragma once

#include "platform/sound/Space.h"

#include <array>
#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <vector>

namespace platform::sound {

inline constexpr int kReverbPresetCount = 23;
inline constexpr int kNoReverb = -1;

// A reverb at a position. It has its full effect while the listener is within its min distance, and fades out towards
// its max distance. Its owner may change it at any time; the next update applies that.
struct PlacedReverb {
    int preset = kNoReverb;
    bool isActive = true;
    Vector position;
    Distances distances{0, 0};
};

// The mixer's only reverb. It is a blend of the placed reverbs around the listener, and of the global one for what
// remains. The mixer cuts off reverberation if the reverb changes suddenly, so changes take a third of a second. Main
// thread only, except for Open and Glide.
class Room {
public:
    Room() = default;
    ~Room();
    Room(const Room &) = delete;
    Room &operator=(const Room &) = delete;

    // Call when the mixer has started. Returns the mixer's effect slot.
    uint32_t Open();
    void SetGlobal(int preset) { global_ = preset; }
    // The reverb has an effect as long as the returned pointer exists.
    std::shared_ptr<PlacedReverb> Place(int preset);
    // If `isQuiet`, the new blend is used immediately, so that the first shot in a scene has its echo.
    void Update(const Vector &listener, bool isQuiet);
    // Call once for each block of the mixer. If the blend stays the same, this costs only a comparison.
    void Glide();
    bool IsGliding() const { return isGliding_; }

private:
    using Blend = std::array<float, kReverbPresetCount>; // the share of each preset

    Blend FindBlend(const Vector &listener);
    void Apply();

    int global_ = kNoReverb;
    std::vector<std::weak_ptr<const PlacedReverb>> placed_;

    std::mutex mutex_; // protects the members below
    uint32_t slot_ = 0, effect_ = 0;
    Blend wanted_{}, current_{};
    int leading_ = 0; // the preset that sets the lengths of the delay lines
    std::atomic<bool> isGliding_ = false;
};

} // namespace platform::sound
