#pragma once

#include "uikit/sprite/LabelAtlas.h"

namespace cocos2d {

// The director's two lines of counts, in letters of its own. They are made when first shown.
class StatsDisplay {
public:
    // Queues what the renderer has counted, in the bottom left corner.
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
