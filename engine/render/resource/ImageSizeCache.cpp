#include "engine/render/resource/ImageSizeCache.h"

#include "engine/framework/Path.h"
#include "engine/game/ResourceFiles.h"
#include "engine/kvimage/Image.h"
#include "engine/kvimage/ImageLoader.h"

#include <algorithm>

namespace kivo::render {
namespace {

TextureSize ReadSize(const std::string &path, const std::string &suffix) {
    const std::string variant = suffix.empty() ? path : framework::WithExtension(path, suffix);
    const bool isThere = common::g_interfaces.resFileSystem->Exists(variant);
    const game::FilePtr file = game::OpenOrReport("Texture file", isThere ? variant.c_str() : path.c_str());
    if (!file) return {};
    const auto image = image::ImageLoader::Instance().Load(file->GetSharedData(), file->GetSize());
    return image ? TextureSize{int32_t(image->GetWidth()), int32_t(image->GetHeight())} : TextureSize{};
}

} // namespace

TextureSize ImageSizeCache::Get(const std::string &path, const std::string &suffix) {
    {
        std::lock_guard lock(mutex_);
        const auto found = std::ranges::find(entries_, path, &Entry::path);
        if (found != entries_.end()) {
            entries_.splice(entries_.begin(), entries_, found);
            return found->size;
        }
    }
    const TextureSize size = ReadSize(path, suffix);
    if (!size.width) return size;
    std::lock_guard lock(mutex_);
    entries_.push_front({path, size});
    if (entries_.size() > kCapacity) entries_.pop_back();
    return size;
}

void ImageSizeCache::Clear() {
    std::lock_guard lock(mutex_);
    entries_.clear();
}

} // namespace kivo::render
