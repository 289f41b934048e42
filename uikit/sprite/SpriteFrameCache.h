#pragma once

#include "uikit/sprite/SpriteFrame.h"

#include <map>
#include <set>

namespace cocos2d {

// The sprite frames by name. Main thread only.
class SpriteFrameCache : public Ref {
public:
    static SpriteFrameCache *getInstance();
    static void destroyInstance();

    // Adds the frames of a sheet (SpriteSheet.h) whose names are new. Its picture is the one that it names, else the
    // ".png" of its own name. A sheet that is broken, or has no picture, adds nothing and is logged.
    void addSpriteFramesWithFile(const std::string &plist);
    // In place of one that has the name. Null is ignored.
    void addSpriteFrame(SpriteFrame *frame, const std::string &name);
    // Null, with a line in the log, when there is none.
    SpriteFrame *getSpriteFrameByName(const std::string &name) const;
    bool hasSpriteFrame(const std::string &name) const { return _frames.contains(name); }

    // Those that only the cache holds.
    void removeUnusedSpriteFrames();

private:
    SpriteFrameCache() = default;

    std::map<std::string, RefPtr<SpriteFrame>> _frames;
    std::set<std::string> _loadedSheets; // full paths of those whose frames are all there
};

} // namespace cocos2d
