#pragma once

#include "uikit/loader/ActionTimeline.h"

#include <map>

namespace cocos2d::schema {
struct Timeline;
}

namespace cocostudio::timeline {

// The timelines that have been read, by the full paths of their layouts. Main thread only.
class ActionTimelineCache : public cocos2d::Ref {
public:
    static ActionTimelineCache *getInstance();
    static void destroyInstance();

    // A new, autoreleased action; of a layout without a timeline, one that moves nothing. Null as for the layout's
    // nodes, and then nothing is kept.
    ActionTimeline *createAction(const std::string &filename);
    // Of a layout that has been read: what is kept under that path, or else this. It may be null, for one without.
    std::shared_ptr<const cocos2d::TimelineTracks> getTracks(const std::string &fullPath,
                                                             const cocos2d::schema::Timeline *source);
    // Its file is read anew the next time. The actions that there are go on.
    void removeAction(const std::string &filename);

private:
    ActionTimelineCache() = default;

    std::map<std::string, std::shared_ptr<const cocos2d::TimelineTracks>> _timelines;
};

} // namespace cocostudio::timeline
