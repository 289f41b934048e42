#pragma once

#include "uikit/render/DrawGrouping.h"

namespace cocos2d {

class QuadCommand;
class Renderer;

// Combines the commands of one flush into as few draws as possible, with one upload of indices. Their quads are in the
// flush's vertex buffer, one after the other. The memory is kept for the next flush.
class QuadBatchMerger {
public:
    // Hot path.
    void addCommand(const QuadCommand *command, uint32_t materialID, int quadCount, const QuadBounds &bounds) {
        _mixed |= materialID == 0 || (!_key.empty() && materialID != _key.front().materialID);
        _entries.push_back({command, quadCount});
        _key.push_back({materialID, bounds});
    }
    // Draws the commands that are at least partly in the renderer's visible area, and then forgets all of them.
    void process(Renderer &renderer);
    void clear();

private:
    struct Entry {
        const QuadCommand *command;
        int quadCount;
    };
    struct Draw {
        const QuadCommand *command = nullptr; // first command of the draw
        int quadCount = 0;
        int nextQuad = 0; // next position in the index data, while it is written
    };

    const MergeMap &getMergeMap(const QuadBounds &area);
    int writeIndices(const MergeMap &map);

    std::vector<Entry> _entries;
    std::vector<KeyRecord> _key;
    bool _mixed = false; // false if all commands have one material, so that no grouping is necessary
    MergeMap _plainMap;
    MergeMapCache _cache;
    std::vector<Draw> _draws;
    std::vector<uint16_t> _indices;
};

} // namespace cocos2d
