/*
 * Answers questions about positions on a Detour mesh: nearest points, heights, paths, rays and
 * random points. Paths, surface rays and random points first turn a position into a polygon with
 * FindNearest, using the pick extension and the filter that Configure sets. Searches in a box go
 * to the library if the box is small, and otherwise tile by tile through ForEachPoly. Heights and
 * rays through the air use the second filter, so closed polygons count there too.
 */
#include "engine/detour/mesh/NavQuery.h"

#include "engine/math3d/Components.h"
#include "engine/math3d/RayTests.h"
#include "engine/utils/Random.h"

#include <DetourCommon.h>

#include <utility>

namespace kivo::detour {

namespace {

constexpr int kMaxCorridorLength = 2048, kMaxRayLength = 1 << 15; // polygons
constexpr int kMinSearchNodes = 4;                                // the library's pool divides by a quarter of them
constexpr size_t kKeptBudgets = 8;

// Shared by all NavQuery objects. The fixed seed makes each run of the program draw the same
// sequence.
utils::Random g_random = [] {
    utils::Random random;
    random.Seed(1);
    return random;
}();

// Weaker than IsWithinLimits: a box may be larger than the limits, since it is clipped later, but
// NaN and infinity would spoil the clipping.
bool IsFinite(const Vector3 &v) { return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z); }

} // namespace

std::unique_ptr<NavQuery> NavQuery::Create(const TileSet &tiles, int searchNodes) {
    std::unique_ptr<NavQuery> made(new NavQuery(tiles));
    made->searchNodes_ = searchNodes;
    made->Configure({});
    return dtStatusSucceed(made->query_.init(&tiles.GetMesh(), searchNodes)) ? std::move(made) : nullptr;
}

// May be called again at any time: searches get the filter as an argument, so the queries kept in
// budgeted_ need no update.
void NavQuery::Configure(const DetourConfig &config) {
    pickExtension_ = config.PickExtension;
    filter_.setIncludeFlags(config.Flag);
    // With negative costs, a search would go in circles.
    for (int area = 0; const float cost : config.AreaCost)
        filter_.setAreaCost(area++, cost > 0 ? std::min(cost, kMaxCoordinate) : 0);
}

// --- Polygons in a box

// Whether the Detour library can search a box of this size. It visits every cell under the box, however few of them
// have a tile. It even does so for a large box whose size is negative, because the index of the first cell overflows.
bool NavQuery::CanSearchBox(const Vector3 &half) const {
    // Applies to half the size, so with tiles 32 wide a box may be up to 512 wide. The height does
    // not matter, because the grid of cells only extends along x and z.
    constexpr float kMaxCells = 8;
    const dtNavMeshParams &params = *tiles_.GetMesh().getParams();
    return std::abs(half.x) <= kMaxCells * params.tileWidth && std::abs(half.z) <= kMaxCells * params.tileHeight;
}

// Small boxes take one library call. For others, the box is clipped to the column of each existing
// tile and searched there, so the cost depends on the number of tiles and not on the area of the
// box.
template <class Visit>
void NavQuery::ForEachPoly(const Vector3 &center, const Vector3 &half, const dtQueryFilter &filter, Visit visit) const {
    struct Visitor final : dtPolyQuery {
        explicit Visitor(Visit &given) : visit(given) {}
        void process(const dtMeshTile *tile, dtPoly **polys, dtPolyRef *references, int count) override {
            // A clipped box still touches the neighbouring cells, and several layers can share one
            // cell. Without the test for `only`, polygons of those tiles would be visited more
            // than once. A batch comes from a single tile, so the test drops it as a whole.
            for (int i = 0; i < count && (!only || tile == only); ++i) visit(references[i], *tile, *polys[i]);
        }
        Visit &visit;
        const dtMeshTile *only = nullptr;
    } visitor(visit);
    if (CanSearchBox(half)) return void(query_.queryPolygons(&center.x, &half.x, &filter, &visitor));

    const dtNavMeshParams &params = *tiles_.GetMesh().getParams();
    for (const TileSet::Entry &entry : tiles_.GetTiles()) {
        const Vector3 corner = {params.orig[0] + float(entry.GetCell().x) * params.tileWidth, -kMaxCoordinate,
                                params.orig[2] + float(entry.GetCell().y) * params.tileHeight};
        // With tiles 10 wide and an origin of 0, cell 2 covers x from 20 to 30. A box from -75 to
        // 125 becomes 20 to 30 there: middle 25, half size 5.
        const Vector3 min = Max(center - half, corner);
        const Vector3 max =
            Min(center + half, corner + Vector3{params.tileWidth, 2 * kMaxCoordinate, params.tileHeight});
        const Vector3 middle = (min + max) / 2, part = (max - min) / 2;
        visitor.only = entry.tile;
        // A negative size means that the box does not reach this tile.
        if (part.x >= 0 && part.z >= 0) query_.queryPolygons(&middle.x, &part.x, &filter, &visitor);
    }
}

std::vector<dtPolyRef> NavQuery::QueryPolys(const Vector3 &min, const Vector3 &max, uint16_t flags,
                                            size_t maxCount) const {
    std::vector<dtPolyRef> found;
    if (!IsFinite(min) || !IsFinite(max)) return found;
    dtQueryFilter filter;
    filter.setIncludeFlags(flags);
    // Clip the box to the tiles: the center of a much larger box would be too imprecise for the side that is closer.
    Vector3 low = {kMaxCoordinate, kMaxCoordinate, kMaxCoordinate}, high = -low;
    // The box starts inverted, so without any tiles it stays inverted and the test below returns
    // an empty list.
    for (const TileSet::Entry &entry : tiles_.GetTiles()) {
        low = Min(low, Min(entry.min, ToVector(entry.tile->header->bmin)));
        high = Max(high, Max(entry.max, ToVector(entry.tile->header->bmax)));
    }
    low = Max(low, min), high = Min(high, max);
    if (low.x > high.x || low.y > high.y || low.z > high.z) return found;
    ForEachPoly((low + high) / 2, (high - low) / 2, filter,
                [&](dtPolyRef reference, const dtMeshTile &, const dtPoly &) {
                    // The visitor cannot stop the search, so polygons beyond maxCount are still
                    // visited but dropped.
                    if (found.size() < maxCount) found.push_back(reference);
                });
    return found;
}

// --- Points

Vector3 NavQuery::GetClosest(dtPolyRef poly, const Vector3 &point) const {
    // Starts as the point itself, which is therefore the result if the library refuses the
    // polygon.
    Vector3 closest = point;
    query_.closestPointOnPoly(poly, &point.x, &closest.x, nullptr);
    return closest;
}

NavQuery::Nearest NavQuery::FindNearest(const Vector3 &center, const Vector3 &half, const dtQueryFilter &filter) const {
    Nearest nearest;
    if (!IsWithinLimits(center) || !IsFinite(half)) return nearest;
    if (CanSearchBox(half)) {
        query_.findNearestPoly(&center.x, &half.x, &filter, &nearest.poly, &nearest.point.x);
        return nearest;
    }
    ForEachPoly(center, half, filter, [&](dtPolyRef reference, const dtMeshTile &, const dtPoly &) {
        const Vector3 point = GetClosest(reference, center);
        // On a tie the polygon visited first stays.
        if (!nearest.poly || (point - center).Length() < (nearest.point - center).Length())
            nearest = {reference, point};
    });
    return nearest;
}

std::optional<Vector3> NavQuery::FindNearestPoly(const Vector3 &center, const Vector3 &half) const {
    const Nearest nearest = FindNearest(center, half, filter_);
    return nearest.poly ? std::optional(nearest.point) : std::nullopt;
}

std::optional<float> NavQuery::GetHeight(float x, float z) const {
    // The column is centred on height 0, so it only reaches polygons between -4000 and 4000.
    constexpr Vector3 kColumn = {0.01f, 4000, 0.01f};
    const Vector3 center = {x, 0, z};
    if (!IsWithinLimits(center)) return {};
    std::optional<float> highest, beside;
    // Shrinks to the distance of the best polygon beside the position. From 2, a polygon at 1.5 is
    // taken, then one at 0.5 replaces it, and one at 1 is ignored. The result only counts if no
    // surface lies at the position itself; of those, the highest wins, so floors at 3 and 7 give
    // 7.
    float reach = std::min(pickExtension_.x, pickExtension_.z);
    ForEachPoly(center, kColumn, openFilter_, [&](dtPolyRef reference, const dtMeshTile &tile, const dtPoly &poly) {
        // The library's boxes are up to two voxels too large.
        const auto [min, max] = GetBox(tile, poly);
        if (x < min.x - kColumn.x || x > max.x + kColumn.x || z < min.z - kColumn.z || z > max.z + kColumn.z) return;
        Vector3 point;
        bool isOver = false;
        query_.closestPointOnPoly(reference, &center.x, &point.x, &isOver);
        // A point exactly on an edge is not over either polygon.
        const float distance = isOver ? 0 : std::hypot(point.x - x, point.z - z);
        if (distance <= math3d::kTolerance)
            highest = std::max(highest.value_or(point.y), point.y);
        else if (distance <= reach)
            reach = distance, beside = point.y;
    });
    return highest ? highest : beside;
}

std::optional<Vector3> NavQuery::FindRandomReachablePoint(const Vector3 &position) const {
    const dtNavMesh &mesh = tiles_.GetMesh();
    const dtPolyRef start = FindNearest(position, pickExtension_, filter_).poly;
    std::vector<dtPolyRef> reached =
        tiles_.Flood({&start, 1}, [&](const dtPoly &poly) { return poly.flags & filter_.getIncludeFlags(); });
    // Connections have no surface to pick a point from. They are removed only after the flood, so
    // that ground reached through them stays in the list.
    std::erase_if(reached, [&](dtPolyRef reference) { return mesh.getOffMeshConnectionByRef(reference); });
    if (reached.empty()) return {};
    const dtMeshTile *tile;
    const dtPoly *poly;
    mesh.getTileAndPolyByRefUnsafe(reached[g_random.NextInt(0, uint32_t(reached.size()))], &tile, &poly);
    Vector3 point;
    float total = 0;
    for (const Vector3 &corner :
         GetTriangle(*tile, *poly, int(g_random.NextInt(0, uint32_t(CountTriangles(*tile, *poly)))))) {
        // The point is the weighted mean of the corners, so it lies in the triangle: weights 0.5,
        // 0.5 and 1 give shares of 0.25, 0.25 and 0.5. The lower bound keeps the total above zero
        // for the division. Polygons and triangles are drawn without regard to their area.
        const float weight = g_random.NextFloat(math3d::kTolerance, 1);
        point += corner * weight, total += weight;
    }
    return point / total;
}

// --- Paths and rays

const dtNavMeshQuery &NavQuery::GetSearch(int budget) {
    // A budget that is no tighter than the main query's own pool needs no separate query.
    if (budget <= 0 || budget >= searchNodes_) return query_;
    budget = std::max(budget, kMinSearchNodes);
    auto known = std::ranges::find(budgeted_, budget, &decltype(budgeted_)::value_type::first);
    if (known == budgeted_.end()) {
        auto search = std::make_unique<dtNavMeshQuery>();
        // Falls back to the main query, so the search still runs, but without the smaller limit.
        if (dtStatusFailed(search->init(&tiles_.GetMesh(), budget))) return query_;
        if (budgeted_.size() == kKeptBudgets) budgeted_.pop_back();
        known = budgeted_.emplace(budgeted_.end(), budget, std::move(search));
    }
    // Moves the used entry to the front and shifts those before it back by one: using 300 turns
    // 100, 200, 300 into 300, 100, 200. The last entry is thus the least recently used, which is
    // the one dropped above when the list is full.
    std::rotate(budgeted_.begin(), known, known + 1);
    return *budgeted_.front().second;
}

size_t NavQuery::FindPath(const Vector3 &start, const Vector3 &end, std::span<Vector3, kMaxCorners> corners,
                          int budget) {
    const dtPolyRef first = FindNearest(start, pickExtension_, filter_).poly,
                    last = FindNearest(end, pickExtension_, filter_).poly;
    dtPolyRef corridor[kMaxCorridorLength];
    int length = 0, count = 0;
    // If either end has no polygon, the library finds no corridor, the length stays 0 and no
    // corners are written.
    GetSearch(budget).findPath(first, last, &start.x, &end.x, &filter_, corridor, &length, kMaxCorridorLength);
    if (length == 0) return 0;
    // The corridor ends elsewhere if the end cannot be reached, the budget runs out or the
    // corridor is full. The path then leads to the point of its last polygon that is closest to
    // the end.
    const Vector3 goal = corridor[length - 1] == last ? end : GetClosest(corridor[length - 1], end);
    query_.findStraightPath(&start.x, &goal.x, corridor, length, &corners[0].x, nullptr, nullptr, &count, kMaxCorners);
    return size_t(count);
}

dtPolyRef NavQuery::FindNeighbor(const dtMeshTile &tile, const dtPoly &poly, int edge, const Vector3 &point) const {
    for (unsigned i = poly.firstLink; i != DT_NULL_LINK; i = tile.links[i].next) {
        const dtLink &link = tile.links[i];
        // Closed polygons are skipped here, so they act as walls for Raycast.
        if (link.edge != edge || !query_.isValidPolyRef(link.ref, &filter_)) continue;
        // A link into another tile may cover only a part of the edge, from bmin to bmax in units of 1/255.
        if (link.side == 0xFF || (link.bmin == 0 && link.bmax == 255)) return link.ref;
        const Vector3 from = GetCorner(tile, poly, edge),
                      along = GetCorner(tile, poly, (edge + 1) % poly.vertCount) - from;
        // Sides 0 and 4 face along x, so their edges run along z; for sides 2 and 6 it is the
        // reverse.
        const auto axis = link.side % 4 == 0 ? &Vector3::z : &Vector3::x;
        // An edge from z = 10 to z = 30 crossed at z = 15 gives 63.75, so a link from 0 to 127
        // matches and one from 128 to 255 does not.
        const float at = 255 * (point.*axis - from.*axis) / along.*axis;
        if (at >= link.bmin && at <= link.bmax) return link.ref;
    }
    return 0;
}

// Like the library's own raycast, but with a limit: that one never ends if the polygons of a damaged tile fold over.
std::optional<NavQuery::RayHit> NavQuery::Raycast(const Vector3 &start, const Vector3 &end) const {
    // `next` is the polygon to cross and `last` the one just left. The start only selects the
    // first polygon and is not moved onto it.
    dtPolyRef next = FindNearest(start, pickExtension_, filter_).poly, last = 0;
    if (!next || !IsWithinLimits(end)) return {};
    RayHit hit = {start};
    for (int steps = 0; next && steps < kMaxRayLength; ++steps) {
        const dtMeshTile *tile;
        const dtPoly *poly;
        tiles_.GetMesh().getTileAndPolyByRefUnsafe(next, &tile, &poly);
        Vector3 corners[DT_VERTS_PER_POLYGON];
        for (int i = 0; i < poly->vertCount; ++i) corners[i] = GetCorner(*tile, *poly, i);
        float entry, exit;
        int entryEdge, exitEdge;
        // Works on x and z only. If the segment misses the polygon, the walk ends at the last
        // point reached.
        if (!dtIntersectSegmentPoly2D(&start.x, &end.x, &corners[0].x, poly->vertCount, entry, exit, entryEdge,
                                      exitEdge))
            break;
        // No exit edge means that the segment ends inside this polygon, so the given end is
        // returned with its own height.
        if (exitEdge < 0) return RayHit{end};
        hit.point = start + (end - start) * exit;
        last = std::exchange(next, FindNeighbor(*tile, *poly, exitEdge, hit.point));
        const Vector3 wall = corners[(exitEdge + 1) % poly->vertCount] - corners[exitEdge];
        // The edge turned by 90 degrees in the ground plane: a wall along (2, 0, 0) gives (0, 0,
        // -1).
        if (!next) hit.normal = Vector3{wall.z, 0, -wall.x}.Normalized();
    }
    // The library has no height for a point on a polygon's very edge.
    if (last) hit.point.y = GetClosest(last, hit.point).y;
    // Also reached if the segment misses a polygon or the step limit runs out; the normal is then
    // zero.
    return hit;
}

std::optional<Vector3> NavQuery::HitByRay(const Vector3 &start, const Vector3 &end, float reach) const {
    if (!IsWithinLimits(start) || !IsWithinLimits(end) || !IsWithinLimits(reach)) return {};
    const math3d::BoxProbe probe({start, end - start});
    // Widens the boxes only sideways, not in height.
    const Vector3 margin = {reach, 0, reach}, low = Min(start, end) - margin, high = Max(start, end) + margin;
    std::optional<float> nearest;
    for (const auto &[min, max, tile] : tiles_.GetTiles()) {
        // Nearly all tiles fail the first test, which is the cheaper.
        if ((min.x > high.x) | (max.x < low.x) | (min.z > high.z) | (max.z < low.z)) continue;
        // Positions along the ray are fractions of the segment. Once a box is entered at 0.6, only
        // the part up to there is tested, so later hits can only bring the result closer.
        if (!probe.Meets(min - margin, max + margin, nearest.value_or(1))) continue;
        for (const dtPoly &poly : std::span(tile->polys, size_t(tile->header->polyCount))) {
            const auto [polyMin, polyMax] = GetBox(*tile, poly);
            if (float entry; probe.Meets(polyMin - margin, polyMax + margin, nearest.value_or(1), entry))
                nearest = entry;
        }
    }
    if (!nearest) return {};
    // The boxes are larger than their polygons, so the entry point need not lie on the mesh. The
    // nearest polygon within `reach` of it decides, and if there is none, there is no hit.
    const Nearest found = FindNearest(start + (end - start) * *nearest, {reach, reach, reach}, openFilter_);
    return found.poly ? std::optional(found.point) : std::nullopt;
}

} // namespace kivo::detour
