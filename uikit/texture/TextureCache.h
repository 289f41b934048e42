#pragma once

#include "uikit/texture/Texture2D.h"

#include <deque>
#include <functional>
#include <map>

namespace cocos2d {

class ImageLoaderThread;

// Textures by key. The key of a file is its full path. The director owns the cache. Main thread only: the loader thread
// uses images and paths, but never the cache.
class TextureCache : public Ref {
public:
    using Callback = std::function<void(Texture2D *)>;

    TextureCache();
    ~TextureCache() override;

    // Both return the cached texture if there is one, and null if no texture can be created.
    Texture2D *addImage(const std::string &path);
    Texture2D *addImage(Image *image, const std::string &key);
    // Reads the file again into its existing texture.
    bool reloadTexture(const std::string &path);

    // If the texture is cached, calls back immediately. Otherwise a thread decodes the file, and a later tick creates
    // the texture; one per tick, in order. If a file cannot be loaded, this is logged, and the callback is not called.
    // If there is an "a.alpha.png", it is loaded after "a.png", and becomes its separate alpha texture.
    virtual void addImageAsync(const std::string &path, Callback callback);
    // These drop the callbacks. The textures are still loaded.
    void unbindImageAsync(const std::string &path);
    void unbindAllImageAsync();
    // Ends the thread. Files that it has not begun wait until addImageAsync() starts the thread again.
    void waitForQuit();

    // Looks for the key, then for the full path of a file with that name.
    Texture2D *getTextureForKey(const std::string &key) const;
    Texture2D *getTextureForExactKey(const std::string &key) const;

    // One white texel, which is not in the cache. For plain colors that are drawn with a program for pictures.
    Texture2D *getWhiteTexture();

    void removeTexture(Texture2D *texture);
    void removeTextureForKey(const std::string &key);
    void removeAllTextures();
    // Removes textures that only the cache uses, and their alpha textures.
    void removeUnusedTextures();

    std::string getDescription() const;
    // One line for each texture with its size and memory, then the total.
    std::string getCachedTextureInfo() const;

private:
    struct Request;
    using Textures = std::map<std::string, RefPtr<Texture2D>>;

    Textures::const_iterator find(const std::string &key) const;
    Texture2D *store(Image &image, const std::string &key);
    void loadAlphaOf(const std::string &path, const std::string &fullPath);
    void deliverOne();

    Textures _textures;
    RefPtr<Texture2D> _white;
    std::deque<std::unique_ptr<Request>> _requests; // in the order of their delivery
    std::unique_ptr<ImageLoaderThread> _loader;
};

} // namespace cocos2d
