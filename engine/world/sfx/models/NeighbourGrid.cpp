#include "engine/world/sfx/models/NeighbourGrid.h"

#include "engine/world/space/Transform.h"

#include <cmath>
#include <numeric>

namespace kivo::world {

using math3d::Vector3;

void NeighbourGrid::Build(std::span<const Vector3> points, float reach) {
    if (points.empty()) return;
    Vector3 min = points[0], max = min;
    for (const Vector3 &point : points) min = Min(min, point), max = Max(max, point);

    // Cells are at least as wide as the reach, and wider where there would be many more of them than points.
    const size_t maxCells = 8 * points.size();
    const auto place = [&](const Vector3 &point, double width) {
        return std::array{std::floor((double(point.x) - min.x) / width), std::floor((double(point.y) - min.y) / width),
                          std::floor((double(point.z) - min.z) / width)};
    };
    double width = std::max(math3d::kTolerance, reach);
    std::array<double, 3> last = place(max, width);
    while ((last[0] + 1) * (last[1] + 1) * (last[2] + 1) > double(maxCells)) last = place(max, width *= 1.26);
    size_ = {int(last[0]) + 1, int(last[1]) + 1, int(last[2]) + 1};

    starts_.reserve(maxCells + 1);
    starts_.assign(Number({0, 0, size_[2]}) + 1, 0);
    cells_.clear();
    for (const Vector3 &point : points) {
        const auto [x, y, z] = place(point, width);
        ++starts_[Number(cells_.emplace_back(Cell{int(x), int(y), int(z)}))];
    }
    std::partial_sum(starts_.begin(), starts_.end(), starts_.begin());
    sorted_.resize(points.size());
    for (auto i = uint32_t(points.size()); i-- > 0;) sorted_[--starts_[Number(cells_[i])]] = i;
}

} // namespace kivo::world
