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
    using Lanes [[gnu::vector_size(16)]] = float;
    // The four commands that came into it last lie side by side, to be tested at once and without a branch. Draws are
    // counted in floats here, which hold them exactly; a free lane has draw 0, which holds nobody back.
    struct Cell {
        Lanes minX, minY, maxX, maxY, draw;
        uint32_t count;
        uint32_t evicted;    // the last one to be, counted from 1; 0: none
        float latestEvicted; // the latest of their draws
    };
    // A command that has left the lanes of its cell, and what the cell said of those before it.
    struct Evicted {
        QuadBounds bounds;
        float draw;
        uint32_t evicted;
        float latestEvicted;
    };
    struct CellRange {
        int left, bottom, right, top; // inclusive
    };

    Material &findMaterial(uint32_t id);
    void listMaterials(std::span<const KeyRecord> commands, const MergeMap &map);
    void layGrid(std::span<const KeyRecord> commands, const QuadBounds &area, const MergeMap &map);
    CellRange getCells(const QuadBounds &bounds) const;
    template <class Visit>
    void forEachCell(const CellRange &cells, Visit visit) const {
        for (int row = cells.bottom; row <= cells.top; ++row)
            for (int column = cells.left; column <= cells.right; ++column) visit(size_t(row * _columns + column));
    }
    float findLatestOverlapped(const QuadBounds &bounds, CellRange cells, float latest) const;
    int32_t findDraw(const Material &material, const QuadBounds &bounds, CellRange cells) const;
    void enter(const QuadBounds &bounds, CellRange cells, int32_t draw);

    std::vector<Material> _materials; // a hash table with open addressing
    std::vector<int32_t> _drawsByMaterial;

    float _originX = 0, _originY = 0, _columnsPerPoint = 0, _rowsPerPoint = 0;
    int _columns = 1, _rows = 1;
    std::vector<Cell> _cells;
    std::vector<Evicted> _evicted;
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
