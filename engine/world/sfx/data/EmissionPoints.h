#pragma once

#include "engine/math3d/Vector.h"

#include <string>
#include <vector>

// Where an emitter's particles are born when a track file tells it. Both are empty, with an error in the log, for a
// file that is no sampled track. Any thread.

namespace kivo::world {

inline constexpr int kMostEmissionPoints = 16384;

// The middles of the cells of a grid that lie inside the outline of the keys' x and y, column by column.
struct ShapeSamples {
    std::vector<math3d::Vector2> points;
    math3d::Vector2 halfCell;
};
// About 20 cells for each step of density.
ShapeSamples BuildShapeSamples(const std::string &trackFile, int density);

// Places along the track, each with the track's downward direction there.
struct TrackPoints {
    std::vector<math3d::Vector3> positions, directions;
};
struct TrackSampling {
    float count;
    float step, start; // shares of the track's duration
};
TrackPoints SampleTrackPoints(const std::string &trackFile, const TrackSampling &sampling);

} // namespace kivo::world
