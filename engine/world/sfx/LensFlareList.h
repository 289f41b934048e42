#pragma once

#include "engine/math3d/Color.h"
#include "engine/math3d/Vector.h"

#include <array>

namespace kivo::world {

// The lens flares of one frame, for the post-process stage "lens_flare". Main thread only.
class LensFlareList {
public:
    static constexpr int kShown = 4; // the first ones

    static LensFlareList &Instance();

    // The position is in clip space, y upwards; its z is below 0 behind the camera.
    void Add(const math3d::Vector3 &position, math3d::Color32 color, float strength);
    // Once a frame, after all effects have been updated: hands them to the stage, or switches it off, and forgets them.
    void Submit();

private:
    struct Flare {
        math3d::Vector3 position;
        math3d::Color color;
    };

    std::array<Flare, kShown> flares_;
    int count_ = 0; // also of those that are not shown
    bool isStageOn_ = false;
};

} // namespace kivo::world
