#include "engine/render/resource/ImageSizeCache.h"

#include "engine/common/log/LogPrint.h"
#include "engine/game/IResFileSystem.h"
#include "engine/kvimage/Image.h"
#include "engine/kvimage/ImageLoader.h"
#include "engine/render/resource/TextureMgr.h"

#include <algorithm>

namespace kivo::render {
namespace {

TextureSize ReadSize(const std::string &path, const std::string &suffix) {
    game::IResFileSystem &files = *common::g_interfaces.resFileSystem;
    const std::string variant = suffix.empty() ? path : ReplaceExtension(path, suffix);
    const game::FilePtr file = files.Open(files.Exists(variant) ? variant : path);
    if (!file) {
        common::DumpTraceLog();
        common::LogError("Texture file %s is not found!", path.c_str());
        return {};
    }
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
