#pragma once

#include <cstdint>

// Scripts and files use the numeric values of these enums.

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

// Called cycle type in effect files. PingPong plays forwards and backwards, which takes twice as long.
enum class PlayMode : uint8_t { Loop = 0, PingPong = 1, Once = 2 };

// Whether a track turns its object to face the direction of motion.
struct TrackOrientation {
    bool facesForward = false;
    bool keepsUp = true; // keep the track's own Y axis up; otherwise keep its X axis at the side
};

// Which part of a loop's motion is added to the next loop. If any bit is set, the change of scale is added, too. The
// rotation never is.
struct Accumulate {
    static constexpr uint16_t kX = 0x1000, kY = 0x2000, kZ = 0x8000;
    static constexpr uint16_t kAll = 0xB007;
};

} // namespace kivo::world
