#pragma once

#include "engine/detour/mesh/NavConfig.h"
#include "engine/detour/mesh/TileSet.h"

#include <DetourNavMeshQuery.h>

namespace kivo::detour {

// The questions that a set of tiles answers. A point that is not sound finds nothing. One thread at a time.
class NavQuery {
public:
    static constexpr int kMostCorners = 256;

    struct RayHit {
        Vector3 point;  // the end, or where a wall stops it
        Vector3 normal; // of that wall; else zero
    };

    // The tiles outlive it. Null when the library refuses.
    static std::unique_ptr<NavQuery> Create(const TileSet &tiles, int searchNodes);
    void Configure(const DetourConfig &config);

    std::optional<Vector3> FindNearestPoly(const Vector3 &center, const Vector3 &half) const;
    // The corners, from the start on; as near to the end as it comes. Above 0, `budget` bounds the polygons that it
    // looks at. Answers how many it wrote. Hot: allocates only for a budget that it has not had lately.
    size_t FindPath(const Vector3 &start, const Vector3 &end, std::span<Vector3, kMostCorners> corners, int budget);
    // Along the surface. Nothing when no polygon is near the start.
    std::optional<RayHit> Raycast(const Vector3 &start, const Vector3 &end) const;
    // Through the air: the mesh's nearest point to where the segment first enters a polygon's box, widened by `reach`.
    std::optional<Vector3> HitByRay(const Vector3 &start, const Vector3 &end, float reach) const;
    // Of the highest surface.
    std::optional<float> GetHeight(float x, float z) const;
    std::optional<Vector3> FindRandomReachablePoint(const Vector3 &position) const;
    // Those whose flags share a bit with `flags`, each once.
    std::vector<dtPolyRef> QueryPolys(const Vector3 &min, const Vector3 &max, uint16_t flags, size_t most) const;

private:
    struct Nearest {
        dtPolyRef poly = 0;
        Vector3 point;
    };

    explicit NavQuery(const TileSet &tiles) : tiles_(tiles) {}

    bool IsSmall(const Vector3 &half) const;
    // `visit(reference, tile, poly)`.
    template <class Visit>
    void ForEachPoly(const Vector3 &center, const Vector3 &half, const dtQueryFilter &filter, Visit visit) const;
    Nearest FindNearest(const Vector3 &center, const Vector3 &half, const dtQueryFilter &filter) const;
    Vector3 GetClosest(dtPolyRef poly, const Vector3 &point) const;
    // The open polygon behind that point of an edge, or 0.
    dtPolyRef FindBehind(const dtMeshTile &tile, const dtPoly &poly, int edge, const Vector3 &point) const;
    const dtNavMeshQuery &GetSearch(int budget);

    const TileSet &tiles_;
    dtNavMeshQuery query_;
    int searchNodes_ = 0;
    // The library's only budget is the size of a query's pool. The latest comes first.
    std::vector<std::pair<int, std::unique_ptr<dtNavMeshQuery>>> budgeted_;
    dtQueryFilter filter_, openFilter_; // the second passes all that has a flag
    Vector3 pickExtension_;
};

} // namespace kivo::detour
