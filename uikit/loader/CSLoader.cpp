#include "uikit/loader/CSLoader.h"

#include "uikit/base/Log.h"
#include "uikit/file/FileUtils.h"
#include "uikit/loader/ActionTimelineCache.h"

namespace cocos2d {

using cocostudio::timeline::ActionTimelineCache;

namespace {

CSLoader *g_loader = nullptr;

bool isBinary(const std::string &filename) { return LayoutFile::getFormOf(filename) == LayoutFile::Form::Binary; }

} // namespace

CSLoader::CSLoader() = default;
CSLoader::~CSLoader() = default;

CSLoader *CSLoader::getInstance() {
    if (!g_loader) g_loader = new CSLoader;
    return g_loader;
}

// Clears the caches here instead of in the destructor, because a script may keep the object alive.
void CSLoader::destroyInstance() {
    ui::PictureQueue::getInstance().clear();
    if (const auto loader = RefPtr<CSLoader>::adopt(std::exchange(g_loader, nullptr))) loader->_caches = {};
    ActionTimelineCache::destroyInstance();
}

// --- Building

Node *CSLoader::createNode(const std::string &filename) {
    logWithLevel(kLogTrace, "CSLoader::createNode filename=%s suffix = %s", filename.c_str(),
                 std::string(LayoutFile::getSuffixOf(filename)).c_str());
    const std::optional<LayoutFile::Form> form = LayoutFile::getFormOf(filename);
    if (form) return LayoutBuilder(getInstance()->_caches).build(filename, *form);
    logWithLevel(kLogError, "cocos2d: CSLoader: \"%s\" is not the name of a layout", filename.c_str());
    return nullptr;
}

Node *CSLoader::nodeWithFlatBuffersFile(const std::string &fileName) {
    return LayoutBuilder(_caches).build(fileName, LayoutFile::Form::Binary);
}

cocostudio::timeline::ActionTimeline *CSLoader::createTimeline(const std::string &filename) {
    return ActionTimelineCache::getInstance()->createAction(filename);
}

// --- Preloading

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
    // Under an empty path, it would be used for every file that is missing.
    if (built.root && !fullPath.empty()) caches.templates[fullPath] = std::move(built);
}

void CSLoader::removePreloadNodeFromCache(const std::string &filename) {
    getInstance()->_caches.templates.erase(FileUtils::getInstance()->fullPathForFilename(filename));
}

void CSLoader::clearPreloadNodeCache() { getInstance()->_caches.templates.clear(); }

} // namespace cocos2d
