#include "uikit/render/DrawGrouping.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <xxhash.h>

namespace cocos2d {

namespace {

constexpr int kMaxCellsASide = 64;

// Also of what is infinite.
int toCell(float place, int count) { return int(std::clamp(place, 0.f, float(count - 1))); }

} // namespace

void DrawGrouping::group(std::span<const KeyRecord> commands, const QuadBounds &area, MergeMap &map) {
    map.drawCount = 0;
    map.drawOf.resize(commands.size());
    for (size_t i = 0; i < commands.size(); ++i)
        map.drawOf[i] = commands[i].bounds.overlaps(area) ? 0 : MergeMap::kCulled;
    listMaterials(commands, map);
    layGrid(commands, area, map);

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
        if (draw > 0) enter(bounds, cells, draw); // the first draw holds nobody back
    }
}

// --- Materials

DrawGrouping::Material &DrawGrouping::findMaterial(uint32_t id) {
    const size_t mask = _materials.size() - 1;
    size_t slot = id & mask; // ids are hashes
    while (_materials[slot].id && _materials[slot].id != id) slot = (slot + 1) & mask;
    return _materials[slot];
}

// Gives each material room for as many draws as it has commands. Most flushes have few, so the table begins small.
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

// Cells are about as large as the average command, so that one lies in few, and has few neighbours there.
void DrawGrouping::layGrid(std::span<const KeyRecord> commands, const QuadBounds &area, const MergeMap &map) {
    const float width = std::max(area.maxX - area.minX, 1.f), height = std::max(area.maxY - area.minY, 1.f);
    float widths = 1, heights = 1, count = 0;
    for (size_t i = 0; i < commands.size(); ++i) {
        if (map.drawOf[i] == MergeMap::kCulled) continue;
        widths += std::min(commands[i].bounds.maxX - commands[i].bounds.minX, width);
        heights += std::min(commands[i].bounds.maxY - commands[i].bounds.minY, height);
        ++count;
    }
    const int most = std::min(int(std::sqrt(count)) + 1, kMaxCellsASide);
    _columns = toCell(count * (width / widths), most) + 1;
    _rows = toCell(count * (height / heights), most) + 1;
    _originX = area.minX;
    _originY = area.minY;
    _columnsPerPoint = float(_columns) / width;
    _rowsPerPoint = float(_rows) / height;
    _cells.assign(size_t(_columns * _rows), -1);
    _tenants.clear();
    _tenants.reserve(std::bit_ceil(8 * commands.size()));
}

// What reaches beyond the area lies in the cells at its edge.
inline DrawGrouping::CellRange DrawGrouping::getCells(const QuadBounds &bounds) const {
    return {toCell((bounds.minX - _originX) * _columnsPerPoint, _columns),
            toCell((bounds.minY - _originY) * _rowsPerPoint, _rows),
            toCell((bounds.maxX - _originX) * _columnsPerPoint, _columns),
            toCell((bounds.maxY - _originY) * _rowsPerPoint, _rows)};
}

// The earliest of the material's draws that the command may join; -1 for none. Only tenants of later draws than the
// one in view matter, so a crowded cell is left as soon as it has no more of those.
inline int32_t DrawGrouping::findDraw(const Material &material, const QuadBounds &bounds,
                                      const CellRange &cells) const {
    const int32_t *candidate = _drawsByMaterial.data() + material.firstDraw, *end = candidate + material.drawCount;
    if (candidate == end) return -1;
    for (int row = cells.bottom; row <= cells.top; ++row)
        for (int column = cells.left; column <= cells.right; ++column)
            for (int32_t index = _cells[size_t(row * _columns + column)]; index >= 0;) {
                const Tenant &tenant = _tenants[size_t(index)];
                if (tenant.latestDraw <= *candidate) break;
                if ((tenant.draw > *candidate) & tenant.bounds.overlaps(bounds)) {
                    if (tenant.draw > end[-1]) return -1;
                    candidate = std::lower_bound(candidate, end, tenant.draw);
                }
                index = tenant.previous;
            }
    return *candidate;
}

inline void DrawGrouping::enter(const QuadBounds &bounds, const CellRange &cells, int32_t draw) {
    for (int row = cells.bottom; row <= cells.top; ++row)
        for (int column = cells.left; column <= cells.right; ++column) {
            int32_t &last = _cells[size_t(row * _columns + column)];
            const int32_t latest = last < 0 ? draw : std::max(draw, _tenants[size_t(last)].latestDraw);
            _tenants.push_back({bounds, draw, latest, last});
            last = int32_t(_tenants.size()) - 1;
        }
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
