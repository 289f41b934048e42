#pragma once

#include "uikit/sprite/LabelAtlas.h"

namespace cocos2d {

// The two lines of draw counts that the director shows, with their own font. The labels are created when they are first
// shown.
class StatsDisplay {
public:
    // Queues the renderer's counts for drawing in the bottom left corner.
    void show(IRenderer &renderer);

private:
    struct Line {
        const char *format;
        RefPtr<LabelAtlas> label;
        int shown = -1;
    };

    void createLabels();

    bool _tried = false;
    std::array<Line, 2> _lines{{{"GL calls:%6lu"}, {"GL verts:%6lu"}}}; // from the bottom up
};

} // namespace cocos2d
