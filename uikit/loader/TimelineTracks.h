#pragma once

#include "uikit/loader/NodeFields.h"

#include <string>
#include <vector>

namespace cocos2d {

namespace schema {
struct Timeline;
}

// The timeline of a layout after parsing. All actions of one file share it.
struct TimelineTracks {
    struct Key {
        int frame;
        double value;
    };
    struct Track {
        std::string node;
        AnimatedField field;
        std::vector<Key> keys; // sorted by frame; never empty

        // Before the first key and after the last one, the value stays the same. Hot path.
        double getValueAt(double frame) const;
    };

    // If `source` is null, the result has no tracks and no duration. Tracks with an unknown property are logged and
    // left out.
    static TimelineTracks read(const schema::Timeline *source, const std::string &layout);

    std::string layout; // path of the layout
    int duration = 0;   // frames
    std::vector<Track> tracks;
};

} // namespace cocos2d
