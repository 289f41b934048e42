#include "engine/render/resource/TextureAsyncData.h"

#include "engine/common/log/LogPrint.h"

namespace kivo::render {

static constexpr int32_t kDataType = 2; // type of the task in recordings

TextureAsyncData::TextureAsyncData(TextureBase &texture, common::AsyncPriority taskPriority)
    : texture_(texture), reference_(Hold(&texture)) {
    priority = taskPriority;
    recordDataType_ = kDataType;
}

void TextureAsyncData::Execute() {
    common::LogPrint(-10, "Begin Load: %s", texture_.GetName());
    texture_.EnsureLoaded();
    texture_.AddLevels();
    common::LogPrint(-10, "End Load: %s", texture_.GetName());
    progress_.store(texture_.GetLoadCode(), std::memory_order_release);
}

// Callers may use a pointer to either of the texture's base classes.
bool TextureAsyncData::IsFor(const void *object) const {
    return object == static_cast<ITexture *>(&texture_) || object == static_cast<SharedObject *>(&texture_);
}

} // namespace kivo::render
