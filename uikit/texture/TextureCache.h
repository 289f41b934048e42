#pragma once

#include "uikit/texture/Texture2D.h"

#include <deque>
#include <functional>
#include <map>

namespace cocos2d {

class ImageLoaderThread;

// The textures by key, which for a file is its full path. The director has one. Main thread only: the loader thread
// sees images and paths, never the table.
class TextureCache : public Ref {
public:
    using Callback = std::function<void(Texture2D *)>;

    TextureCache();
    ~TextureCache() override;

    // Both answer what is cached, and null when no texture can be made.
    Texture2D *addImage(const std::string &path);
    Texture2D *addImage(Image *image, const std::string &key);
    // Reads the file anew into the texture that it has.
    bool reloadTexture(const std::string &path);

    // Calls back at once with what is cached. Otherwise a thread decodes the file, and a later tick makes the texture;
    // one a tick, in order. A file that does not load is logged, and nobody is called. "a.alpha.png", when there is
    // one, follows "a.png" and becomes its separate alpha texture.
    virtual void addImageAsync(const std::string &path, Callback callback);
    // The textures come all the same, without a call.
    void unbindImageAsync(const std::string &path);
    void unbindAllImageAsync();
    // Ends the thread. What it has not begun waits until addImageAsync starts it again.
    void waitForQuit();

    // The key, else the full path that it has as a file's name.
    Texture2D *getTextureForKey(const std::string &key) const;
    Texture2D *getTextureForExactKey(const std::string &key) const;

    // One white texel, in no table: for a colour without a picture that a program for pictures draws.
    Texture2D *getWhiteTexture();

    void removeTexture(Texture2D *texture);
    void removeTextureForKey(const std::string &key);
    void removeAllTextures();
    // Those that only the cache holds, and their alpha textures.
    void removeUnusedTextures();

    std::string getDescription() const;
    // A line for each texture with its size and memory, and their sum.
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
