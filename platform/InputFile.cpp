#include "platform/InputFile.h"

#include <cerrno>
#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

namespace platform {

std::shared_ptr<const InputFile> InputFile::Open(const std::string &path) {
    // Without O_NONBLOCK, opening a pipe would wait until another program writes to it.
    int descriptor = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
    if (descriptor < 0) return {};
    struct stat status;
    if (fstat(descriptor, &status) != 0 || !S_ISREG(status.st_mode)) {
        close(descriptor);
        errno = EINVAL;
        return {};
    }
    FileIdentity identity = {.device = status.st_dev,
                             .number = status.st_ino,
                             .size = uint64_t(status.st_size),
                             .changed = status.st_mtim.tv_sec * 1'000'000'000 + status.st_mtim.tv_nsec};
    return std::make_shared<const InputFile>(descriptor, identity);
}

InputFile::~InputFile() { close(descriptor_); }

size_t InputFile::ReadAt(uint64_t offset, void *buffer, size_t size) const {
    size_t total = 0;
    while (total < size) {
        ssize_t count = pread(descriptor_, static_cast<char *>(buffer) + total, size - total, off_t(offset + total));
        if (count < 0 && errno == EINTR) continue;
        if (count <= 0) break;
        total += size_t(count);
    }
    return total;
}

std::shared_ptr<const char> InputFile::Map() const {
    size_t size = GetSize();
    if (size == 0) return {};
    void *view = mmap(nullptr, size, PROT_READ, MAP_SHARED, descriptor_, 0);
    if (view == MAP_FAILED) return {};
    return {static_cast<const char *>(view), [size](const char *start) { munmap(const_cast<char *>(start), size); }};
}

} // namespace platform
