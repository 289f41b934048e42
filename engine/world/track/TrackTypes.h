#pragma once

#include <cstdint>

// Scripts and files know the numbers of all of these.

namespace kivo::world {

enum class TrackType : uint16_t {
    Translate = 1,
    Rotate = 2,
    Scale = 3,
    Direction = 4,
    Line = 8,
    Circle = 9,
    CurveBoxed = 16,
    Sampled = 256,
    Spline = 512,
};

// Effect files call it the cycle type. There and back again takes twice as long.
enum class PlayMode : uint8_t { Loop = 0, PingPong = 1, Once = 2 };

// Whether a track turns its object to face where it goes.
struct TrackOrientation {
    bool facesForward = false;
    bool keepsUp = true; // the track's own Y axis stays up; else its X axis stays to the side
};

// What of one loop's way is carried into the next. With any bit at all, the change of scale is; a turn never is.
struct Accumulate {
    static constexpr uint16_t kX = 0x1000, kY = 0x2000, kZ = 0x8000;
    static constexpr uint16_t kAll = 0xB007;
};

} // namespace kivo::world
