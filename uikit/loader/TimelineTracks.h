#pragma once

#include "uikit/loader/NodeFields.h"

#include <string>
#include <vector>

namespace cocos2d {

namespace schema {
struct Timeline;
}

// A layout's timeline as it is read; all actions of one file share it.
struct TimelineTracks {
    struct Key {
        int frame;
        double value;
    };
    struct Track {
        std::string node;
        AnimatedField field;
        std::vector<Key> keys; // by frame; never none

        // Before the first key and after the last, their values. Hot.
        double getValueAt(double frame) const;
    };

    // Null has no tracks and no duration. A track whose property is unknown is logged and left out.
    static TimelineTracks read(const schema::Timeline *source, const std::string &layout);

    std::string layout; // its path
    int duration = 0;   // frames
    std::vector<Track> tracks;
};

} // namespace cocos2d
