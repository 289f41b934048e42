#pragma once

#include "uikit/render/DrawGrouping.h"

namespace cocos2d {

class QuadCommand;
class Renderer;

// Turns the commands of one flush into as few draws as the picture allows, all from one upload of indices. Their quads
// follow each other in the flush's vertex buffer. It keeps its room.
class QuadBatchMerger {
public:
    // Hot.
    void addCommand(const QuadCommand *command, uint32_t materialID, int quadCount, const QuadBounds &bounds) {
        _mixed |= materialID == 0 || (!_key.empty() && materialID != _key.front().materialID);
        _entries.push_back({command, quadCount});
        _key.push_back({materialID, bounds});
    }
    // Draws through the renderer what reaches into its shown area, and forgets all.
    void process(Renderer &renderer);
    void clear();

private:
    struct Entry {
        const QuadCommand *command;
        int quadCount;
    };
    struct Draw {
        const QuadCommand *command = nullptr; // its first
        int quadCount = 0;
        int nextQuad = 0; // of the index data, while that is written
    };

    const MergeMap &getMergeMap(const QuadBounds &area);
    int writeIndices(const MergeMap &map);

    std::vector<Entry> _entries;
    std::vector<KeyRecord> _key;
    bool _mixed = false; // false: all have one material, and there is nothing to find out
    MergeMap _plainMap;
    MergeMapCache _cache;
    std::vector<Draw> _draws;
    std::vector<uint16_t> _indices;
};

} // namespace cocos2d
