#pragma once

#include "uikit/pack/PackingGroup.h"
#include "uikit/sprite/SpriteFrame.h"

#include <functional>
#include <list>
#include <map>
#include <set>

namespace cocos2d {

class MergedFrameUse;
struct MergeGroupConfig;

// A frame in a shared texture. Its place is the picture's only while somebody has a use of it, so whoever is handed one
// asks for its file.
class MergedSpriteFrame final : public SpriteFrame {
public:
    MergedSpriteFrame(Texture2D &texture, const Rect &rect, std::string path)
        : SpriteFrame(texture, rect, false, Vec2::ZERO, rect.size), fullPath(std::move(path)) {}

    const std::string fullPath;
};

// Packs loose pictures into a few shared textures, so that many of them are one draw. Only listed paths are merged, and
// only while KitSettings::mergeEnabled is on; its groups are registered at the first need. Main thread only.
class MergedSpriteFrameMgr {
public:
    static constexpr char EVENT_RESET[] = "__cc_RESET_MERGED_SPRITEFRAME";
    // The frame is gone: its user is to load the file anew.
    using ResetCallback = std::function<void(const std::string &fullPath)>;

    // Lives as long as the process.
    static MergedSpriteFrameMgr *getInstance();

    // Groups are asked in the order of their registration. One with values that are not valid is logged and left out.
    void registerGroup(const MergeGroupConfig &config);
    // The full path of a picture that may be merged.
    void insertMergeSpritePath(const std::string &path) { _mergePaths.insert(path); }

    // Packs the picture unless it is packed. Null when it is to have a texture of its own.
    std::unique_ptr<MergedFrameUse> addSpriteFrame(const std::string &path, ResetCallback onReset);
    // Null for a picture that is not packed now.
    SpriteFrame *getSpriteFrame(const std::string &path) const;

    // The director calls it before it draws.
    void flushPackingTextures();
    // Drops all frames and textures, calls back every user, and then sends EVENT_RESET.
    void resetAll();
    // For the director's end: the groups go too, and nobody is called. The listed paths stay.
    void shutDown();

private:
    friend class MergedFrameUse;
    using Group = MergedSpriteFrame_PackingGroup;
    using Users = std::list<MergedFrameUse *>;
    struct MergedFrameEntry {
        RefPtr<MergedSpriteFrame> frame;
        Group *group;
        Group::Place place;
        int useCount = 0;
    };
    using Frames = std::map<std::string, MergedFrameEntry>; // by full path

    void start();
    Frames::iterator pack(const std::string &fullPath);
    bool forgetIfUnused(const Frames::value_type &entry);
    void removeSpriteFrame(MergedFrameUse &use);
    void clearAll();

    bool _started = false;
    std::list<Group> _groups;
    std::set<std::string> _mergePaths;
    std::set<std::string> _refused; // since the last reset
    Frames _frames;
    Users _users;
    Users _orphans; // whose frames have been dropped
};

// Keeps a merged picture in its place for as long as it lives. A reset ends that.
class MergedFrameUse {
public:
    MergedFrameUse(const MergedFrameUse &) = delete;
    MergedFrameUse &operator=(const MergedFrameUse &) = delete;
    ~MergedFrameUse() { MergedSpriteFrameMgr::getInstance()->removeSpriteFrame(*this); }

    MergedSpriteFrame *getFrame() const { return _frame; }

private:
    friend class MergedSpriteFrameMgr;
    MergedFrameUse() = default;

    RefPtr<MergedSpriteFrame> _frame;
    MergedSpriteFrameMgr::ResetCallback _onReset;
    MergedSpriteFrameMgr::Frames::iterator _entry; // while it is among the users
    MergedSpriteFrameMgr::Users *_list = nullptr;
    MergedSpriteFrameMgr::Users::iterator _place;
};

} // namespace cocos2d
