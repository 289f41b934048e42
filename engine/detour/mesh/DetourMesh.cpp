/*
 * Keeps a Detour mesh and its query object together, and translates between world space and the
 * space of the tiles, which is relative to the scene's navigation origin. Init drops the old
 * state, then creates the tiles and the query that searches them, so that afterwards either both
 * exist or neither does. Queries subtract the origin from what they are given and add it to the
 * places they return. Edits of polygons go directly to the Detour mesh and also tell the tile set
 * which cell has changed.
 */
#include "engine/detour/mesh/DetourMesh.h"

#include "engine/common/log/LogPrint.h"
#include "engine/detour/build/DetourTriQuery.h"
#include "engine/math3d/BoxMaking.h"
#include "engine/world/scene/IScene.h"

namespace kivo::detour {

using common::LogError;

// --- Settings

bool DetourMesh::Init(const dtNavMeshParams &params, const NavConfig &config, int searchNodes) {
    // From here on the old tiles are gone, even if creating the new ones fails. The detour
    // settings survive, because Clear only resets the recast part.
    Clear();
    tiles_ = TileSet::Create(params);
    if (!tiles_) return LogError("detour: Could not init navmesh."), false;
    query_ = NavQuery::Create(*tiles_, searchNodes);
    // Clear removes the tiles again, because other methods take either pointer as proof that the
    // mesh is initialized.
    if (!query_) return Clear(), LogError("buildTiledNavigation: Could not init Detour navmesh query"), false;
    config_.recast = config.recast;
    SetDetourConfig(config.detour);
    return true;
}

// The stream and the query were created from *tiles_, so they go before it. Resetting the logged
// errors lets each kind be reported once more.
void DetourMesh::Clear() {
    stream_.reset();
    query_.reset();
    tiles_.reset();
    config_.recast = {};
    volumes_.clear();
    lastBuild_ = {};
    loggedErrors_.reset();
}

bool DetourMesh::SetBuildConfig(const RecastConfig &config) {
    if (!config.IsUsable()) return LogError("detour: Could not init navmesh."), false;
    if (tiles_)
        common::LogPrint(common::LogLevel::Info,
                         "~~~~~~~~~~~~~~~Recast config was replaced! All the recast data was destroyed!~~~~~~~~~~~~~~");
    // Tiles and polygons share 22 bits of a reference.
    const int tileBits = std::min(int(std::bit_width(unsigned(std::max(config.MaxTile, 1) - 1))), 14);
    const float size = config.GetTileWorldSize();
    // For a MaxTile of 1000, bit_width(999) is 10, which gives 1024 tiles of up to 4096 polygons.
    // The limit of 14 bits leaves 8 for polygons: 16384 tiles of up to 256. The settings are
    // copied into a new NavConfig before Init clears config_, so `config` may be the reference
    // that GetBuildConfig() returns.
    return Init({{}, size, size, 1 << tileBits, 1 << (22 - tileBits)}, {config, config_.detour}, kSearchNodes);
}

// Works without a query too: the settings are kept, and SetBuildConfig passes them on to Init,
// which configures the new query.
void DetourMesh::SetDetourConfig(const DetourConfig &config) {
    config_.detour = config;
    if (query_) query_->Configure(config);
}

// --- Queries

bool DetourMesh::IsReady(ErrorKind kind) const {
    // Testing the query is enough, as it does not exist without tiles. Callers that name no kind
    // share the bit of Polys, so a failed FindPath also silences a later Raycast.
    if (query_) return true;
    if (loggedErrors_[size_t(kind)]) return false;
    loggedErrors_.set(size_t(kind));
    switch (kind) {
    case ErrorKind::Nearest:
        return LogError("mesh %s is not initialized!", name_.c_str()), false;
    case ErrorKind::Height:
        return LogError("Getheight() failed! Detour mesh %s is not inited!", name_.c_str()), false;
    default:
        return LogError("DetourMesh::%s QueryPolys before init mesh", name_.c_str()), false;
    }
}

Vector3 DetourMesh::GetOrigin() const { return GetNavOrigin(scene_); }

std::optional<Vector3> DetourMesh::InWorld(std::optional<Vector3> place) const {
    if (place) *place += GetOrigin();
    return place;
}

std::optional<Vector3> DetourMesh::FindNearestPoly(const Vector3 &center, const Vector3 &half) const {
    if (!IsReady(ErrorKind::Nearest)) return {};
    return InWorld(query_->FindNearestPoly(center - GetOrigin(), half));
}

std::span<const Vector3> DetourMesh::FindPath(const Vector3 &start, const Vector3 &end, int budget) {
    path_.start = start, path_.end = end;
    const Vector3 origin = GetOrigin();
    // A mesh that is not ready gives an empty path, but the new start and end are recorded all the
    // same.
    path_.count = IsReady() ? query_->FindPath(start - origin, end - origin, path_.corners, budget) : 0;
    const std::span found = std::span(path_.corners).first(path_.count);
    // The corners are moved in place, so GetLastPath() has them in world space too. The returned
    // span points into path_, which is why the next call overwrites it.
    for (Vector3 &corner : found) corner += origin;
    return found;
}

std::optional<NavQuery::RayHit> DetourMesh::Raycast(const Vector3 &start, const Vector3 &end) {
    path_.start = start, path_.end = end;
    const Vector3 origin = GetOrigin();
    std::optional<NavQuery::RayHit> hit = IsReady() ? query_->Raycast(start - origin, end - origin) : std::nullopt;
    if (hit) hit->point += origin;
    return hit;
}

std::optional<Vector3> DetourMesh::HitByRay(const Vector3 &start, const Vector3 &end, float reach) const {
    return IsReady() ? InWorld(query_->HitByRay(start - GetOrigin(), end - GetOrigin(), reach)) : std::nullopt;
}

std::optional<float> DetourMesh::GetHeight(float x, float z) const {
    if (!IsReady(ErrorKind::Height)) return {};
    // With an origin of (100, 5, 200), the height at x 130, z 210 is looked up at 30, 10, and a
    // result of 2 is returned as 7.
    const Vector3 origin = GetOrigin();
    std::optional<float> height = query_->GetHeight(x - origin.x, z - origin.z);
    if (height) *height += origin.y;
    return height;
}

std::optional<Vector3> DetourMesh::FindRandomReachablePoint(const Vector3 &position) const {
    return IsReady() ? InWorld(query_->FindRandomReachablePoint(position - GetOrigin())) : std::nullopt;
}

std::vector<dtPolyRef> DetourMesh::QueryPolys(const Vector3 &min, const Vector3 &max, uint16_t flags,
                                              size_t maxCount) const {
    const Vector3 origin = GetOrigin();
    return IsReady() ? query_->QueryPolys(min - origin, max - origin, flags, maxCount) : std::vector<dtPolyRef>();
}

// --- Polygons

std::pair<const dtMeshTile *, const dtPoly *> DetourMesh::FindPoly(dtPolyRef reference) const {
    const dtMeshTile *tile = nullptr;
    const dtPoly *poly = nullptr;
    // Detour does not touch the two pointers if the reference is invalid, so either both are null
    // or both are set. Callers need to test only one.
    if (tiles_) tiles_->GetMesh().getTileAndPolyByRef(reference, &tile, &poly);
    return {tile, poly};
}

std::optional<uint8_t> DetourMesh::GetPolyArea(dtPolyRef reference) const {
    const dtPoly *poly = FindPoly(reference).second;
    return poly ? std::optional(poly->getArea()) : std::nullopt;
}

bool DetourMesh::SetPolyArea(dtPolyRef reference, uint8_t area) {
    // For an invalid reference there is no tile to report, and setPolyArea fails before the flags
    // are touched.
    if (const dtMeshTile *tile = FindPoly(reference).first) tiles_->OnChanged({tile->header->x, tile->header->y});
    return tiles_ && dtStatusSucceed(tiles_->GetMesh().setPolyArea(reference, area)) &&
           dtStatusSucceed(tiles_->GetMesh().setPolyFlags(reference, GetAreaFlag(area)));
}

std::vector<dtPolyRef> DetourMesh::GetPolyNeighbours(dtPolyRef reference) const {
    const auto [tile, poly] = FindPoly(reference);
    std::vector<dtPolyRef> neighbours;
    // Detour stores the index of a neighbor plus one, so 4 means polygon 3 of the same tile, and 0
    // means no neighbor. A null polygon ends the loop at once.
    for (int edge = 0; poly && edge < poly->vertCount && poly->neis[edge] != 0; ++edge)
        neighbours.push_back(tiles_->GetMesh().getPolyRefBase(tile) | (poly->neis[edge] - 1u));
    return neighbours;
}

std::vector<Vector3> DetourMesh::GetPolyVerts(dtPolyRef reference) const {
    const auto [tile, poly] = FindPoly(reference);
    std::vector<Vector3> corners;
    for (int corner = 0; poly && corner < poly->vertCount; ++corner)
        corners.push_back(GetCorner(*tile, *poly, corner) + GetOrigin());
    return corners;
}

void DetourMesh::MarkUnwalkable(std::span<const dtPolyRef> seeds) {
    // Without seeds nothing would count as reached, and the whole mesh would be closed.
    if (!tiles_ || seeds.empty()) return;
    // The filter accepts each polygon, so the flood also crosses those whose flags were cleared
    // earlier.
    std::vector<dtPolyRef> reached = tiles_->Flood(seeds, [](const dtPoly &) { return true; });
    // The binary search below needs sorted references.
    std::ranges::sort(reached);
    dtNavMesh &mesh = tiles_->GetMesh();
    for (const TileSet::Entry &entry : tiles_->GetTiles())
        for (int i = 0; i < entry.tile->header->polyCount; ++i)
            if (const dtPolyRef reference = mesh.getPolyRefBase(entry.tile) | unsigned(i);
                !std::ranges::binary_search(reached, reference)) {
                // A polygon without flags shares no bit with a query's filter, so it is closed.
                // Its area stays, and SetPolyArea can give it flags again.
                mesh.setPolyFlags(reference, 0);
                tiles_->OnChanged(entry.GetCell());
            }
}

// --- Building

bool DetourMesh::BuildTile(Cell cell) {
    if (!scene_ || !tiles_ || !CanBuildWith(config_.recast)) return false;
    NavGeometry geometry;
    // Include the border, or there would be a gap between the tile and its neighbors.
    const AABB column = Moved(GetTileColumn(cell, config_.recast), GetOrigin());
    DetourTriQuery(geometry, column, scene_->GetDetourColor(), GetOrigin()).Collect(*scene_);
    // Returns before lastBuild_ is replaced, so the debug view keeps the results of the previous
    // build.
    if (geometry.triangles.empty()) return true;
    // Drops the old results. The flag must be set before buildNavigation gets the object to fill.
    lastBuild_ = {.keepsSteps = true};
    std::optional<TileData> tile =
        buildNavigation({geometry, ChunkyTriMesh(geometry)}, lastBuild_, cell, config_.recast);
    if (!tile) return false;
    BuiltTiles built = {config_.recast.GetTileWorldSize(), {cell, cell}, BeginGathering()};
    built.tiles.push_back(std::move(*tile));
    tiles_->Take(std::move(built));
    return tiles_->Has(cell);
}

// Without tiles the settings are zeroed, and there would be no tile size to find the cell with.
void DetourMesh::BuildTileAt(const Vector3 &position) {
    if (tiles_ && IsWithinLimits(position))
        BuildTile(Cell::At(position - GetOrigin(), config_.recast.GetTileWorldSize()));
}

} // namespace kivo::detour
