#include "engine/detour/build/DetourSegment.h"

#include "engine/common/log/LogPrint.h"
#include "engine/detour/build/DetourTriQuery.h"
#include "engine/world/scene/IScene.h"
#include "engine/world/space/ISpaceNode.h"
#include "engine/world/space/ISpaceObject.h"

#include <set>
#include <utility>

namespace kivo::detour {

namespace {

constexpr int kMaxCells = 1 << 16;

} // namespace

void DetourSegment::CollectFromObject(world::ISpaceObject &object) {
    const world::ISpaceNode *node = object.GetSpaceNode();
    origin_ = GetNavOrigin(node ? node->GetScene() : nullptr);
    gathering_ = BeginGathering();
    Gathered &gathered = gathered_.emplace_back(kEverywhere, -1, origin_);
    DetourTriQuery(gathered.models, kEverywhere, -1, origin_).Visit(object, -1);
}

void DetourSegment::CollectTriangles(const AABB &box, world::IScene &scene, int32_t mask) {
    origin_ = GetNavOrigin(&scene);
    gathering_ = BeginGathering();
    Gathered &gathered = gathered_.emplace_back(box, mask, origin_);
    if (const terrain::ITerrain *terrain = scene.GetTerrain()) gathered.ground = terrain->TakeGround(origin_);
    DetourTriQuery(gathered.models, box, mask, origin_).CollectModels(scene);
}

void DetourSegment::ReadGathered() {
    if (gathered_.empty()) return;
    for (const auto &[box, mask, origin, ground, models] : std::exchange(gathered_, {})) {
        if (ground) DetourTriQuery(geometry_, box, mask, origin).CollectGround(*ground);
        geometry_.Add(models);
    }
    chunks_.reset();
    common::LogPrint(common::LogLevel::Info, "%d triangles was found for detour building",
                     int(geometry_.triangles.size()));
}

// Goes through the triangles, not the region: one model far away makes a region of millions of cells, nearly all of
// them empty.
std::optional<std::vector<Cell>> DetourSegment::ListReachedCells(const CellRange &region, float tileSize) const {
    std::set<std::pair<int, int>> reached;
    CellRange before;
    for (const TriangleIndices &triangle : geometry_.triangles) {
        const auto [min, max] = geometry_.GetBox(triangle);
        const auto [first, last] = CellRange::Under(min, max, tileSize);
        const CellRange range = {{std::max(first.x, region.first.x), std::max(first.y, region.first.y)},
                                 {std::min(last.x, region.last.x), std::min(last.y, region.last.y)}};
        if (range.Count() == 0 || std::exchange(before, range) == range) continue;
        if (range.Count() > kMaxCells || reached.size() > kMaxCells) return {};
        for (int y = range.first.y; y <= range.last.y; ++y)
            for (int x = range.first.x; x <= range.last.x; ++x) reached.emplace(y, x);
    }
    std::vector<Cell> cells;
    for (const auto &[y, x] : reached) cells.push_back({x, y});
    return cells;
}

bool DetourSegment::BuildTiles(const std::string &meshName, const RecastConfig &config, const TileSet *known) {
    if (!CanBuildWith(config)) return false;
    ReadGathered();
    if (geometry_.triangles.empty() && !buildBox_) return true;
    const float size = config.GetTileWorldSize();
    const CellRange region = buildBox_ ? CellRange::Under(buildBox_->min - origin_, buildBox_->max - origin_, size)
                                       : CellRange::Under(geometry_.min, geometry_.max, size);
    const std::optional<std::vector<Cell>> cells = ListReachedCells(region, size);
    if (!cells)
        return common::LogError("detour: mesh %s would have more than %d tiles", meshName.c_str(), kMaxCells), false;

    if (!chunks_ && !cells->empty()) chunks_.emplace(geometry_);
    BuiltTiles &built = built_[meshName] = {size, region, gathering_};
    for (const Cell cell : *cells) {
        const NavBuildInput input = {geometry_, *chunks_};
        const uint64_t source = built.sources[cell] = GetTileInputHash(input, cell, config);
        if (known && known->IsBuiltFrom(cell, source)) continue;
        NavBuildResults results;
        if (std::optional<TileData> tile = buildNavigation(input, results, cell, config))
            built.tiles.push_back(std::move(*tile));
    }
    return true;
}

} // namespace kivo::detour
