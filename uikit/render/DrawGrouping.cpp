#include "uikit/render/DrawGrouping.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <utility>
#include <xxhash.h>

namespace cocos2d {

namespace {

constexpr int kMaxCellsASide = 64;

// Clamps to the grid. Also works for infinity and NaN.
int toCell(float position, int count) { return int(std::min(std::max(0.f, position), float(count - 1))); }

} // namespace

void DrawGrouping::group(std::span<const KeyRecord> commands, const QuadBounds &area, MergeMap &map) {
    map.drawCount = 0;
    map.drawOf.resize(commands.size());
    for (size_t i = 0; i < commands.size(); ++i)
        map.drawOf[i] = commands[i].bounds.overlaps(area) ? 0 : MergeMap::kCulled;
    listMaterials(commands, map);
    buildGrid(commands, area, map);

    for (size_t i = 0; i < commands.size(); ++i) {
        if (map.drawOf[i] == MergeMap::kCulled) continue;
        const auto &[materialID, bounds] = commands[i];
        const CellRange cells = getCells(bounds);
        Material *material = materialID ? &findMaterial(materialID) : nullptr;
        int32_t draw = material ? findDraw(*material, bounds, cells) : -1;
        if (draw < 0) {
            draw = map.drawCount++;
            if (material) _drawsByMaterial[material->firstDraw + material->drawCount++] = draw;
        }
        map.drawOf[i] = draw;
        if (draw > 0) enter(bounds, cells, draw); // the first draw never holds a command back
    }
}

// --- Materials

DrawGrouping::Material &DrawGrouping::findMaterial(uint32_t id) {
    const size_t mask = _materials.size() - 1;
    size_t slot = id & mask; // ids are hashes
    while (_materials[slot].id && _materials[slot].id != id) slot = (slot + 1) & mask;
    return _materials[slot];
}

// Reserves space for as many draws per material as it has commands. Most flushes have few materials, so the table
// starts small.
void DrawGrouping::listMaterials(std::span<const KeyRecord> commands, const MergeMap &map) {
    auto countInto = [&](size_t slots) {
        _materials.assign(slots, {});
        size_t taken = 0;
        for (size_t i = 0; i < commands.size() && 2 * taken < slots; ++i) {
            if (!commands[i].materialID || map.drawOf[i] == MergeMap::kCulled) continue;
            Material &material = findMaterial(commands[i].materialID);
            material.id = commands[i].materialID;
            taken += material.commandCount++ == 0;
        }
        return 2 * taken < slots;
    };
    for (size_t slots = 64; !countInto(slots);) slots *= 8;

    uint32_t next = 0;
    for (Material &material : _materials) material.firstDraw = std::exchange(next, next + material.commandCount);
    _drawsByMaterial.resize(commands.size());
}

// --- The grid

// Cells are about as large as the average command, so that a command is in few cells, and has few neighbors there.
void DrawGrouping::buildGrid(std::span<const KeyRecord> commands, const QuadBounds &area, const MergeMap &map) {
    const float width = std::max(area.maxX - area.minX, 1.f), height = std::max(area.maxY - area.minY, 1.f);
    float widths = 1, heights = 1, count = 0;
    for (size_t i = 0; i < commands.size(); ++i) {
        if (map.drawOf[i] == MergeMap::kCulled) continue;
        widths += std::min(commands[i].bounds.maxX - commands[i].bounds.minX, width);
        heights += std::min(commands[i].bounds.maxY - commands[i].bounds.minY, height);
        ++count;
    }
    const int maxCount = std::min(int(std::sqrt(count)) + 1, kMaxCellsASide);
    _columns = toCell(count * (width / widths), maxCount) + 1;
    _rows = toCell(count * (height / heights), maxCount) + 1;
    _originX = area.minX;
    _originY = area.minY;
    _columnsPerPoint = float(_columns) / width;
    _rowsPerPoint = float(_rows) / height;
    // Reserves ample space for both, so that movement causes no allocations.
    _cells.reserve(size_t(maxCount * maxCount));
    _cells.assign(size_t(_columns * _rows), Cell());
    _evicted.reserve(std::bit_ceil(2 * commands.size()));
    _evicted.clear();
}

// Commands that extend beyond the area are in the cells at its edge.
inline DrawGrouping::CellRange DrawGrouping::getCells(const QuadBounds &bounds) const {
    return {toCell((bounds.minX - _originX) * _columnsPerPoint, _columns),
            toCell((bounds.minY - _originY) * _rowsPerPoint, _rows),
            toCell((bounds.maxX - _originX) * _columnsPerPoint, _columns),
            toCell((bounds.maxY - _originY) * _rowsPerPoint, _rows)};
}

// A command is not entered into the last column and row that it reaches. To make up for this, a search starts one
// column and row earlier. So most commands are entered only once.
inline void DrawGrouping::enter(const QuadBounds &bounds, CellRange cells, int32_t draw) {
    cells.right = std::max(cells.left, cells.right - 1);
    cells.top = std::max(cells.bottom, cells.top - 1);
    forEachCell(cells, [&](size_t index) {
        Cell &cell = _cells[index];
        const uint32_t lane = cell.count++ % 4;
        if (cell.count > 4) {
            const QuadBounds old{cell.minX[lane], cell.minY[lane], cell.maxX[lane], cell.maxY[lane]};
            _evicted.push_back({old, cell.draw[lane], cell.evicted, cell.latestEvicted});
            cell.evicted = uint32_t(_evicted.size());
            cell.latestEvicted = std::max(cell.latestEvicted, _evicted.back().draw);
        }
        cell.minX[lane] = bounds.minX;
        cell.minY[lane] = bounds.minY;
        cell.maxX[lane] = bounds.maxX;
        cell.maxY[lane] = bounds.maxY;
        cell.draw[lane] = float(draw);
    });
}

// Returns the highest draw number of the commands that the bounds overlap, but at least `latest`. The newest commands
// usually settle this. The evicted ones are only checked while one of them has a higher draw number.
inline float DrawGrouping::findLatestOverlapped(const QuadBounds &bounds, CellRange cells, float latest) const {
    constexpr float slack = QuadBounds::kSlack;
    cells.left = std::max(cells.left - 1, 0);
    cells.bottom = std::max(cells.bottom - 1, 0);
    Lanes met = Lanes{} + latest;
    float latestEvicted = 0;
    forEachCell(cells, [&](size_t index) {
        const Cell &cell = _cells[index];
        const auto overlaps = (cell.minX + slack < bounds.maxX) & (cell.minY + slack < bounds.maxY) &
                              (bounds.minX + slack < cell.maxX) & (bounds.minY + slack < cell.maxY);
        const Lanes draw = overlaps ? cell.draw : Lanes{};
        met = draw > met ? draw : met;
        latestEvicted = std::max(latestEvicted, cell.latestEvicted);
    });
    latest = std::max(std::max(met[0], met[1]), std::max(met[2], met[3]));
    if (latestEvicted <= latest) return latest;

    forEachCell(cells, [&](size_t index) {
        uint32_t next = _cells[index].evicted;
        for (float ahead = _cells[index].latestEvicted; ahead > latest;) {
            const Evicted &other = _evicted[next - 1];
            if (other.bounds.overlaps(bounds)) latest = std::max(latest, other.draw);
            next = other.evicted;
            ahead = other.latestEvicted;
        }
    });
    return latest;
}

// The earliest draw of the material that the command may join, or -1.
inline int32_t DrawGrouping::findDraw(const Material &material, const QuadBounds &bounds, CellRange cells) const {
    const std::span draws(_drawsByMaterial.data() + material.firstDraw, material.drawCount);
    if (draws.empty()) return -1;
    const auto earliest = int32_t(findLatestOverlapped(bounds, cells, float(draws.front())));
    if (earliest > draws.back()) return -1;
    // A binary search without branches, because they would be unpredictable.
    const int32_t *found = draws.data();
    for (size_t count = draws.size(); count > 1; count -= count / 2)
        found += count / 2 * (found[count / 2 - 1] < earliest);
    return *found;
}

// --- The cache

const MergeMap &MergeMapCache::get(std::span<const KeyRecord> key, const QuadBounds &area) {
    const uint32_t hash = XXH32(key.data(), key.size_bytes(), 0);
    auto record = std::ranges::find_if(_records, [&](const Record &other) {
        return other.hash == hash && other.key.size() == key.size() && !std::memcmp(&other.area, &area, sizeof area) &&
               !std::memcmp(other.key.data(), key.data(), key.size_bytes());
    });
    if (record == _records.end()) {
        ++_misses;
        record = _records.size() < kCapacity ? _records.emplace(_records.end())
                                             : std::ranges::min_element(_records, {}, &Record::lastUse);
        record->hash = hash;
        record->area = area;
        record->key.assign(key.begin(), key.end());
        _grouping.group(key, area, record->map);
    }
    record->lastUse = ++_uses;
    return record->map;
}

} // namespace cocos2d
