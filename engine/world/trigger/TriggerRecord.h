#pragma once

#include "engine/world/space/Transform.h"

#include <array>
#include <string>
#include <vector>

namespace kivo::world {

// These values are stored in scene files. Speaker, Physics and Sky do nothing.
enum class TriggerEventKind : int32_t { Sfx = 1, Model, Speaker, Light, Fog, Physics, Ambient, Visibility, Route, Sky };

// What an event does. The values depend on its kind:
//
//     Model     the animation on entering, and the one on leaving
//     Light     a color, 0xAARRGGBB
//     Ambient   a color for the ambient light and the background
//     Fog       a color, the distance at which the fog starts, and the lowest height of height fog
//     Route     the speed in units per second, as the bits of a float
struct TriggerEventRecord {
    static constexpr uint32_t kNoValue = ~0u;
    // Bits of the function.
    static constexpr uint32_t kOnce = 1;      // only for the first visit since the last reset
    static constexpr uint32_t kHideAtEnd = 4; // hide a model when its animation has ended

    TriggerEventKind kind = TriggerEventKind::Sky;
    std::string target; // the name of an object or of an object group
    std::string file;   // the scene file, if the target is not in it but elsewhere in the scene
    uint32_t function = 0;
    std::array<uint32_t, 4> values = {kNoValue, kNoValue, kNoValue, kNoValue};
    math3d::Vector3 start, end; // of a route, in world space
};

struct TriggerRecord {
    std::string name;
    Transform transform; // of a cube of size 1 around the origin
    std::vector<TriggerEventRecord> events;
};

} // namespace kivo::world
