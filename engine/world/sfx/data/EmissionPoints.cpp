/*
 * Turns a track file into spawn points in one of two ways. Either the keys are the corners of a
 * closed outline, which is covered with a grid whose cell centers are kept where they fall inside,
 * or the track is stepped through in time and its position and direction are recorded. Both ways
 * load the track through the same type check and limit their counts with the same function, and
 * both report failure as an empty result.
 */
#include "engine/world/sfx/data/EmissionPoints.h"

#include "engine/common/log/LogPrint.h"
#include "engine/math3d/Components.h"
#include "engine/world/track/TrackFactory.h"
#include "engine/world/track/TrackSampled.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace kivo::world {

using common::LogError;
using math3d::Vector2;

namespace {

constexpr float kCellsPerDensity = 20;
constexpr float kMaxEdgeTests = 1 << 24; // finer grids are coarsened to stay below this

TrackPtr LoadSampledTrack(const std::string &path) {
    TrackPtr track = TrackFactory::Instance().LoadTrack(path.c_str());
    // The cast gives null for a null track as well as for another track class, so both cases end
    // in the same error.
    if (dynamic_cast<TrackSampled *>(track.get())) return track;
    LogError("emitter data create trk file failed");
    return nullptr;
}

// Segments that only touch count as intersecting.
bool SegmentsIntersect(Vector2 a, Vector2 b, Vector2 c, Vector2 d) {
    const auto overlap = [&](float Vector2::*axis) {
        return std::max(a.*axis, b.*axis) >= std::min(c.*axis, d.*axis) &&
               std::max(c.*axis, d.*axis) >= std::min(a.*axis, b.*axis);
    };
    const Vector2 first = b - a, second = d - c;
    // The boxes must overlap too, because the cross products are all 0 for segments on one line.
    // Without that test, (0,0)-(1,0) and (2,0)-(3,0) would count as intersecting.
    return overlap(&Vector2::x) && overlap(&Vector2::y) && (a - c).Cross(second) * (b - c).Cross(second) <= 0 &&
           (c - a).Cross(first) * (d - a).Cross(first) <= 0;
}

struct Shape {
    explicit Shape(const ITrack &track) {
        for (int i = 0; i < track.GetKeyCount(); ++i) {
            math3d::Matrix key;
            track.GetKeyTransform(key, i);
            corners.push_back({key.m[3][0], key.m[3][1]});
        }
        // Starting from the last corner closes the outline, so the edge from the last key to the
        // first is part of the area. This needs at least one key, which the caller checks.
        Vector2 max = min = corners.back(), previous = corners.back();
        for (const Vector2 corner : corners) {
            min = Min(min, corner), max = Max(max, corner);
            area += previous.Cross(corner);
            previous = corner;
        }
        size = max - min;
        area = std::abs(area / 2);
    }

    bool Contains(Vector2 point) const {
        // Counts the edges that a horizontal line crosses on its way from the point to just left
        // of the outline's box. An odd number means inside.
        bool isInside = false;
        Vector2 previous = corners.back();
        for (const Vector2 corner : corners)
            isInside ^= SegmentsIntersect(point, {min.x - 1, point.y}, corner, std::exchange(previous, corner));
        return isInside;
    }

    std::vector<Vector2> corners;
    Vector2 min, size;
    float area = 0;
};

// Rounds down. Logs a warning if the count is above `most`.
int ClampCount(float count, float most) {
    if (count > most) common::LogWarning("An emitter cannot have %g points, using %g", count, most);
    // NaN fails both comparisons and gives 0, like everything below 1.
    return count >= 1 ? int(std::min(count, most)) : 0;
}

} // namespace

ShapeSamples BuildShapeSamples(const std::string &trackFile, int density) {
    const TrackPtr track = LoadSampledTrack(trackFile);
    if (!track) return {};
    if (track->GetKeyCount() < 3) {
        LogError("must more than 2 keypoints in track of emitter data");
        return {};
    }
    const Shape shape(*track);
    const auto [width, height] = shape.size;
    // The grid covers the whole box, so the count grows by box area / outline area. A triangle
    // that fills half of a 10 x 10 box gets 100 * 20 / 50 = 40 cells at density 1, of which about
    // 20 lie inside.
    float cells = height * width * float(density) * kCellsPerDensity / shape.area;
    // Written as a negation so that NaN is rejected too. An outline without area or a density of 0
    // or less ends here.
    if (!(cells >= 1 && std::isfinite(cells))) return {};
    // Each cell is tested against every edge, so beyond 1024 corners the edge limit is the lower
    // one: 2048 corners allow 8192 cells.
    const float most = std::min<float>(kMaxEmissionPoints, kMaxEdgeTests / float(shape.corners.size()));
    if (cells > most) cells = float(ClampCount(cells, most));
    // Splits the cells so that they are nearly square. The 40 cells above become 6 columns and 6
    // rows, since both roots of 40 are rounded down.
    const int columns = ClampCount(std::sqrt(cells * width / height), most);
    const int rows = ClampCount(std::sqrt(cells * height / width), most);
    if (columns == 0 || rows == 0) return {};

    ShapeSamples samples = {.halfCell = {width / float(columns) / 2, height / float(rows) / 2}};
    for (int column = 0; column < columns; ++column) {
        for (int row = 0; row < rows; ++row) {
            const Vector2 middle = {shape.min.x + float(2 * column + 1) * samples.halfCell.x,
                                    shape.min.y + float(2 * row + 1) * samples.halfCell.y};
            if (shape.Contains(middle)) samples.points.push_back(middle);
        }
    }
    return samples;
}

TrackPoints SampleTrackPoints(const std::string &trackFile, const TrackSampling &sampling) {
    const TrackPtr track = LoadSampledTrack(trackFile);
    if (!track) return {};
    const int count = ClampCount(sampling.count, kMaxEmissionPoints);
    if (count == 0) LogError("error : trk samplenum < 1");
    TrackPoints points;
    for (int i = 0; i < count; ++i) {
        // The transform follows the time set here, so this has to come before both reads. With
        // step 0.1 and start 0.5, the third point lies at 0.7 of the duration.
        track->SetTime((float(i) * sampling.step + sampling.start) * track->GetDuration());
        points.positions.push_back(track->GetTransform().position);
        points.directions.push_back(-track->GetTransform().rotation.GetRow(1));
    }
    return points;
}

} // namespace kivo::world
