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

// A reverb that acts fully while the listener is within its min distance, and fades out towards its max. Its owner
// changes it at will; the next update is heard so.
struct PlacedReverb {
    int preset = kNoReverb;
    bool isActive = true;
    Vector position;
    Distances distances{0, 0};
};

// The one reverb of the mixer: a blend of the placed reverbs round the listener, and of the global one for what they
// leave. The mixer cuts off what rings when it changes at once, so it goes over within a third of a second. The main
// thread's, but for Open and Glide.
class Room {
public:
    Room() = default;
    ~Room();
    Room(const Room &) = delete;
    Room &operator=(const Room &) = delete;

    // Once the mixer has started; answers its effect slot.
    uint32_t Open();
    void SetGlobal(int preset) { global_ = preset; }
    // It acts for as long as somebody holds it.
    std::shared_ptr<PlacedReverb> Place(int preset);
    // Where nothing rings the new blend is there at once: a scene's first shot has its echo.
    void Update(const Vector &listener, bool isQuiet);
    // Once for each of the mixer's blocks; costs a comparison while the blend stays the same.
    void Glide();
    bool IsGliding() const { return isGliding_; }

private:
    using Blend = std::array<float, kReverbPresetCount>; // the share of each preset

    Blend FindBlend(const Vector &listener);
    void Apply();

    int global_ = kNoReverb;
    std::vector<std::weak_ptr<const PlacedReverb>> placed_;

    std::mutex mutex_; // of the rest
    uint32_t slot_ = 0, effect_ = 0;
    Blend wanted_{}, heard_{};
    int leading_ = 0; // the preset whose delay lines it has
    std::atomic<bool> isGliding_ = false;
};

} // namespace platform::sound
