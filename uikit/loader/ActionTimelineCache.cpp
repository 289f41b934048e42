#include "uikit/loader/ActionTimelineCache.h"

#include "uikit/file/FileUtils.h"
#include "uikit/loader/LayoutFile.h"

#include <layout_generated.h>

namespace cocostudio::timeline {

using namespace cocos2d;

namespace {

ActionTimelineCache *g_cache = nullptr;

} // namespace

ActionTimelineCache *ActionTimelineCache::getInstance() {
    if (!g_cache) g_cache = new ActionTimelineCache;
    return g_cache;
}

void ActionTimelineCache::destroyInstance() {
    if (g_cache) std::exchange(g_cache, nullptr)->release();
}

ActionTimeline *ActionTimelineCache::createAction(const std::string &filename) {
    const std::string fullPath = FileUtils::getInstance()->fullPathForFilename(filename);
    if (const auto known = _timelines.find(fullPath); known != _timelines.end())
        return makeAutoreleased<ActionTimeline>(known->second);
    const std::optional<LayoutFile::Form> form = LayoutFile::getFormOf(filename);
    const std::optional<LayoutFile> file = form ? LayoutFile::read(filename, *form) : std::nullopt;
    return file ? makeAutoreleased<ActionTimeline>(getTracks(fullPath, file->getRoot().timeline())) : nullptr;
}

std::shared_ptr<const TimelineTracks> ActionTimelineCache::getTracks(const std::string &fullPath,
                                                                     const schema::Timeline *source) {
    std::shared_ptr<const TimelineTracks> &tracks = _timelines[fullPath];
    if (!tracks) tracks = std::make_shared<TimelineTracks>(TimelineTracks::read(source, fullPath));
    return tracks;
}

void ActionTimelineCache::removeAction(const std::string &filename) {
    _timelines.erase(FileUtils::getInstance()->fullPathForFilename(filename));
}

} // namespace cocostudio::timeline
