/*
 * Serves a file from one shared buffer, with a separate position and size in each object. Create
 * allocates the buffer, its caller fills it, and Clone hands out more readers of the same bytes.
 */
#include "engine/filesystem/KVMemoryFile.h"

#include "engine/filesystem/FileSystemLog.h"

#include <algorithm>
#include <cstring>
#include <new>

namespace kivo::filesystem {

std::shared_ptr<KVMemoryFile> KVMemoryFile::Create(uint32_t size) {
    auto file = std::make_shared<KVMemoryFile>();
    try {
        // Widened before adding, because a 32-bit sum would wrap to 0 for the largest size.
        file->data_ = std::make_shared_for_overwrite<char[]>(size_t(size) + 1);
    } catch (const std::bad_alloc &) {
        FsLogError("Not enough memory for a file of %u bytes!", size);
        return {};
    }
    file->Shorten(size);
    return file;
}

std::shared_ptr<KVMemoryFile> KVMemoryFile::Clone() const {
    auto clone = std::make_shared<KVMemoryFile>();
    clone->name_ = name_;
    clone->data_ = data_;
    clone->size_ = size_;
    return clone;
}

// Must not exceed the size given to Create, because nothing is reallocated.
void KVMemoryFile::Shorten(uint32_t size) {
    size_ = size;
    data_[size] = 0;
}

uint32_t KVMemoryFile::Read(void *buffer, uint32_t size) {
    if (!data_) return 0;
    // Seek keeps the position within the size, so the subtraction cannot wrap. At position 90 of
    // 100, a request for 20 bytes copies 10.
    uint32_t count = std::min(size, size_ - position_);
    std::memcpy(buffer, data_.get() + position_, count);
    position_ += count;
    return count;
}

bool KVMemoryFile::Seek(int32_t offset, SeekOrigin origin) {
    int64_t target = SeekTarget(offset, origin, position_, size_);
    if (target < 0 || target > size_) return false;
    position_ = uint32_t(target);
    return true;
}

const std::string &KVMemoryFile::GetName() const {
    static const std::string none;
    return name_ ? *name_ : none;
}

} // namespace kivo::filesystem
