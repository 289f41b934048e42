/*
 * Keeps sprite frames by name and fills itself from sprite sheets. A sheet is parsed and its
 * picture loaded before the first frame is added, so a failure leaves the cache as it was.
 * _loadedSheets spares repeated work and must be cleared when frames are removed.
 */
#include "uikit/sprite/SpriteFrameCache.h"

#include "engine/framework/Path.h"
#include "uikit/base/Director.h"
#include "uikit/base/Log.h"
#include "uikit/file/FileUtils.h"
#include "uikit/sprite/SpriteSheet.h"
#include "uikit/texture/TextureCache.h"

namespace cocos2d {

namespace {

SpriteFrameCache *g_cache = nullptr;

std::string getPictureOf(const SpriteSheet &sheet, const std::string &plist) {
    if (sheet.textureFileName.empty()) return kivo::framework::WithExtension(plist, ".png");
    return FileUtils::fullPathFromRelativeFile(sheet.textureFileName, plist);
}

} // namespace

SpriteFrameCache *SpriteFrameCache::getInstance() {
    if (!g_cache) g_cache = new SpriteFrameCache;
    return g_cache;
}

void SpriteFrameCache::destroyInstance() {
    // The pointer is cleared before the release, so getInstance() cannot return an object that is
    // being destroyed.
    if (g_cache) std::exchange(g_cache, nullptr)->release();
}

void SpriteFrameCache::addSpriteFramesWithFile(const std::string &plist) {
    FileUtils &files = *FileUtils::getInstance();
    const std::string fullPath = files.fullPathForFilename(plist);
    // The full path is the key, so that one sheet requested under two names is read once.
    if (_loadedSheets.contains(fullPath)) return;
    const std::optional<SpriteSheet> sheet = SpriteSheet::parse(files.getValueMapFromFile(plist), plist);
    if (!sheet) return logWithLevel(kLogError, "cocos2d: SpriteFrameCache: %s is not a sprite sheet", plist.c_str());
    const Director &director = *Director::getInstance();
    Texture2D *texture = director.getTextureCache()->addImage(getPictureOf(*sheet, plist));
    if (!texture)
        return logWithLevel(kLogError, "cocos2d: SpriteFrameCache: cannot load the image of the sheet %s",
                            plist.c_str());

    const float scale = director.getContentScaleFactor();
    const Vec2 corner = texture->getPictureRect().origin;
    // Sheet positions count from the picture's corner, which need not be the texture's. With the
    // corner (2,2) and a scale of 2, a frame at (10,20) of 64x32 pixels gets the rectangle (6,11)
    // of 32x16 points. try_emplace() keeps a frame that already has the name.
    for (const auto &[name, rect, rotated, offset, sourceSize] : sheet->frames)
        _frames.try_emplace(name,
                            makeRef<SpriteFrame>(*texture, Rect((corner + rect.origin) / scale, rect.size / scale),
                                                 rotated, offset / scale, sourceSize / scale));
    // Marked only after success, so that a sheet that failed is tried again on the next call.
    _loadedSheets.insert(fullPath);
}

void SpriteFrameCache::addSpriteFrame(SpriteFrame *frame, const std::string &name) {
    if (frame) _frames[name] = frame;
}

SpriteFrame *SpriteFrameCache::getSpriteFrameByName(const std::string &name) const {
    if (const auto found = _frames.find(name); found != _frames.end()) return found->second;
    logWithLevel(kLogDetail, "cocos2d: SpriteFrameCache: Frame '%s' not found", name.c_str());
    return nullptr;
}

void SpriteFrameCache::removeUnusedSpriteFrames() {
    // A count of 1 is the map's own reference. The set does not tell which sheet a frame came
    // from, so all sheets are forgotten; loading one again adds just the missing names.
    if (std::erase_if(_frames, [](const auto &entry) { return entry.second->getReferenceCount() == 1; }))
        _loadedSheets.clear();
}

} // namespace cocos2d
