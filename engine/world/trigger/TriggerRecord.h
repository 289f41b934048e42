#pragma once

#include "engine/world/space/Transform.h"

#include <array>
#include <string>
#include <vector>

namespace kivo::world {

// Scene files know the numbers. Speaker, Physics and Sky do nothing.
enum class TriggerEventKind : int32_t { Sfx = 1, Model, Speaker, Light, Fog, Physics, Ambient, Visibility, Route, Sky };

// What an event does. The values, by its kind:
//
//     Model     the animation for the enter, and that for the leave
//     Light     a colour, 0xAARRGGBB
//     Ambient   a colour, for the ambient light and the background
//     Fog       a colour, the distance at which it starts, and the lowest height of height fog
//     Route     the bits of a float: units a second
struct TriggerEventRecord {
    static constexpr uint32_t kNoValue = ~0u;
    // Bits of the function.
    static constexpr uint32_t kOnce = 1;      // only for the first visit since the last reset
    static constexpr uint32_t kHideAtEnd = 4; // a model, when its animation has ended

    TriggerEventKind kind = TriggerEventKind::Sky;
    std::string target; // the name of an object or of an object group
    std::string file;   // that names a target which it does not have itself, and which has to be elsewhere in the scene
    uint32_t function = 0;
    std::array<uint32_t, 4> values = {kNoValue, kNoValue, kNoValue, kNoValue};
    math3d::Vector3 start, end; // of a route, in the world
};

struct TriggerRecord {
    std::string name;
    Transform transform; // of a cube of size 1 around the origin
    std::vector<TriggerEventRecord> events;
};

} // namespace kivo::world
