#pragma once

#include "engine/detour/mesh/TileCells.h"

#include <array>
#include <span>
#include <vector>

namespace kivo::detour {

// An upright prism that gives the ground in it an area type.
struct ConvexVolume {
    static constexpr size_t kMaxPoints = 256;

    std::vector<Vector3> points;
    float lowest = 0, highest = 0;
    uint8_t area = 0;
};

using TriangleIndices = std::array<int, 3>;

// The geometry from which tiles are built, relative to the navigation origin. All positions are valid. Triangles are
// clockwise, as seen from their upper side.
struct NavGeometry {
    std::vector<Vector3> vertices;
    std::vector<TriangleIndices> triangles;
    std::vector<ConvexVolume> volumes;
    Vector3 min = {kMaxCoordinate, kMaxCoordinate, kMaxCoordinate}, max = -min; // bounds of the vertices

    void AddVertex(const Vector3 &vertex);
    void Add(const NavGeometry &other);
    std::pair<Vector3, Vector3> GetBox(const TriangleIndices &triangle) const;
};

// Returns the convex hull as seen from above, counter-clockwise from the smallest x. If points are above each other,
// the lowest is used. A hull with more than ConvexVolume::kMaxPoints corners is thinned out evenly.
std::vector<Vector3> FindConvexHull(std::vector<Vector3> points);

// A bounding volume hierarchy over x and z. Each leaf is a range of triangles.
class ChunkyTriMesh {
public:
    static constexpr size_t kMaxTriangles = 256; // per leaf

    explicit ChunkyTriMesh(const NavGeometry &geometry);
    // Returns the leaves whose boxes overlap this one in x and z.
    std::vector<std::span<const TriangleIndices>> GetChunks(const Vector3 &min, const Vector3 &max) const;

private:
    struct Node {
        Vector3 min, max;
        size_t first, count; // range of triangles
        size_t next;         // the node after this one's subtree
    };

    Node Divide(const NavGeometry &geometry, std::span<TriangleIndices> triangles, Vector3 extent);

    std::vector<Node> nodes_; // depth first
    std::vector<TriangleIndices> triangles_;
};

} // namespace kivo::detour
