#pragma once

#include "engine/world2d/anim/KeyFrames.h"

#include <variant>

namespace kivo::world2d {

// What a world2d.keyframe holds. Scripts know the kinds by their indices.
struct PyKeyFrame {
    enum Kind : int32_t { TrackKind = 1, ColorKind = 2 };

    std::variant<std::monostate, TrackKeyFrame, ColorKeyFrame> key;
    bool wasInitialised = false;
};

} // namespace kivo::world2d
