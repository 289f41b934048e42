#pragma once

#include "platform/sound/Space.h"

#include <array>
#include <cstdint>
#include <memory>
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
// leave. The main thread's.
class Room {
public:
    Room() = default;
    ~Room();
    Room(const Room &) = delete;
    Room &operator=(const Room &) = delete;

    // Once the mixer has started, on the thread that did it; answers its effect slot. Nothing is heard before the first
    // update, which comes after it.
    uint32_t Open();
    void SetGlobal(int preset) { global_ = preset; }
    // It acts for as long as somebody holds it.
    std::shared_ptr<PlacedReverb> Place(int preset);
    // Costs a comparison while the blend stays the same.
    void Update(const Vector &listener);

private:
    using Blend = std::array<float, kReverbPresetCount>; // the share of each preset

    void Apply(const Blend &blend);

    uint32_t slot_ = 0, effect_ = 0;
    int global_ = kNoReverb;
    std::vector<std::weak_ptr<const PlacedReverb>> placed_;
    Blend heard_{};
};

} // namespace platform::sound
