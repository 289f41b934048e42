#pragma once

#include <set>
#include <string>

namespace cocos2d {

class SpriteFrame;

// Where loose pictures are asked for as frames of shared textures. It has no packing groups yet, so every picture
// keeps a texture of its own. Main thread only.
class MergedSpriteFrameMgr {
public:
    // Lives as long as the process.
    static MergedSpriteFrameMgr *getInstance();

    // The full path of a picture that may be merged.
    void addMergeSpritePath(const std::string &path) { _mergePaths.insert(path); }
    // Null for a picture that is not merged.
    SpriteFrame *getSpriteFrame(const std::string & /*path*/) const { return nullptr; }
    // The director calls it before it draws.
    void uploadDirtyTextures() {}
    // Tells those who hold merged frames to let go of them.
    void reset();

private:
    std::set<std::string> _mergePaths;
};

} // namespace cocos2d
