#include "engine/detour/build/NavGeometry.h"

#include "engine/math3d/Components.h"

#include <ranges>

namespace kivo::detour {

void NavGeometry::AddVertex(const Vector3 &vertex) {
    vertices.push_back(vertex);
    min = Min(min, vertex), max = Max(max, vertex);
}

void NavGeometry::Add(const NavGeometry &other) {
    const int first = int(vertices.size());
    vertices.insert(vertices.end(), other.vertices.begin(), other.vertices.end());
    for (const auto &[a, b, c] : other.triangles) triangles.push_back({first + a, first + b, first + c});
    volumes.insert(volumes.end(), other.volumes.begin(), other.volumes.end());
    min = Min(min, other.min), max = Max(max, other.max);
}

std::pair<Vector3, Vector3> NavGeometry::GetBox(const TriangleIndices &triangle) const {
    const Vector3 &a = vertices[size_t(triangle[0])], &b = vertices[size_t(triangle[1])],
                  &c = vertices[size_t(triangle[2])];
    return {Min(Min(a, b), c), Max(Max(a, b), c)};
}

std::vector<Vector3> FindConvexHull(std::vector<Vector3> points) {
    std::ranges::sort(points, {}, [](const Vector3 &point) { return std::tuple(point.x, point.z, point.y); });
    points.erase(
        std::ranges::unique(points, {}, [](const Vector3 &point) { return std::pair(point.x, point.z); }).begin(),
        points.end());
    if (points.size() < 3) return points;

    // The near side from left to right, then the far side back; each ends where the other begins.
    std::vector<Vector3> hull;
    const auto addSide = [&](const auto &side) {
        const size_t first = hull.size();
        for (const Vector3 &point : side) {
            while (hull.size() >= first + 2 && (hull.back() - hull.end()[-2]).Cross(point - hull.back()).y >= 0)
                hull.pop_back();
            hull.push_back(point);
        }
        hull.pop_back();
    };
    addSide(points);
    addSide(points | std::views::reverse);

    const size_t count = std::min(hull.size(), ConvexVolume::kMaxPoints);
    for (size_t i = 0; i < count; ++i) hull[i] = hull[i * hull.size() / count];
    hull.resize(count);
    return hull;
}

ChunkyTriMesh::ChunkyTriMesh(const NavGeometry &geometry) : triangles_(geometry.triangles) {
    if (!triangles_.empty()) Divide(geometry, triangles_, geometry.max - geometry.min);
}

// Splits the triangles at the median of their first corners. `extent` estimates how far they spread, and is only used
// to choose the axis.
ChunkyTriMesh::Node ChunkyTriMesh::Divide(const NavGeometry &geometry, std::span<TriangleIndices> triangles,
                                          Vector3 extent) {
    const size_t index = nodes_.size();
    Node node =
        nodes_.emplace_back(geometry.max, geometry.min, size_t(triangles.data() - triangles_.data()), triangles.size());
    const auto include = [&](const Vector3 &min, const Vector3 &max) {
        node.min = Min(node.min, min), node.max = Max(node.max, max);
    };
    if (triangles.size() <= kMaxTriangles) {
        for (const TriangleIndices &triangle : triangles) std::apply(include, geometry.GetBox(triangle));
    } else {
        const auto axis = extent.x > extent.z ? &Vector3::x : &Vector3::z;
        const size_t half = triangles.size() / 2;
        std::ranges::nth_element(
            triangles, triangles.begin() + ptrdiff_t(half), {},
            [&](const TriangleIndices &triangle) { return geometry.vertices[size_t(triangle[0])].*axis; });
        extent.*axis /= 2;
        for (const std::span part : {triangles.first(half), triangles.subspan(half)}) {
            const Node child = Divide(geometry, part, extent);
            include(child.min, child.max);
        }
    }
    node.next = nodes_.size();
    return nodes_[index] = node;
}

std::vector<std::span<const TriangleIndices>> ChunkyTriMesh::GetChunks(const Vector3 &min, const Vector3 &max) const {
    std::vector<std::span<const TriangleIndices>> chunks;
    for (size_t i = 0; i < nodes_.size();) {
        const Node &node = nodes_[i];
        const bool meets = node.min.x <= max.x && node.max.x >= min.x && node.min.z <= max.z && node.max.z >= min.z;
        if (meets && node.count <= kMaxTriangles)
            chunks.push_back(std::span(triangles_).subspan(node.first, node.count));
        i = meets ? i + 1 : node.next;
    }
    return chunks;
}

} // namespace kivo::detour
