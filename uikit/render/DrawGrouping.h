#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace cocos2d {

// A box in world space. Boxes whose edges touch, or nearly touch, do not count as overlapping.
struct QuadBounds {
    static constexpr float kSlack = 0.1f;

    float minX, minY, maxX, maxY;

    bool overlaps(const QuadBounds &other) const {
        return (minX + kSlack < other.maxX) & (minY + kSlack < other.maxY) & (other.minX + kSlack < maxX) &
               (other.minY + kSlack < maxY);
    }
};

// Everything that decides which draw a command belongs to.
struct KeyRecord {
    uint32_t materialID; // 0: always a separate draw
    QuadBounds bounds;
};
static_assert(sizeof(KeyRecord) == 20, "keys are hashed and compared as bytes");

// The draw number of each command. Draws run in ascending order.
struct MergeMap {
    static constexpr int32_t kCulled = -1;

    std::vector<int32_t> drawOf;
    int32_t drawCount = 0;
};

// Combines the commands of a flush into draws. A command joins the earliest draw of its material that does not run
// before the draw of an earlier command that it overlaps. If there is none, it begins a new draw. So the picture is the
// same as if the commands were drawn one by one.
//
// A grid is used to find neighbors, so the time is roughly proportional to the number of commands. The memory is kept
// for the next call.
class DrawGrouping {
public:
    // Commands that do not overlap `area` are culled.
    void group(std::span<const KeyRecord> commands, const QuadBounds &area, MergeMap &map);

private:
    // The draws of one material. Their numbers are in _drawsByMaterial, in ascending order.
    struct Material {
        uint32_t id = 0; // 0: a free slot
        uint32_t commandCount = 0;
        uint32_t firstDraw = 0;
        uint32_t drawCount = 0;
    };
    using Lanes [[gnu::vector_size(16)]] = float;
    // The last four commands of a cell are stored in SIMD lanes, so that they are tested together, without branches.
    // Draw numbers are floats here, which represent them exactly. An empty lane has draw 0, which never holds a command
    // back.
    struct Cell {
        Lanes minX, minY, maxX, maxY, draw;
        uint32_t count;
        uint32_t evicted;    // index of the last evicted command plus 1; 0 if there is none
        float latestEvicted; // highest draw number of the evicted commands
    };
    // A command that had to make room in the lanes of its cell, with the cell's data on the commands that were evicted
    // before.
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
    void buildGrid(std::span<const KeyRecord> commands, const QuadBounds &area, const MergeMap &map);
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

// Keeps the results of the last flushes, so that a UI that does not change is grouped only once.
class MergeMapCache {
public:
    static constexpr size_t kCapacity = 30;

    // Valid until the next call.
    const MergeMap &get(std::span<const KeyRecord> key, const QuadBounds &area);
    // How often a result was not in the cache.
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
