#pragma once

#include "engine/detour/mesh/NavConfig.h"
#include "engine/detour/mesh/TileSet.h"

#include <DetourNavMeshQuery.h>

namespace kivo::detour {

// Queries in a set of tiles. They find nothing for a point that is not within the limits (TileCells.h). Polygons that
// the configuration excludes by their flags are closed. Only one thread at a time may use this.
class NavQuery {
public:
    static constexpr int kMaxCorners = 256;

    struct RayHit {
        Vector3 point;  // the end, or where a wall stops it
        Vector3 normal; // of that wall; else zero
    };

    // `tiles` must outlive the query. Returns null if the Detour library fails.
    static std::unique_ptr<NavQuery> Create(const TileSet &tiles, int searchNodes);
    void Configure(const DetourConfig &config);

    // Returns the point on an open polygon in a box that is nearest to the center of the box. `half` is half the size
    // of the box.
    std::optional<Vector3> FindNearestPoly(const Vector3 &center, const Vector3 &half) const;
    // Writes the corners of a path, beginning with the start, and returns their number. If there is no way to the end,
    // the path goes as close as possible. If `budget` is above 0, it limits the number of polygons that are searched.
    // Hot path: only allocates memory for a budget that has not been used lately.
    size_t FindPath(const Vector3 &start, const Vector3 &end, std::span<Vector3, kMaxCorners> corners, int budget);
    // Follows the surface. Returns nothing if there is no polygon near the start.
    std::optional<RayHit> Raycast(const Vector3 &start, const Vector3 &end) const;
    // Goes through the air. Finds where the segment first enters the box of a polygon, widened by `reach`, and returns
    // the closest point on the mesh.
    std::optional<Vector3> HitByRay(const Vector3 &start, const Vector3 &end, float reach) const;
    // Returns the height of the highest surface, closed or open. If there is none at this position, returns that of the
    // nearest polygon whose bounding box contains the position, within the pick extension.
    std::optional<float> GetHeight(float x, float z) const;
    // Returns a random point that can be reached from this position.
    std::optional<Vector3> FindRandomReachablePoint(const Vector3 &position) const;
    // Returns the polygons whose flags have a bit in common with `flags`, without duplicates.
    std::vector<dtPolyRef> QueryPolys(const Vector3 &min, const Vector3 &max, uint16_t flags, size_t maxCount) const;

private:
    struct Nearest {
        dtPolyRef poly = 0;
        Vector3 point;
    };

    explicit NavQuery(const TileSet &tiles) : tiles_(tiles) {}

    bool CanSearchBox(const Vector3 &half) const;
    // Calls `visit(reference, tile, poly)` for each polygon in a box.
    template <class Visit>
    void ForEachPoly(const Vector3 &center, const Vector3 &half, const dtQueryFilter &filter, Visit visit) const;
    Nearest FindNearest(const Vector3 &center, const Vector3 &half, const dtQueryFilter &filter) const;
    Vector3 GetClosest(dtPolyRef poly, const Vector3 &point) const;
    // Returns the open polygon on the other side of an edge at this point, or 0.
    dtPolyRef FindNeighbor(const dtMeshTile &tile, const dtPoly &poly, int edge, const Vector3 &point) const;
    const dtNavMeshQuery &GetSearch(int budget);

    const TileSet &tiles_;
    dtNavMeshQuery query_;
    int searchNodes_ = 0;
    // One query for each budget, the most recently used first. The Detour library can only limit a search by the size
    // of a query's pool.
    std::vector<std::pair<int, std::unique_ptr<dtNavMeshQuery>>> budgeted_;
    dtQueryFilter filter_, openFilter_; // the second accepts all polygons with any flag
    Vector3 pickExtension_;             // half size of the box in which the polygon of a point is searched
};

} // namespace kivo::detour
