#pragma once

#include "engine/detour/mesh/Places.h"

#include <array>
#include <span>
#include <vector>

namespace kivo::detour {

// An upright prism that gives the ground in it an area.
struct ConvexVolume {
    static constexpr size_t kMostPoints = 256;

    std::vector<Vector3> points;
    float lowest = 0, highest = 0;
    uint8_t area = 0;
};

using TriangleIndices = std::array<int, 3>;

// What tiles are built from, in the world. All its places are sound; a triangle's top sees it clockwise.
struct NavGeometry {
    std::vector<Vector3> vertices;
    std::vector<TriangleIndices> triangles;
    std::vector<ConvexVolume> volumes;
    Vector3 min = {kFarthest, kFarthest, kFarthest}, max = -min; // of the vertices

    void AddVertex(const Vector3 &vertex);
    void Add(const NavGeometry &other);
    std::pair<Vector3, Vector3> GetBox(const TriangleIndices &triangle) const;
};

// As seen from above: from the smallest x on, counter-clockwise. Of points above each other the lowest counts. One of
// more than ConvexVolume::kMostPoints is thinned out evenly.
std::vector<Vector3> FindConvexHull(std::vector<Vector3> points);

// A tree of boxes over x and z, whose leaves are runs of triangles.
class ChunkyTriMesh {
public:
    static constexpr size_t kMostTriangles = 256; // of a leaf

    explicit ChunkyTriMesh(const NavGeometry &geometry);
    // The leaves whose boxes meet this one.
    std::vector<std::span<const TriangleIndices>> GetChunks(const Vector3 &min, const Vector3 &max) const;

private:
    struct Node {
        Vector3 min, max;
        size_t first, count; // of the triangles
        size_t next;         // the node behind its subtree
    };

    Node Divide(const NavGeometry &geometry, std::span<TriangleIndices> triangles, Vector3 extent);

    std::vector<Node> nodes_; // depth first
    std::vector<TriangleIndices> triangles_;
};

} // namespace kivo::detour
