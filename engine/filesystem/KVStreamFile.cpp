/*
 * Limits reading to one part of a shared file on disk. The position is kept here and passed to
 * ReadAt, so streams on the same file do not disturb each other.
 */
#include "engine/filesystem/KVStreamFile.h"

#include "engine/filesystem/KVRealFile.h"

#include <algorithm>

namespace kivo::filesystem {

KVStreamFile::KVStreamFile(std::shared_ptr<KVRealFile> file) : file_(std::move(file)) {
    if (file_) length_ = file_->GetSize();
}

KVStreamFile::KVStreamFile(std::shared_ptr<KVRealFile> file, uint32_t offset, uint32_t length)
    : file_(std::move(file)), offset_(offset), length_(length) {}

uint32_t KVStreamFile::Read(void *buffer, uint32_t size) {
    if (IsEOF()) return 0;
    // IsEOF has ruled out positions at or after the end, so the subtraction cannot wrap. With
    // offset 500, length 100 and position 90, a request for 20 bytes reads 10 at 590.
    uint32_t count = file_->ReadAt(offset_ + position_, buffer, std::min(size, length_ - uint32_t(position_)));
    position_ += count;
    return count;
}

bool KVStreamFile::Seek(int32_t offset, SeekOrigin origin) {
    int64_t target = IsClosed() ? -1 : SeekTarget(offset, origin, position_, length_);
    if (target < 0) return false;
    position_ = uint64_t(target);
    return true;
}

} // namespace kivo::filesystem
