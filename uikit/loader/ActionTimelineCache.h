#pragma once

#include "uikit/loader/ActionTimeline.h"

#include <map>

namespace cocos2d::schema {
struct Timeline;
}

namespace cocostudio::timeline {

// Caches timelines by the full path of their layout. Main thread only.
class ActionTimelineCache : public cocos2d::Ref {
public:
    static ActionTimelineCache *getInstance();
    static void destroyInstance();

    // Returns a new, autoreleased action. If the layout has no timeline, the action changes nothing. If the layout
    // cannot be loaded, returns null and caches nothing.
    ActionTimeline *createAction(const std::string &filename);
    // Returns the timeline that is cached under this path, or else caches `source`. `source` is null if the layout has
    // no timeline.
    std::shared_ptr<const cocos2d::TimelineTracks> getTracks(const std::string &fullPath,
                                                             const cocos2d::schema::Timeline *source);
    // The file is read again the next time. Existing actions continue.
    void removeAction(const std::string &filename);

private:
    ActionTimelineCache() = default;

    std::map<std::string, std::shared_ptr<const cocos2d::TimelineTracks>> _timelines;
};

} // namespace cocostudio::timeline
