#pragma once

#include "uikit/loader/ActionTimeline.h"

#include <map>

namespace cocostudio::timeline {

// The timelines that have been read, by the full paths of their layouts. Main thread only.
class ActionTimelineCache : public cocos2d::Ref {
public:
    static ActionTimelineCache *getInstance();
    static void destroyInstance();

    // A new, autoreleased action; of a layout without a timeline, one that moves nothing. Null as for the layout's
    // nodes, and then nothing is kept.
    ActionTimeline *createAction(const std::string &filename);
    // Its file is read anew the next time. The actions that there are go on.
    void removeAction(const std::string &filename);

private:
    ActionTimelineCache() = default;

    std::map<std::string, std::shared_ptr<const cocos2d::TimelineTracks>> _timelines;
};

} // namespace cocostudio::timeline
