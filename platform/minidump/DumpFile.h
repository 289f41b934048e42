#pragma once

#include <algorithm>
#include <cerrno>
#include <cstdint>
#include <cstring>
#include <fcntl.h>
#include <unistd.h>

// Helpers of Minidump.cpp, for use only there. None of them allocates memory.
namespace platform::minidump {

// A place in the dump.
struct Location {
    uint32_t size = 0;
    uint32_t offset = 0;
};

struct MemoryRange {
    uint64_t start = 0;
    Location content;
};

// Packs numbers one after the other, in little-endian order.
template <size_t capacity>
class Fields {
public:
    Fields &U16(uint16_t value) { return Put(&value, sizeof value); }
    Fields &U32(uint32_t value) { return Put(&value, sizeof value); }
    Fields &U64(uint64_t value) { return Put(&value, sizeof value); }
    Fields &Place(Location location) { return U32(location.size).U32(location.offset); }
    Fields &Range(const MemoryRange &range) { return U64(range.start).Place(range.content); }
    Fields &Put(const void *data, size_t size) {
        std::memcpy(bytes_ + size_, data, size);
        size_ += size;
        return *this;
    }
    Fields &Zeros(size_t count) {
        size_ += count;
        return *this;
    }

    const char *Data() const { return bytes_; }
    size_t Size() const { return size_; }

private:
    char bytes_[capacity] = {};
    size_t size_ = 0;
};

class DumpFile {
public:
    explicit DumpFile(const char *path) : file_(open(path, O_RDWR | O_CREAT | O_TRUNC | O_CLOEXEC, 0600)) {
        if (file_ < 0) error_ = errno;
    }
    ~DumpFile() {
        if (file_ >= 0) close(file_);
    }

    int GetError() const { return error_; }
    uint32_t GetEnd() const { return uint32_t(end_); } // only full memory lies beyond 4 GiB
    void Skip(uint64_t size) { end_ += size; }

    void WriteAt(uint64_t offset, const void *data, size_t size) {
        for (size_t done = 0; done < size && !error_;) {
            ssize_t count = pwrite(file_, static_cast<const char *>(data) + done, size - done, off_t(offset + done));
            if (count < 0 && errno == EINTR) continue;
            if (count <= 0) error_ = count ? errno : ENOSPC;
            done += size_t(std::max<ssize_t>(count, 0));
        }
    }
    Location Append(const void *data, size_t size) {
        Location location = {uint32_t(size), GetEnd()};
        WriteAt(end_, data, size);
        Skip(size);
        return location;
    }
    template <size_t capacity>
    Location Append(const Fields<capacity> &fields) {
        return Append(fields.Data(), fields.Size());
    }
    void Align() { Skip((8 - end_ % 8) % 8); }
    // Removes everything from `end` on, and the error that occurred while writing it.
    void Truncate(uint64_t end) {
        error_ = ftruncate(file_, off_t(end)) ? errno : 0;
        end_ = end;
    }

private:
    int file_;
    int error_ = 0;
    uint64_t end_ = 0;
};

} // namespace platform::minidump
