/*
 * Builds a small file of two clips for a given version, with moving, still and empty tracks.
 */
#pragma once

#include "tests/support/AnimFile.h"

namespace kivo::tests {

// An animation file that uses all features, for the fuzz targets.
inline AnimFile MakeSeedFile(uint32_t version) {
    // The rotations include half turns, where w is 0.
    const KeyBlock moving = {{{0, 0, 0}, {1, 2, 3}, {4, 5, 6}, {4, 5, 6}, {0, 1, 0}},
                             {{}, {0, 1, 0, 0}, {0.6f, 0, 0, 0.8f}, {0, 0, 1, 0}, {}}};
    // Two keys share the time 250, which leaves a gap of zero length.
    const std::vector<float> times = {0, 100, 250, 250, 1000};
    Clip walk = {"walk", times, {{"hip", moving}, {"leg", {moving.positions, moving.rotations, {{1, 1, 1}}, 3}}}};
    // The hip has its own key times here.
    Clip run = {"run", times, {{"hip", moving, {0, 5, 6, 70, 800}}, {"leg"}}, false, "leg"};
    walk.cues = {{0, "morph: left"}, {4, "end"}};
    walk.pivotTrack = TrackFile{.times = times, .segments = {moving}};
    return {{walk, run}, version, {{"hip"}, {"leg"}}, uint8_t(version & 1 ? 14 : 6)};
}

} // namespace kivo::tests
