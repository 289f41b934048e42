#include "engine/common/memory/SharedMemory.h"

namespace kivo::common {

using platform::SharedBlock;

bool SharedMemory::Create(const char *name, bool openExisting, uint64_t size) {
    return openExisting ? block_.Open(name) : block_.Create(name, size);
}

void SharedMemory::Close() {
    while (!views_.empty()) UnmapView(views_.begin()->first);
    block_.Close();
}

void *SharedMemory::MapView(uint64_t offset, size_t size) {
    size_t lead = offset % SharedBlock::kGranularity;
    if (size > block_.Size()) return nullptr; // prevents an overflow in the sum below
    auto base = static_cast<std::byte *>(block_.Map(offset - lead, lead + size));
    if (!base) return nullptr;
    views_[base + lead] = {base, lead + size};
    return base + lead;
}

void SharedMemory::UnmapView(void *address) {
    auto view = views_.find(address);
    if (view == views_.end()) return;
    SharedBlock::Unmap(view->second.data(), view->second.size());
    views_.erase(view);
}

} // namespace kivo::common
