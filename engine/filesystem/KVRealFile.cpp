/*
 * Adds sequential reading to files that only have to provide ReadAt. Read and Seek share the
 * position, and Clone opens the path again, so the new object starts at 0.
 */
#include "engine/filesystem/KVRealFile.h"

#include "engine/filesystem/KVRealFileOpener.h"
#include "engine/filesystem/KVRealFileOpenerRegistry.h"

namespace kivo::filesystem {

int64_t SeekTarget(int32_t offset, SeekOrigin origin, uint64_t position, uint64_t size) {
    switch (origin) {
    case SeekOrigin::Start:
        return offset;
    case SeekOrigin::Current:
        // Signed 64-bit arithmetic lets a target before the start become negative: position 4 and
        // offset -10 give -6.
        return int64_t(position) + offset;
    case SeekOrigin::End:
        return int64_t(size) + offset;
    }
    return -1;
}

uint32_t KVRealFile::Read(void *buffer, uint32_t size) {
    uint32_t count = ReadAt(position_, buffer, size);
    position_ += count;
    return count;
}

bool KVRealFile::Seek(int32_t offset, SeekOrigin origin) {
    // Only the lower bound is checked here, so a position after the end is accepted.
    int64_t target = IsClosed() ? -1 : SeekTarget(offset, origin, position_, GetSize());
    if (target < 0) return false;
    position_ = uint64_t(target);
    return true;
}

std::shared_ptr<KVRealFile> KVRealFile::Clone() const {
    std::shared_ptr<KVRealFileOpener> opener = KVRealFileOpenerRegistry::Instance().Find(GetOpenerTag());
    return opener ? opener->Open(GetPath()) : nullptr;
}

} // namespace kivo::filesystem
