/*
 * Shares packed pictures between users and counts the uses of each. A request resolves the path,
 * finds or packs the picture, and returns a use object whose destructor gives the picture back.
 * Each use is in the list of active users, in the list of orphans after its frame was dropped, or
 * in neither, and its map iterator may be touched only in the first case. A reset moves all users
 * to the orphans before it calls them back one by one.
 */
#include "uikit/sprite/MergedSpriteFrameMgr.h"

#include "uikit/base/Director.h"
#include "uikit/base/KitSettings.h"
#include "uikit/base/Log.h"
#include "uikit/event/EventDispatcher.h"
#include "uikit/file/FileUtils.h"
#include "uikit/texture/Image.h"
#include "uikit/texture/TextureCache.h"

namespace cocos2d {

namespace {

using PixelFormat = Texture2D::PixelFormat;

bool isAlphaFormatValid(PixelFormat format, PixelFormat alpha) {
    if (alpha == PixelFormat::NONE) return true;
    // Formats from PVRTC4 upwards need an alpha texture of the same format, the others one of A8
    // or I8.
    return format >= PixelFormat::PVRTC4 ? alpha == format : alpha == PixelFormat::A8 || alpha == PixelFormat::I8;
}

Rect toPoints(const BinRect &pixels) {
    const float scale = Director::getInstance()->getContentScaleFactor();
    return {Vec2{float(pixels.x), float(pixels.y)} / scale, Size{float(pixels.w), float(pixels.h)} / scale};
}

} // namespace

MergedSpriteFrameMgr *MergedSpriteFrameMgr::getInstance() {
    // Never deleted, because the destructor of a use calls the manager however late it runs.
    static MergedSpriteFrameMgr *const manager = new MergedSpriteFrameMgr;
    return manager;
}

// --- Groups

void MergedSpriteFrameMgr::start() {
    // The flag is set before the groups are registered, as registerGroup() calls start() again and
    // would otherwise recurse without end.
    if (std::exchange(_started, true)) return;
    EventDispatcher::getInstance()->addCustomEventListener("event_renderer_recreated",
                                                           [this](EventCustom *) { resetAll(); });
    for (const MergeGroupConfig &config : g_kitSettings.mergeGroups) registerGroup(config);
}

// The formats are only checked, and the pattern is not used: a group takes every listed path that it can.
void MergedSpriteFrameMgr::registerGroup(const MergeGroupConfig &config) {
    // Puts the groups of the settings before this one, and so they are tried first.
    start();
    const char *name = config.name.c_str();
    const auto format = PixelFormat(config.pixelFormat);
    if (format < PixelFormat::BGRA8888 || format > PixelFormat::ETC)
        return logWithLevel(kLogError, "MergedSpriteFrameMgr: registerGroup %s failed, because format %d not valid",
                            name, config.pixelFormat);
    if (!isAlphaFormatValid(format, PixelFormat(config.alphaPixelFormat)))
        return logWithLevel(kLogError,
                            "MergedSpriteFrameMgr: registerGroup %s failed, because separateAlphaFormat %d not valid",
                            name, config.alphaPixelFormat);
    const auto factory = BinPackAlgorithm_Base::findFactory(config.algorithm);
    if (!factory)
        return logWithLevel(kLogError, "MergedSpriteFrameMgr: registerGroup %s failed, because algorithm %s not valid",
                            name, config.algorithm.c_str());
    // Frame entries keep pointers to their groups. A list does not move its elements when it
    // grows.
    _groups.emplace_back(config.name, factory, config.textureSize, config.packingTextureLimit);
    // The new group may have room for pictures that the earlier ones refused.
    _refused.clear();
}

void MergedSpriteFrameMgr::flushPackingTextures() {
    if (g_kitSettings.mergeEnabled) start();
    for (Group &group : _groups) group.flush();
}

// --- Frames

std::unique_ptr<MergedFrameUse> MergedSpriteFrameMgr::addSpriteFrame(const std::string &path, ResetCallback onReset) {
    if (!g_kitSettings.mergeEnabled) return nullptr;
    start();
    // Frames are keyed by full path, so that different names of one file share an entry.
    const std::string fullPath = FileUtils::getInstance()->fullPathForFilename(path);
    auto entry = _frames.find(fullPath);
    if (entry == _frames.end()) entry = pack(fullPath);
    if (entry == _frames.end()) {
        if (g_kitSettings.mergeVerboseLog)
            logWithLevel(kLogNotice, "MergedSpriteFrameMgr skip image %s", fullPath.c_str());
        return nullptr;
    }
    ++entry->second.useCount;
    // The constructor is private, which rules out std::make_unique.
    std::unique_ptr<MergedFrameUse> use(new MergedFrameUse);
    use->_frame = entry->second.frame;
    use->_onReset = std::move(onReset);
    use->_entry = entry;
    use->_list = &_users;
    // The iterator lets the use be unlinked later without a search.
    use->_place = _users.insert(_users.end(), use.get());
    return use;
}

auto MergedSpriteFrameMgr::pack(const std::string &fullPath) -> Frames::iterator {
    if (_groups.empty() || _refused.contains(fullPath)) return _frames.end();
    const bool listed = _mergePaths.contains(fullPath);
    Image image;
    // Decoded once, before the loop, for all groups that are tried.
    if (listed) image.initWithImageFileThreadSafe(fullPath);

    for (Group &group : _groups) {
        if (g_kitSettings.mergeVerboseLog)
            logWithLevel(kLogNotice,
                         listed ? "MergedSpriteFrameMgr image %s match regex group %s"
                                : "MergedSpriteFrameMgr image %s not match regex group %s",
                         fullPath.c_str(), group.getName().c_str());
        // A changed count after the call shows that the group retired a texture while it made
        // room. The cleanup below has to run before the new frame is inserted, since that still
        // has a use count of 0 and could be dropped as well.
        const int retired = group.getRetiredCount();
        const std::optional<Group::Place> place = listed ? group.addSpriteFrame(fullPath, image) : std::nullopt;
        if (!place) continue;
        // Some packers cannot release a single picture. Drop those that are unused, so that they do not keep a retired
        // texture alive.
        if (group.getRetiredCount() != retired)
            std::erase_if(_frames, [this](const auto &entry) { return removeIfUnused(entry); });
        logWithLevel(kLogNotice, "MergedSpriteFrameMgr::addSpriteFrame %s", fullPath.c_str());
        const RefPtr frame = makeRef<MergedSpriteFrame>(*place->texture, toPoints(place->content), fullPath);
        // Uses hold iterators into this map, which stay valid when other entries come and go.
        return _frames.emplace(fullPath, MergedFrameEntry{frame, &group, *place}).first;
    }
    // An unlisted path is not remembered as refused, because it may still be listed later.
    if (listed) _refused.insert(fullPath);
    // The caller loads the picture as a texture next, and so does not have to decode it again.
    if (image.getData()) Director::getInstance()->getTextureCache()->addImage(&image, fullPath);
    return _frames.end();
}

SpriteFrame *MergedSpriteFrameMgr::getSpriteFrame(const std::string &path) const {
    if (!g_kitSettings.mergeEnabled) return nullptr;
    const auto entry = _frames.find(FileUtils::getInstance()->fullPathForFilename(path));
    return entry == _frames.end() ? nullptr : entry->second.frame.get();
}

bool MergedSpriteFrameMgr::removeIfUnused(const Frames::value_type &entry) {
    const auto &[fullPath, merged] = entry;
    // The group is asked only when nobody uses the picture. If it cannot release the place, the
    // entry stays, and a later request for the same path finds it again.
    return merged.useCount == 0 && merged.group->removeSpriteFrame(fullPath, merged.place);
}

void MergedSpriteFrameMgr::removeSpriteFrame(MergedFrameUse &use) {
    if (use._list) use._list->erase(use._place);
    // For an orphan or a detached use, the entry is already gone from the map, and there is
    // nothing to count down.
    if (use._list != &_users) return;
    --use._entry->second.useCount;
    if (removeIfUnused(*use._entry)) _frames.erase(use._entry);
}

// --- Reset

void MergedSpriteFrameMgr::clearAll() {
    for (MergedFrameUse *use : _users) use->_list = &_orphans;
    // Splicing moves the nodes themselves, so each `_place` stays valid, now in the list that
    // `_list` was just set to.
    _orphans.splice(_orphans.end(), _users);
    _frames.clear();
    _refused.clear();
    for (Group &group : _groups) group.reset();
}

// A callback destroys its own MergedFrameUse, and may destroy others.
void MergedSpriteFrameMgr::resetAll() {
    clearAll();
    // Takes the front anew each time instead of iterating, since a callback may destroy other
    // orphans, which then unlink themselves. Users that callbacks add go to `_users` and are not
    // called in this round.
    while (!_orphans.empty()) {
        MergedFrameUse &use = *_orphans.front();
        _orphans.pop_front();
        // The use is already unlinked, so its destructor must not erase it a second time.
        use._list = nullptr;
        // The callback is moved out and the path copied, because both would otherwise die with the
        // use while the callback is still running.
        if (const ResetCallback onReset = std::move(use._onReset)) onReset(std::string(use._frame->fullPath));
    }
    EventDispatcher::getInstance()->dispatchCustomEvent(EVENT_RESET);
}

void MergedSpriteFrameMgr::shutDown() {
    clearAll();
    // Uses may outlive the shutdown. Without a list, their destructors change nothing here.
    for (MergedFrameUse *use : std::exchange(_orphans, {})) use->_list = nullptr;
    _groups.clear();
    // The next start() registers the groups of the settings again.
    _started = false;
}

} // namespace cocos2d
