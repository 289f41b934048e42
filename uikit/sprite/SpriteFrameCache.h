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

    // Adds the frames of a sheet (SpriteSheet.h) whose names are new. The sheet names its picture; otherwise, it is the
    // ".png" with the sheet's own name. If the sheet is broken or has no picture, logs an error and adds nothing.
    void addSpriteFramesWithFile(const std::string &plist);
    // Replaces a frame with the same name. Ignores null.
    void addSpriteFrame(SpriteFrame *frame, const std::string &name);
    // Null if there is no such frame, which is logged.
    SpriteFrame *getSpriteFrameByName(const std::string &name) const;
    bool hasSpriteFrame(const std::string &name) const { return _frames.contains(name); }

    // Removes the frames that only the cache uses.
    void removeUnusedSpriteFrames();

private:
    SpriteFrameCache() = default;

    std::map<std::string, RefPtr<SpriteFrame>> _frames;
    std::set<std::string> _loadedSheets; // full paths of sheets whose frames are all in the cache
};

} // namespace cocos2d
