#pragma once

#include <cstdint>
#include <string>
#include <utility>

namespace platform {

// Full path of the running program.
std::string ProgramPath();

// The path as it is when something has that name; else an existing path that differs from it only in the case of ASCII
// letters; else empty. A folder in which a part is not found as it is written is read once and remembered until it
// changes, so that asking for what is not there stays cheap.
std::string FindPathNoCase(const std::string &path);

struct FileStatus {
    uint64_t size;    // bytes
    int64_t modified; // seconds since 1970, UTC
    bool isFolder;
};
// Follows links. False when nothing has that name.
bool GetFileStatus(const std::string &path, FileStatus &status);

// For a crash handler: none uses the heap.
bool IsTaken(const char *path);    // whether anything has that name
bool MakeFolder(const char *path); // one level; false when it can't be made or is there already
// With all levels above it that are missing. Whether files can be written there.
bool MakeWritableFolder(const char *path);

// Marks a file as in use until the object goes or the process ends. Whoever asks for the mark of a file that another
// object or process has marked gets none. The mark stays with the file when it is renamed.
class FileLock {
public:
    FileLock() = default;
    explicit FileLock(const std::string &path);
    FileLock(FileLock &&other) noexcept : descriptor_(std::exchange(other.descriptor_, -1)) {}
    FileLock &operator=(FileLock &&other) noexcept {
        std::swap(descriptor_, other.descriptor_);
        return *this;
    }
    ~FileLock();

    explicit operator bool() const { return descriptor_ >= 0; }

private:
    int descriptor_ = -1;
};

} // namespace platform
