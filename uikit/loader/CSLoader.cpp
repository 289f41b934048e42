#include "uikit/loader/CSLoader.h"

#include "uikit/action/Scheduler.h"
#include "uikit/base/Log.h"
#include "uikit/file/FileUtils.h"
#include "uikit/loader/ActionTimelineCache.h"
#include "uikit/ui/Widget.h"

#include <chrono>

namespace cocos2d {

using cocostudio::timeline::ActionTimelineCache;

namespace {

constexpr float kStepInterval = 1 / 60.f;
const std::string kStepKey = "loadDeferredTextures";

CSLoader *g_loader = nullptr;

bool isBinary(const std::string &filename) { return LayoutFile::getFormOf(filename) == LayoutFile::Form::Binary; }

} // namespace

CSLoader::CSLoader() = default;
CSLoader::~CSLoader() = default;

CSLoader *CSLoader::getInstance() {
    if (!g_loader) g_loader = new CSLoader;
    return g_loader;
}

// Not left to the destructor: a script, or the step that is running, may hold the object for longer.
void CSLoader::destroyInstance() {
    if (const auto loader = RefPtr<CSLoader>::adopt(std::exchange(g_loader, nullptr))) {
        Scheduler::getInstance()->unschedule(kStepKey, loader.get());
        const auto waiting = std::exchange(loader->_deferredTextureWidgets, {});
        for (ui::Widget *widget : waiting) widget->_deferredTextureQueued = false;
        loader->_caches = {};
    }
    ActionTimelineCache::destroyInstance();
}

// --- Building

Node *CSLoader::createNode(const std::string &filename) {
    logWithLevel(kLogTrace, "CSLoader::createNode filename=%s suffix = %s", filename.c_str(),
                 std::string(LayoutFile::getSuffixOf(filename)).c_str());
    const std::optional<LayoutFile::Form> form = LayoutFile::getFormOf(filename);
    return form ? LayoutBuilder(getInstance()->_caches).build(filename, *form) : nullptr;
}

Node *CSLoader::nodeWithFlatBuffersFile(const std::string &fileName) {
    return LayoutBuilder(_caches).build(fileName, LayoutFile::Form::Binary);
}

cocostudio::timeline::ActionTimeline *CSLoader::createTimeline(const std::string &filename) {
    return ActionTimelineCache::getInstance()->createAction(filename);
}

// --- Preparing

void CSLoader::preloadNode(const std::string &filename) {
    auto &files = getInstance()->_caches.files;
    if (!isBinary(filename) || files.contains(filename)) return;
    if (auto file = LayoutFile::read(filename, LayoutFile::Form::Binary)) files.emplace(filename, std::move(*file));
}

void CSLoader::addPreloadNodeToCache(const std::string &filename) {
    const std::string fullPath = FileUtils::getInstance()->fullPathForFilename(filename);
    logWithLevel(kLogNotice, "addPreloadNodeToCache: %s", fullPath.c_str());
    LayoutCaches &caches = getInstance()->_caches;
    if (!isBinary(filename) || caches.templates.contains(fullPath)) return;
    LayoutCaches::Template built = LayoutBuilder(caches).buildTemplate(filename, LayoutFile::Form::Binary);
    // Under the empty path it would answer for every file that is missing.
    if (built.root && !fullPath.empty()) caches.templates[fullPath] = std::move(built);
}

void CSLoader::removePreloadNodeFromCache(const std::string &filename) {
    getInstance()->_caches.templates.erase(FileUtils::getInstance()->fullPathForFilename(filename));
}

void CSLoader::clearPreloadNodeCache() { getInstance()->_caches.templates.clear(); }

// --- Pictures that wait

void CSLoader::setLoadTextureLimit(float limit_time, int limit_count) {
    s_loadTextureLimitTime = limit_time;
    s_loadTextureLimitCount = limit_count;
}

void CSLoader::addDeferredTextureWidget(ui::Widget *widget) {
    if (!widget->supportsDeferredTexture() || std::exchange(widget->_deferredTextureQueued, true)) return;
    _deferredTextureWidgets.emplace_back(widget);
    Scheduler &scheduler = *Scheduler::getInstance();
    if (!scheduler.isScheduled(kStepKey, this))
        scheduler.schedule([this](float seconds) { loadDeferredTextures(seconds); }, this, kStepInterval, kStepKey);
}

// A widget leaves the queue before it is loaded: its callback may give it another picture, or end the loader.
void CSLoader::loadDeferredTextures(float) {
    using Clock = std::chrono::steady_clock;
    const RefPtr self(this);
    const Clock::time_point start = Clock::now();
    float elapsed = 0;
    for (int loaded = 0;
         !_deferredTextureWidgets.empty() && elapsed < s_loadTextureLimitTime && loaded < s_loadTextureLimitCount;) {
        const RefPtr widget = std::move(_deferredTextureWidgets.front());
        _deferredTextureWidgets.pop_front();
        widget->_deferredTextureQueued = false;
        if (widget->getReferenceCount() == 1) continue;
        widget->loadDeferredTexture();
        ++loaded;
        elapsed = std::chrono::duration<float>(Clock::now() - start).count();
    }
    if (_deferredTextureWidgets.empty()) Scheduler::getInstance()->unschedule(kStepKey, this);
}

} // namespace cocos2d
