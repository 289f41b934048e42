/*
 * Turns image files into textures and keeps them in a map, where the full path of a file is its
 * key. A file is decoded either at once on the calling thread, or by the loader thread after its
 * request has joined a queue. A function that is scheduled while the queue has entries looks at
 * the front one on each tick, and creates its texture in the same way as a load at once. The map
 * holds a reference to each texture, but callers get plain pointers, so they must retain a texture
 * that has to outlive its entry.
 */
#include "uikit/texture/TextureCache.h"

#include "engine/framework/Path.h"
#include "uikit/action/Scheduler.h"
#include "uikit/base/Color.h"
#include "uikit/base/Log.h"
#include "uikit/base/StringUtils.h"
#include "uikit/file/FileUtils.h"
#include "uikit/texture/Image.h"
#include "uikit/texture/ImageLoaderThread.h"

namespace cocos2d {

namespace {

const std::string kDeliveryKey = "deliver";

std::string getFullPath(const std::string &path) { return FileUtils::getInstance()->fullPathForFilename(path); }

} // namespace

// One call of addImageAsync() that has to wait. The loader reports through the flags in `job`, so
// the deque holds pointers to requests: a job must keep its address while it is being loaded.
struct TextureCache::Request {
    ImageLoaderThread::Job job;
    RefPtr<Image> image; // null if an earlier request loads the same file
    Callback callback;
};

TextureCache::TextureCache() : _loader(std::make_unique<ImageLoaderThread>()) {}

TextureCache::~TextureCache() {
    // Stops the thread before the members go, because its jobs are part of the queued requests.
    // The scheduled function holds a plain `this`, so it must go too.
    waitForQuit();
    Scheduler::getInstance()->unscheduleAllForTarget(this);
}

// --- Loading at once

Texture2D *TextureCache::store(Image &image, const std::string &key) {
    const RefPtr texture = makeRef<Texture2D>();
    // A texture that cannot be initialized gets no entry. An existing entry would be replaced, so
    // the callers look for the key first.
    return texture->initWithImage(&image) ? _textures[key] = texture : nullptr;
}

Texture2D *TextureCache::addImage(const std::string &path) {
    const std::string fullPath = getFullPath(path);
    if (fullPath.empty()) return nullptr;
    Texture2D *texture = getTextureForExactKey(fullPath);
    if (texture) return texture;
    // If the same file is also in the queue, its request later finds this texture and uses it
    // instead of its own image.
    if (Image image; image.initWithImageFileThreadSafe(fullPath)) texture = store(image, fullPath);
    if (!texture)
        logWithLevel(kLogDetail, "cocos2d: Couldn't create texture for file:%s in TextureCache", path.c_str());
    return texture;
}

Texture2D *TextureCache::addImage(Image *image, const std::string &key) {
    Texture2D *texture = getTextureForExactKey(key);
    if (!texture && image) texture = store(*image, key);
    if (!texture) logWithLevel(kLogDetail, "cocos2d: Couldn't add UIImage in TextureCache");
    return texture;
}

bool TextureCache::reloadTexture(const std::string &path) {
    const std::string fullPath = getFullPath(path);
    Texture2D *texture = getTextureForExactKey(fullPath);
    if (!texture) return !fullPath.empty() && addImage(path);
    // Decodes into a separate image first, so that the old texture stays as it is if the file
    // cannot be read.
    Image image;
    return image.initWithImageFileThreadSafe(fullPath) && texture->initWithImage(&image);
}

// --- Loading on the thread

void TextureCache::addImageAsync(const std::string &path, Callback callback) {
    const std::string fullPath = getFullPath(path);
    if (Texture2D *texture = getTextureForExactKey(fullPath)) {
        if (callback) callback(texture);
        return;
    }
    if (fullPath.empty()) return logWithLevel(kLogDetail, "can not load %s", path.c_str());

    // A second request for a file that is still queued gets no image and is not given to the
    // loader. It stands behind the first one, and looks for that one's texture in the cache.
    const bool onItsWay = std::ranges::any_of(_requests, [&](auto &other) { return other->job.fullPath == fullPath; });
    Request &request = *_requests.emplace_back(std::make_unique<Request>());
    request.callback = std::move(callback);
    request.job.fullPath = fullPath;
    if (!onItsWay) {
        request.job.image = request.image = makeRef<Image>();
        _loader->add(request.job);
    }
    if (Scheduler &scheduler = *Scheduler::getInstance(); !scheduler.isScheduled(kDeliveryKey, this))
        scheduler.schedule([this](float) { deliverOne(); }, this, 0, kDeliveryKey);
    loadAlphaOf(path, fullPath);
}

// For "ui/a.png" this looks for "ui/a.alpha.png". The request for that file comes through here
// again with "ui/a.alpha.alpha.png", and the chain ends where no such file exists.
void TextureCache::loadAlphaOf(const std::string &path, const std::string &fullPath) {
    const std::string extension = kivo::framework::ExtensionOf(path);
    if (extension.empty()) return;
    const std::string alphaPath = kivo::framework::WithExtension(path, ".alpha" + extension);
    if (!FileUtils::getInstance()->isFileExist(alphaPath)) return;
    // Remembers the key and not the texture, because the color texture may be removed before the
    // alpha texture arrives.
    addImageAsync(alphaPath, [this, fullPath](Texture2D *alpha) {
        if (Texture2D *colors = getTextureForExactKey(fullPath)) return colors->setSeparateAlphaTexture(alpha);
        logWithLevel(kLogDetail, "separate alpha texture: cannot find RGB texture %s", fullPath.c_str());
    });
}

void TextureCache::deliverOne() {
    // Only the front request counts, so a finished one behind it waits too. A request without an
    // image has nothing to wait for. The queue is not empty here, because the function is
    // unscheduled with the last request.
    if (_requests.front()->image && !_requests.front()->job.done) return;
    const RefPtr self(this); // the callback may end the director
    // The request leaves the queue before its callback runs, since the callback may add others. If
    // this was the last one, addImageAsync() then finds nothing scheduled and schedules again.
    const std::unique_ptr<Request> request = std::move(_requests.front());
    _requests.pop_front();
    if (_requests.empty()) Scheduler::getInstance()->unschedule(kDeliveryKey, this);

    const std::string &fullPath = request->job.fullPath;
    if (request->image && !request->job.loaded) return logWithLevel(kLogDetail, "can not load %s", fullPath.c_str());
    // This reference keeps the texture alive if the callback removes it from the cache.
    const RefPtr texture(request->image ? addImage(request->image, fullPath) : getTextureForExactKey(fullPath));
    if (request->callback) request->callback(texture);
}

// Release the callbacks last, because this may run scripts.
void TextureCache::unbindImageAsync(const std::string &path) {
    const std::string fullPath = getFullPath(path);
    std::vector<Callback> unbound;
    for (const auto &request : _requests)
        if (request->job.fullPath == fullPath) unbound.emplace_back().swap(request->callback);
}

void TextureCache::unbindAllImageAsync() {
    std::vector<Callback> unbound;
    for (const auto &request : _requests) unbound.emplace_back().swap(request->callback);
}

void TextureCache::waitForQuit() { _loader->stop(); }

// --- Cache

TextureCache::Textures::const_iterator TextureCache::find(const std::string &key) const {
    if (const auto found = _textures.find(key); found != _textures.end()) return found;
    const std::string fullPath = getFullPath(key);
    return fullPath.empty() ? _textures.end() : _textures.find(fullPath);
}

Texture2D *TextureCache::getTextureForKey(const std::string &key) const {
    const auto found = find(key);
    return found == _textures.end() ? nullptr : found->second;
}

Texture2D *TextureCache::getTextureForExactKey(const std::string &key) const {
    const auto found = _textures.find(key);
    return found == _textures.end() ? nullptr : found->second;
}

void TextureCache::removeTexture(Texture2D *texture) {
    std::erase_if(_textures, [texture](const auto &entry) { return entry.second == texture; });
}

void TextureCache::removeTextureForKey(const std::string &key) {
    if (const auto found = find(key); found != _textures.end()) _textures.erase(found);
}

void TextureCache::removeAllTextures() {
    _textures.clear();
    _white = nullptr;
}

Texture2D *TextureCache::getWhiteTexture() {
    if (_white) return _white;
    _white = makeRef<Texture2D>();
    _white->initWithData(&Color4B::WHITE, sizeof Color4B::WHITE, Texture2D::PixelFormat::RGBA8888, 1, 1);
    return _white;
}

// Two passes, because an alpha texture is only unused after its color texture has been removed.
void TextureCache::removeUnusedTextures() {
    // Take "a.png" with "a.alpha.png": in the order of the map the alpha texture comes first and
    // still has two references, so it stays. Then the color texture goes and releases it, and the
    // second pass finds it with one.
    for (int pass = 0; pass < 2; ++pass)
        std::erase_if(_textures, [](const auto &entry) {
            if (entry.second->getReferenceCount() != 1) return false;
            logWithLevel(kLogDetail, "cocos2d: TextureCache: removing unused texture: %s", entry.first.c_str());
            return true;
        });
}

std::string TextureCache::getDescription() const {
    return StringUtils::format("<TextureCache | Number of textures = %d>", int(_textures.size()));
}

std::string TextureCache::getCachedTextureInfo() const {
    using Count = unsigned long;
    std::string text;
    Count total = 0;
    for (const auto &[key, texture] : _textures) {
        const auto width = uint32_t(texture->getPixelsWide()), height = uint32_t(texture->getPixelsHigh());
        const auto colors = texture->getHalPixelFormat(), alpha = texture->getSeparateAlphaHalPixelFormat();
        const Count bytes = Count(colors.GetDataSize(width, height, 0)) + alpha.GetDataSize(width, height, 0);
        text += StringUtils::format("\"%s\" rc=%lu %lu x %lu @ %s(sepAlpha: %s) => %lu KB\n", key.c_str(),
                                    Count(texture->getReferenceCount()), Count(width), Count(height),
                                    colors ? colors.ToString().c_str() : "Unknown",
                                    alpha ? alpha.ToString().c_str() : "None", bytes / 1024);
        // Adds up bytes, not the rounded KB of the lines: two textures of 1536 bytes show 1 KB
        // each, but 3 KB in total.
        total += bytes;
    }
    return text + StringUtils::format("TextureCache dumpDebugInfo: %ld textures, for %lu KB (%.2f MB)\n",
                                      long(_textures.size()), total / 1024, double(total) / (1 << 20));
}

} // namespace cocos2d
