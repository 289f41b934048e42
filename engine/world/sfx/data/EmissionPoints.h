#pragma once

#include "engine/math3d/Vector.h"

#include <string>
#include <vector>

// Spawn points that an emitter takes from a track file. If the file is not a sampled track, the result is empty and an
// error is logged. Thread-safe.

namespace kivo::world {

inline constexpr int kMaxEmissionPoints = 16384;

// Centers of the grid cells inside the outline that the x and y of the track's keys describe, column by column.
struct ShapeSamples {
    std::vector<math3d::Vector2> points;
    math3d::Vector2 halfCell;
};
// Each step of density adds about 20 cells.
ShapeSamples BuildShapeSamples(const std::string &trackFile, int density);

// Points along the track, each with the track's down direction.
struct TrackPoints {
    std::vector<math3d::Vector3> positions, directions;
};
struct TrackSampling {
    float count;
    float step, start; // fractions of the track's duration
};
TrackPoints SampleTrackPoints(const std::string &trackFile, const TrackSampling &sampling);

} // namespace kivo::world
