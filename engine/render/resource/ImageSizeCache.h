#pragma once

#include "engine/render/resource/ITexture.h"

#include <list>
#include <mutex>
#include <string>

namespace kivo::render {

// Remembers the sizes of the last requested image files, so that not every request opens the file.
class ImageSizeCache {
public:
    // 0 x 0 if the file is broken or missing. A missing file is logged. If there is a file with `suffix` instead of the
    // extension, that is used.
    TextureSize Get(const std::string &path, const std::string &suffix);
    void Clear();

private:
    static constexpr size_t kCapacity = 51;

    struct Entry {
        std::string path;
        TextureSize size;
    };

    std::mutex mutex_;
    std::list<Entry> entries_; // last requested first
};

} // namespace kivo::render
