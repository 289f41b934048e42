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
    auto entry = _timelines.find(fullPath);
    if (entry == _timelines.end()) {
        const std::optional<LayoutFile::Form> form = LayoutFile::getFormOf(filename);
        const std::optional<LayoutFile> file = form ? LayoutFile::read(filename, *form) : std::nullopt;
        if (!file) return nullptr;
        const auto tracks = std::make_shared<TimelineTracks>(TimelineTracks::read(file->getRoot().timeline()));
        entry = _timelines.emplace(fullPath, tracks).first;
    }
    return makeAutoreleased<ActionTimeline>(entry->second);
}

void ActionTimelineCache::removeAction(const std::string &filename) {
    _timelines.erase(FileUtils::getInstance()->fullPathForFilename(filename));
}

} // namespace cocostudio::timeline
