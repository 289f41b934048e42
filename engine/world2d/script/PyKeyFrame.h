#pragma once

#include "engine/world2d/anim/KeyFrames.h"

#include <variant>

namespace kivo::world2d {

// The content of a world2d.keyframe. Scripts use the indices of the kinds.
struct PyKeyFrame {
    enum Kind : int32_t { TrackKind = 1, ColorKind = 2 };

    std::variant<std::monostate, TrackKeyFrame, ColorKeyFrame> key;
    bool wasInitialised = false;
};

} // namespace kivo::world2d
