#include "platform/SharedBlock.h"

#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

// The system's shared memory outlives the processes that use it. So each user of a block keeps a shared lock on it. A
// process that gets the exclusive lock knows that nobody else uses the block: when opening, its content is left over
// from a crash; when closing, it can be deleted. Changing from one lock to the other takes two steps, and another
// process may come in between, so the block is checked again after each wait.

namespace platform {
namespace {

struct stat StatusOf(int descriptor) {
    struct stat status = {};
    fstat(descriptor, &status);
    return status;
}

} // namespace

bool SharedBlock::TryOpen(std::string_view name, Mode mode, uint64_t size) {
    if (IsOpen()) return false;
    name_ = SystemName(name);
    Attempt attempt;
    do {
        attempt = TryOnce(mode, size);
        if (attempt != Attempt::Done && IsOpen()) close(std::exchange(descriptor_, -1));
    } while (attempt == Attempt::Again);
    return attempt == Attempt::Done;
}

SharedBlock::Attempt SharedBlock::TryOnce(Mode mode, uint64_t size) {
    const bool create = mode != Mode::Open;
    descriptor_ = shm_open(name_.CStr(), O_RDWR | O_CLOEXEC | (create ? O_CREAT : 0), 0600);
    if (!IsOpen() || StatusOf(descriptor_).st_uid != geteuid()) return Attempt::Failed;

    if (flock(descriptor_, LOCK_EX | LOCK_NB) == 0) {
        if (StatusOf(descriptor_).st_nlink == 0) return Attempt::Again;
        if (!create || ftruncate(descriptor_, 0) != 0 || posix_fallocate(descriptor_, 0, off_t(size)) != 0) {
            shm_unlink(name_.CStr());
            return Attempt::Failed;
        }
    } else if (mode == Mode::CreateNew) {
        return Attempt::Failed;
    }
    if (TEMP_FAILURE_RETRY(flock(descriptor_, LOCK_SH)) != 0) return Attempt::Failed;
    struct stat status = StatusOf(descriptor_);
    size_ = uint64_t(status.st_size);
    return status.st_nlink && size_ ? Attempt::Done : Attempt::Again;
}

void SharedBlock::Close() {
    if (!IsOpen()) return;
    if (flock(descriptor_, LOCK_EX | LOCK_NB) == 0 && StatusOf(descriptor_).st_nlink) shm_unlink(name_.CStr());
    close(std::exchange(descriptor_, -1));
    size_ = 0;
}

void *SharedBlock::Map(uint64_t offset, size_t size) {
    if (!IsOpen() || !size || offset > size_ || size > size_ - offset) return nullptr;
    void *view = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, descriptor_, off_t(offset));
    return view == MAP_FAILED ? nullptr : view;
}

void SharedBlock::Unmap(void *view, size_t size) { munmap(view, size); }

} // namespace platform
