#include "engine/detour/build/TileBuilder.h"

#include "engine/common/log/LogOnce.h"
#include "engine/math3d/BoxMaking.h"

#include <DetourNavMeshBuilder.h>

#include <bit>

namespace kivo::detour {

using common::LogLevel;

namespace {

constexpr int kMaxVoxels = 4096; // along a tile, and along an agent

class BuildContext final : public rcContext {
    void doLog(const rcLogCategory category, const char *message, const int) override {
        if (category == RC_LOG_ERROR) return common::LogError("%s", message);
        common::LogPrint(category == RC_LOG_WARNING ? LogLevel::Info : LogLevel::FrameTrace, "%s", message);
    }
};

// Calls `visit(min, max, triangle)` for each triangle that reaches into a column.
template <class Visit>
void ForEachTriangleIn(const AABB &column, const NavGeometry &geometry,
                       std::span<const std::span<const TriangleIndices>> chunks, Visit visit) {
    for (const std::span<const TriangleIndices> chunk : chunks)
        for (const TriangleIndices &triangle : chunk)
            if (const auto [min, max] = geometry.GetBox(triangle);
                min.x <= column.max.x && max.x >= column.min.x && min.z <= column.max.z && max.z >= column.min.z)
                visit(min, max, triangle);
}

// A hash function: every bit of the result depends on all bits of both values.
uint64_t Mix(uint64_t before, uint64_t value) {
    uint64_t bits = (before ^ value) * 0x9E3779B97F4A7C15;
    bits = (bits ^ bits >> 32) * 0xD6E8FEB86659FD93;
    return bits ^ bits >> 32;
}

uint64_t Mix(uint64_t before, const Vector3 &position) {
    const auto bits = [](float number) { return uint64_t(std::bit_cast<uint32_t>(number + 0.f)); }; // -0 is 0
    return Mix(Mix(before, bits(position.x) << 32 | bits(position.y)), bits(position.z));
}

uint64_t GetNumber(const NavGeometry &geometry, const TriangleIndices &triangle) {
    uint64_t number = 0;
    for (const int corner : triangle) number = Mix(number, geometry.vertices[size_t(corner)]);
    return number;
}

int GetWalkableRadius(const RecastConfig &config) {
    return Cell::Clamp(std::ceil(config.AgentRadius / config.CellSize));
}
int GetBorderSize(const RecastConfig &config) { return GetWalkableRadius(config) + 3; }

// Runs the steps of the Recast library in order. Each returns whether there is anything to continue with.
class TileBuilder {
public:
    TileBuilder(const NavBuildInput &input, NavBuildResults &results, Cell cell, const RecastConfig &config)
        : input_(input), out_(results), cell_(cell), config_(config), bounds_(GetTileColumn(cell, config)),
          walkableHeight_(int(std::ceil(config.AgentHeight / config.CellHeight))),
          walkableClimb_(int(std::floor(config.AgentMaxClimb / config.CellHeight))) {}

    std::optional<TileData> Build() {
        if (input_.geometry.triangles.empty()) return Fail("Input mesh is not specified."), std::nullopt;
        if (!Rasterize() || !FindRegions() || !MakePolygons()) return {};
        context_.log(RC_LOG_PROGRESS, ">> Polymesh: %d vertices  %d polygons", out_.polys->nverts, out_.polys->npolys);
        return config_.VertsPerPoly <= DT_VERTS_PER_POLYGON && out_.polys->npolys > 0 ? MakeTile() : std::nullopt;
    }

private:
    bool Fail(const char *message) {
        context_.log(RC_LOG_ERROR, "buildNavigation: %s", message);
        return false;
    }
    template <class Step>
    bool Allocate(Step &step, typename Step::pointer made, const char *name) {
        step.reset(made);
        if (!made) context_.log(RC_LOG_ERROR, "buildNavigation: Out of memory '%s'.", name);
        return made;
    }

    // Returns the triangles in the tile's column. A tile must not depend on anything outside of it. So voxels are
    // counted from height 0, and the triangles are sorted, because their order matters where they meet.
    std::vector<TriangleIndices> TakeTriangles() {
        std::vector<std::pair<uint64_t, TriangleIndices>> numbered;
        bounds_.min.y = kMaxCoordinate, bounds_.max.y = -kMaxCoordinate;
        ForEachTriangleIn(bounds_, input_.geometry, input_.chunks.GetChunks(bounds_.min, bounds_.max),
                          [&](const Vector3 &min, const Vector3 &max, const TriangleIndices &triangle) {
                              bounds_.min.y = std::min(bounds_.min.y, min.y);
                              bounds_.max.y = std::max(bounds_.max.y, max.y);
                              numbered.emplace_back(GetNumber(input_.geometry, triangle), triangle);
                          });
        bounds_.min.y = std::floor(bounds_.min.y / config_.CellHeight) * config_.CellHeight;
        std::ranges::sort(numbered);
        std::vector<TriangleIndices> triangles;
        for (const auto &[number, triangle] : numbered) triangles.push_back(triangle);
        return triangles;
    }

    bool Rasterize() {
        const std::vector<Vector3> &vertices = input_.geometry.vertices;
        const int side = config_.TileSize + 2 * GetBorderSize(config_), vertexCount = int(vertices.size());
        context_.log(RC_LOG_PROGRESS, "Building navigation:");
        context_.log(RC_LOG_PROGRESS, " - %d x %d cells", side, side);
        context_.log(RC_LOG_PROGRESS, " - %.1fK verts, %.1fK tris", vertexCount / 1000.0,
                     double(input_.geometry.triangles.size()) / 1000);
        const std::vector<TriangleIndices> triangles = TakeTriangles();
        if (triangles.empty() || !Allocate(out_.solid, rcAllocHeightfield(), "solid")) return false;
        rcHeightfield &solid = *out_.solid;
        if (!rcCreateHeightfield(&context_, solid, side, side, &bounds_.min.x, &bounds_.max.x, config_.CellSize,
                                 config_.CellHeight))
            return Fail("Could not create solid heightfield.");

        std::vector<uint8_t> areas(triangles.size());
        const int *indices = triangles[0].data(), count = int(triangles.size());
        rcMarkWalkableTriangles(&context_, config_.AgentMaxSlope, &vertices[0].x, vertexCount, indices, count,
                                areas.data());
        if (!rcRasterizeTriangles(&context_, &vertices[0].x, vertexCount, indices, areas.data(), count, solid,
                                  walkableClimb_))
            return false;
        rcFilterLowHangingWalkableObstacles(&context_, walkableClimb_, solid);
        rcFilterLedgeSpans(&context_, walkableHeight_, walkableClimb_, solid);
        rcFilterWalkableLowHeightSpans(&context_, walkableHeight_, solid);
        return true;
    }

    bool FindRegions() {
        if (!Allocate(out_.compact, rcAllocCompactHeightfield(), "chf")) return false;
        rcCompactHeightfield &compact = *out_.compact;
        if (!rcBuildCompactHeightfield(&context_, walkableHeight_, walkableClimb_, *out_.solid, compact))
            return Fail("Could not build compact data.");
        if (!out_.keepsSteps) out_.solid.reset();
        if (!rcErodeWalkableArea(&context_, GetWalkableRadius(config_), compact)) return Fail("Could not erode.");
        for (const auto &[points, lowest, highest, area] : input_.geometry.volumes)
            rcMarkConvexPolyArea(&context_, &points[0].x, int(points.size()), lowest, highest, area, compact);
        if (!rcBuildDistanceField(&context_, compact)) return Fail("Could not build distance field.");
        return rcBuildRegions(&context_, compact, GetBorderSize(config_), int(rcSqr(config_.RegionMinSize)),
                              int(rcSqr(config_.RegionMergeSize))) ||
               Fail("Could not build regions.");
    }

    bool MakePolygons() {
        if (!Allocate(out_.contours, rcAllocContourSet(), "cset")) return false;
        if (!rcBuildContours(&context_, *out_.compact, config_.EdgeMaxError,
                             Cell::Clamp(config_.EdgeMaxLen / config_.CellSize), *out_.contours))
            return Fail("Could not create contours.");
        if (out_.contours->nconts == 0 || !Allocate(out_.polys, rcAllocPolyMesh(), "pmesh")) return false;
        if (!rcBuildPolyMesh(&context_, *out_.contours, config_.VertsPerPoly, *out_.polys))
            return Fail("Could not triangulate contours.");
        if (!Allocate(out_.details, rcAllocPolyMeshDetail(), "dmesh")) return false;
        // Turns sampling off. Recast crashes if the distance is 0, but takes no samples if it is larger than the tile.
        const float never = 2 * config_.GetTileWorldSize();
        const float sampleDistance =
            config_.DetailSampleDist < 0.9f ? never : config_.CellSize * config_.DetailSampleDist;
        if (!rcBuildPolyMeshDetail(&context_, *out_.polys, *out_.compact, sampleDistance,
                                   config_.CellHeight * config_.DetailSampleMaxError, *out_.details))
            return Fail("Could build polymesh detail.");
        if (!out_.keepsSteps) out_.compact.reset(), out_.contours.reset();
        return true;
    }

    std::optional<TileData> MakeTile() {
        constexpr int kMaxVertices = 0xFFFF;
        const rcPolyMesh &polys = *out_.polys;
        const rcPolyMeshDetail &details = *out_.details;
        if (polys.nverts >= kMaxVertices)
            return context_.log(RC_LOG_ERROR, "Too many vertices per tile %d (max: %d).", polys.nverts, kMaxVertices),
                   std::nullopt;
        for (int i = 0; i < polys.npolys; ++i) {
            if (polys.areas[i] == RC_WALKABLE_AREA) polys.areas[i] = 0;
            polys.flags[i] = GetAreaFlag(polys.areas[i]);
        }
        const float size = config_.GetTileWorldSize();
        // The surface is above the highest triangle, and queries are limited to these bounds.
        const float top = bounds_.max.y + config_.AgentHeight + 2 * config_.CellHeight;
        dtNavMeshCreateParams params = {.verts = polys.verts,
                                        .vertCount = polys.nverts,
                                        .polys = polys.polys,
                                        .polyFlags = polys.flags,
                                        .polyAreas = polys.areas,
                                        .polyCount = polys.npolys,
                                        .nvp = polys.nvp,
                                        .detailMeshes = details.meshes,
                                        .detailVerts = details.verts,
                                        .detailVertsCount = details.nverts,
                                        .detailTris = details.tris,
                                        .detailTriCount = details.ntris,
                                        .tileX = cell_.x,
                                        .tileY = cell_.y,
                                        .bmin = {float(cell_.x) * size, bounds_.min.y, float(cell_.y) * size},
                                        .bmax = {float(cell_.x + 1) * size, top, float(cell_.y + 1) * size},
                                        .walkableHeight = config_.AgentHeight,
                                        .walkableRadius = config_.AgentRadius,
                                        .walkableClimb = config_.AgentMaxClimb,
                                        .cs = config_.CellSize,
                                        .ch = config_.CellHeight,
                                        .buildBvTree = true};
        uint8_t *bytes = nullptr;
        int byteCount = 0;
        if (!dtCreateNavMeshData(&params, &bytes, &byteCount))
            return context_.log(RC_LOG_ERROR, "Could not build Detour navmesh."), std::nullopt;
        std::optional<TileData> tile = TileData::Check({bytes, size_t(byteCount)}, GetTileFileName(cell_));
        dtFree(bytes);
        return tile;
    }

    const NavBuildInput &input_;
    NavBuildResults &out_;
    const Cell cell_;
    const RecastConfig &config_;
    AABB bounds_;
    const int walkableHeight_, walkableClimb_; // voxels
    BuildContext context_;
};

} // namespace

bool CanBuildWith(const RecastConfig &config) {
    constexpr int kMaxCorners = 64;
    const auto isVoxels = [](float count) { return count >= 0 && count <= kMaxVoxels; };
    const std::pair<const char *, bool> settings[] = {
        {"CellSize, CellHeight or TileSize", config.IsUsable() && config.TileSize <= kMaxVoxels},
        {"VertsPerPoly", config.VertsPerPoly >= 3 && config.VertsPerPoly <= kMaxCorners},
        {"AgentRadius", isVoxels(config.AgentRadius / config.CellSize)},
        {"AgentHeight", isVoxels(config.AgentHeight / config.CellHeight)},
        {"AgentMaxClimb", isVoxels(config.AgentMaxClimb / config.CellHeight)},
        {"RegionMinSize", isVoxels(config.RegionMinSize)},
        {"RegionMergeSize", isVoxels(config.RegionMergeSize)},
        {"EdgeMaxError", isVoxels(config.EdgeMaxError)},
        {"DetailSampleDist", isVoxels(config.DetailSampleDist)},
        {"DetailSampleMaxError", isVoxels(config.DetailSampleMaxError)},
    };
    const auto wrong = std::ranges::find(settings, false, &std::pair<const char *, bool>::second);
    if (wrong == std::end(settings)) return true;
    common::LogErrorOnce(std::string("buildNavigation: the mesh's ") + wrong->first + " is missing or out of range");
    return false;
}

float GetTileBorder(const RecastConfig &config) { return float(GetBorderSize(config)) * config.CellSize; }

AABB GetTileColumn(Cell cell, const RecastConfig &config) {
    const float size = config.GetTileWorldSize(), border = GetTileBorder(config);
    return BoxBetween({float(cell.x) * size - border, -kMaxCoordinate, float(cell.y) * size - border},
                      {float(cell.x + 1) * size + border, kMaxCoordinate, float(cell.y + 1) * size + border});
}

uint64_t GetTileInputHash(const NavBuildInput &input, Cell cell, const RecastConfig &config) {
    const AABB column = GetTileColumn(cell, config);
    const NavGeometry &geometry = input.geometry;
    uint64_t source = 0;
    ForEachTriangleIn(column, geometry, input.chunks.GetChunks(column.min, column.max),
                      [&](const Vector3 &, const Vector3 &, const TriangleIndices &triangle) {
                          source += GetNumber(geometry, triangle);
                      });
    // The order of the volumes matters: where they overlap, the last one wins.
    for (const auto &[points, lowest, highest, area] : geometry.volumes) {
        const auto [left, right] = std::ranges::minmax(points, {}, &Vector3::x);
        const auto [near, far] = std::ranges::minmax(points, {}, &Vector3::z);
        if (left.x > column.max.x || right.x < column.min.x || near.z > column.max.z || far.z < column.min.z) continue;
        source = Mix(source, {lowest, highest, float(area)});
        for (const Vector3 &point : points) source = Mix(source, point);
    }
    return source;
}

std::optional<TileData> buildNavigation(const NavBuildInput &input, NavBuildResults &results, Cell cell,
                                        const RecastConfig &config) {
    return TileBuilder(input, results, cell, config).Build();
}

} // namespace kivo::detour
