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

// A frame in a shared texture. The picture stays at its position only while it is in use. So code that receives such a
// frame must not use the rectangle, but load `fullPath`.
class MergedSpriteFrame final : public SpriteFrame {
public:
    MergedSpriteFrame(Texture2D &texture, const Rect &rect, std::string path)
        : SpriteFrame(texture, rect, false, Vec2::ZERO, rect.size), fullPath(std::move(path)) {}

    const std::string fullPath;
};

// Packs separate pictures into a few shared textures, so that many of them are one draw. Only listed paths are merged,
// and only if KitSettings::mergeEnabled is on. The groups of the settings are registered when they are first needed.
// Main thread only.
class MergedSpriteFrameMgr {
public:
    static constexpr char EVENT_RESET[] = "__cc_RESET_MERGED_SPRITEFRAME";
    // Called when the frame has been dropped. The user must load the file again.
    using ResetCallback = std::function<void(const std::string &fullPath)>;

    // Lives as long as the process.
    static MergedSpriteFrameMgr *getInstance();

    // Groups are tried in the order in which they were registered. A group with invalid values is logged and ignored.
    void registerGroup(const MergeGroupConfig &config);
    // The full path of a picture that may be merged.
    void insertMergeSpritePath(const std::string &path) { _mergePaths.insert(path); }

    // Packs the picture if necessary. Null if the picture needs its own texture.
    std::unique_ptr<MergedFrameUse> addSpriteFrame(const std::string &path, ResetCallback onReset);
    // Null if the picture is not packed at the moment.
    SpriteFrame *getSpriteFrame(const std::string &path) const;

    // The director calls this before it draws.
    void flushPackingTextures();
    // Drops all frames and textures, calls back every user, and then sends EVENT_RESET.
    void resetAll();
    // Called when the director ends. Removes the groups, too, and calls back no users. The listed paths stay.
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
    bool removeIfUnused(const Frames::value_type &entry);
    void removeSpriteFrame(MergedFrameUse &use);
    void clearAll();

    bool _started = false;
    std::list<Group> _groups;
    std::set<std::string> _mergePaths;
    std::set<std::string> _refused; // paths that could not be packed since the last reset
    Frames _frames;
    Users _users;
    Users _orphans; // users whose frames have been dropped
};

// Keeps a merged picture at its position while this object exists, or until a reset.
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
    MergedSpriteFrameMgr::Frames::iterator _entry; // only valid while this object is in _users
    MergedSpriteFrameMgr::Users *_list = nullptr;
    MergedSpriteFrameMgr::Users::iterator _place;
};

} // namespace cocos2d
