#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace cocos2d {

// A box in the world. Edges that only touch, or nearly, do not count as overlapping.
struct QuadBounds {
    static constexpr float kSlack = 0.1f;

    float minX, minY, maxX, maxY;

    bool overlaps(const QuadBounds &other) const {
        return (minX + kSlack < other.maxX) & (minY + kSlack < other.maxY) & (other.minX + kSlack < maxX) &
               (other.minY + kSlack < maxY);
    }
};

// All that decides which draw a command gets into.
struct KeyRecord {
    uint32_t materialID; // 0: a draw of its own
    QuadBounds bounds;
};
static_assert(sizeof(KeyRecord) == 20, "keys are hashed and compared as bytes");

// For each command the number of its draw. Draws run in the order of their numbers.
struct MergeMap {
    static constexpr int32_t kCulled = -1;

    std::vector<int32_t> drawOf;
    int32_t drawCount = 0;
};

// Finds the draws of a flush. A command joins the earliest draw of its material that does not run before the draw of
// an earlier command which it overlaps; when there is none, it begins a new one. So the picture is that of drawing
// them one by one.
//
// Neighbours are found through a grid, so the time grows about as the count does. It keeps its room.
class DrawGrouping {
public:
    // What does not overlap the area is culled.
    void group(std::span<const KeyRecord> commands, const QuadBounds &area, MergeMap &map);

private:
    // Its draws so far lie in _drawsByMaterial, in ascending order.
    struct Material {
        uint32_t id = 0; // 0: a free slot
        uint32_t commandCount = 0;
        uint32_t firstDraw = 0;
        uint32_t drawCount = 0;
    };
    // A command in a cell.
    struct Tenant {
        QuadBounds bounds;
        int32_t draw;
        int32_t latestDraw; // of this one and all that came into the cell before it
        int32_t previous;   // -1: none
    };
    struct CellRange {
        int left, bottom, right, top; // inclusive
    };

    Material &findMaterial(uint32_t id);
    void listMaterials(std::span<const KeyRecord> commands, const MergeMap &map);
    void layGrid(std::span<const KeyRecord> commands, const QuadBounds &area, const MergeMap &map);
    CellRange getCells(const QuadBounds &bounds) const;
    int32_t findDraw(const Material &material, const QuadBounds &bounds, const CellRange &cells) const;
    void enter(const QuadBounds &bounds, const CellRange &cells, int32_t draw);

    std::vector<Material> _materials; // a hash table with open addressing
    std::vector<int32_t> _drawsByMaterial;

    float _originX = 0, _originY = 0, _columnsPerPoint = 0, _rowsPerPoint = 0;
    int _columns = 1, _rows = 1;
    std::vector<int32_t> _cells; // the tenant that came last; -1: none
    std::vector<Tenant> _tenants;
};

// The merge maps of the last flushes, so that a UI which stands still is grouped once.
class MergeMapCache {
public:
    static constexpr size_t kCapacity = 30;

    // Good until the next call.
    const MergeMap &get(std::span<const KeyRecord> key, const QuadBounds &area);
    // How often it had to group.
    uint64_t getMissCount() const { return _misses; }

private:
    struct Record {
        uint64_t lastUse = 0;
        uint32_t hash = 0;
        QuadBounds area{};
        std::vector<KeyRecord> key;
        MergeMap map;
    };

    std::vector<Record> _records;
    uint64_t _uses = 0;
    uint64_t _misses = 0;
    DrawGrouping _grouping;
};

} // namespace cocos2d
