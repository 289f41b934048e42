#pragma once

#include "engine/render/resource/ITexture.h"

#include <list>
#include <mutex>
#include <string>

namespace kivo::render {

// The sizes of the image files that were asked for last, so that not every question opens its file.
class ImageSizeCache {
public:
    // 0 x 0 when the file is missing, which is logged, or broken. `suffix` replaces the extension where such a file
    // exists.
    TextureSize Get(const std::string &path, const std::string &suffix);
    void Clear();

private:
    static constexpr size_t kCapacity = 51;

    struct Entry {
        std::string path;
        TextureSize size;
    };

    std::mutex mutex_;
    std::list<Entry> entries_; // the last one asked for first
};

} // namespace kivo::render
